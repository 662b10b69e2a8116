// CBOR (RFC 8949), in the dialect of Chromium's DevTools pipe.
/**
 * The binary form of the engine's protocol. It carries byte arrays as they are, where JSON would need base64.
 * Every map and list travels in an envelope that tells its length, and texts outside ASCII arrive as UTF-16.
 */

const envelopeTag = 24;
const bytesTag = 22;
const envelopeHeader = 7;

/** The length of the message that begins at `offset`, or null while its header has not fully arrived. */
export function messageLength(data: Buffer, offset: number): number | null {
  if (data.length - offset < envelopeHeader) return null;
  if (data[offset] !== 0xd8 || data[offset + 1] !== envelopeTag || data[offset + 2] !== 0x5a)
    throw new Error('The engine sent something that is no message');
  return envelopeHeader + data.readUInt32BE(offset + 3);
}

export function encode(message: object): Buffer {
  const writer = new Writer();
  writer.value(message);
  return writer.finished();
}

export function decode(message: Buffer): unknown {
  return new Reader(message).value();
}

class Writer {
  private out = Buffer.allocUnsafe(1024);
  private at = 0;

  finished(): Buffer {
    return this.out.subarray(0, this.at);
  }

  value(value: unknown): void {
    if (typeof value === 'string') this.text(value);
    else if (typeof value === 'number') this.number(value);
    else if (typeof value === 'boolean') this.byte(value ? 0xf5 : 0xf4);
    else if (value === null || value === undefined) this.byte(0xf6);
    else if (value instanceof Uint8Array) this.bytes(value);
    else if (Array.isArray(value))
      this.enveloped(0x9f, () => {
        for (const item of value) this.value(item);
      });
    else
      this.enveloped(0xbf, () => {
        for (const [key, item] of Object.entries(value)) {
          if (item === undefined) continue;
          this.text(key);
          this.value(item);
        }
      });
  }

  private enveloped(open: number, content: () => void): void {
    this.byte(0xd8);
    this.byte(envelopeTag);
    this.byte(0x5a);
    const lengthAt = this.at;
    this.room(4);
    this.at += 4;
    this.byte(open);
    content();
    this.byte(0xff);
    this.out.writeUInt32BE(this.at - lengthAt - 4, lengthAt);
  }

  private text(text: string): void {
    const length = Buffer.byteLength(text);
    this.head(3, length);
    this.room(length);
    this.at += this.out.write(text, this.at);
  }

  private bytes(bytes: Uint8Array): void {
    this.byte(0xc0 | bytesTag);
    this.head(2, bytes.length);
    this.room(bytes.length);
    this.out.set(bytes, this.at);
    this.at += bytes.length;
  }

  private number(value: number): void {
    if (Number.isInteger(value) && Math.abs(value) < 2 ** 31) {
      if (value < 0) this.head(1, -1 - value);
      else this.head(0, value);
      return;
    }
    this.byte(0xfb);
    this.room(8);
    this.at = this.out.writeDoubleBE(value, this.at);
  }

  private head(major: number, size: number): void {
    if (size < 24) this.byte((major << 5) | size);
    else if (size < 2 ** 8) {
      this.byte((major << 5) | 24);
      this.byte(size);
    } else {
      this.byte((major << 5) | (size < 2 ** 16 ? 25 : 26));
      this.room(4);
      this.at =
        size < 2 ** 16 ? this.out.writeUInt16BE(size, this.at) : this.out.writeUInt32BE(size, this.at);
    }
  }

  private byte(value: number): void {
    this.room(1);
    this.out[this.at++] = value;
  }

  private room(bytes: number): void {
    if (this.at + bytes <= this.out.length) return;
    const larger = Buffer.allocUnsafe(Math.max(this.out.length * 2, this.at + bytes + 64));
    this.out.copy(larger, 0, 0, this.at);
    this.out = larger;
  }
}

const ended = Symbol('end of list');

class Reader {
  private at = 0;
  constructor(private readonly data: Buffer) {}

  value(): unknown {
    const first = this.data[this.at++]!;
    if (first === 0xff) return ended;
    if (first === 0xf4) return false;
    if (first === 0xf5) return true;
    if (first === 0xf6) return null;
    if (first === 0xfb) {
      this.at += 8;
      return this.data.readDoubleBE(this.at - 8);
    }
    if (first === 0xbf) return this.map();
    if (first === 0x9f) return this.list();
    const major = first >> 5;
    const size = this.size(first & 31);
    if (major === 0) return size;
    if (major === 1) return -1 - size;
    if (major === 2) return this.slice(size).toString('utf16le');
    if (major === 3) return this.slice(size).toString('utf8');
    if (major === 6 && size === envelopeTag) {
      this.size(this.data[this.at++]! & 31);
      return this.value();
    }
    if (major === 6 && size === bytesTag) return this.slice(this.size(this.data[this.at++]! & 31));
    throw new Error(`The engine sent an unknown value (${first})`);
  }

  private map(): Record<string, unknown> {
    const map: Record<string, unknown> = {};
    for (let key = this.value(); key !== ended; key = this.value()) map[key as string] = this.value();
    return map;
  }

  private list(): unknown[] {
    const list: unknown[] = [];
    for (let item = this.value(); item !== ended; item = this.value()) list.push(item);
    return list;
  }

  private size(info: number): number {
    if (info < 24) return info;
    const width = 1 << (info - 24);
    this.at += width;
    if (width === 8) return Number(this.data.readBigUInt64BE(this.at - 8));
    return this.data.readUIntBE(this.at - width, width);
  }

  private slice(length: number): Buffer {
    this.at += length;
    return this.data.subarray(this.at - length, this.at);
  }
}
