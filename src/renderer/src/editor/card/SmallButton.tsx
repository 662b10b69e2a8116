import type { ReactNode } from 'react';
import { Button } from '@/components/ui/Button';

interface SmallButtonProps {
  onClick: () => void;
  icon: ReactNode;
  text: string;
  /** Says more than the text. */
  tip?: string;
}

export function SmallButton({ onClick, icon, text, tip }: SmallButtonProps) {
  return (
    <Button className="small-button" data-tooltip={tip} aria-description={tip} onClick={onClick}>
      {icon}
      {text}
    </Button>
  );
}
