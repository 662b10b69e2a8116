import { promisify } from 'node:util';
import { crc32, deflate } from 'node:zlib';
import type { Pixels } from './pixels';

const compress = promisify(deflate);

const SIGNATURE = Buffer.from([0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a]);
const DIFFERENCE_TO_LEFT = 1;
/** Each chunk waits its turn in the thread pool, which the scans keep busy. */
const CHUNK_SIZE = 1 << 20;

/** A PNG file without transparency. Made for speed: a full-HD screen takes a few hundredths of a second. */
export async function encodePng(pixels: Pixels): Promise<Buffer> {
  const header = Buffer.alloc(13);
  header.writeUInt32BE(pixels.width, 0);
  header.writeUInt32BE(pixels.height, 4);
  header.set([8, 2], 8);
  return Buffer.concat([
    SIGNATURE,
    chunk('IHDR', header),
    chunk('IDAT', await compress(filteredRows(pixels), { level: 1, memLevel: 9, chunkSize: CHUNK_SIZE })),
    chunk('IEND', Buffer.alloc(0)),
  ]);
}

function filteredRows({ width, height, data }: Pixels): Buffer {
  const rows = Buffer.allocUnsafe((width * 3 + 1) * height);
  let from = 0;
  let to = 0;
  for (let y = 0; y < height; y++) {
    rows[to++] = DIFFERENCE_TO_LEFT;
    let red = 0;
    let green = 0;
    let blue = 0;
    for (let x = 0; x < width; x++, from += 4, to += 3) {
      const nextBlue = data[from]!;
      const nextGreen = data[from + 1]!;
      const nextRed = data[from + 2]!;
      rows[to] = nextRed - red;
      rows[to + 1] = nextGreen - green;
      rows[to + 2] = nextBlue - blue;
      red = nextRed;
      green = nextGreen;
      blue = nextBlue;
    }
  }
  return rows;
}

function chunk(type: string, data: Buffer): Buffer {
  const framed = Buffer.alloc(data.length + 12);
  framed.writeUInt32BE(data.length, 0);
  framed.write(type, 4, 'latin1');
  data.copy(framed, 8);
  framed.writeUInt32BE(crc32(framed.subarray(4, data.length + 8)), data.length + 8);
  return framed;
}
