// What a page knows about where it runs. The bridge script brought it from the main process.

interface Known {
  readonly env: Readonly<Record<string, string | undefined>>;
  readonly appPaths: Readonly<Record<string, string>>;
}

const { env: given = {}, appPaths = {} } = (globalThis as { OB?: Partial<Known> }).OB ?? {};

export const env: Known['env'] = given;
export const isDevTest = env['NOVRA_DEV'] === '1';
export const isDev = false;
export const isWin = navigator.userAgent.includes('Windows');
export const isMainProcess = false;
export const version = {
  contentVersion: env['CONTENT_VERSION'] ?? '',
  containerVersion: env['CONTAINER_VERSION'] ?? '',
};
export const shellMajorVersion = Number.parseInt(version.containerVersion.slice(0, 2), 10) || 0;
export const isInShell = shellMajorVersion > 0;

export function getPaths(): Known['appPaths'] {
  return appPaths;
}

/** Native programs and add-ons are out of a page's reach: there is never one. */
export function getResourcesFilePath(): string {
  return '';
}
export const getBinary = getResourcesFilePath;
export const getAddonNodePath = getResourcesFilePath;

export function requireAddon(name: string): never {
  throw new Error(`未找到该模块:${name}`);
}
