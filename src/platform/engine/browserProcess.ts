import { type ChildProcess, spawn } from 'node:child_process';
import type { Readable, Writable } from 'node:stream';
import { finished } from 'node:stream/promises';
import { textEnvironment } from '../textEnvironment';
import { Connection } from './connection';

const KEPT_LOG = 16_384;
const LAST_WORDS_MS = 1000;

/** The running browser. It ends by itself when this process does, because its pipe closes then. */
export class BrowserProcess {
  readonly connection: Connection;
  readonly ended: Promise<string>;
  private readonly child: ChildProcess;
  private readonly starts = new Set<ChildProcess>();
  private log = '';

  constructor(
    private readonly program: string,
    private readonly args: string[],
    firstPage: string,
  ) {
    this.child = spawn(program, [...args, `--app=${firstPage}`], {
      stdio: ['ignore', 'ignore', 'pipe', 'pipe', 'pipe'],
      // Ctrl+C in a terminal reaches its whole group, and the pages have to be asked before they go.
      detached: true,
      env: { ...process.env, ...textEnvironment },
    });
    this.child.stderr?.setEncoding('utf8').on('data', (text) => {
      this.log = (this.log + text).slice(-KEPT_LOG);
    });
    this.connection = new Connection(this.child.stdio[3] as Writable, this.child.stdio[4] as Readable);
    this.ended = new Promise((resolve) => {
      this.child.on('error', (error) => resolve(error.message));
      this.child.on('exit', (code, signal) => {
        // With nobody left to hand over to, each would stay as a browser of its own.
        for (const start of this.starts) start.kill('SIGKILL');
        resolve(signal ?? `code ${code}`);
      });
    });
  }

  get pid(): number {
    return this.child.pid ?? 0;
  }

  /**
   * A second start with the same profile hands its address to the running browser and ends. Without this process
   * that browser is gone too, and the start would stay as one of its own.
   */
  openWindow(page: string): void {
    const args = this.args.filter((arg) => !arg.startsWith('--remote-debugging'));
    const command = [this.program, ...args, `--app=${page}`];
    const start = spawn('setpriv', ['--pdeathsig', 'KILL', ...command], {
      stdio: 'ignore',
      env: { ...process.env, ...textEnvironment },
    });
    start.on('error', (error) => console.error('[platform] The browser did not open a window', error));
    this.starts.add(start);
    start.on('exit', () => this.starts.delete(start));
  }

  /** Ends a browser that failed to start, and returns its own reason; empty when it gave none. */
  async abandon(): Promise<string> {
    await finished(this.child.stderr!, { signal: AbortSignal.timeout(LAST_WORDS_MS) }).catch(() => {});
    this.kill();
    const lines = this.log.split('\n').filter((line) => line.trim() && !line.includes(':ERROR:dbus'));
    // A stack trace follows the fatal line, and harmless complaints come before it.
    const reason =
      lines.find((line) => line.includes(':FATAL:')) ??
      lines.findLast((line) => line.includes(':ERROR:')) ??
      lines.at(-1);
    return reason?.replace(/^\[\S+\] /, '') ?? '';
  }

  kill(): void {
    this.child.kill('SIGKILL');
  }
}
