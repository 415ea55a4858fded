import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll } from 'vitest';
import { type Practice, type PracticeOptions, startPractice } from './practice';

/** The firm that all tests of a file share, and its folder, in which they may write too. */
export let practice: Practice;
export let folder: string;

/** Comes before the file's own hooks: what these open is closed before the firm ends. */
export function startPracticeFirst(options: Omit<PracticeOptions, 'folder'> = {}): void {
  beforeAll(async () => {
    folder = mkdtempSync(join(tmpdir(), 'practice-'));
    practice = await startPractice({ ...options, folder });
  });
  afterAll(async () => {
    await practice.stop();
    rmSync(folder, { recursive: true, force: true });
  });
}
