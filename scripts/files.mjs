import { readdirSync } from 'node:fs';
import { join, relative, sep } from 'node:path';
import { root } from './setup.mjs';

const skipped = new Set(['node_modules', 'dist', '.git', '.run']);

/** All files of the project as paths from its root, with "/" between folders. */
export function projectFiles(folder = root) {
  return readdirSync(folder, { withFileTypes: true }).flatMap((entry) => {
    if (skipped.has(entry.name)) return [];
    const path = join(folder, entry.name);
    return entry.isDirectory() ? projectFiles(path) : [relative(root, path).split(sep).join('/')];
  });
}
