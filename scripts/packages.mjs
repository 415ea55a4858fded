// The packages that plugins import by name. One copy of each serves a window: pages and plugins that are built with the
// terminal share them, and an import map leads every other script to the same files.
import { join } from 'node:path';
import { root } from './setup.mjs';

const own = {
  '@ob/charts': 'base/charts/page/charts-package.ts',
  '@ob/common': 'base/core/page/common-package.ts',
  '@ob/constants': 'base/core/common/constants-package.ts',
  '@ob/node': 'base/core/page/node-package.ts',
  '@ob/overview': 'base/overview/page/overview-package.ts',
  '@ob/renderer': 'base/renderer/page/renderer-package.ts',
  '@ob/trade': 'base/renderer/common/trade-package.ts',
  '@ob/ui': 'base/ui/page/ui-package.ts',
};
/** What programs in Node get under the same names: workers of plugins import them too. */
const inNode = {
  ...own,
  '@ob/common': 'base/core/node/common-package.ts',
  '@ob/node': 'base/core/node/node-package.ts',
  '@ob/quotes': 'base/schema/common/quote/quote-package.ts',
  '@ob/workers': 'base/workers/node/workers-package.ts',
};
const libraries = ['react', 'react/jsx-runtime', 'react-dom', 'react-dom/client', 'mobx', 'mobx-react-lite'];
const prefix = 'shared-package:';

export const packageNames = [...Object.keys(own), ...libraries];

export const packageAliases = Object.entries(own).map(([name, path]) => ({
  find: new RegExp(`^${name}$`),
  replacement: join(root, path),
}));

export const nodeAliases = Object.fromEntries(Object.entries(inNode).map(([name, path]) => [name, join(root, path)]));

/** What the bundler is to build for the import map, by a name for the file. */
export function packageInputs() {
  return Object.fromEntries(packageNames.map((name) => [fileName(name), prefix + name]));
}

export function fileName(name) {
  return `package-${name.replace('@', '').replaceAll('/', '-')}`;
}

/** Gives each package one module with all its names. React is no module itself, so its names are written out. */
export function sharedPackages() {
  return {
    name: 'shared-packages',
    resolveId: (id) => (id.startsWith(prefix) ? `\0${id}` : undefined),
    async load(id) {
      if (!id.startsWith(`\0${prefix}`)) return undefined;
      const name = id.slice(prefix.length + 1);
      if (!name.startsWith('react')) return `export * from '${name}'`;
      const names = Object.keys(await import(name)).filter((one) => /^\w+$/.test(one) && one !== 'default');
      return `import * as all from '${name}';
        export const { ${names.join(', ')} } = all.default ?? all;
        export default all.default ?? all;`;
    },
  };
}
