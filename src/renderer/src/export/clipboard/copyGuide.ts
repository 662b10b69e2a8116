import { activeBrand, brandOptions } from '@shared/brand';
import { renderClipboardHtml } from '@shared/export/clipboard/clipboardHtml';
import { renderClipboardText } from '@shared/export/clipboard/clipboardText';
import { renderMarkdown } from '@shared/export/markdown';
import type { ExportOptions } from '@shared/export/options';
import { useSettings } from '@/stores/settings';
import { buildExport } from '../pipeline';
import { waitForScansWithToast } from '../waitForScans';

export type CopyMode = 'rich' | 'text' | 'markdown';

/** Puts a guide on the clipboard; returns how many numbered steps and pictures went along. */
export async function copyGuide(guideId: string, mode: CopyMode): Promise<{ steps: number; images: number }> {
  const { settings } = useSettings.getState();
  const options: ExportOptions = {
    ...brandOptions(settings.export.last.html, activeBrand(settings.brand)),
    format: 'html',
    imageFormat: 'jpeg',
    jpegQuality: 0.85,
    imageMaxWidth: 1280,
  };
  const rich = mode === 'rich';
  // The pipeline would wait too, but a copy has no progress line to say why.
  if (rich) await waitForScansWithToast([guideId]);
  const { doc, imageSrc } = await buildExport(guideId, { options, settings, noImages: !rich });

  if (mode === 'markdown') {
    const bare = { ...options, toc: false, checkboxes: false };
    await api.export.copyRich('', renderMarkdown({ doc, options: bare, imageRef: () => '' }));
  } else {
    const input = { ...options, doc, imageSrc: rich ? imageSrc : null };
    await api.export.copyRich(renderClipboardHtml(input), renderClipboardText(input));
  }
  return {
    steps: doc.steps.filter(({ number }) => number).length,
    images: doc.steps.filter(({ image }) => image).length,
  };
}
