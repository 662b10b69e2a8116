import { defineConfig } from 'vitest/config';
import { alias } from './vite.config.ts';

const onDesktop = ['src/platform/**/*.test.ts', 'test/e2e/**/*.test.ts'];

export default defineConfig({
  resolve: { alias },
  test: {
    // These only end a test that hangs; a busy machine must not reach them.
    testTimeout: 120_000,
    hookTimeout: 120_000,
    expect: { poll: { timeout: 30_000 } },
    projects: [
      {
        extends: true,
        test: {
          name: 'plain',
          include: ['src/**/*.test.ts', 'src/**/*.test.tsx', 'test/**/*.test.ts'],
          exclude: onDesktop,
        },
      },
      {
        extends: true,
        test: {
          name: 'desktop',
          // As on a server or in a container, where programs are told of no letters but English ones.
          env: { LC_ALL: 'C' },
          include: onDesktop,
          maxWorkers: 4,
          sequence: { groupOrder: 1 },
        },
      },
    ],
  },
});
