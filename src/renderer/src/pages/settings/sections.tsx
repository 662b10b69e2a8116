import {
  Activity,
  Braces,
  Cloud,
  DatabaseBackup,
  FileText,
  HardDrive,
  Keyboard,
  MessageSquareWarning,
  MousePointerClick,
  Palette,
  Plug,
  Shield,
  SlidersHorizontal,
  Sparkles,
} from 'lucide-react';
import type { ReactNode } from 'react';
import { lazyNamed } from '@/lib/lazyNamed';
import { AiSettings } from './ai/AiSettings';
import { BackupSettingsPage } from './BackupSettingsPage';
import { CaptureSettings } from './CaptureSettings';
import { DataSettings } from './DataSettings';
import { DiagnosticsSettings } from './DiagnosticsSettings';
import { GeneralSettings } from './GeneralSettings';
import { HotkeySettingsPage } from './HotkeySettingsPage';
import { PlaceholderSettings } from './PlaceholderSettings';
import { PrivacySettings } from './PrivacySettings';
import { ReportSettings } from './ReportSettings';
import { SyncSettingsPage } from './sync/SyncSettingsPage';

const BrandSettings = lazyNamed(() => import('./brand/BrandSettings'), 'BrandSettings');
const DocumentSettings = lazyNamed(() => import('./documents/DocumentSettings'), 'DocumentSettings');
const IntegrationsSettingsPage = lazyNamed(
  () => import('./integrations/IntegrationsSettingsPage'),
  'IntegrationsSettingsPage',
);

export interface SettingsSection {
  /** As the address and links name it. */
  id: string;
  label: string;
  icon: ReactNode;
  group: 'App' | 'Content' | 'Account';
  /** More words to find it by. */
  keywords: string;
  render: () => ReactNode;
}

/** In the order of the list. */
export const SECTIONS: readonly SettingsSection[] = [
  {
    id: 'general',
    label: 'General',
    icon: <SlidersHorizontal />,
    group: 'App',
    keywords: 'theme dark light appearance date format spellcheck spelling',
    render: () => <GeneralSettings />,
  },
  {
    id: 'capture',
    label: 'Capturing',
    icon: <MousePointerClick />,
    group: 'App',
    keywords:
      'click mode trigger key right click delay compatibility remote vm marker cursor screenshot titles typing type text region',
    render: () => <CaptureSettings />,
  },
  {
    id: 'privacy',
    label: 'Privacy',
    icon: <Shield />,
    group: 'App',
    keywords: 'blur redact sensitive email phone card password ocr app address url',
    render: () => <PrivacySettings />,
  },
  {
    id: 'hotkeys',
    label: 'Hotkeys',
    icon: <Keyboard />,
    group: 'App',
    keywords: 'shortcut keyboard keys start stop pause',
    render: () => <HotkeySettingsPage />,
  },
  {
    id: 'documents',
    label: 'Documents & export',
    icon: <FileText />,
    group: 'Content',
    keywords:
      'pdf word docx design template cover logo border header footer sop preview presets branding watermark',
    render: () => <DocumentSettings />,
  },
  {
    id: 'integrations',
    label: 'Integrations',
    icon: <Plug />,
    group: 'Content',
    keywords:
      'ninjaone ninja rmm documentation knowledge base kb notion confluence wordpress publish publishing upload wiki token password api client integration',
    render: () => <IntegrationsSettingsPage />,
  },
  {
    id: 'brand',
    label: 'Brand kit',
    icon: <Palette />,
    group: 'Content',
    keywords: 'logo color colour font brand company style theme',
    render: () => <BrandSettings />,
  },
  {
    id: 'placeholders',
    label: 'Placeholders',
    icon: <Braces />,
    group: 'Content',
    keywords: 'variables [[ ]] company date title',
    render: () => <PlaceholderSettings />,
  },
  {
    id: 'ai',
    label: 'AI',
    icon: <Sparkles />,
    group: 'Content',
    keywords:
      'openai anthropic claude ollama key model provider tone language dictation voice custom instructions prompt style terminology',
    render: () => <AiSettings />,
  },
  {
    id: 'sync',
    label: 'Cloud sync',
    icon: <Cloud />,
    group: 'Account',
    keywords: 'sync cloud another computer devices edit continue upload conflict dovra cloud',
    render: () => <SyncSettingsPage />,
  },
  {
    id: 'backups',
    label: 'Backups',
    icon: <DatabaseBackup />,
    group: 'Account',
    keywords: 'backup restore automatic schedule recover copy',
    render: () => <BackupSettingsPage />,
  },
  {
    id: 'data',
    label: 'Data & about',
    icon: <HardDrive />,
    group: 'Account',
    keywords: 'folder storage reset defaults version about',
    render: () => <DataSettings />,
  },
  {
    id: 'report',
    label: 'Submit error report',
    icon: <MessageSquareWarning />,
    group: 'Account',
    keywords: 'bug issue error report support feedback screenshot photo troubleshooting problem',
    render: () => <ReportSettings />,
  },
  {
    id: 'diagnostics',
    label: 'Diagnostics',
    icon: <Activity />,
    group: 'Account',
    keywords: 'monitors dpi native module ui automation inspect troubleshoot',
    render: () => <DiagnosticsSettings />,
  },
];

/** What older links call a section. */
const ALIASES: Readonly<Record<string, string>> = {
  application: 'general',
  capturing: 'capture',
  publishing: 'integrations',
};

/** The section of that id or older name; the first one when there is none. */
export function sectionFor(tab: string): SettingsSection {
  const id = ALIASES[tab] ?? tab;
  return SECTIONS.find((section) => section.id === id) ?? (SECTIONS[0] as SettingsSection);
}

/** The sections in which every word of the query occurs. */
export function findSections(query: string): SettingsSection[] {
  const words = query.toLowerCase().split(/\s+/);
  return SECTIONS.filter(({ label, keywords }) => {
    const text = `${label} ${keywords}`.toLowerCase();
    return words.every((word) => text.includes(word));
  });
}
