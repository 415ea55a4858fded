/*
 * Runs `env.ts` as a main process and as a child, told apart by OB_APP_PATHS. That module reads
 * the environment while it loads, so a test stubs its variables first and imports afterwards.
 * Files that have to be found are made in a temporary folder, new for each test.
 */
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';

let folder = '';

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'env-'));
  // Without this, an import would answer the module that an earlier test loaded, with its paths
  // and versions.
  vi.resetModules();
});

afterEach(() => {
  vi.unstubAllEnvs();
  rmSync(folder, { recursive: true });
});

function write(path: string, text = ''): string {
  const file = join(folder, path);
  mkdirSync(dirname(file), { recursive: true });
  writeFileSync(file, text);
  return file;
}

/**
 * A string goes in as it stands, so broken JSON can be handed over too.
 */
async function childWith(paths: unknown) {
  vi.stubEnv('OB_APP_PATHS', typeof paths === 'string' ? paths : JSON.stringify(paths));
  return import('./env');
}

it('works the paths out in the main process and hands them to its children', async () => {
  // Empty counts as not set, which makes this the main process.
  vi.stubEnv('OB_APP_PATHS', '');
  vi.stubEnv('NOVRA_USER_DATA', folder);
  const main = await import('./env');
  expect(main.getPaths()).toMatchObject({ userData: folder, resource: process.cwd(), temp: tmpdir() });
  main.updatePaths({ logToday: '/logs/today' });
  // A refresh fills the same object again, and `logToday` outlasts it because `updatePaths` also
  // keeps it among the chosen values.
  expect(main.getPaths(true)).toBe(main.appPaths);
  const { OB_APP_PATHS } = main.childEnvironment();

  vi.resetModules();
  const child = await childWith(OB_APP_PATHS);
  expect(child.isMainProcess).toBe(false);
  expect(child.appPaths).toEqual(main.appPaths);
  expect(child.appPaths.logToday).toBe('/logs/today');
});

it('names the versions anew when a program is started by the one before an update', async () => {
  vi.stubEnv('OB_APP_PATHS', '');
  // Both names stand in OB_OWN_VERSIONS below, so their "0" is dropped and read anew from
  // package.json. PACKAGE_CONTENT_VERSION isn't listed and keeps its value.
  for (const name of ['PACKAGE_CONTAINER_VERSION', 'CONTAINER_VERSION']) vi.stubEnv(name, '0');
  vi.stubEnv('PACKAGE_CONTENT_VERSION', 'of the deployment');
  vi.stubEnv('OB_OWN_VERSIONS', 'PACKAGE_CONTAINER_VERSION,CONTAINER_VERSION');
  const { version } = await import('./env');
  const { version: installed } = JSON.parse(readFileSync('package.json', 'utf8'));
  expect(version).toEqual({ containerVersion: installed, contentVersion: 'of the deployment' });
});

it('knows nothing when it was told nonsense', async () => {
  const warn = vi.spyOn(console, 'warn').mockReturnValue();
  const { getPaths } = await childWith('{"appPath":');
  expect(warn).toHaveBeenCalledWith('OB_APP_PATHS 解析异常', '{"appPath":');
  expect(getPaths().appPath).toBe('');
  warn.mockRestore();
});

it('finds programs and add-ons of the installation', async () => {
  const resource = join(folder, 'resources');
  // Found beside the build: the parent of `appPath` is searched before the other roots.
  const tool = write(`bin/${process.platform}/tool`);
  const machine = `${process.platform}-${process.arch}`;
  // Found through `resource`, under its `app` folder, in the second of the folders tried for an
  // add-on.
  const addon = write(`resources/app/addons/file-watch/${machine}/Release/file_watch.node`);
  const { getBinary, getAddonNodePath, requireAddon } = await childWith({ appPath: join(folder, 'dist'), resource });
  expect(getBinary('tool')).toBe(tool);
  expect(getBinary()).toBe(dirname(tool));
  expect(getBinary('other')).toBe('');
  expect(getAddonNodePath('file-watch')).toBe(addon);
  expect(() => requireAddon('no-such')).toThrow('未找到该模块:no-such');
});
