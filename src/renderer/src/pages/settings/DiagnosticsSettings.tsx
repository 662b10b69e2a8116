import type { NativeMonitor, NativeStatus } from '@shared/capture/native';
import { useEffect, useState } from 'react';
import { recordReportError } from '@/lib/reportErrors';
import { Inspector } from './diagnostics/Inspector';
import { Monitors } from './diagnostics/Monitors';
import { TestCapture } from './diagnostics/TestCapture';
import { Card, PageHeader } from './layout';
import './diagnostics/diagnostics.css';

/** Shows what the capture module finds, for when a capture misses something. */
export function DiagnosticsSettings() {
  const [status, setStatus] = useState<NativeStatus>();
  const [monitors, setMonitors] = useState<NativeMonitor[]>([]);

  useEffect(() => {
    const look = async () => {
      const answer = await api.native.status();
      setStatus(answer);
      if (answer.available) setMonitors(await api.native.monitors());
    };
    look().catch((error) => recordReportError('Diagnostics', error));
  }, []);

  if (!status) return null;
  return (
    <>
      <PageHeader
        title="Diagnostics"
        description="What Dovra’s capture module sees on this PC. Useful when a capture or Guide Me doesn’t find the right control."
      />
      <Card title="Native capture module">
        <p className={`diagnostics-body ${status.available ? 'diagnostics-good' : 'diagnostics-bad'}`}>
          {status.available ? `Loaded from ${status.path}` : `Not available: ${status.error}`}
        </p>
      </Card>
      {status.available && (
        <>
          <Monitors monitors={monitors} />
          <Inspector />
          <TestCapture monitors={monitors} />
        </>
      )}
    </>
  );
}
