// Chromium on Linux has no AAC encoder. This one is WebAssembly, which the page policy allows only in workers.
import { registerAacEncoder } from '@mediabunny/aac-encoder';
import { SAMPLE_RATE, type Soundtrack, soundBlock } from '@shared/export/video/soundtrack';
import { AudioSample, AudioSampleSource, Mp4OutputFormat, NullTarget, Output } from 'mediabunny';
import { answerCalls } from './workerCalls';

export interface EncodedSound {
  packets: { data: Uint8Array; timestamp: number; duration: number }[];
  meta?: EncodedAudioChunkMetadata;
}

const BLOCK = 4800;

registerAacEncoder();

answerCalls(async (track: Soundtrack) => {
  const sound: EncodedSound = { packets: [] };
  const source = new AudioSampleSource({
    codec: 'aac',
    fullCodecString: 'mp4a.40.2',
    bitrate: 128_000,
    onEncodedPacket({ data, timestamp, duration }, meta) {
      sound.packets.push({ data, timestamp, duration });
      sound.meta ??= meta;
    },
  });
  // A source only encodes as part of an output.
  const output = new Output({ format: new Mp4OutputFormat({ fastStart: false }), target: new NullTarget() });
  output.addAudioTrack(source);
  await output.start();
  for (let first = 0; first < track.length; first += BLOCK) {
    const sample = new AudioSample({
      data: soundBlock(track, first, BLOCK),
      format: 'f32-planar',
      numberOfChannels: 1,
      sampleRate: SAMPLE_RATE,
      timestamp: first / SAMPLE_RATE,
    });
    await source.add(sample);
    sample.close();
  }
  await output.finalize();
  return sound;
});
