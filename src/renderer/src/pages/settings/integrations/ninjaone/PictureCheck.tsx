import { lacksOrganization, type NinjaSettings } from '@shared/publish/ninjaone';
import { useState } from 'react';
import { toast } from '@/components/dialogs';
import { Button } from '@/components/ui/Button';
import { Spinner } from '@/components/ui/Spinner';
import { attempt } from '@/lib/actions';
import { Row } from '../../layout';
import { saveNinja } from './saveNinja';

const FINDINGS = {
  kept: <span className="integration-good">NinjaOne keeps screenshots inside articles.</span>,
  dropped: (
    <span className="integration-warning">
      NinjaOne’s API can’t place screenshots in articles, so articles go up as text. PDF and Word include
      them.
    </span>
  ),
  unknown:
    'Publish a test article to see whether NinjaOne shows screenshots in articles (it’s deleted right away).',
};

const TESTED = 'Test article published and removed';

export function PictureCheck({ settings }: { settings: NinjaSettings }) {
  const [running, setRunning] = useState(false);
  const asArticle = settings.format === 'article';

  async function check(): Promise<void> {
    setRunning(true);
    const finding = await attempt(() => api.ninjaone.check());
    if (finding === 'kept') toast(`${TESTED}: screenshots stay in articles`);
    if (finding === 'dropped') {
      if (asArticle) saveNinja({ format: 'pdf' });
      toast(
        `${TESTED}: NinjaOne dropped the screenshot.${asArticle ? ' Upload as is now PDF.' : ''}`,
        'error',
      );
    }
    setRunning(false);
  }

  return (
    <Row title="Screenshots in articles" description={FINDINGS[settings.images]}>
      {settings.images === 'dropped' && asArticle && (
        <Button onClick={() => saveNinja({ format: 'pdf' })}>Use PDF</Button>
      )}
      <Button disabled={running || lacksOrganization(settings)} onClick={check}>
        {running && <Spinner />}
        Test publish
      </Button>
    </Row>
  );
}
