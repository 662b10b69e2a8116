import { safeImage } from '@shared/export/safeValues';
import { useLayoutEffect, useMemo, useRef } from 'react';
import { FileButton } from '@/components/ui/FileButton';
import { ClearButton } from './ClearButton';
import type { ControlProps } from './inputs';
import { PICTURE_TYPES, readPicture } from './readPicture';

export function PictureButton({
  label,
  value,
  onChange,
  maxSide,
}: ControlProps<string> & { maxSide?: number }) {
  const thumbnail = useMemo(() => safeImage(value), [value]);
  // Reading takes time; an older callback would bring back the text that stood beside the picture then.
  const latest = useRef(onChange);
  useLayoutEffect(() => {
    latest.current = onChange;
  });
  const pick = async (file: File) => {
    const picture = await readPicture(file, maxSide).catch(() => null);
    if (picture) latest.current(picture);
  };

  return (
    <span className="designer-picture">
      {thumbnail && <img src={thumbnail} alt="" />}
      <FileButton label={label} accept={PICTURE_TYPES} className="designer-button" onPick={pick}>
        {value ? 'Change' : 'Add'}
      </FileButton>
      {value && <ClearButton label={`Remove ${label.toLowerCase()}`} onClear={() => onChange('')} />}
    </span>
  );
}
