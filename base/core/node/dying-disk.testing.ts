import fs from 'node:fs';
import { syncBuiltinESMExports } from 'node:module';

// A program that is killed does nothing more, not even what it does after a fault.

const now = ['writeFileSync', 'renameSync', 'rmSync', 'mkdirSync', 'copyFileSync', 'createWriteStream'] as const;
const later = ['writeFile', 'rename', 'rm', 'mkdir', 'cp', 'copyFile'] as const;

/** Runs the work until it has changed the disk so many times. True when it was killed there, false when it was done before. */
export async function killAfter(changes: number, work: () => Promise<unknown>): Promise<boolean> {
  let left = changes;
  let isDead = false;
  const restore: (() => void)[] = [];
  const mortal = (place: object, name: string) => {
    const functions = place as Record<string, (...args: unknown[]) => unknown>;
    const real = functions[name]!;
    functions[name] = (...args) => {
      if (left-- > 0) return real(...args);
      isDead = true;
      throw new Error('killed');
    };
    restore.push(() => {
      functions[name] = real;
    });
  };
  for (const name of now) mortal(fs, name);
  for (const name of later) mortal(fs.promises, name);
  syncBuiltinESMExports();
  try {
    await work().catch((error) => {
      if (!isDead) throw error;
    });
  } finally {
    for (const one of restore) one();
    syncBuiltinESMExports();
  }
  return isDead;
}
