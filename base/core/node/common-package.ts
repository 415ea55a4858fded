// The package `@ob/common` as programs in Node get it: with the environment.

export * from '../common/common-package';
export {
  env,
  getAddonNodePath,
  getBinary,
  getPaths,
  getResourcesFilePath,
  isDev,
  isDevTest,
  isInShell,
  isMainProcess,
  isWin,
  requireAddon,
  shellMajorVersion,
  version,
} from './env';
