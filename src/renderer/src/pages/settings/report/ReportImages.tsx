import { MAX_REPORT_IMAGES } from '@shared/support';
import { ImagePlus } from 'lucide-react';
import { useEffect, useState } from 'react';
import { Button } from '@/components/ui/Button';
import type { AttachedImage } from '@/stores/reportDraft';
import type { Report } from './useReport';

export function ReportImages({ draft, edit, attach }: Pick<Report, 'draft' | 'edit' | 'attach'>) {
  const { images } = draft;
  return (
    <section aria-label="Report images" className="report-images">
      <h2>
        Screenshots or photos ({images.length}/{MAX_REPORT_IMAGES})
      </h2>
      <p className="report-aside">
        Choose files or paste an image here. PNG, JPEG or WebP, up to 5 MB each. Images are resized to at most
        2400 px and saved as JPEG without original metadata. Check pictures for private information before
        sharing.
      </p>
      <label className="button button-secondary report-chooser">
        <ImagePlus aria-hidden="true" /> Choose images…
        <input
          type="file"
          multiple
          accept="image/png,image/jpeg,image/webp"
          aria-label="Attach report images"
          className="visually-hidden"
          onChange={async ({ target }) => {
            await attach([...(target.files ?? [])]);
            // The same file can be chosen again.
            target.value = '';
          }}
        />
      </label>
      {images.length > 0 && (
        <ul className="report-thumbnails">
          {images.map((image, place) => (
            <li key={image.id}>
              <Thumbnail bytes={image.bytes} />
              <span>Image {place + 1}</span>
              <Button
                variant="ghost"
                aria-label={`Remove image ${place + 1}`}
                onClick={() => edit({ images: images.toSpliced(place, 1) })}
              >
                Remove
              </Button>
            </li>
          ))}
        </ul>
      )}
    </section>
  );
}

function Thumbnail({ bytes }: Pick<AttachedImage, 'bytes'>) {
  const [address, setAddress] = useState<string>();
  useEffect(() => {
    const made = URL.createObjectURL(new Blob([bytes], { type: 'image/jpeg' }));
    setAddress(made);
    return () => URL.revokeObjectURL(made);
  }, [bytes]);
  return <img src={address} alt="Attached screenshot" />;
}
