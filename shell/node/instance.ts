import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import type { Disposable } from '../../base/core/common/lifecycle';
import { lockFile } from '../../base/core/node/file-lock';

/** Held until the program ends, however it ends. */
const held: Disposable[] = [];

/** The number of this run among those with the same user data: 1 is the first. Throws when nothing can be written there. */
export function takeInstance(userData: string): number {
  mkdirSync(userData, { recursive: true });
  for (let number = 1; ; number++) {
    const lock = lockFile(join(userData, `instance-${number}.lock`));
    if (lock) return held.push(lock) && number;
  }
}
