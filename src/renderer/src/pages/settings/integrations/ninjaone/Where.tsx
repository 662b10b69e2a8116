import {
  baseFolder,
  folderParts,
  folderText,
  lacksOrganization,
  type NinjaSettings,
  settingsWhere,
} from '@shared/publish/ninjaone';
import { FolderOpen } from 'lucide-react';
import { useState } from 'react';
import { Button } from '@/components/ui/Button';
import { Choice } from '@/components/ui/Choice';
import { DestinationPicker } from '@/export/publish/DestinationPicker';
import { FORMATS } from '@/export/publish/labels';
import { useSettings } from '@/stores/settings';
import { Row } from '../../layout';
import { ToggleRow } from '../../ToggleRow';
import { TextField } from '../fields';
import { FolderBrowser } from './FolderBrowser';
import { PictureCheck } from './PictureCheck';
import { ScreenshotReport } from './ScreenshotReport';
import { saveNinja } from './saveNinja';

const BASES = [
  { value: 'global', label: 'Global' },
  { value: 'organization', label: 'One organization' },
] as const;

const FORMAT_HELP = {
  article:
    'A NinjaOne article with headings and notes, editable in NinjaOne. Text only: NinjaOne’s API can’t place screenshots in articles.',
  pdf: 'The guide as a PDF in your document design, stored as a file article.',
  docx: 'The guide as a Word document in your design, stored as a file article.',
};

function baseText({ kb, organizationId, organizationName }: NinjaSettings): string {
  if (kb === 'global') return 'Guides go to the global knowledge base, for every organization.';
  if (!organizationId) return 'Choose the organization.';
  return `Guides go to ${organizationName || 'the chosen organization'}. Organization ID: ${organizationId}.`;
}

function KnowledgeBaseRow({ settings }: { settings: NinjaSettings }) {
  const [picking, setPicking] = useState(false);
  const { kb, organizationId } = settings;
  const closedLabel = organizationId ? 'Change…' : 'Choose…';
  return (
    <>
      <Row title="Knowledge base" description={baseText(settings)}>
        <Choice
          label="Knowledge base"
          value={kb}
          options={BASES}
          onChange={(chosen) => {
            saveNinja({ kb: chosen });
            setPicking(chosen === 'organization' && !organizationId);
          }}
        />
        {kb === 'organization' && (
          <Button onClick={() => setPicking(!picking)}>{picking ? 'Done' : closedLabel}</Button>
        )}
      </Row>
      {picking && (
        <div className="integration-opened">
          <DestinationPicker
            target="ninjaone"
            onPick={({ id, title }) => {
              const number = Number(/^org:(\d+)$/.exec(id)?.[1]);
              saveNinja(
                number
                  ? { kb: 'organization', organizationId: number, organizationName: title }
                  : { kb: 'global' },
              );
              setPicking(false);
            }}
          />
        </div>
      )}
    </>
  );
}

function FolderRow({ settings }: { settings: NinjaSettings }) {
  const [browsing, setBrowsing] = useState(false);
  const { folder } = settings;
  return (
    <>
      <Row
        title="Folder"
        description={`Created if it isn’t there yet.${folder.trim() ? '' : ' Empty puts guides at the top level.'}`}
      >
        <TextField
          label="NinjaOne folder"
          placeholder="Top level"
          className="settings-box"
          value={folder}
          onChange={(text) => saveNinja({ folder: folderText(folderParts(text)), clickedFolder: [] })}
        />
        <Button onClick={() => setBrowsing(!browsing)}>
          <FolderOpen aria-hidden="true" />
          {browsing ? 'Done' : 'Browse…'}
        </Button>
      </Row>
      {browsing && (
        <div className="integration-opened">
          <FolderBrowser
            where={settingsWhere(settings)}
            start={baseFolder(settings)}
            onPick={(path) => {
              saveNinja({ folder: folderText(path), clickedFolder: path });
              setBrowsing(false);
            }}
          />
        </div>
      )}
    </>
  );
}

/** The rows that say where guides go in NinjaOne, and as what. */
export function Where() {
  const settings = useSettings(({ settings }) => settings.publish.ninjaone);
  return (
    <>
      <KnowledgeBaseRow settings={settings} />
      <FolderRow settings={settings} />
      <ToggleRow
        title="Keep your Dovra folders"
        description="A guide in Finance › Expenses goes into the same folders inside the one above."
        checked={settings.mirrorFolders}
        onChange={(mirrorFolders) => saveNinja({ mirrorFolders })}
      />
      <Row title="Upload as" description={FORMAT_HELP[settings.format]}>
        <Choice
          label="Upload as"
          value={settings.format}
          options={FORMATS}
          onChange={(format) => saveNinja({ format })}
        />
      </Row>
      <PictureCheck settings={settings} />
      <ScreenshotReport disabled={lacksOrganization(settings)} />
    </>
  );
}
