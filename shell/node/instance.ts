import { mkdirSync, readdirSync } from 'node:fs';
import { join } from 'node:path';
import type { Disposable } from '../../base/core/common/lifecycle';
import { lockFile } from '../../base/core/node/file-lock';

/** Held until they are left, or the program ends, however it ends. */
const held: Disposable[] = [];

/** Whoever starts at the same moment, or only looks who is there, has a lock for less than this. In ms. */
const LOOK = 50;

const lockOf = (userData: string, number: number) => join(userData, `instance-${number}.lock`);

/** The number of this run among those with the same user data: 1 is the first. Throws when nothing can be written there. */
export function takeInstance(userData: string): number {
  // other users of the machine have no business there
  mkdirSync(userData, { recursive: true, mode: 0o700 });
  for (let number = 1; ; number++) {
    const lock = lockFile(lockOf(userData, number), LOOK);
    if (lock) return held.push(lock) && number;
  }
}

/** Before its end: for who begins again at once, maybe in the same process. */
export function leaveInstance(): void {
  held.pop()?.dispose();
}

/** Whether there is a run beside this one. */
export function hasOtherInstance(userData: string, own: number): boolean {
  const numbers = readdirSync(userData).flatMap((name) => /^instance-(\d+)\.lock$/.exec(name)?.[1] ?? []);
  return numbers.map(Number).some((number) => {
    if (number === own) return false;
    const lock = lockFile(lockOf(userData, number));
    lock?.dispose();
    return !lock;
  });
}
