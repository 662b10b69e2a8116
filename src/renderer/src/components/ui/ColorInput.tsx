import { useEffect, useEffectEvent, useRef, useState } from 'react';
import './colorInput.css';

interface ColorInputProps {
  label: string;
  /** As "#rrggbb". */
  value: string;
  /** Called once, when the person has chosen. */
  onCommit: (color: string) => void;
}

/** A swatch that opens the system's colour chooser. */
export function ColorInput({ label, value, onCommit }: ColorInputProps) {
  const input = useRef<HTMLInputElement>(null);
  const [tried, setTried] = useState<string | null>(null);
  const choose = useEffectEvent((color: string) => {
    setTried(null);
    onCommit(color);
  });

  // React's change event comes with every move inside the chooser.
  useEffect(() => {
    const element = input.current as HTMLInputElement;
    const chosen = () => choose(element.value);
    element.addEventListener('change', chosen);
    return () => element.removeEventListener('change', chosen);
  }, []);

  return (
    <input
      ref={input}
      type="color"
      aria-label={label}
      className="color-input"
      value={tried ?? value}
      onChange={(event) => setTried(event.target.value === value ? null : event.target.value)}
    />
  );
}
