import { existsSync, readFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { homedir, tmpdir } from 'node:os';
import { dirname, join, resolve } from 'node:path';
import { fileURLToPath } from 'node:url';
import { isMainThread } from 'node:worker_threads';
import { processLog } from '../common/process-log';

// What every Node program of the terminal knows about where it runs. The main process works the paths out; the
// processes and worker threads that it starts get them in OB_APP_PATHS (see `childEnvironment`).

const appName = 'Ombrel';

/** Folders, all absolute. "" where a process was told nothing. */
export interface AppPaths {
  /** The installation: `bin` and `addons` are looked up here. */
  resource: string;
  /** What the build wrote: programs, pages and their files. */
  appPath: string;
  userData: string;
  temp: string;
  home: string;
  desktop: string;
  downloads: string;
  log: string;
  /** The folder that this run logs to. */
  logToday: string;
  /** Where this run keeps the firm's records. Only its user may read there. */
  records: string;
  crashDumps: string;
}

/** Scripts and pages that an update has brought lie elsewhere than the installation that runs them (see `app/node/launch.ts`). */
export interface ContentPlace {
  resource: string;
  appPath: string;
  version: string;
}

/** The variable with the place that this run was started from, as JSON; it is missing for those of the installation. */
export const CONTENT_PLACE = 'OB_CONTENT_PLACE';

/** Which versions this program has named itself: one that it starts anew may be of another installation by then. */
const OWN_VERSIONS = 'OB_OWN_VERSIONS';

export const env = process.env;
export const isDevTest = env['NOVRA_DEV'] === '1';
export const isDev = false;
export const isWin = process.platform === 'win32';
export const isMainProcess = isMainThread && !env['OB_APP_PATHS'];
if (isMainProcess) nameVersions();
export const version = {
  contentVersion: env['CONTENT_VERSION'] ?? '',
  containerVersion: env['CONTAINER_VERSION'] ?? '',
};
/** The shell is the container that this program was installed with; 0 when it runs by itself. */
export const shellMajorVersion = Number.parseInt(version.containerVersion.slice(0, 2), 10) || 0;
export const isInShell = shellMajorVersion > 0;

/** One record for the life of the process. `getPaths(true)` and `updatePaths` change it in place. */
export const appPaths: AppPaths = {
  ...{ resource: '', appPath: '', userData: '', temp: '', home: '', desktop: '', downloads: '' },
  ...{ log: '', logToday: '', records: '', crashDumps: '' },
};
/** What was set on purpose, and stays when the paths are worked out again. */
const chosen: Partial<AppPaths> = {};
getPaths();

export function getPaths(refresh = false): AppPaths {
  if (appPaths.appPath && !refresh) return appPaths;
  return Object.assign(appPaths, isMainProcess ? platformPaths() : inheritedPaths(), chosen);
}

export function updatePaths(paths: Partial<AppPaths>): AppPaths {
  Object.assign(chosen, paths);
  return Object.assign(getPaths(), paths);
}

/** The environment for a process or worker thread that shall know the same paths. */
export function childEnvironment(extra: NodeJS.ProcessEnv = {}): NodeJS.ProcessEnv {
  return { ...env, OB_APP_PATHS: JSON.stringify(getPaths()), ...extra };
}

/** The first place of the installation where the file or folder exists, else "". */
export function getResourcesFilePath(relativePath = '', base = ''): string {
  const { appPath, resource } = getPaths();
  const roots = new Set([process.cwd().split(/[\\/]dist\b/)[0]!, resource, base || resource].filter(Boolean));
  const places = [...roots].flatMap((root) => [join(root, 'app', relativePath), join(root, relativePath)]);
  if (appPath) places.unshift(join(dirname(appPath), relativePath));
  const filePath = places.find((place) => existsSync(place)) ?? '';
  processLog.silent(`[env][getResourcesFilePath] relativePath=${relativePath} filePath=${filePath}`);
  return filePath;
}

/** A helper program that came with the installation. */
export function getBinary(name = '', base = ''): string {
  return getResourcesFilePath(join('bin', process.platform, name && isWin ? `${name}.exe` : name), base);
}

export function getAddonNodePath(name: string): string {
  const file = `${name.replaceAll('-', '_')}.node`;
  const machine = `${process.platform}-${process.arch}`;
  const folders = [
    machine,
    join(machine, 'Release'),
    join(`build_win_${process.arch}`, 'ReleaseDll'),
    `napi-v6-${machine}`,
  ];
  for (const folder of folders) {
    const path = getResourcesFilePath(join('addons', name, folder, file));
    if (path) return path;
  }
  return '';
}

/** Loads a native add-on; throws when it isn't there. */
export function requireAddon(name: string, byDlopen = false): unknown {
  const path = getAddonNodePath(name);
  if (!path) throw new Error(`未找到该模块:${name}`);
  processLog.debug('[env][requireAddon]', name, byDlopen, path);
  if (!byDlopen) return createRequire(import.meta.url)(path);
  const module = { exports: {} };
  process.dlopen(module, path);
  return module.exports;
}

function inheritedPaths(): Partial<AppPaths> {
  const text = env['OB_APP_PATHS'];
  if (!text) return {};
  try {
    const paths = JSON.parse(text) as Partial<AppPaths> | null;
    return paths?.appPath ? paths : {};
  } catch {
    processLog.warn('OB_APP_PATHS 解析异常', text);
    return {};
  }
}

function contentPlace(): ContentPlace | undefined {
  const text = env[CONTENT_PLACE];
  return text ? (JSON.parse(text) as ContentPlace) : undefined;
}

/** What was installed, and what runs: they differ once an update has brought newer scripts and pages. */
function nameVersions(): void {
  const place = contentPlace();
  if (!place) for (const name of (env[OWN_VERSIONS] ?? '').split(',')) delete env[name];
  const named = join(place?.resource ?? installation(), 'package.json');
  const { version = '' } = existsSync(named) ? JSON.parse(readFileSync(named, 'utf8')) : {};
  const versions = ['PACKAGE_CONTAINER_VERSION', 'PACKAGE_CONTENT_VERSION', 'CONTAINER_VERSION'];
  const missing = versions.filter((name) => env[name] === undefined);
  for (const name of missing) env[name] = version;
  if (!place) env[OWN_VERSIONS] = missing.join();
  env['CONTENT_VERSION'] = place?.version ?? env['PACKAGE_CONTENT_VERSION'];
}

function platformPaths(): AppPaths {
  const place = contentPlace();
  const resource = place?.resource ?? installation();
  const home = homedir();
  const userData = resolve(env['NOVRA_USER_DATA'] || join(settingsFolder(home), appName));
  return {
    resource,
    appPath: place?.appPath ?? join(resource, 'dist'),
    userData,
    temp: tmpdir(),
    home,
    desktop: userFolder(home, 'DESKTOP', 'Desktop'),
    downloads: userFolder(home, 'DOWNLOAD', 'Downloads'),
    log: join(userData, 'log'),
    logToday: '',
    records: '',
    crashDumps: join(userData, 'Crashpad'),
  };
}

/** The folder above this code that holds package.json, however deep the build put it. */
function installation(): string {
  for (let folder = dirname(fileURLToPath(import.meta.url)); ; folder = dirname(folder)) {
    if (existsSync(join(folder, 'package.json'))) return folder;
    if (folder === dirname(folder)) return process.cwd();
  }
}

function settingsFolder(home: string): string {
  if (isWin) return env['APPDATA'] || join(home, 'AppData', 'Roaming');
  if (process.platform === 'darwin') return join(home, 'Library', 'Application Support');
  return env['XDG_CONFIG_HOME'] || join(home, '.config');
}

/** On Linux these folders have names in the user's language, which a file of the desktop tells. */
function userFolder(home: string, key: string, standard: string): string {
  const names = join(settingsFolder(home), 'user-dirs.dirs');
  if (process.platform === 'linux' && existsSync(names)) {
    const named = new RegExp(`^XDG_${key}_DIR="(.+)"`, 'm').exec(readFileSync(names, 'utf8'))?.[1];
    if (named) return named.replace('$HOME', home);
  }
  return join(home, standard);
}
