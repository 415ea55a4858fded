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
