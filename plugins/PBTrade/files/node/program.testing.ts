import { type ChildProcess, fork } from 'node:child_process';
import { once } from 'node:events';
import { mkdirSync, mkdtempSync } from 'node:fs';
import { basename, join } from 'node:path';
import { build } from 'esbuild';

// Programs that a test kills: they run apart from it, and end as terminals do when the machine fails.

const root = join(import.meta.dirname, '..', '..', '..', '..');
const packages = {
  '@ob/common': 'base/core/node/common-package.ts',
  '@ob/quotes': 'base/schema/common/quote/quote-package.ts',
  '@ob/trade': 'base/renderer/common/trade-package.ts',
  '@ob/workers': 'base/workers/node/workers-package.ts',
};
const alias = Object.fromEntries(Object.entries(packages).map(([name, path]) => [name, join(root, path)]));

/** A folder in which programs find the packages that they import. */
export function programFolder(): string {
  mkdirSync(join(root, '.run'), { recursive: true });
  return mkdtempSync(join(root, '.run', 'orders-'));
}

/** Gives the path of the program that begins with this file, seen from here. */
export async function buildProgram(name: string, folder: string): Promise<string> {
  const outfile = join(folder, `${basename(name)}.mjs`);
  await build({
    ...{ entryPoints: [join(import.meta.dirname, `${name}.testing.ts`)], outfile, bundle: true, alias },
    ...{ platform: 'node', format: 'esm', packages: 'external', loader: { '.proto': 'text' } },
  });
  return outfile;
}

/** Resolves with its first word. */
export async function startProgram(program: string, task: string): Promise<ChildProcess> {
  const child = fork(program, [task], { stdio: ['ignore', 'ignore', 'inherit', 'ipc'], execArgv: [] });
  const ended = once(child, 'exit').then(() => Promise.reject(new Error('the program ended at its start')));
  await Promise.race([once(child, 'message'), ended]);
  ended.catch(() => {});
  return child;
}
