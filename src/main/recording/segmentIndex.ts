// The recorder writes no index, so a player reads every fragment before it shows the first picture: a minute
// for a long recording. The preview is therefore served with `sidx` boxes spliced in; the draft stays as it is.
import { boxesIn, type Fragment, readFragments } from './fragments';

const SIDX_HEADER = 40;
const SIDX_ENTRY = 12;
const STARTS_WITH_KEY_FRAME = 0x90000000;

/** The file up to `end`, with `bytes` inserted at the offset `at`. */
export interface Splice {
  at: number;
  bytes: Buffer;
  end: number;
}

interface Track {
  id: number;
  timescale: number;
  /** Of a sample, where its fragment names none. */
  defaultDuration: number;
}

/** The time, in seconds, that one track has in one fragment. */
interface Span {
  track: Track;
  from: number;
  to: number;
}

/** Null when the file cannot be indexed; it then plays as it is. */
export function segmentIndex(path: string): Splice | null {
  try {
    const file = readFragments(path);
    if (!file) return null;
    const { fragments } = file;
    const tracks = tracksOf(file.moov);
    const spans = fragments.map(({ moof }) => spansOf(moof, tracks));
    // One for each track: a jump reads through the whole file for a track that has none.
    const bytes = Buffer.concat(
      tracks.map((track, index) => sidx(track, fragments, spans, tracks.length - index - 1)),
    );
    return { at: fragments[0]!.start, bytes, end: fragments.at(-1)!.end };
  } catch (error) {
    console.error('[recording] The preview gets no index', error);
    return null;
  }
}

/** `following` counts the boxes of its kind between this one and the first fragment. */
function sidx(track: Track, fragments: Fragment[], spans: Span[][], following: number): Buffer {
  const own = spans.map((all) => all.find((span) => span.track === track) ?? all[0]!);
  const ticks = (seconds: number) => Math.round(seconds * track.timescale);
  const box = Buffer.alloc(SIDX_HEADER + fragments.length * SIDX_ENTRY);
  box.writeUInt32BE(box.length);
  box.write('sidx\x01', 4, 'latin1');
  box.writeUInt32BE(track.id, 12);
  box.writeUInt32BE(track.timescale, 16);
  let time = ticks(own[0]!.from);
  box.writeBigUInt64BE(BigInt(time), 20);
  box.writeBigUInt64BE(BigInt(following * box.length), 28);
  box.writeUInt16BE(fragments.length, 38);
  for (const [index, { start, end }] of fragments.entries()) {
    const at = SIDX_HEADER + index * SIDX_ENTRY;
    const next = Math.max(time, ticks(own[index + 1]?.from ?? own[index]!.to));
    box.writeUInt32BE((fragments[index + 1]?.start ?? end) - start, at);
    box.writeUInt32BE(next - time, at + 4);
    box.writeUInt32BE(STARTS_WITH_KEY_FRAME, at + 8);
    time = next;
  }
  return box;
}

function tracksOf(moov: Buffer): Track[] {
  /** The field behind the creation and modification times, whose width depends on the box's version. */
  const afterTimes = (box: Buffer) => box.readUInt32BE(box[0] === 1 ? 20 : 12);
  return boxesIn(moov, 'trak').map((trak) => {
    const id = afterTimes(boxesIn(trak, 'tkhd')[0]!);
    const trex = boxesIn(moov, 'mvex', 'trex').find((box) => box.readUInt32BE(4) === id);
    return {
      id,
      timescale: afterTimes(boxesIn(trak, 'mdia', 'mdhd')[0]!),
      defaultDuration: trex?.readUInt32BE(12) ?? 0,
    };
  });
}

function spansOf(moof: Buffer, tracks: Track[]): Span[] {
  return boxesIn(moof, 'traf').map((traf) => {
    const tfhd = boxesIn(traf, 'tfhd')[0]!;
    const tfdt = boxesIn(traf, 'tfdt')[0]!;
    // Such offsets count from the start of the file, and the index would shift them.
    if (tfhd.readUInt32BE() & 0x1) throw new Error('The fragments have absolute offsets');
    const track = tracks.find(({ id }) => id === tfhd.readUInt32BE(4))!;
    const from = tfdt[0] === 1 ? Number(tfdt.readBigUInt64BE(4)) : tfdt.readUInt32BE(4);
    const usual =
      tfhd.readUInt32BE() & 0x8 ? tfhd.readUInt32BE(8 + fieldBytes(tfhd, 0x2)) : track.defaultDuration;
    const to = boxesIn(traf, 'trun').reduce((time, trun) => time + runDuration(trun, usual), from);
    return { track, from: from / track.timescale, to: to / track.timescale };
  });
}

function runDuration(trun: Buffer, usual: number): number {
  const count = trun.readUInt32BE(4);
  if (!(trun.readUInt32BE() & 0x100)) return count * usual;
  const first = 8 + fieldBytes(trun, 0x1, 0x4);
  const stride = fieldBytes(trun, 0x100, 0x200, 0x400, 0x800);
  let sum = 0;
  for (let sample = 0; sample < count; sample++) sum += trun.readUInt32BE(first + sample * stride);
  return sum;
}

/** The room taken by those optional 32-bit fields that the box's flags announce. */
function fieldBytes(box: Buffer, ...flags: number[]): number {
  return 4 * flags.filter((flag) => box.readUInt32BE() & flag).length;
}
