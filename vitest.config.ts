/*
 * Splits the tests into two projects: files under tests/e2e run one after another with a minute
 * each, all others in Node, whose wide pattern needs the exclusion.
 */
import { defineConfig } from 'vitest/config';

const ignored = ['node_modules/**', 'dist/**'];

export default defineConfig({
  test: {
    projects: [
      {
        test: { name: 'unit', include: ['**/*.test.ts'], exclude: [...ignored, 'tests/e2e/**'], environment: 'node' },
      },
      {
        test: {
          name: 'e2e',
          include: ['tests/e2e/**/*.test.ts'],
          exclude: ignored,
          fileParallelism: false,
          testTimeout: 60_000,
          hookTimeout: 60_000,
        },
      },
    ],
  },
});
