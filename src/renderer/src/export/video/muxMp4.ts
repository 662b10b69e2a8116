import {
  EncodedAudioPacketSource,
  EncodedPacket,
  EncodedVideoPacketSource,
  Mp4OutputFormat,
  Output,
  StreamTarget,
} from 'mediabunny';
import type { EncodedSound } from './aacWorker';
import { type EncodedFrames, FRAME_RATE } from './encodeFrames';

/** Generous bounds for the file's headers, and for a packet's entries in the index. */
const HEADER_BYTES = 65_536;
const INDEX_BYTES = 64;

/** An MP4 with its index in front and its tracks interleaved, so that it plays while it downloads. */
export async function muxMp4(frames: EncodedFrames, sound: EncodedSound | null): Promise<Uint8Array> {
  const sounds = sound?.packets ?? [];
  // Allocated once: the library's own buffer would be copied in full at the end.
  const file = new Uint8Array(
    [...frames.packets, ...sounds].reduce((sum, { data }) => sum + data.length + INDEX_BYTES, HEADER_BYTES),
  );
  let end = 0;
  const target = new StreamTarget(
    new WritableStream({
      write({ data, position }) {
        file.set(data, position);
        end = Math.max(end, position + data.length);
      },
    }),
  );
  const output = new Output({ format: new Mp4OutputFormat({ fastStart: 'in-memory' }), target });
  const video = new EncodedVideoPacketSource('avc');
  const audio = new EncodedAudioPacketSource('aac');
  output.addVideoTrack(video, { frameRate: FRAME_RATE });
  if (sound) output.addAudioTrack(audio);
  await output.start();

  let next = 0;
  const addSoundUntil = async (time: number) => {
    for (; next < sounds.length && sounds[next]!.timestamp < time; next += 1) {
      const { data, timestamp, duration } = sounds[next]!;
      await audio.add(new EncodedPacket(data, 'key', timestamp, duration), sound?.meta);
    }
  };
  for (const packet of frames.packets) {
    await addSoundUntil(packet.timestamp);
    await video.add(packet, frames.meta);
  }
  await addSoundUntil(Infinity);
  await output.finalize();
  return file.subarray(0, end);
}
