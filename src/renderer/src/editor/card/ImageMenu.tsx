import { isBlur } from '@shared/annotations';
import type { Step } from '@shared/records';
import {
  Camera,
  Clipboard,
  Copy,
  Download,
  FileImage,
  Image,
  PenLine,
  ShieldCheck,
  ShieldOff,
  Text,
  Trash2,
  Undo2,
} from 'lucide-react';
import { useState } from 'react';
import { openImageEditor } from '@/annotate/store';
import { Menu, type MenuItem } from '@/components/ui/Menu';
import { copyAnnotatedImage, saveAnnotatedImage } from '@/export/annotatedImage';
import { attempt } from '@/lib/actions';
import { editorActions } from '../commands';
import { AltTextDialog } from './AltTextDialog';

interface ImageMenuProps {
  step: Step;
  /** The card's. */
  label: string;
}

export function ImageMenu({ step, label }: ImageMenuProps) {
  const [writingAlt, setWritingAlt] = useState(false);
  const { id, guideId, imagePath, originalImagePath, annotations, settings } = step;

  const removeBlurs: MenuItem = {
    label: 'Remove blurs',
    icon: <ShieldOff />,
    onSelect: () => editorActions.clearBlurs([id]),
  };
  const restore: MenuItem = {
    label: 'Restore original image',
    icon: <Undo2 />,
    onSelect: () => editorActions.restoreOriginalImage(id),
  };

  return (
    <>
      <Menu
        label="Image actions"
        trigger={<Image />}
        buttonClassName="step-picture-tool"
        items={[
          { label: 'Edit image…', icon: <PenLine />, hint: 'E', onSelect: () => openImageEditor(id) },
          {
            label: 'Alt text…',
            icon: <Text />,
            hint: settings.altText ? 'set' : undefined,
            onSelect: () => setWritingAlt(true),
          },
          '-',
          {
            label: 'Replace with screenshot',
            icon: <Camera />,
            onSelect: () => editorActions.replaceImage(id, 'screenshot'),
          },
          {
            label: 'Replace from clipboard',
            icon: <Clipboard />,
            onSelect: () => editorActions.replaceImage(id, 'clipboard'),
          },
          {
            label: 'Replace from file…',
            icon: <FileImage />,
            onSelect: () => editorActions.replaceImage(id, 'file'),
          },
          '-',
          {
            label: 'Find and blur sensitive info',
            icon: <ShieldCheck />,
            onSelect: () => editorActions.scan([id]),
          },
          ...(annotations.some(isBlur) ? [removeBlurs] : []),
          '-',
          {
            label: 'Copy image',
            icon: <Copy />,
            hint: 'with edits',
            onSelect: () => copyAnnotatedImage(guideId, id),
          },
          { label: 'Save image as…', icon: <Download />, onSelect: () => saveAnnotatedImage(guideId, id) },
          {
            label: 'Save original screenshot…',
            icon: <Download />,
            onSelect: () => attempt(() => api.steps.saveImageAs(id)),
          },
          ...(originalImagePath && originalImagePath !== imagePath ? [restore] : []),
          '-',
          {
            label: 'Remove image',
            icon: <Trash2 />,
            danger: true,
            onSelect: () => editorActions.removeImage(id),
          },
        ]}
      />
      {writingAlt && <AltTextDialog step={step} label={label} onClose={() => setWritingAlt(false)} />}
    </>
  );
}
