import type { NativeWindow, ProbeResult } from '@shared/capture/native';
import { Crosshair } from 'lucide-react';
import { type ReactNode, useEffect, useState } from 'react';
import { Button } from '@/components/ui/Button';
import { attempt } from '@/lib/actions';
import { Card } from '../layout';
import { fmtRect, fmtScale } from './format';

/** Long enough to bring the pointer into another program. */
const PROBE_DELAY_S = 3;

/** Tells what lies under the pointer after a countdown. */
export function Inspector() {
  const [countdown, setCountdown] = useState(0);
  const [found, setFound] = useState<ProbeResult>();

  useEffect(() => {
    if (!countdown) return;
    const second = setTimeout(() => setCountdown(countdown - 1), 1000);
    return () => clearTimeout(second);
  }, [countdown]);

  const inspect = async () => {
    setFound(undefined);
    setCountdown(PROBE_DELAY_S);
    const answer = await attempt(() => api.native.probe(PROBE_DELAY_S * 1000));
    setCountdown(0);
    if (answer) setFound(answer);
  };

  return (
    <Card title="What's under the cursor">
      <div className="diagnostics-body">
        <div className="diagnostics-action">
          <Button disabled={countdown > 0} onClick={inspect}>
            <Crosshair />
            {countdown ? `Point at something… ${countdown}` : `Inspect in ${PROBE_DELAY_S} s`}
          </Button>
          <span className="diagnostics-hint">
            Move the mouse over any app's button or field before the countdown ends.
          </span>
        </div>
        {found && <Findings {...found} />}
      </div>
    </Card>
  );
}

function Findings({ cursor, monitor, windowAtCursor, activeWindow, element, timings }: ProbeResult) {
  return (
    <dl className="diagnostics-items">
      <Item label="Cursor">
        ({cursor.x}, {cursor.y}) on {monitor.id} at {fmtScale(monitor.scaleFactor)}
      </Item>
      <Item label="Window">{windowText(windowAtCursor)}</Item>
      <Item label="Active window">{windowText(activeWindow)}</Item>
      <Item label="Element">
        {element ? (
          <>
            <b>{element.label || '(no name)'}</b> · {element.controlType}
            {element.frameworkId && ` · ${element.frameworkId}`}
            {element.isPassword && ' · password field'}
          </>
        ) : (
          '—'
        )}
      </Item>
      {element && <Item label="Automation id">{element.automationId || '—'}</Item>}
      {element && <Item label="Element bounds">{fmtRect(element.bounds)}</Item>}
      <Item label="Lookup time">
        window {timings.window} ms · element {timings.element} ms
      </Item>
    </dl>
  );
}

function windowText(window: NativeWindow | null): string {
  return window ? `${window.title || '(untitled)'} — ${window.processName}` : '—';
}

function Item({ label, children }: { label: string; children: ReactNode }) {
  return (
    <div>
      <dt>{label}</dt>
      <dd>{children}</dd>
    </div>
  );
}
