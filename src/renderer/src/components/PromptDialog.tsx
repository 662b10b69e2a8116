import { useEffect, useRef, useState } from 'react';
import type { PromptRequest } from './dialogs';
import { Button } from './ui/Button';
import { Modal } from './ui/Modal';
import { TextField } from './ui/TextField';

export function PromptDialog({ options, resolve }: PromptRequest) {
  const [text, setText] = useState(options.initial);
  const field = useRef<HTMLInputElement>(null);
  const answer = text.trim();
  const cancel = () => resolve(null);

  useEffect(() => field.current?.select(), []);

  return (
    <Modal
      title={options.title}
      onClose={cancel}
      top
      footer={
        <>
          <Button onClick={cancel}>Cancel</Button>
          <Button variant="primary" disabled={!answer} onClick={() => resolve(answer)}>
            {options.confirmText}
          </Button>
        </>
      }
    >
      <TextField
        ref={field}
        label={options.label}
        value={text}
        onChange={(event) => setText(event.target.value)}
        onKeyDown={(event) => {
          if (event.key !== 'Enter' || event.nativeEvent.isComposing || !answer) return;
          // The key would go on to write a line break where the focus returns to.
          event.preventDefault();
          resolve(answer);
        }}
      />
    </Modal>
  );
}
