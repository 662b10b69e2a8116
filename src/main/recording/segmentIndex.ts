// The recorder writes no index, so a player reads every fragment before it shows the first picture: a minute
// for a long recording. The preview is therefore served with a `sidx` box spliced in; the draft stays as it is.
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
  isVideo: boolean;
  /** Of a sample, where its fragment names none. */
  defaultDuration: number;
}

/** Null when the file cannot be indexed; it then plays as it is. */
export function segmentIndex(path: string): Splice | null {
  try {
    const file = readFragments(path);
    if (!file) return null;
    const { fragments } = file;
    const bytes = sidx(tracksOf(file.moov), fragments);
    return { at: fragments[0]!.start, bytes, end: fragments.at(-1)!.end };
  } catch (error) {
    console.error('[recording] The preview gets no index', error);
    return null;
  }
}

function sidx(tracks: Track[], fragments: Fragment[]): Buffer {
  const video = tracks.find(({ isVideo }) => isVideo)!;
  const spans = fragments.map(({ moof }) => timeSpan(moof, tracks, video));
  const box = Buffer.alloc(SIDX_HEADER + fragments.length * SIDX_ENTRY);
  box.writeUInt32BE(box.length);
  box.write('sidx\x01', 4, 'latin1');
  box.writeUInt32BE(video.id, 12);
  box.writeUInt32BE(video.timescale, 16);
  box.writeBigUInt64BE(BigInt(spans[0]!.from), 20);
  box.writeUInt16BE(fragments.length, 38);
  let time = spans[0]!.from;
  for (const [index, { start, end }] of fragments.entries()) {
    const at = SIDX_HEADER + index * SIDX_ENTRY;
    const next = Math.max(time, spans[index + 1]?.from ?? spans[index]!.to);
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
      isVideo: boxesIn(trak, 'mdia', 'hdlr')[0]!.toString('latin1', 8, 12) === 'vide',
      defaultDuration: trex?.readUInt32BE(12) ?? 0,
    };
  });
}

/** In the video's timescale: from the fragment's first picture (or sound, if it has none) to its last sample. */
function timeSpan(moof: Buffer, tracks: Track[], video: Track): { from: number; to: number } {
  const spans = boxesIn(moof, 'traf').map((traf) => {
    const tfhd = boxesIn(traf, 'tfhd')[0]!;
    const tfdt = boxesIn(traf, 'tfdt')[0]!;
    // Such offsets count from the start of the file, and the index would shift them.
    if (tfhd.readUInt32BE() & 0x1) throw new Error('The fragments have absolute offsets');
    const track = tracks.find(({ id }) => id === tfhd.readUInt32BE(4))!;
    const from = tfdt[0] === 1 ? Number(tfdt.readBigUInt64BE(4)) : tfdt.readUInt32BE(4);
    const usual =
      tfhd.readUInt32BE() & 0x8 ? tfhd.readUInt32BE(8 + fieldBytes(tfhd, 0x2)) : track.defaultDuration;
    const to = boxesIn(traf, 'trun').reduce((time, trun) => time + runDuration(trun, usual), from);
    const scaled = (time: number) => Math.round((time * video.timescale) / track.timescale);
    return { track, from: scaled(from), to: scaled(to) };
  });
  const { from } = spans.find(({ track }) => track === video) ?? spans[0]!;
  return { from, to: Math.max(...spans.map(({ to }) => to)) };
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
