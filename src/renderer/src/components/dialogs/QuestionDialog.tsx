import type { ReactNode } from 'react';
import { Button } from '../ui/Button';
import { Modal } from '../ui/Modal';

interface QuestionDialogProps {
  title: string;
  onCancel: () => void;
  /** The button that answers, beside "Cancel". */
  answer: ReactNode;
  children: ReactNode;
}

/** The frame of a question, which may be asked from inside another dialog. */
export function QuestionDialog({ title, onCancel, answer, children }: QuestionDialogProps) {
  return (
    <Modal
      title={title}
      onClose={onCancel}
      top
      footer={
        <>
          <Button onClick={onCancel}>Cancel</Button>
          {answer}
        </>
      }
    >
      {children}
    </Modal>
  );
}
