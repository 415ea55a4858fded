import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import * as esbuild from 'esbuild';
import { nodeAliases } from '../packages.mjs';
import { root } from '../setup.mjs';

/** As the terminal's own programs are built: `{ ...{ a }, ...{ b } }` runs as `{ a, b }`, which is made a hundred times faster. */
export const build = (options) => esbuild.build({ minifySyntax: true, ...options });

/** What these modules of the project export, for scripts: they are built into a folder below the project's. */
export async function importModules(folder, paths) {
  const outfile = join(folder, 'modules.mjs');
  const contents = paths.map((path) => `export * from './${path}';`).join('\n');
  const common = { bundle: true, packages: 'external', platform: 'node', format: 'esm', logLevel: 'error' };
  const shared = { ...common, alias: nodeAliases, loader: { '.proto': 'text' } };
  await build({ ...shared, stdin: { contents, resolveDir: root }, outfile });
  return import(pathToFileURL(outfile).href);
}
