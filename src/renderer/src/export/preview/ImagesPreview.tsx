import type { ExportStep } from '@shared/export/document';
import type { ExportFormat } from '@shared/export/options';
import { useMemo, useRef, useState } from 'react';
import { Button } from '@/components/ui/Button';
import type { ExportBuild } from '../pipeline';
import './imagesPreview.css';

const videoCaption = ({ number, title }: ExportStep) => (number ? `${number}. ${title}` : title);

/** The exported screenshots as cards; a click enlarges one. */
export function ImagesPreview({ build, format }: { build: ExportBuild; format: ExportFormat }) {
  const [enlarged, setEnlarged] = useState<string | null>(null);
  const opener = useRef<HTMLElement>(null);
  const cards = useMemo(
    () =>
      build.doc.steps.flatMap((step) =>
        step.image ? [{ step, ...step.image, src: build.imageSrc(step.image) }] : [],
      ),
    [build],
  );
  const close = () => {
    setEnlarged(null);
    // The grid is inert until the next render.
    requestAnimationFrame(() => opener.current?.focus());
  };

  return (
    <>
      <section aria-label="Images preview" className="images-preview" inert={enlarged !== null}>
        {cards.map(({ step, name, width, height, src }) => (
          <figure key={step.id}>
            <button
              type="button"
              aria-label={`Enlarge ${step.title || name}`}
              onClick={({ currentTarget }) => {
                opener.current = currentTarget;
                setEnlarged(src);
              }}
            >
              <img src={src} alt={step.alt} />
            </button>
            <p>
              {width} × {height} px
            </p>
            <figcaption>{format === 'video' ? videoCaption(step) : name.replace(/^images\//, '')}</figcaption>
          </figure>
        ))}
      </section>
      {enlarged && (
        // biome-ignore lint/a11y/noStaticElementInteractions: it watches over what is inside
        <div
          className="images-preview-enlarged"
          tabIndex={-1}
          onKeyDown={(event) => {
            if (event.key !== 'Escape') return;
            // The dialog behind would close as well.
            event.stopPropagation();
            close();
          }}
        >
          <Button autoFocus onClick={close}>
            Close image
          </Button>
          {/* biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard has to reach it to scroll it */}
          <div tabIndex={0}>
            <img src={enlarged} alt="Enlarged export screenshot" />
          </div>
        </div>
      )}
    </>
  );
}
