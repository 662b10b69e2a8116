import { defaultSettings } from '@shared/settings';
import { FileText, FolderOpen } from 'lucide-react';
import { useEffect, useState } from 'react';
import { confirm, toast } from '@/components/dialogs';
import { FolgeImportDialog } from '@/components/importDialog/FolgeImportDialog';
import { Button } from '@/components/ui/Button';
import { attempt } from '@/lib/actions';
import { plural } from '@/lib/format';
import { recordReportError } from '@/lib/reportErrors';
import { useFolgeGuides } from '@/lib/useFolgeGuides';
import { useSettings } from '@/stores/settings';
import { Card, PageHeader, Row } from './layout';
import { UpdatesCard } from './UpdatesCard';
import './dataSettings.css';

async function restoreDefaults(): Promise<void> {
  const answer = await confirm({
    title: 'Restore default settings?',
    message:
      'General, capturing, privacy and hotkey settings go back to how Dovra ships. Your guides, designs, placeholders, presets and AI setup stay as they are.',
    confirmText: 'Restore defaults',
    danger: true,
  });
  if (!answer) return;
  const { general, capture, hotkeys } = defaultSettings;
  await attempt(async () => {
    await useSettings.getState().update({ general, capture, hotkeys });
    toast('Default settings restored');
  });
}

/** Without a count it is still being looked for. */
function folgeText(guides: number | undefined): string {
  if (guides === undefined) return 'Looking for Folge on this PC…';
  if (guides === 0)
    return 'Folge’s library wasn’t found on this PC. In Folge, export guides as .flgg files, then use Import → Guide files in the library.';
  return `Folge is on this PC with ${plural(guides, 'guide')}. Bring them over and they keep their folders.`;
}

export function DataSettings() {
  const [version, setVersion] = useState('');
  const [guides, setGuides] = useState<number>();
  const folgeGuides = useFolgeGuides();
  const [importing, setImporting] = useState(false);

  useEffect(() => {
    const missing = (error: unknown) => recordReportError('Data settings', error);
    api.app.version().then(setVersion, missing);
    api.guides.list().then((list) => setGuides(list.length), missing);
  }, []);

  const count = guides === undefined ? '' : ` ${plural(guides, 'guide')} in the library.`;
  return (
    <>
      <PageHeader title="Data & about" description="Where your work is stored, and this copy of Dovra." />
      <Card title="Your data">
        <Row
          title="Data folder"
          description={`Your database, screenshots and settings, on this PC only.${count}`}
        >
          <Button onClick={() => attempt(() => api.app.openDataFolder())}>
            <FolderOpen /> Open folder
          </Button>
        </Row>
        <Row title="Import from Folge" description={folgeText(folgeGuides)}>
          {Boolean(folgeGuides) && <Button onClick={() => setImporting(true)}>Import…</Button>}
        </Row>
        <Row
          title="Restore default settings"
          description="Resets general, capturing, privacy and hotkey settings. Nothing else changes."
        >
          <Button onClick={restoreDefaults}>Restore…</Button>
        </Row>
      </Card>
      <UpdatesCard />
      <Card title="About">
        <Row title="Dovra" description="Step-by-step guides from your clicks.">
          <span className="data-version">Version {version}</span>
        </Row>
        <Row
          title="Third-party notices"
          description="Open-source software Dovra is built with, and its licenses."
        >
          <Button onClick={() => attempt(() => api.app.openNotices())}>
            <FileText /> Open
          </Button>
        </Row>
      </Card>
      {importing && <FolgeImportDialog folderId={null} onClose={() => setImporting(false)} />}
    </>
  );
}
