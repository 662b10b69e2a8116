import { fileName } from '@shared/fileName';
import { Download } from 'lucide-react';
import { toast } from '@/components/dialogs';
import { Menu } from '@/components/ui/Menu';
import { attempt } from '@/lib/actions';
import { goTo, routes } from '@/lib/routes';
import { useFolgeGuides } from '@/lib/useFolgeGuides';
import type { ImportRequest } from './GuideImport';

export function ImportMenu({ onImport }: { onImport: (request: ImportRequest) => void }) {
  const folgeFound = Boolean(useFolgeGuides());

  const chooseFiles = async () => {
    const paths = await attempt(() => api.transfer.chooseFiles());
    if (paths?.length) onImport(paths);
  };
  const chooseDocument = async () => {
    const path = await attempt(() => api.transfer.chooseDocument());
    if (path) onImport({ name: fileName(path), path });
  };
  const importFolge = () => {
    if (folgeFound) onImport('folge');
    else
      toast(
        'Folge’s library wasn’t found on this PC. Export guides from Folge as .flgg files instead.',
        'error',
      );
  };

  return (
    <Menu
      label="Import"
      buttonClassName="button button-secondary"
      trigger={
        <>
          <Download />
          Import
        </>
      }
      items={[
        { label: 'Guide files (.dovra, Folge .flgg)…', onSelect: chooseFiles },
        { label: 'Word, PDF or screen recording…', onSelect: chooseDocument },
        {
          label: folgeFound ? 'Everything from Folge on this PC…' : 'From Folge on this PC (not found)',
          onSelect: importFolge,
        },
        '-',
        { label: 'Restore from a backup…', onSelect: () => goTo(routes.settings('backups')) },
      ]}
    />
  );
}
