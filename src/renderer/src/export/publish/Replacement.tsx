import type { DestinationOption } from '@shared/publish';
import { settingsWhere } from '@shared/publish/ninjaone';
import { Button } from '@/components/ui/Button';
import { Checkbox } from '@/components/ui/Checkbox';
import { LinkButton } from '@/components/ui/TextLink';
import { useSettings } from '@/stores/settings';
import { Note } from '../options/rows';
import { defaultParentLabel } from './labels';
import { NinjaDocumentPicker } from './NinjaDocumentPicker';
import type { PublishForm } from './usePublishForm';

/** Choosing and confirming an existing NinjaOne document to publish over. */
export function Replacement({ guideId, form }: { guideId: string; form: PublishForm }) {
  const settings = useSettings(({ settings }) => settings.publish);
  const { replacement, parent, previous, set } = form;

  if (form.browsing) {
    const start: DestinationOption = parent ?? {
      id: previous?.destination?.parentId ?? settingsWhere(settings.ninjaone),
      title: previous?.destination?.parentName || defaultParentLabel('ninjaone', settings),
    };
    return (
      <NinjaDocumentPicker
        guideId={guideId}
        initialWhere={start}
        onSelect={form.replace}
        onCancel={() => set({ browsing: false })}
      />
    );
  }
  return (
    <>
      <Button onClick={() => set({ browsing: true })}>
        {replacement ? 'Choose another document…' : 'Choose existing document…'}
      </Button>
      {replacement && (
        <section aria-label="Selected replacement" className="pick-box">
          <h4>Replace “{replacement.title}”</h4>
          <Note>
            {parent?.title} · {replacement.folderPath.replaceAll('|', ' › ') || 'Top level'} · ID{' '}
            {replacement.id}
          </Note>
          <Note>
            {replacement.native && form.upload === 'article'
              ? 'This updates the existing article and keeps its link.'
              : 'A new document replaces this one in the same folder. The original is archived after upload and can be restored in NinjaOne. Its link may change.'}
          </Note>
          <Checkbox checked={form.confirmed} onChange={(confirmed) => set({ confirmed })}>
            Replace this document with the guide shown in the preview.
          </Checkbox>
          <LinkButton onClick={form.cancelReplacement}>Cancel replacement</LinkButton>
        </section>
      )}
    </>
  );
}
