import type { MonitorShot, NativeMonitor } from '@shared/capture/native';
import { Camera } from 'lucide-react';
import { useState } from 'react';
import { Button } from '@/components/ui/Button';
import { attempt } from '@/lib/actions';
import { Card } from '../layout';
import { SelectField } from '../SelectField';

/** Takes one picture of a monitor, to see that it can. */
export function TestCapture({ monitors }: { monitors: NativeMonitor[] }) {
  const [chosen, setChosen] = useState<string>();
  const [shot, setShot] = useState<MonitorShot>();
  const [capturing, setCapturing] = useState(false);
  const monitor = chosen ?? monitors[0]?.id ?? '';

  const capture = async () => {
    setCapturing(true);
    const answer = await attempt(() => api.native.captureMonitor(monitor));
    setCapturing(false);
    if (answer) setShot(answer);
  };

  return (
    <Card title="Screen capture">
      <div className="diagnostics-body">
        <div className="diagnostics-action">
          <SelectField
            label="Monitor to capture"
            className="diagnostics-monitor"
            value={monitor}
            options={monitors.map(({ id, bounds }) => [id, `${id} (${bounds.width}×${bounds.height})`])}
            onChange={setChosen}
          />
          <Button disabled={capturing || !monitor} onClick={capture}>
            <Camera /> {capturing ? 'Capturing…' : 'Capture'}
          </Button>
        </div>
        {shot && (
          <figure className="diagnostics-shot">
            <img src={shot.dataUrl} width={shot.width} height={shot.height} alt="Captured screen" />
            <figcaption>
              {shot.width}×{shot.height} px · captured and encoded in {shot.ms} ms
            </figcaption>
          </figure>
        )}
      </div>
    </Card>
  );
}
