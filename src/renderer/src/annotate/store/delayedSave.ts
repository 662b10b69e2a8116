import { toast } from '@/components/dialogs';
import { errorMessage } from '@/lib/errorMessage';

/** Debounces the saves of one kind. Only a newer job of the same step replaces a waiting one. */
export class DelayedSave<Job extends object> {
  private pending: { stepId: string; job: Job } | null = null;
  private timer: ReturnType<typeof setTimeout> | undefined;

  constructor(
    private readonly delayMs: number,
    private readonly failure: string,
    private readonly send: (stepId: string, job: Job) => Promise<unknown>,
  ) {}

  /** The job's fields are laid over those that wait. */
  schedule(stepId: string, job: Job): void {
    if (this.pending?.stepId !== stepId) void this.flush();
    clearTimeout(this.timer);
    this.pending = { stepId, job: { ...this.pending?.job, ...job } };
    this.timer = setTimeout(() => this.flush(), this.delayMs);
  }

  async flush(): Promise<void> {
    const { pending } = this;
    this.drop();
    try {
      if (pending) await this.send(pending.stepId, pending.job);
    } catch (error) {
      toast(`${this.failure}: ${errorMessage(error)}`, 'error');
    }
  }

  drop(): void {
    clearTimeout(this.timer);
    this.pending = null;
  }
}
