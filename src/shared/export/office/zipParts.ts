import { strToU8, type Zippable, zipSync } from 'fflate';

/** The files of an Office package by path: XML as text, pictures as bytes. */
export type Parts = Record<string, string | Uint8Array>;

/** Pictures are stored as they are: deflating them again takes seconds and saves next to nothing. */
export function zipParts(parts: Parts): Uint8Array {
  const files: Zippable = {};
  for (const [path, data] of Object.entries(parts))
    files[path] = typeof data === 'string' ? strToU8(data) : [data, { level: 0 }];
  return zipSync(files);
}
