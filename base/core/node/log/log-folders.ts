import { type Dirent, existsSync, statSync } from 'node:fs';
import { readdir, rmdir } from 'node:fs/promises';
import { join } from 'node:path';
import { formatDate } from '../../common/date';
import { processLog } from '../../common/process-log';
import { isFolderHeld } from '../file-lock';
import { checkWritable, mkdirp, rmrfAsync, writeWholeFile } from '../files';

// The log root has a folder for each day. Users may put it anywhere (records stay in the usual place, see
// `log-root.ts`), also where they have such folders of their own: a day is the terminal's by what the terminal has put
// into it, and nothing else in it is touched.

const day = /^\d{8}$/;
const own = ['sys', 'user'];

/** Those of the terminal that lie in the folder of a day. */
async function partsOf(folder: string): Promise<string[]> {
  const names = await readdir(folder, { withFileTypes: true });
  return names
    .filter((entry) => entry.isDirectory() && own.includes(entry.name))
    .map((entry) => join(folder, entry.name));
}

async function daysOf(root: string): Promise<string[]> {
  const entries = await readdir(root, { withFileTypes: true });
  return entries.filter((entry) => entry.isDirectory() && day.test(entry.name)).map(({ name }) => name);
}

/** In bytes, with the files that lie in the root itself. What can't be read doesn't count. */
export async function getDirectorySize(root: string): Promise<number> {
  let total = 0;
  const waiting = [root];
  for (let folder = waiting.pop(); folder !== undefined; folder = waiting.pop()) {
    try {
      const entries: Dirent[] = await readdir(folder, { withFileTypes: true });
      for (const entry of entries) {
        const path = join(folder, entry.name);
        if (entry.isFile()) total += statSync(path, { throwIfNoEntry: false })?.size ?? 0;
        else if (entry.isDirectory() && folder !== root) waiting.push(path);
        else if (entry.isDirectory() && day.test(entry.name)) waiting.push(...(await partsOf(path)));
      }
    } catch (error) {
      processLog.error(`[getDirectorySize] Error reading directory ${folder}:`, error);
    }
  }
  return total;
}

export interface Cleaned {
  removed: number;
  failed: number;
  /** Terminals that run since then write there. */
  inUse: number;
}

/** Removes the days before today, or only those of earlier months. Throws when a root can't be read. */
export async function cleanLogs(roots: readonly string[], all: boolean, now: Date): Promise<Cleaned> {
  const kept = formatDate(all ? 'yyyyMMdd' : 'yyyyMM', now);
  // a day may lie in two places
  const days = { removed: new Set<string>(), failed: new Set<string>(), inUse: new Set<string>() };
  const clean = async (root: string, name: string) => {
    const folder = join(root, name);
    try {
      const parts = await partsOf(folder);
      if (parts.some(isUsed)) days.inUse.add(name);
      else if (parts.length) {
        for (const part of parts) await rmrfAsync(part);
        days.removed.add(name);
        // with something of the user's own it stays
        if (!(await readdir(folder)).length) await rmdir(folder);
      }
    } catch (error) {
      processLog.error('[CleanLog] rm Error : ', folder, error);
      days.failed.add(name);
    }
  };
  for (const root of roots) {
    const old = (await daysOf(root)).filter((name) => !name.startsWith(kept));
    await Promise.all(old.map((name) => clean(root, name)));
  }
  return { removed: days.removed.size, failed: days.failed.size, inUse: days.inUse.size };
}

/** Logs and records are held apart, as they may lie in two places. */
function isUsed(part: string): boolean {
  return [part, join(part, 'sqlite')].some((folder) => existsSync(folder) && isFolderHeld(folder));
}

/** Makes sure that the next start can log there. Throws when it couldn't. */
export function prepareLogRoot(root: string, now: Date): void {
  const folder = join(root, formatDate('yyyyMMdd', now), 'sys');
  if (existsSync(folder)) return checkWritable(folder);
  if (!mkdirp(folder)) throw new Error(`${folder} is no folder`);
  writeWholeFile(join(folder, 'main_process.log'), '');
}
