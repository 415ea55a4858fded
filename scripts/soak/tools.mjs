// What the soak takes from the practice firm and from the tests of the terminal, built for plain Node.
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { build } from '../bench/modules.mjs';
import { nodeAliases } from '../packages.mjs';
import { root } from '../setup.mjs';

const modules = [
  'practice/node/practice',
  'practice/common/random',
  'base/core/common/vocabulary/business-props',
  'practice/node/handlers/index',
  'practice/common/base-info/accounts',
  'practice/common/funds',
  'practice/common/seed-users',
  'practice/common/seed-projects',
  'tests/e2e/terminal',
];

/**
 * Bundles the modules into one file under .run and gives its exports as a single namespace.
 */
export async function loadTools() {
  const outfile = join(root, '.run', 'soak', 'tools.mjs');
  // Bundled code would take the output folder for its import.meta.dirname, so tests/e2e is written
  // in instead. Packages stay external and are resolved from where the bundle lies.
  await build({
    stdin: { contents: modules.map((path) => `export * from './${path}';`).join('\n'), resolveDir: root },
    ...{ outfile, bundle: true, packages: 'external', platform: 'node', format: 'esm', logLevel: 'error' },
    ...{ alias: nodeAliases, loader: { '.proto': 'text' } },
    define: { 'import.meta.dirname': JSON.stringify(join(root, 'tests', 'e2e')) },
  });
  // As a file URL the path also works on Windows, where import() takes a drive letter for a
  // scheme.
  return import(pathToFileURL(outfile).href);
}
