import {
  BufferTarget,
  EncodedAudioPacketSource,
  EncodedPacket,
  EncodedVideoPacketSource,
  Mp4OutputFormat,
  Output,
} from 'mediabunny';
import type { EncodedSound } from './aacWorker';
import { type EncodedFrames, FRAME_RATE } from './encodeFrames';

/** An MP4 with its index in front and its tracks interleaved, so that it plays while it downloads. */
export async function muxMp4(frames: EncodedFrames, sound: EncodedSound | null): Promise<Uint8Array> {
  const target = new BufferTarget();
  const output = new Output({ format: new Mp4OutputFormat({ fastStart: 'in-memory' }), target });
  const video = new EncodedVideoPacketSource('avc');
  const audio = new EncodedAudioPacketSource('aac');
  output.addVideoTrack(video, { frameRate: FRAME_RATE });
  if (sound) output.addAudioTrack(audio);
  await output.start();

  const sounds = sound?.packets ?? [];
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
  return new Uint8Array(target.buffer!);
}
