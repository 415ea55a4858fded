import { availableParallelism } from 'node:os';
import { defineConfig } from 'vitest/config';
import { BaseSequencer } from 'vitest/node';
import { nodeAliases } from './scripts/packages.mjs';

const ignored = ['node_modules/**', 'dist/**'];

const longest = {
  unit: /-at-the-firm|\/(killed-.*|.*harm|soak|backend|sources|file-order-thread)\.test/,
  e2e: /\/(outage|session|display|records|quotes|approve|auto-exec|updates)\.test/,
};

/** What takes longest begins first, or everything else of its kind would be done before it. Workers serve one kind. */
class LongestFirst extends BaseSequencer {
  async sort(files) {
    const sorted = await super.sort(files);
    const kinds = [...new Set(sorted.map(({ project }) => project))];
    return kinds.flatMap((kind) => {
      const own = sorted.filter(({ project }) => project === kind);
      const isLong = ({ moduleId }) => longest[kind.name]?.test(moduleId) === true;
      return [...own.filter(isLong), ...own.filter((file) => !isLong(file))];
    });
  }
}

const unit = {
  environment: 'node',
  // what hangs fails all the same; what is only slow on a busy machine doesn't
  testTimeout: 20_000,
  hookTimeout: 60_000,
};

export default defineConfig({
  resolve: { alias: nodeAliases },
  test: {
    // a line that is lost when its test has ended may still log that
    disableConsoleIntercept: true,
    sequence: { sequencer: LongestFirst },
    // what files load and compile is most of their time: they share it, and leave nothing behind in their worker
    isolate: false,
    setupFiles: ['./scripts/own-modules.mjs'],
    projects: [
      {
        extends: true,
        test: { ...unit, name: 'common', include: ['**/common/**/*.test.ts'], exclude: ignored },
      },
      {
        extends: true,
        test: {
          ...{ ...unit, name: 'unit', include: ['**/*.test.ts'] },
          exclude: [...ignored, '**/common/**', 'tests/e2e/**'],
        },
      },
      {
        extends: true,
        test: {
          name: 'e2e',
          include: ['tests/e2e/**/*.test.ts'],
          exclude: ignored,
          // each file has its own folder, ports and terminal, which is several busy processes
          maxWorkers: Math.max(2, Math.ceil(availableParallelism() * 0.6)),
          sequence: { groupOrder: 1 },
          testTimeout: 60_000,
          hookTimeout: 120_000,
          // real browsers on a shared machine: what passes only at the second try is named at the end of `npm test`
          retry: 1,
        },
      },
    ],
  },
});
