// Builds everything that runs into dist/. What gets built is found by name:
//   */node/NAME.entry.ts   a program, process or worker thread   -> dist/node/NAME.js
//   */page/NAME.html       a window's or view's page             -> dist/pages/…/NAME.html, listed in pages.json
//   app/page/bridge.ts     the script that every page runs first -> dist/bridge.js
import { createHash } from 'node:crypto';
import { existsSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { projectFiles } from './files.mjs';
import { root, setup } from './setup.mjs';

const dist = join(root, 'dist');
const stamp = join(dist, '.built');

export async function build({ force = false } = {}) {
  const files = projectFiles();
  const sources = files.filter((path) => !/\.test\.tsx?$|\.md$|^tests\//.test(path));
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

async function buildNode(files) {
  const esbuild = await import('esbuild');
  const entries = files.filter((path) => /\/node\/[^/]+\.entry\.ts$/.test(path));
  await esbuild.build({
    absWorkingDir: root,
    entryPoints: Object.fromEntries(entries.map((path) => [basename(path, '.entry.ts'), path])),
    outdir: join(dist, 'node'),
    bundle: true,
    packages: 'external',
    platform: 'node',
    format: 'esm',
    target: 'node20',
    splitting: true,
    chunkNames: 'chunks/[name]-[hash]',
    sourcemap: true,
    logLevel: 'warning',
    loader: { '.proto': 'text' },
  });
}

async function buildBridge() {
  const esbuild = await import('esbuild');
  await esbuild.build({
    absWorkingDir: root,
    entryPoints: ['app/page/bridge.ts'],
    outfile: join(dist, 'bridge.js'),
    bundle: true,
    format: 'iife',
    target: 'chrome120',
    logLevel: 'warning',
  });
}

async function buildPages(files) {
  const vite = await import('vite');
  const pages = Object.fromEntries(
    files.filter((path) => /\/page\/[^/]+\.html$/.test(path)).map((path) => [basename(path, '.html'), path]),
  );
  await vite.build({ configFile: join(root, 'vite.config.ts'), build: { rollupOptions: { input: pages } } });
  writeFileSync(join(dist, 'pages.json'), JSON.stringify(pages, null, 1));
}

if (import.meta.url === pathToFileURL(process.argv[1]).href) {
  setup({ browser: false });
  await build({ force: process.argv.includes('--force') });
}
