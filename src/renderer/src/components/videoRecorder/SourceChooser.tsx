import { AppWindow, Monitor, RefreshCw } from 'lucide-react';
import { Button } from '@/components/ui/Button';
import { Checkbox } from '@/components/ui/Checkbox';
import type { RecorderProps } from './recorderSession';

const TABS = [
  { kind: 'screen', label: 'Screens', Icon: Monitor },
  { kind: 'window', label: 'Windows', Icon: AppWindow },
] as const;

export function SourceChooser({ state, session }: RecorderProps) {
  const { tab, selected, loading, mic } = state;
  const sources = state.sources.filter(({ kind }) => kind === tab);
  return (
    <>
      <p>Choose what to record. Your video stays on this computer until you save it.</p>
      <div className="recorder-tabs">
        {TABS.map(({ kind, label, Icon }) => (
          <Button key={kind} aria-pressed={kind === tab} onClick={() => session.set({ tab: kind })}>
            <Icon aria-hidden="true" />
            {label}
          </Button>
        ))}
        <Button variant="ghost" disabled={loading} onClick={() => session.refresh()}>
          <RefreshCw aria-hidden="true" />
          Refresh
        </Button>
      </div>
      <fieldset aria-label="Recording sources" className="recorder-sources">
        {sources.map(({ id, name, thumbnail }) => (
          <button
            key={id}
            type="button"
            className="recorder-source"
            aria-pressed={id === selected}
            data-tooltip={name}
            onClick={() => session.set({ selected: id })}
          >
            <span className="recorder-thumbnail">{thumbnail && <img src={thumbnail} alt="" />}</span>
            <span className="recorder-source-name">{name}</span>
          </button>
        ))}
        {sources.length === 0 && (
          <p role="status" className="recorder-no-sources">
            {loading ? 'Finding screens and windows…' : 'No sources found. Open a window, then refresh.'}
          </p>
        )}
      </fieldset>
      <Checkbox checked={mic} onChange={(mic) => session.set({ mic })}>
        Record microphone
      </Checkbox>
      <p className="recorder-note">
        Up to 1080p at 30 fps. System audio is not included. Unsaved drafts can be recovered locally for 7
        days. Screen recordings capture everything visible; guide screenshot redactions do not apply.
      </p>
    </>
  );
}
