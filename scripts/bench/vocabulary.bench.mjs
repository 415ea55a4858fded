// What the shared vocabulary costs a program that loads all of it, against a module that holds nothing. Each load has a
// Node process of its own, since a module is loaded once.
import { execFileSync } from 'node:child_process';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { root } from '../setup.mjs';
import { build } from './modules.mjs';

const ROUNDS = 15;
const TIMED = `const start = performance.now();
await import(process.argv[1]);
console.log(performance.now() - start);`;

export async function* figures() {
  const folder = mkdtempSync(join(tmpdir(), 'vocabulary-'));
  try {
    const full = join(folder, 'full.mjs');
    const empty = join(folder, 'empty.mjs');
    await build({
      entryPoints: [join(root, 'base/core/common/vocabulary/index.ts')],
      outfile: full,
      bundle: true,
      format: 'esm',
      minify: true,
      charset: 'utf8',
      logLevel: 'error',
    });
    writeFileSync(empty, 'export {};\n');
    const times = { full: [], empty: [] };
    for (let round = 0; round < ROUNDS; round++) {
      times.empty.push(load(empty));
      times.full.push(load(full));
    }
    // the fastest: the others show what else the machine did
    const [loaded, nothing] = [Math.min(...times.full), Math.min(...times.empty)];
    yield ['vocabulary: load (aim: 30)', loaded - nothing, 'ms'];
    yield ['vocabulary: load against an empty module', loaded / nothing, 'x'];
  } finally {
    rmSync(folder, { recursive: true });
  }
}

function load(file) {
  return Number(execFileSync(process.execPath, ['--input-type=module', '-e', TIMED, pathToFileURL(file).href]));
}
