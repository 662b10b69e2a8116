import type { CloudBackupStatus } from '@shared/cloud';
import { Turns } from '@shared/turns';
import { messageFor } from '../errors';

/** Uploads new backups one after the other. A failure is only recorded; it is not tried again. */
export class AutoUpload {
  private readonly chain = new Turns();
  private pending = 0;
  private lastUploadAt: string | null = null;
  private lastError: string | null = null;

  constructor(private readonly upload: (path: string) => Promise<unknown>) {}

  add(path: string): void {
    this.pending += 1;
    void this.chain.run('upload', async () => {
      try {
        await this.upload(path);
        this.lastUploadAt = new Date().toISOString();
        this.lastError = null;
      } catch (error) {
        this.lastError = messageFor(error);
      }
      this.pending -= 1;
    });
  }

  state(): Omit<CloudBackupStatus, 'enabled' | 'connected'> {
    return { uploading: this.pending > 0, lastUploadAt: this.lastUploadAt, lastError: this.lastError };
  }
}
