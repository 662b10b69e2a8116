import { useEffect, useRef, useState } from 'react';
import { Button } from '../ui/Button';
import { TextField } from '../ui/TextField';
import type { PromptRequest } from '.';
import { QuestionDialog } from './QuestionDialog';

export function PromptDialog({ options, resolve }: PromptRequest) {
  const [text, setText] = useState(options.initial);
  const field = useRef<HTMLInputElement>(null);
  const answer = text.trim();

  useEffect(() => field.current?.select(), []);

  return (
    <QuestionDialog
      title={options.title}
      onCancel={() => resolve(null)}
      answer={
        <Button variant="primary" disabled={!answer} onClick={() => resolve(answer)}>
          {options.confirmText}
        </Button>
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
    </QuestionDialog>
  );
}
