import { arch, release } from 'node:os';
import { join } from 'node:path';
import { app, BrowserWindow, dialog, screen } from '@platform';
import type { Diagnostics, ProblemReport, ReportImage } from '@shared/support';
import { writeReport } from './save';

export { submitErrorReport } from './deliver';

export function supportDiagnostics(): Diagnostics {
  const { node = '', engine = '', v8 = '' } = app.versions();
  return {
    appVersion: app.getVersion(),
    build: app.isPackaged ? 'packaged' : 'development',
    platform: process.platform,
    osRelease: release(),
    architecture: arch(),
    nodeVersion: node,
    engineVersion: engine,
    v8Version: v8,
    uptimeSeconds: Math.round(process.uptime()),
    displays: screen.getAllDisplays().map(({ bounds, scaleFactor }) => ({
      width: bounds.width,
      height: bounds.height,
      scaleFactor,
    })),
  };
}

/** Answers the saved file's path, or null when the person cancelled. */
export function saveErrorReport(report: ProblemReport, images: ReportImage[]): Promise<string | null> {
  return writeReport(report, images, (name) =>
    dialog.showSaveDialog(BrowserWindow.getFocusedWindow(), {
      title: 'Save error report',
      defaultPath: join(app.getPath('documents'), name),
      filters: [{ name: 'Error report ZIP', extensions: ['zip'] }],
    }),
  );
}
