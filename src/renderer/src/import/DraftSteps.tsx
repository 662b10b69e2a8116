import type { ImportedImage } from '@shared/docimport/document';
import { type DraftStep, stepNumbers } from '@shared/docimport/draft';
import { useEffect, useState } from 'react';
import { Pill } from '@/components/ui/Pill';
import { plural } from '@/lib/format';
import { blobOf } from './readers/pictures';

function useAddresses(images: ImportedImage[]): string[] {
  const [addresses, setAddresses] = useState<string[]>([]);
  useEffect(() => {
    const made = images.map(({ bytes, mime }) => URL.createObjectURL(blobOf(bytes, mime)));
    setAddresses(made);
    return () => made.forEach(URL.revokeObjectURL);
  }, [images]);
  return addresses;
}

export function DraftSteps({ steps, images }: { steps: DraftStep[]; images: ImportedImage[] }) {
  const addresses = useAddresses(images);
  const numbers = stepNumbers(steps);
  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard has to be able to scroll it
    <ol aria-label="Steps found" tabIndex={0} className="doc-import-steps">
      {steps.map(({ title, image, depth, section, notes }, index) => (
        <li key={index} data-substep={depth > 0 || undefined} data-section={section || undefined}>
          <span className="doc-import-number">{numbers[index]}</span>
          {image !== null && <img src={addresses[image]} alt="" width={64} height={40} loading="lazy" />}
          <span className="doc-import-title">{title || <em>Untitled step</em>}</span>
          {notes.length > 0 && <Pill tone="attention">{plural(notes.length, 'note')}</Pill>}
          {section && <Pill tone="neutral">Section</Pill>}
        </li>
      ))}
    </ol>
  );
}
