// IPC between core and page, carried by the DevTools protocol.
import type { Session } from '../engine/connection';
import type { Caller, DipPoint } from '../types';
import { hearNotice, serveRequest } from './ipcMain';
import {
  type Parcel,
  RECEIVE_FROM_CORE,
  SET_LEAVING,
  TAKE_OUTGOING,
  type ToCore,
  type ToPage,
  type UnloadAnswer,
} from './messages';
import { dropParcel, dropParcelsOf, wrapForPage } from './parcels';
import { unpack } from './values';

const PIECE = 1 << 20;
const SIDE_BY_SIDE = 4;

interface PageRequests {
  open(url: string): void;
  navigate(url: string): void;
  unload(answer: UnloadAnswer): void;
  drag(by: DipPoint | null): void;
  capture(caller: Caller): Promise<string | null>;
  /** The engine has found the source. */
  captured(): void;
  captureEnded(): void;
}

/** The core's end of the bridge to one document. */
export class PageChannel {
  /** Messages are taken in the order sent, also while the bytes of an earlier one are still on their way. */
  private taken: Promise<unknown> = Promise.resolve();
  /** Of messages whose bytes or files are not here yet. */
  private onTheirWay = 0;

  constructor(
    private readonly session: Session,
    private readonly contextId: number,
    private readonly caller: () => Caller,
    private readonly requests: PageRequests,
  ) {}

  receive(text: string): void {
    const message = JSON.parse(text) as ToCore;
    if (message.kind === 'unload') {
      // The page stands still until this is answered, and hands over no more bytes.
      this.requests.unload({ ...message, refused: message.refused || this.onTheirWay > 0 });
      return;
    }
    const isLarge = message.kind === 'path' || ('args' in message && message.args.parcel !== undefined);
    if (isLarge) this.onTheirWay++;
    this.taken = this.taken
      .then(() => this.take(message))
      .catch(() => {})
      .finally(() => isLarge && this.onTheirWay--);
  }

  sendEvent(channel: string, payload: unknown): void {
    this.tell({ kind: 'event', channel, payload: wrapForPage(this, payload) });
  }

  async setLeaving(leaving: boolean): Promise<void> {
    await this.session.send('Runtime.evaluate', {
      expression: `${SET_LEAVING}(${leaving})`,
      contextId: this.contextId,
    });
  }

  close(): void {
    dropParcelsOf(this);
  }

  private async take(message: Exclude<ToCore, { kind: 'unload' }>): Promise<void> {
    switch (message.kind) {
      case 'invoke': {
        const args = await this.unwrap(message.args);
        void this.answer(message.id, () => serveRequest(message.channel, this.caller(), args as unknown[]));
        return;
      }
      case 'send':
        hearNotice(message.channel, this.caller(), (await this.unwrap(message.args)) as unknown[]);
        return;
      case 'path':
        await this.answer(message.id, () => this.pathOf(message.file));
        return;
      case 'capture':
        void this.answer(message.id, () => this.requests.capture(this.caller()));
        return;
      case 'captured':
        this.requests.captured();
        return;
      case 'captureEnded':
        this.requests.captureEnded();
        return;
      case 'fetched':
        dropParcel(message.parcel);
        return;
      case 'open':
        this.requests.open(message.url);
        return;
      case 'navigate':
        this.requests.navigate(message.url);
        return;
      case 'drag':
        this.requests.drag(message.by);
    }
  }

  private async answer(id: number, run: () => Promise<unknown>): Promise<void> {
    try {
      this.tell({ kind: 'answer', id, value: wrapForPage(this, await run()) });
    } catch (error) {
      this.tell({ kind: 'failure', id, message: error instanceof Error ? error.message : String(error) });
    }
  }

  private tell(message: ToPage): void {
    this.session.tell('Runtime.callFunctionOn', {
      functionDeclaration: `text => ${RECEIVE_FROM_CORE}(text)`,
      executionContextId: this.contextId,
      arguments: [{ value: JSON.stringify(message) }],
    });
  }

  private async unwrap({ text, parcel, sizes = [] }: Parcel): Promise<unknown> {
    if (parcel === undefined) return unpack({ text: text!, parts: [] });
    const bytes = await this.readBlob(
      parcel,
      sizes.reduce((sum, size) => sum + size, 0),
    );
    let offset = 0;
    const parts = sizes.map((size) => {
      offset += size;
      return bytes.subarray(offset - size, offset);
    });
    return unpack({ text: text!, parts });
  }

  private async readBlob(id: number, size: number): Promise<Uint8Array> {
    const objectId = await this.takeOutgoing(id);
    const { uuid } = await this.session.send('IO.resolveBlob', { objectId });
    const handle = `blob:${uuid}`;
    const bytes = Buffer.allocUnsafeSlow(size);
    let next = 0;
    const readPieces = async () => {
      while (next < size) {
        const offset = next;
        next += PIECE;
        const piece = { handle, offset, size: Math.min(PIECE, size - offset) };
        const { data, base64Encoded } = await this.session.send('IO.read', piece);
        bytes.write(data, offset, base64Encoded ? 'base64' : 'latin1');
      }
    };
    try {
      await Promise.all(Array.from({ length: SIDE_BY_SIDE }, readPieces));
    } finally {
      // Reading opens a stream that keeps the bytes in the browser's memory.
      this.session.tell('IO.close', { handle });
      this.session.tell('Runtime.releaseObject', { objectId });
    }
    return new Uint8Array(bytes.buffer, bytes.byteOffset, size);
  }

  private async pathOf(file: number): Promise<string> {
    const objectId = await this.takeOutgoing(file);
    const { path } = await this.session.send('DOM.getFileInfo', { objectId });
    this.session.tell('Runtime.releaseObject', { objectId });
    return path;
  }

  private async takeOutgoing(id: number): Promise<string> {
    const { result } = await this.session.send('Runtime.evaluate', {
      expression: `${TAKE_OUTGOING}(${id})`,
      contextId: this.contextId,
    });
    return result.objectId;
  }
}
