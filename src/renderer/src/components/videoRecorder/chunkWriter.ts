import { errorMessage } from '@/lib/errorMessage';

const SLICE_BYTES = 4 << 20;
const MOST_QUEUED_BYTES = 32 << 20;

/** Sends recorded data to the draft in order, and gives up rather than let it pile up in memory. */
export class ChunkWriter {
  /** Why the recording had to stop; empty while all is well. */
  writeError = '';
  private chain = Promise.resolve();
  private queuedBytes = 0;
  private appendFailed = false;

  constructor(
    private readonly append: (bytes: Uint8Array) => Promise<void>,
    private readonly onFailure: () => void,
  ) {}

  write(data: Blob): void {
    if (data.size === 0 || this.writeError) return;
    this.queuedBytes += data.size;
    if (this.queuedBytes > MOST_QUEUED_BYTES) {
      this.fail('The disk could not keep up. Recording stopped; you can save the video recorded so far.');
      return;
    }
    this.chain = this.chain.then(() => this.send(data));
  }

  fail(message: string): void {
    this.writeError = message;
    this.onFailure();
  }

  /** Resolves when all that is queued was written or given up. */
  drained(): Promise<void> {
    return this.chain;
  }

  private async send(data: Blob): Promise<void> {
    try {
      // Data behind a gap would ruin the file.
      for (let at = 0; at < data.size && !this.appendFailed; at += SLICE_BYTES)
        await this.append(new Uint8Array(await data.slice(at, at + SLICE_BYTES).arrayBuffer()));
    } catch (error) {
      this.appendFailed = true;
      this.fail(errorMessage(error));
    } finally {
      this.queuedBytes -= data.size;
    }
  }
}
