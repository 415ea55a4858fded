// Builds everything that runs into dist/. What gets built is found by name:
//   */node/NAME.entry.ts   a program, process or worker thread   -> dist/node/NAME.js
//   */page/NAME.html       a window's or view's page             -> dist/pages/…/NAME.html, listed in pages.json
//   app/page/bridge.ts     the script that every page runs first -> dist/bridge.js
//   shell/page/guard.ts    what every document in a window runs  -> dist/guard.js
//   plugins/NAME/page/index.tsx   a plugin                       -> dist/pages/…, listed in plugins.json
// Packages that plugins import by name are listed in packages.json.
import { createHash } from 'node:crypto';
import { existsSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { projectFiles } from './files.mjs';
import { fileName, nodeAliases, packageAliases, packageInputs, packageNames, sharedPackages } from './packages.mjs';
import { root, setup } from './setup.mjs';

const dist = join(root, 'dist');
const stamp = join(dist, '.built');

export async function build({ force = false } = {}) {
  const files = projectFiles();
  const sources = files.filter(
    (path) => !/\.test\.tsx?$|\.md$|^tests\/e2e\/[^/]+$|^scripts\/(soak|bench)\b/.test(path),
  );
  const now = fingerprint(sources);
  if (!force && existsSync(stamp) && readFileSync(stamp, 'utf8') === now) return;
  rmSync(stamp, { force: true });
  await Promise.all([buildNode(files), buildBridge(), buildPages(files)]);
  writeFileSync(stamp, now);
}

function fingerprint(paths) {
  const hash = createHash('sha256');
  for (const path of paths) {
    const { mtimeMs, size } = statSync(join(root, path));
    hash.update(`${path} ${mtimeMs} ${size}\n`);
  }
  return hash.digest('hex');
}

/**
 * A login starts a dozen processes and worker threads. Each would look for its packages file by file, which takes as long as
 * all the rest of its start: they are built in, but for the one that is no script. Each program is one file with what it
 * needs and no more; of files that several share it would load four times as much.
 */
async function buildNode(files) {
  const esbuild = await import('esbuild');
  const entries = files.filter((path) => /\/node\/[^/]+\.entry\.ts$/.test(path));
  await esbuild.build({
    absWorkingDir: root,
    entryPoints: Object.fromEntries(entries.map((path) => [basename(path, '.entry.ts'), path])),
    outdir: join(dist, 'node'),
    bundle: true,
    plugins: [laterPrograms, onlyWhatIsUsed],
    external: ['better-sqlite3'],
    // packages of the older kind ask for Node's own modules by this name
    banner: {
      js: "import { createRequire as requireFrom } from 'node:module'; const require = requireFrom(import.meta.url);",
    },
    platform: 'node',
    format: 'esm',
    target: 'node20',
    minifyWhitespace: true,
    // also writes `{ ...{ a }, ...{ b } }` as `{ a, b }`, which is made a hundred times faster where there are many
    minifySyntax: true,
    sourcemap: true,
    sourcesContent: false,
    logLevel: 'warning',
    loader: { '.proto': 'text' },
  });
}

/** A program that another one imports when it needs it stays in its own file: what has begun doesn't wait for the rest. */
const laterPrograms = {
  name: 'later-programs',
  setup(build) {
    build.onResolve({ filter: /\.entry$/ }, ({ path, kind }) =>
      kind === 'dynamic-import' ? { path: `./${basename(path, '.entry')}.js`, external: true } : undefined,
    );
  },
};

/** Our own modules do nothing but give what they export: one that a program takes nothing from is left out. */
const onlyWhatIsUsed = {
  name: 'only-what-is-used',
  setup(build) {
    build.onResolve({ filter: /^(\.|@ob\/)/ }, ({ path, resolveDir }) => {
      const file = nodeAliases[path] ?? `${join(resolveDir, path)}.ts`;
      return existsSync(file) ? { path: file, sideEffects: false } : undefined;
    });
  },
};

async function buildBridge() {
  const esbuild = await import('esbuild');
  await esbuild.build({
    absWorkingDir: root,
    entryPoints: ['app/page/bridge.ts', 'shell/page/guard.ts'],
    outdir: dist,
    entryNames: '[name]',
    bundle: true,
    format: 'iife',
    target: 'chrome120',
    logLevel: 'warning',
  });
}

/** People wait for this one: it comes in one piece, and shares nothing that would have to be fetched by itself. */
const firstPage = 'login';

async function buildPages(files) {
  const vite = await import('vite');
  const named = (pattern) => {
    const found = files.flatMap((path) => (pattern.test(path) ? [[pattern.exec(path)[1], path]] : []));
    return Object.fromEntries(found);
  };
  const pages = named(/\/page\/([^/]+)\.html$/);
  const { [firstPage]: first, ...others } = pages;
  const plugins = named(/^plugins\/([^/]+)\/page\/index\.tsx$/);
  const pluginInputs = Object.fromEntries(Object.entries(plugins).map(([name, path]) => [`plugin-${name}`, path]));
  await vite.build({
    configFile: join(root, 'vite.config.ts'),
    plugins: [sharedPackages()],
    resolve: { alias: packageAliases },
    build: {
      manifest: 'manifest.json',
      rollupOptions: {
        input: { ...others, ...packageInputs(), ...pluginInputs },
        preserveEntrySignatures: 'exports-only',
      },
    },
  });
  await vite.build({
    configFile: join(root, 'vite.config.ts'),
    build: {
      emptyOutDir: false,
      cssCodeSplit: false,
      rollupOptions: { input: { [firstPage]: first }, output: { codeSplitting: false } },
    },
  });
  const manifest = JSON.parse(readFileSync(join(dist, 'pages', 'manifest.json'), 'utf8'));
  const built = Object.values(manifest);
  /** With those of all that comes with it. */
  const stylesOf = (chunk) => {
    const reached = new Set([chunk]);
    for (const { imports = [] } of reached) for (const name of imports) reached.add(manifest[name]);
    return [...reached].flatMap(({ css = [] }) => css);
  };
  const write = (name, content) => writeFileSync(join(dist, name), JSON.stringify(content, null, 1));
  const chunkOf = (name) => built.find((chunk) => chunk.isEntry && chunk.name === name);
  write('pages.json', pages);
  write(
    'packages.json',
    Object.fromEntries(packageNames.map((name) => [name, `/pages/${chunkOf(fileName(name)).file}`])),
  );
  // the window that plugins are loaded into has these
  const known = new Set(['main', ...packageNames.map(fileName)].flatMap((name) => stylesOf(chunkOf(name))));
  const filesOf = (name) => {
    const chunk = chunkOf(`plugin-${name}`);
    const css = [...new Set(stylesOf(chunk))].filter((path) => !known.has(path));
    return pluginFiles({ ...chunk, css }, pages[name]);
  };
  write('plugins.json', Object.fromEntries(Object.keys(plugins).map((name) => [name, filesOf(name)])));
}

/** What the page's plugin manifest says of a plugin. One with a page of its own name runs in a view. */
function pluginFiles({ file, css = [] }, page) {
  const [main, ...more] = css.map((path) => `/pages/${path}`);
  const js = `/pages/${file}`;
  return {
    js,
    ...(main && { css: main }),
    chunkFiles: [...(main ? [main] : []), ...more, js],
    ...(page && { index: page }),
  };
}

if (import.meta.url === pathToFileURL(process.argv[1]).href) {
  setup({ browser: false });
  await build({ force: process.argv.includes('--force') });
}
