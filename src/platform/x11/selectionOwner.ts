// X11 selections (ICCCM), the owner's side, with INCR transfers.
import type { XEvent } from 'x11';
import type { XConnection } from './connection';

const DELETED = 1;
const REPLACE = 0;
/** The server takes at most 256 KiB in one request; larger contents go in parts. */
const PART_BYTES = 192 * 1024;

/** Offers contents to other programs as the owner of a selection, each form under its own name. */
export class SelectionOwner {
  private forms = new Map<number, Buffer>();
  /** What is still to be sent, by requestor and property. */
  private readonly sending = new Map<string, Buffer>();
  private readonly window: number;

  constructor(
    private readonly connection: XConnection,
    private readonly selection: number,
    private readonly atoms: { targets: number; incremental: number },
  ) {
    const { X, root } = connection;
    this.window = X.AllocID();
    X.CreateWindow(this.window, root, 0, 0, 1, 1, 0, 0, 0, 0, {});
    X.on('event', (event) => this.hear(event));
  }

  async offer(forms: Map<number, Buffer>): Promise<void> {
    const { X, request } = this.connection;
    this.forms = forms;
    X.SetSelectionOwner(this.window, this.selection, 0);
    if ((await request('GetSelectionOwner', this.selection)) !== this.window)
      throw new Error('Another program holds the clipboard');
  }

  private hear(event: XEvent): void {
    if (event.name === 'SelectionRequest' && event.owner === this.window) this.answer(event);
    if (event.name === 'SelectionClear' && event.owner === this.window) this.forms = new Map();
    if (event.name === 'PropertyNotify' && event.state === DELETED) this.sendPart(event.wid, event.atom);
    if (event.name === 'DestroyNotify')
      for (const key of this.sending.keys()) if (key.startsWith(`${event.wid} `)) this.sending.delete(key);
  }

  private answer({ time, requestor, selection, target, property }: XEvent): void {
    const { X } = this.connection;
    const place = property || target;
    const content = this.forms.get(target);
    if (target === this.atoms.targets) {
      const offered = [this.atoms.targets, ...this.forms.keys()];
      X.ChangeProperty(REPLACE, requestor, place, X.atoms.ATOM, 32, offered);
    } else if (content && content.length <= PART_BYTES) {
      X.ChangeProperty(REPLACE, requestor, place, target, 8, content);
    } else if (content) {
      const { PropertyChange, StructureNotify } = X.eventMask;
      X.ChangeWindowAttributes(requestor, { eventMask: PropertyChange! | StructureNotify! });
      this.sending.set(`${requestor} ${place}`, content);
      X.ChangeProperty(REPLACE, requestor, place, this.atoms.incremental, 32, [content.length]);
    }
    const known = content || target === this.atoms.targets;
    const reply = { time, requestor, selection, target, property: known ? place : 0 };
    X.SendEvent(requestor, 0, 0, { name: 'SelectionNotify', ...reply });
  }

  /** The requestor has taken the last part; an empty one tells it that this was all. */
  private sendPart(requestor: number, property: number): void {
    const key = `${requestor} ${property}`;
    const rest = this.sending.get(key);
    if (!rest) return;
    const { X } = this.connection;
    const type = X.atoms.STRING;
    X.ChangeProperty(REPLACE, requestor, property, type, 8, rest.subarray(0, PART_BYTES));
    if (rest.length === 0) this.sending.delete(key);
    else this.sending.set(key, rest.subarray(PART_BYTES));
  }
}
