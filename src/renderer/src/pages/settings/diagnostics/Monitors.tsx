import type { NativeMonitor } from '@shared/capture/native';
import { Card } from '../layout';
import { fmtRect, fmtScale } from './format';

export function Monitors({ monitors }: { monitors: NativeMonitor[] }) {
  return (
    <Card title="Monitors">
      <table className="diagnostics-table">
        <thead>
          <tr>
            <th>Device</th>
            <th>Bounds (physical px)</th>
            <th>Scale</th>
          </tr>
        </thead>
        <tbody>
          {monitors.map(({ id, isPrimary, bounds, scaleFactor, dpi }) => (
            <tr key={id}>
              <td>
                {id} {isPrimary && <span className="diagnostics-tag">primary</span>}
              </td>
              <td>{fmtRect(bounds)}</td>
              <td>
                {fmtScale(scaleFactor)} ({dpi} dpi)
              </td>
            </tr>
          ))}
        </tbody>
      </table>
    </Card>
  );
}
