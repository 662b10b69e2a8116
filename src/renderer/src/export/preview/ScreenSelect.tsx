import { Select } from '@/components/ui/Select';

const SCREENS: [number, string][] = [
  [0, 'Desktop'],
  [768, 'Tablet (768 px)'],
  [390, 'Phone (390 px)'],
];

export interface ScreenChoice {
  /** The width at which web pages are shown; 0 is the pane's. */
  screen: number;
  onScreenChange: (width: number) => void;
}

export function ScreenSelect({ screen, onScreenChange }: ScreenChoice) {
  return (
    <>
      <span>Preview size</span>
      <Select
        aria-label="Preview device"
        className="document-preview-device"
        value={screen}
        onChange={(event) => onScreenChange(Number(event.target.value))}
      >
        {SCREENS.map(([width, text]) => (
          <option key={width} value={width}>
            {text}
          </option>
        ))}
      </Select>
    </>
  );
}
