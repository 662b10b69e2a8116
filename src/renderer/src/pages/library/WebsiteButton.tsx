import { Globe } from 'lucide-react';
import { useState } from 'react';
import { Button } from '@/components/ui/Button';
import { tooltip } from '@/components/ui/tooltip';
import { lazyNamed } from '@/lib/lazyNamed';
import { useLibrary } from '@/stores/library';

const SiteExportDialog = lazyNamed(() => import('@/export/site/SiteExportDialog'), 'SiteExportDialog');

const TIP =
  'A searchable help-center website from your guides: publish it to Dovra Cloud or save it to a folder';

export function WebsiteButton({ folderId }: { folderId: string | null }) {
  const selected = useLibrary((library) => library.selected);
  const [open, setOpen] = useState(false);
  return (
    <>
      <Button {...tooltip(TIP)} onClick={() => setOpen(true)}>
        <Globe />
        Website
      </Button>
      {open && <SiteExportDialog folderId={folderId} selected={selected} onClose={() => setOpen(false)} />}
    </>
  );
}
