import { isBlur } from '@shared/annotations';
import type { Step } from '@shared/records';
import { AppWindow, Globe, Keyboard, ShieldCheck } from 'lucide-react';
import { tooltip } from '@/components/ui/tooltip';
import { editorActions } from '../commands';
import { appName, href } from './captureFacts';

/** Where the step was captured and what is hidden on its screenshot. */
export function ContextRow({ step: { id, capture, annotations } }: { step: Step }) {
  const { app, window, url, typed } = capture ?? {};
  const blurs = annotations.filter(isBlur).length;
  if (!app && !url && !typed && blurs === 0) return null;
  return (
    <ul aria-label="Capture details" className="capture-details">
      {app && (
        <li className="capture-chip" {...tooltip(window ? `${window} (${app})` : app)}>
          <AppWindow aria-hidden="true" />
          <span>{appName(app)}</span>
        </li>
      )}
      {url && (
        <li>
          <a className="capture-chip" href={href(url)} target="_blank" rel="noreferrer" {...tooltip(url)}>
            <Globe aria-hidden="true" />
            <span>{url.replace(/^https?:\/\//, '')}</span>
          </a>
        </li>
      )}
      {typed && (
        <li className="capture-chip">
          <Keyboard aria-hidden="true" />
          <span>{typed.secret ? 'Password (not recorded)' : 'Typed text'}</span>
        </li>
      )}
      {blurs > 0 && (
        <li>
          <button
            type="button"
            className="capture-chip"
            {...tooltip('Remove blurs')}
            onClick={() => editorActions.clearBlurs([id])}
          >
            <ShieldCheck aria-hidden="true" />
            <span>{blurs} blurred</span>
          </button>
        </li>
      )}
    </ul>
  );
}
