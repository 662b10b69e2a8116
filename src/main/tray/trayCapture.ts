/** The tray's request for a new guide waits here until the main window's page listens. */
export class TrayCapture {
  private pageListens = false;
  private waiting = false;

  constructor(private readonly send: () => void) {}

  request(): void {
    if (this.pageListens) this.send();
    else this.waiting = true;
  }

  pageArrived(): void {
    this.pageListens = true;
    if (!this.waiting) return;
    this.waiting = false;
    this.send();
  }

  pageLeft(): void {
    this.pageListens = false;
  }
}
