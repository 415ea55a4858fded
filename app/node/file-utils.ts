import { lstatSync, readFileSync, statSync } from 'node:fs';
import { cp } from 'node:fs/promises';
import { resolve } from 'node:path';
import { processLog } from '../../base/core/common/process-log';
import { md5 } from '../../base/core/node/digest';
import { getPaths, isDevTest } from '../../base/core/node/env';
import { rmrfAsync } from '../../base/core/node/files';

// What start-up and updates do with files. Nobody waits here with an exception: the outcome is handed over.

type Done = (error: Error | null) => void;

/** The JSON in a file, or an empty object. */
export function parseFile(name: string, folder = getPaths().appPath): unknown {
  try {
    return JSON.parse(readFileSync(resolve(folder, name), 'utf8'));
  } catch (error) {
    if (!isDevTest) processLog.error(`[error][parseFile][fileName:${name}]`, error);
    return {};
  }
}

/** Removes a file, or a folder with everything in it. */
export function rmrf(path: string, done: Done): void {
  const found = lstatSync(path, { throwIfNoEntry: false });
  if (found?.isFile() || found?.isDirectory()) settle(rmrfAsync(path), done);
  else done(new Error(`cannot remove ${path}`));
}

export function getMD5(path: string): string {
  return md5(path, true);
}

/** Whether a file is the one that was announced. The size may be a text. */
export function checkMd5AndSizeSync(digest: string, size: number | string, path: string): boolean {
  const found = statSync(path, { throwIfNoEntry: false });
  return found?.isFile() === true && String(found.size) === String(size) && getMD5(path) === digest;
}

/** Overwrites the target. */
export function copyFile(source: string, target: string, done: Done): void {
  settle(cp(source, target, { recursive: true, force: true }), done);
}

/** What `done` throws is its own fault and must not call it again. */
function settle(work: Promise<void>, done: Done): void {
  work.then(
    () => done(null),
    (error) => done(error),
  );
}
