import type { ExportFormat } from '@shared/export/options';
import type { ComponentType, ReactNode } from 'react';
import { ContentSection } from './ContentSection';
import { CoverSection } from './CoverSection';
import { MarkdownSection, PackagingSection } from './fileSections';
import { GifSection } from './GifSection';
import { LookSection } from './LookSection';
import type { OptionsProps } from './rows';
import { ScreenshotsSection } from './ScreenshotsSection';
import { VideoSection } from './VideoSection';

const SECTIONS: Record<ExportFormat, ComponentType<OptionsProps>[]> = {
  pdf: [ScreenshotsSection],
  docx: [ScreenshotsSection],
  pptx: [ContentSection, CoverSection, ScreenshotsSection, LookSection],
  html: [ContentSection, CoverSection, ScreenshotsSection, LookSection],
  demo: [ContentSection, ScreenshotsSection, LookSection],
  video: [ContentSection, VideoSection, CoverSection, LookSection],
  gif: [ContentSection, GifSection, LookSection],
  markdown: [ContentSection, ScreenshotsSection, MarkdownSection],
  json: [ContentSection, ScreenshotsSection],
  images: [ScreenshotsSection, PackagingSection],
};

/** Whether the format is laid out by a page design. */
export const hasDesign = (format: ExportFormat) => format === 'pdf' || format === 'docx';

/** The option sections of the chosen format. */
export function OptionsPanel({ o, set, design }: OptionsProps & { design: ReactNode }) {
  return (
    <>
      {hasDesign(o.format) && design}
      {SECTIONS[o.format].map((Options, place) => (
        <Options key={`${o.format}-${place}`} o={o} set={set} />
      ))}
    </>
  );
}
