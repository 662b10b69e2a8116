import type { ExportOptions } from '@shared/export/options';
import type { DestinationOption, PublishResult, PublishTarget } from '@shared/publish';
import type { NinjaArticleStyle, NinjaDocumentSelection, NinjaFormat } from '@shared/publish/ninjaone';
import type { Guide } from '@shared/records';
import { type RefObject, useState } from 'react';
import { toast } from '@/components/dialogs';
import { errorMessage } from '@/lib/errorMessage';
import { recordReportError } from '@/lib/reportErrors';
import { useSettings } from '@/stores/settings';
import { ExportCancelled } from '../cancelled';
import { publishGuide } from './publishGuide';

interface FormState {
  title: string;
  /** The recorded page to leave alone. One that is recorded after that choice is updated. */
  besidePageId: string | null;
  numbering: boolean;
  intro: boolean;
  parent: DestinationOption | null;
  format: NinjaFormat;
  articleStyle: NinjaArticleStyle;
  /** The NinjaOne document picker is open. */
  browsing: boolean;
  replacement: NinjaDocumentSelection | null;
  /** What the fields held before the first choice of a document to replace. */
  own: Pick<FormState, 'title' | 'format' | 'parent'> | null;
  confirmed: boolean;
  /** The progress text while publishing. */
  busy: string | null;
  done: PublishResult | null;
  failure: string | null;
}

const ADVICE =
  'Your options are kept. A connection error can happen after a page is created: check the destination before publishing again.';

/**
 * The choices of one publication, and its run, which `running` cancels. `afterRun` reloads the guide and the status.
 */
export function usePublishForm(
  guide: Guide,
  target: PublishTarget | null,
  afterRun: () => Promise<void>,
  running: RefObject<AbortController | null>,
) {
  const { ninjaone } = useSettings(({ settings }) => settings.publish);
  const [state, setState] = useState<FormState>({
    title: guide.title,
    besidePageId: null,
    numbering: true,
    intro: true,
    parent: null,
    format: guide.settings.published.ninjaone?.format ?? ninjaone.format,
    articleStyle: ninjaone.articleStyle,
    browsing: false,
    replacement: null,
    own: null,
    confirmed: false,
    busy: null,
    done: null,
    failure: null,
  });
  const set = (patch: Partial<FormState>) => setState((now) => ({ ...now, ...patch }));
  const { title, numbering, intro, parent, format, articleStyle, replacement } = state;
  const previous = target ? guide.settings.published[target] : undefined;
  const effectiveMode = replacement || (previous && previous.id !== state.besidePageId) ? 'update' : 'new';
  const upload = target === 'ninjaone' ? format : 'article';
  const textOnly = target === 'ninjaone' && upload === 'article' && ninjaone.images !== 'kept';

  async function publish(exportOptions?: ExportOptions): Promise<void> {
    if (!target) return;
    running.current = new AbortController();
    set({ done: null, failure: null, busy: textOnly ? 'Preparing article…' : 'Preparing screenshots…' });
    try {
      const done = await publishGuide(guide.id, target, {
        title,
        mode: replacement ? 'update' : undefined,
        besidePageId: state.besidePageId,
        replaceToken: replacement?.token,
        parentId: parent?.id,
        parentName: parent?.title,
        numbering,
        intro,
        exportOptions,
        articleStyle,
        format: upload,
        onProgress: (busy) => set({ busy }),
        signal: running.current.signal,
      });
      // The next press updates the page that was just made, which has this name and format from now on.
      setState((now) => ({
        ...now,
        done,
        besidePageId: null,
        own: now.own && { ...now.own, title, format },
      }));
      toast(done.updated ? 'Page updated' : 'Published');
      if (done.warning) toast(done.warning, 'error');
    } catch (error) {
      if (!(error instanceof ExportCancelled)) {
        recordReportError('Publishing', error);
        set({ failure: `${errorMessage(error).replace(/(?<![.!?])$/, '.')} ${ADVICE}` });
      }
    }
    await afterRun();
    set({ busy: null });
  }

  function replace(selection: NinjaDocumentSelection, where: DestinationOption): void {
    const fileFormat = /\.docx$/i.test(selection.title) ? 'docx' : 'pdf';
    setState((now) => ({
      ...now,
      own: now.own ?? { title: now.title, format: now.format, parent: now.parent },
      replacement: selection,
      confirmed: false,
      besidePageId: null,
      parent: where,
      title: selection.title.replace(/\.(?:pdf|docx|ninja)$/i, ''),
      format: selection.native ? 'article' : fileFormat,
      browsing: false,
      failure: null,
      done: null,
    }));
  }

  function cancelReplacement(): void {
    set({ ...state.own, own: null, replacement: null, confirmed: false, done: null });
  }

  return { ...state, previous, effectiveMode, upload, textOnly, set, publish, replace, cancelReplacement };
}

export type PublishForm = ReturnType<typeof usePublishForm>;
