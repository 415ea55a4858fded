// npm run bench: one line a figure: name, value, unit. A benchmark is a file NAME.bench.mjs in scripts/bench.
import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { root, setup } from './setup.mjs';

setup();
const { build } = await import('./build.mjs');
await build();

const wanted = process.argv.slice(2);
const folder = join(root, 'scripts', 'bench');
for (const file of readdirSync(folder).filter((name) => name.endsWith('.bench.mjs'))) {
  if (wanted.length && !wanted.some((part) => file.includes(part))) continue;
  const { figures } = await import(pathToFileURL(join(folder, file)).href);
  for await (const [name, value, unit] of figures()) console.log(`${name} ${Number(value.toPrecision(3))} ${unit}`);
}
process.exit(0);
