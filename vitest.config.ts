import { defineConfig } from 'vitest/config';
import { alias } from './vite.config.ts';

const onDesktop = ['src/platform/**/*.test.ts', 'test/e2e/**/*.test.ts'];

export default defineConfig({
  resolve: { alias },
  test: {
    testTimeout: 20_000,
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
          expect: { poll: { timeout: 15_000 } },
        },
      },
    ],
  },
});
