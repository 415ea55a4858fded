import { ModuleLoader } from '../common/modules';

type Load = (name: string) => unknown;
const page = globalThis as { require?: Load; nodeRequire?: Load };

/** For scripts that are no modules: they ask for packages by name. */
export const pageModules = new ModuleLoader(page.require);

export function addModuleResolver(...[resolver]: Parameters<ModuleLoader['addModuleResolver']>): void {
  pageModules.addModuleResolver(resolver);
}

/** What the page could load before stays there as `nodeRequire`. */
export function installPageModules(): void {
  page.nodeRequire ??= page.require;
  page.require = pageModules.load;
}
