import { execFile } from 'node:child_process';
import { promisify } from 'node:util';
import type { NativeVoice } from './types';

const run = promisify(execFile);

const PROGRAM = 'espeak-ng';
const NORMAL_WORDS_PER_MINUTE = 175;
const MAX_SOUND_BYTES = 500 * 1024 * 1024;

/** The computer's own voices; none where its speech program is not installed. */
export async function listVoices(): Promise<NativeVoice[]> {
  try {
    const { stdout } = await run(PROGRAM, ['--voices']);
    return parseVoices(stdout);
  } catch {
    return [];
  }
}

/** Reads the program's table: priority, language, age and gender, name, file, and other languages. */
function parseVoices(table: string): NativeVoice[] {
  return table
    .split('\n')
    .slice(1)
    .flatMap((row) => {
      const [, , language, , name, file] = row.split(/\s+/);
      // The Japanese voice reads every kanji as "Chinese letter".
      if (language === 'ja') return [];
      return language && name && file ? [{ id: file, name: name.replaceAll('_', ' '), language }] : [];
    });
}

export async function synthesizeSpeech(text: string, voiceId: string, rate: number): Promise<Uint8Array> {
  const speed = Math.round(NORMAL_WORDS_PER_MINUTE * rate);
  const options = ['--stdin', '--stdout', '-s', String(speed), ...(voiceId ? ['-v', voiceId] : [])];
  const speaking = run(PROGRAM, options, { encoding: 'buffer', maxBuffer: MAX_SOUND_BYTES });
  // Through the pipe, so that no text can be taken for an option.
  speaking.child.stdin?.end(text);
  return withLength((await speaking).stdout);
}

/** A sound that was written to a pipe does not tell its length yet. */
function withLength(wav: Buffer): Buffer {
  wav.writeUInt32LE(wav.length - 8, 4);
  wav.writeUInt32LE(wav.length - wav.indexOf('data') - 8, wav.indexOf('data') + 4);
  return wav;
}
