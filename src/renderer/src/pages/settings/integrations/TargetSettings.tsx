import type { PublishSettings } from '@shared/publish';
import { saveSettings } from '@/lib/saveSettings';
import { useSettings } from '@/stores/settings';
import { Row } from '../layout';
import { SelectField } from '../SelectField';
import { ParentRow, TextField } from './fields';

type Target = 'notion' | 'confluence' | 'wordpress';

const TYPES = [
  ['page', 'Page'],
  ['post', 'Post'],
] as const;
const STATUSES = [
  ['draft', 'Draft'],
  ['publish', 'Published'],
] as const;

/** Answers a function that binds a control to one of the target's settings. */
function useFields<T extends Target>(target: T) {
  const values = useSettings(({ settings }) => settings.publish[target]);
  return <K extends keyof PublishSettings[T]>(key: K) => ({
    value: values[key],
    onChange: (value: PublishSettings[T][K]) => saveSettings({ publish: { [target]: { [key]: value } } }),
  });
}

function NotionRows({ saved }: { saved: boolean }) {
  const field = useFields('notion');
  return (
    <ParentRow
      target="notion"
      title="Parent page"
      description="New guides are published under this page. Paste its link, or choose one shared with the integration."
      canPick={saved}
      {...field('parentId')}
    />
  );
}

function ConfluenceRows({ saved }: { saved: boolean }) {
  const field = useFields('confluence');
  const spaceKey = field('spaceKey');
  return (
    <>
      <Row title="Site address">
        <TextField label="Confluence site" placeholder="https://your-team.atlassian.net" {...field('site')} />
      </Row>
      <Row title="Email" description="The email you sign in to Atlassian with.">
        <TextField label="Confluence email" placeholder="you@example.com" {...field('email')} />
      </Row>
      <Row title="Space key" description="Shown in the space’s address, e.g. OPS.">
        <TextField
          label="Confluence space key"
          placeholder="OPS"
          className="settings-box-narrow"
          value={spaceKey.value}
          onChange={(key) => spaceKey.onChange(key.toUpperCase())}
        />
      </Row>
      <ParentRow
        target="confluence"
        title="Parent page (optional)"
        description="Page id to publish under; empty puts guides at the top of the space."
        canPick={saved && spaceKey.value !== ''}
        {...field('parentId')}
      />
    </>
  );
}

function WordpressRows({ saved }: { saved: boolean }) {
  const field = useFields('wordpress');
  return (
    <>
      <Row title="Site address">
        <TextField label="WordPress site" placeholder="https://example.com" {...field('site')} />
      </Row>
      <Row title="Username">
        <TextField label="WordPress username" {...field('user')} />
      </Row>
      <Row title="Publish as">
        <SelectField
          label="WordPress content type"
          className="settings-box-narrow"
          options={TYPES}
          {...field('type')}
        />
        <SelectField
          label="WordPress status"
          className="settings-box-narrow"
          options={STATUSES}
          {...field('status')}
        />
      </Row>
      {field('type').value === 'page' && (
        <ParentRow
          target="wordpress"
          title="Parent page (optional)"
          canPick={saved && field('site').value !== ''}
          {...field('parentId')}
        />
      )}
    </>
  );
}

const ROWS = { notion: NotionRows, confluence: ConfluenceRows, wordpress: WordpressRows };

export function TargetSettings({ target, saved }: { target: Target; saved: boolean }) {
  const Rows = ROWS[target];
  return <Rows saved={saved} />;
}
