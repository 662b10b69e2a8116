import type { CaptureArea } from '@shared/capture';
import type { PhysicalRect } from '@shared/geometry';
import { AppWindow, Crop, type LucideIcon, Monitor } from 'lucide-react';
import { useEffect, useId, useState } from 'react';
import { attempt } from '@/lib/actions';
import { useApiEvent } from '@/lib/useApiEvent';
import { useSettings } from '@/stores/settings';
import { Button } from '../ui/Button';
import { Modal } from '../ui/Modal';
import { hotkeyHints, triggerSummary } from './captureSummary';
import './captureSetupDialog.css';

const AREAS: readonly { area: CaptureArea; title: string; description: string; Icon: LucideIcon }[] = [
  { area: 'screen', title: 'Full screen', description: 'The whole monitor you click on.', Icon: Monitor },
  {
    area: 'window',
    title: 'Clicked window',
    description: 'Just the window you click in.',
    Icon: AppWindow,
  },
  { area: 'region', title: 'Selected region', description: 'A fixed area you choose now.', Icon: Crop },
];

interface CaptureSetupDialogProps {
  guideId: string;
  onClose: () => void;
}

/** Asks what a capture records, and starts it. */
export function CaptureSetupDialog({ guideId, onClose }: CaptureSetupDialogProps) {
  const { settings, load } = useSettings();
  const { capture, hotkeys } = settings;
  // Until the person chooses, what was captured last counts: the core may have noted that after this page loaded.
  const [chosenArea, setArea] = useState<CaptureArea | null>(null);
  const [pickedRegion, setRegion] = useState<PhysicalRect | null>(null);
  const [starting, setStarting] = useState(false);
  const area = chosenArea ?? capture.lastArea;
  const region = pickedRegion ?? capture.lastRegion;
  const hints = hotkeyHints(hotkeys);
  const group = useId();

  useEffect(() => {
    void attempt(load);
  }, [load]);

  // By the hotkey.
  useApiEvent('capture-state', ({ status }) => {
    if (status === 'capturing') onClose();
  });

  async function pickRegion(): Promise<PhysicalRect | null> {
    const picked = await attempt(() => api.capture.pickRegion());
    if (picked) setRegion(picked);
    return picked ?? null;
  }

  async function start() {
    const target = area === 'region' ? (region ?? (await pickRegion())) : null;
    if (area === 'region' && !target) return;
    setStarting(true);
    const state = await attempt(() => api.capture.start(guideId, { area, region: target }));
    setStarting(false);
    // Also when it was paused or finished before it had quite begun.
    if (state) onClose();
  }

  return (
    <Modal
      title="Capture steps"
      width={520}
      onClose={onClose}
      footer={
        <>
          <Button onClick={onClose}>Cancel</Button>
          <Button variant="primary" disabled={starting} onClick={start}>
            Start capturing
          </Button>
        </>
      }
    >
      <div className="capture-setup">
        <h3 id={group}>What to capture</h3>
        <div role="radiogroup" aria-labelledby={group} className="capture-areas">
          {AREAS.map(({ area: value, title, description, Icon }) => (
            <label key={value} className="capture-area">
              <input type="radio" name={group} checked={value === area} onChange={() => setArea(value)} />
              <Icon size={20} />
              <strong>{title}</strong>
              <span>{description}</span>
            </label>
          ))}
        </div>
        {area === 'region' && (
          <div className="capture-region">
            <span>{region ? `Region: ${region.width} × ${region.height} px` : 'No region chosen yet.'}</span>
            <Button onClick={pickRegion}>{region ? 'Choose again…' : 'Choose region…'}</Button>
          </div>
        )}
        <p>
          {triggerSummary(capture)}
          {capture.delayMs > 0 && ` Screenshots are taken ${capture.delayMs} ms after the click.`} Dovra
          minimizes while you work and a small control bar stays on top.
        </p>
        {hints && <p>Hotkeys: {hints}</p>}
      </div>
    </Modal>
  );
}
