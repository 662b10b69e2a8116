/** A server may answer a request for a voice with anything. */
export async function decodeSpeech(audio: BaseAudioContext, bytes: Uint8Array): Promise<AudioBuffer> {
  try {
    return await audio.decodeAudioData(bytes.slice().buffer);
  } catch (cause) {
    throw new Error('The voice sent sound that Dovra could not read', { cause });
  }
}
