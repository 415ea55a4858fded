import { randomUUID } from 'node:crypto';
import { readdirSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import Database from 'better-sqlite3';
import { type Disposable, toDisposable } from '../common/lifecycle';

/**
 * A lock between processes, on a file that stays empty. SQLite asks for it in each system's own way, and the system
 * takes it back however its holder ends. Undefined when somebody else still has it after `patience` milliseconds.
 * Throws when the file can't be made.
 */
export function lockFile(path: string, patience = 0): Disposable | undefined {
  const file = new Database(path, { timeout: patience });
  try {
    // nothing is ever written to it, also no journal
    file.pragma('journal_mode = MEMORY');
    file.exec('BEGIN EXCLUSIVE');
    return toDisposable(() => file.close());
  } catch (error) {
    file.close();
    if ((error as { code?: string }).code === 'SQLITE_BUSY') return undefined;
    throw error;
  }
}

/** Held until the program ends, however it ends. */
const held = new Map<string, Disposable>();
const IN_USE = /^in-use-.*\.lock$/;

/** Any number of programs may use a folder, and none removes it meanwhile. */
export function holdFolder(folder: string): void {
  const path = join(folder, `in-use-${randomUUID()}.lock`);
  const lock = lockFile(path, longestSave);
  if (!lock) return;
  if (!held.size) process.once('exit', letGo);
  held.set(path, lock);
}

/** One that is killed leaves its file, which nobody holds then. */
function letGo(): void {
  for (const [path, lock] of held) {
    try {
      lock.dispose();
      rmSync(path, { force: true });
    } catch (error) {
      console.error('[lock] left behind:', path, String(error));
    }
  }
}

export function isFolderHeld(folder: string): boolean {
  return readdirSync(folder).some((name) => {
    if (!IN_USE.test(name)) return false;
    const lock = lockFile(join(folder, name));
    lock?.dispose();
    return !lock;
  });
}

/** Longer than a save takes on a slow disk, shorter than the terminal's end waits for one. */
const longestSave = 1000;

/** Whoever changes a settings file reads and writes it in here: another terminal on the folder may be about to do so. */
export function changeSettings(folder: string, change: () => void): void {
  const lock = lockFile(join(folder, 'settings.lock'), longestSave);
  if (!lock) throw new Error('another program holds the settings');
  try {
    change();
  } finally {
    lock.dispose();
  }
}
