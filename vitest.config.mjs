import { readFileSync } from 'node:fs';
import { availableParallelism } from 'node:os';
import { join } from 'node:path';
import { transform } from 'esbuild';
import { defineConfig } from 'vitest/config';
import { BaseSequencer } from 'vitest/node';
import { nodeAliases } from './scripts/packages.mjs';
import { compiling } from './scripts/setup.mjs';

const ignored = ['node_modules/**', 'dist/**'];

/**
 * The order in which files begin. What takes longest comes first, or everything else would be done before it. Workers serve
 * one kind of files, and leave the terminal that one has started to the next: those that start their own and those of the
 * back office, which could do nothing with a trader's, stand together.
 */
const order = [
  // these take half a minute, and most of it is a counterpart's or a lost line's
  ({ path }) => /\/(operations-at-the-firm|hedge-harm|base\/backend\/node\/backend)\.test/.test(path),
  ({ kind }) => kind === 'common',
  ({ kind, path }) => kind === 'unit' && !needsDatabase.test(path) && /-at-the-firm/.test(path),
  ({ kind, path }) => kind === 'unit' && needsDatabase.test(path),
  ({ kind }) => kind === 'unit',
  ({ path }) => /\/outage\.test/.test(path),
  ({ path }) => /\/(session|records|display|updates|main-window|morning)\.test/.test(path),
  // a file that lists others says neither
  ({ text }) => !/logInFirst\(|import\('/.test(text),
  ({ path }) => /\/(office|operators)\.test/.test(path),
  ({ path }) => /\/(orders|bonds)\.test/.test(path),
  ({ path }) => /\/(settings|other-orders|queries|quotes|pages|by-itself)\.test/.test(path),
  ({ path }) => /\/(credit|lists|instr-manage|day-trader|reminders|unknown-orders)\.test/.test(path),
  ({ path }) => /\/(approve|etf-arbitrage|fund-signing|base-info|today-lists)\.test/.test(path),
];
/** These wait for it in a fresh clone, where it is compiled meanwhile. */
const needsDatabase = /killed-|soak|sources|\/file-order-thread|(exports|files)-at-the-firm/;

class InOrder extends BaseSequencer {
  async sort(files) {
    const sorted = await super.sort(files);
    const placeOf = ({ project, moduleId: path }) => {
      const file = { kind: project.name, path, text: readFileSync(path, 'utf8') };
      const place = order.findIndex((isOne) => isOne(file));
      return place < 0 ? order.length : place;
    };
    const places = new Map(sorted.map((file) => [file, placeOf(file)]));
    return sorted.sort((one, other) => places.get(one) - places.get(other));
  }
}

/** In a fresh clone it is compiled while the first tests run. Those that import it wait. */
const database = compiling();
const databaseFirst = {
  name: 'database-first',
  enforce: 'pre',
  async resolveId(id) {
    if (id === 'better-sqlite3') await database;
  },
};

/**
 * As in the built programs, `{ ...{ a }, ...{ b } }` runs as `{ a, b }`, which is made a hundred times faster, and React draws without
 * its checks.
 */
const flatObjects = {
  name: 'flat-objects',
  enforce: 'pre',
  async transform(source, id) {
    const [, loader, isView] = /\.(tsx?)(\?view)?$/.exec(id) ?? [];
    if (!loader || id.includes('/node_modules/')) return undefined;
    if (loader === 'ts' && !isView && !source.includes('...{')) return undefined;
    // statements are joined, too, and a mock has to be one of its own
    if (source.includes('vi.mock(')) return undefined;
    const how = { sourcemap: true, minifySyntax: true, target: 'node20', jsx: 'automatic' };
    return transform((isView ? importViewGlobals(source) : '') + source, { loader, sourcefile: id, ...how });
  },
};

const VIEW = '?view';
const viewGlobals = join(import.meta.dirname, 'plugins/PBTrade/simulation/node/view-globals.testing.ts');

/**
 * A window's page and that of a view in it can run in one process: `import('./start?view')` has its own copy of every module, and
 * these find the view's own globals.
 */
const viewModules = {
  name: 'view-modules',
  enforce: 'pre',
  async resolveId(source, importer, options) {
    if (!importer?.endsWith(VIEW)) return undefined;
    const found = await this.resolve(source, importer.slice(0, -VIEW.length), { ...options, skipSelf: true });
    const isOwn = found && /\.tsx?$/.test(found.id) && !found.id.includes('/node_modules/') && found.id !== viewGlobals;
    return isOwn ? { ...found, id: found.id + VIEW } : found;
  },
};

function importViewGlobals(source) {
  const names = /^export (?:const )?\{ (.+) \}/gm;
  const all = [...readFileSync(viewGlobals, 'utf8').matchAll(names)].flatMap(([, list]) =>
    list.split(', ').map((name) => name.replace('self as ', '')),
  );
  // those that aren't used are left out
  const free = all.filter(
    (name) => !new RegExp(`^(export )?(const|let|function) (\\{[^}]*\\b)?${name}\\b`, 'm').test(source),
  );
  return `import { ${free.join(', ')} } from '${viewGlobals}';`;
}

const unit = {
  environment: 'node',
  // what hangs fails all the same; what is only slow on a busy machine doesn't
  testTimeout: 20_000,
  hookTimeout: 60_000,
};

export default defineConfig({
  plugins: [databaseFirst, viewModules, flatObjects],
  resolve: { alias: nodeAliases },
  test: {
    // a line that is lost when its test has ended may still log that
    disableConsoleIntercept: true,
    sequence: { sequencer: InOrder },
    // what files load and compile is most of their time: they share it, and leave nothing behind in their worker
    isolate: false,
    setupFiles: ['./scripts/own-modules.mjs'],
    // what one project has compiled the others and the next run have too
    experimental: { fsModuleCache: true },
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
          maxWorkers: Math.max(2, availableParallelism() - 1),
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
