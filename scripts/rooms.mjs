// The folder of a file says where it may run, and with that what it may import:
//   common  anywhere: no DOM, no Node          page  Chromium          node  Node
// A plugin imports itself and the packages (`@ob/…`), so that it can be built elsewhere; nothing imports a plugin.
// This check holds every import to that. `duplicate names` keeps two programs from being built into one file.

import { readFileSync } from 'node:fs';
import { builtinModules } from 'node:module';
import { basename, join, posix } from 'node:path';
import { projectFiles } from './files.mjs';
import { root } from './setup.mjs';

const mayImport = { common: ['common'], page: ['common', 'page'], node: ['common', 'node'] };
/** Packages that need what only one room has. The others run anywhere; `@ob/node` has a form for pages too. */
const packageRooms = {
  page: /^(@ob\/charts|@ob\/renderer|@ob\/ui|react|react-dom|mobx-react-lite|@floating-ui\/react)(\/|$)/,
  node: /^(@ob\/workers|ws|better-sqlite3|protobufjs|tar|yazl|yauzl|exceljs|iconv-lite|playwright-core|esbuild)(\/|$)/,
};

export function roomOf(path) {
  return path
    .split('/')
    .slice(0, -1)
    .findLast((folder) => folder in mayImport);
}

export function checkRooms() {
  const files = projectFiles().filter((path) => /\.(ts|tsx)$/.test(path));
  const faults = files.filter((path) => !/\.test(ing)?\.tsx?$|^tests\/|^scripts\//.test(path)).flatMap(faultsOf);
  const programs = projectFiles().filter((path) => /\.entry\.ts$|\/page\/[^/]+\.html$/.test(path));
  const names = programs.map((path) => basename(path));
  for (const [index, name] of names.entries()) {
    if (names.indexOf(name) !== index)
      faults.push(`${programs[index]}: a program or page named ${name} exists already`);
  }
  return faults;
}

function faultsOf(path) {
  const room = roomOf(path);
  if (!room) return /\.(config|d)\.ts$/.test(path) ? [] : [`${path}: stands in no room (common, page or node)`];
  const text = readFileSync(join(root, path), 'utf8');
  const imports = [...text.matchAll(/(?:\bfrom\s*|\bimport\s*\(?\s*)['"]([^'"]+)['"]/g)].map((found) => found[1]);
  return imports.flatMap((target) => {
    const fault = pluginFault(path, target);
    if (fault) return [fault];
    if (target === '@ob/node') return room === 'common' ? [`${path}: common may not import ${target}`] : [];
    const other = roomOfImport(path, target);
    return !other || mayImport[room].includes(other) ? [] : [`${path}: ${room} may not import ${target} (${other})`];
  });
}

function pluginFault(path, target) {
  if (!target.startsWith('.')) return undefined;
  const [from, to] = [path, posix.join(posix.dirname(path), target)].map(
    (file) => /^plugins\/([^/]+)\//.exec(file)?.[1],
  );
  if (from === to) return undefined;
  if (to) return `${path}: may not import ${target}: nothing imports a plugin`;
  return `${path}: may not import ${target}: plugins import themselves and @ob/… (see plugins/README.md)`;
}

function roomOfImport(path, target) {
  if (target.startsWith('.')) return roomOf(posix.join(posix.dirname(path), target));
  if (target.startsWith('node:') || builtinModules.includes(target)) return 'node';
  return Object.keys(packageRooms).find((room) => packageRooms[room].test(target));
}
