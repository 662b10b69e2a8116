import { LoaderCircle } from 'lucide-react';
import './spinner.css';

/** Something is under way; the text beside it says what. */
export function Spinner({ size }: { size?: number }) {
  return (
    <span aria-hidden="true" className="spinner">
      <LoaderCircle size={size} />
    </span>
  );
}
