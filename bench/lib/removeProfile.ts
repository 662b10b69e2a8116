import { rm } from 'node:fs/promises';

/**
 * Chromium's helpers go on writing for a moment after it has ended. Unlike `rmSync`, a retry of `rm` also removes
 * the files that came meanwhile.
 */
export const removeProfile = (folder: string) => rm(folder, { recursive: true, force: true, maxRetries: 10 });
