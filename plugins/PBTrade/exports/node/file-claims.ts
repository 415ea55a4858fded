import { randomUUID } from 'node:crypto';
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { type Disposable, processLog } from '@ob/trade';
import { lockFile } from '@ob/workers';

const LISTS = /^\.exports-(.+)\.txt$/;
/** Others only read some short lists meanwhile. */
const PATIENCE = 1000;

/**
 * Which files of a folder are this terminal's. Others may keep files of their own there, but never the same: rows of two would
 * stand in it, and each would add to what the other has begun anew.
 *
 * A terminal lists its files, and holds a lock beside the list until it ends, however it ends.
 */
export class FileClaims implements Disposable {
  private readonly id = randomUUID();
  private lock: Disposable | undefined;
  private readonly own = new Set<string>();
  private readonly wanted = new Set<string>();
  private asking: Promise<void> | undefined;

  constructor(readonly folder: string) {}

  /** Whether it is ours from now on. All that are asked for in one go are looked at together. */
  async hold(name: string): Promise<boolean> {
    this.wanted.add(name);
    this.asking ??= Promise.resolve().then(() => this.take());
    await this.asking;
    return this.own.has(name);
  }

  /** All others are anybody's again. */
  keep(names: ReadonlySet<string>): void {
    const left = [...this.own].filter((name) => !names.has(name));
    if (left.length === this.own.size) return this.dispose();
    if (!left.length) return;
    for (const name of left) this.own.delete(name);
    this.take(true);
  }

  /** They are anybody's again. */
  dispose(): void {
    this.own.clear();
    if (!this.lock) return;
    this.lock.dispose();
    this.lock = undefined;
    for (const kind of ['txt', 'lock']) rmSync(this.pathOf(kind), { force: true });
  }

  private take(hasLeft = false): void {
    this.asking = undefined;
    const wanted = [...this.wanted];
    this.wanted.clear();
    // somebody may have cleared the folder
    if (this.lock && !existsSync(this.pathOf('lock'))) this.dispose();
    if (!hasLeft && wanted.every((name) => this.own.has(name))) return;
    try {
      mkdirSync(this.folder, { recursive: true });
      const turn = lockFile(join(this.folder, '.exports.lock'), PATIENCE);
      if (!turn) return;
      try {
        const others = this.ofOthers();
        this.lock ??= lockFile(this.pathOf('lock'));
        for (const name of wanted) if (!others.has(name)) this.own.add(name);
        writeFileSync(this.pathOf('txt'), [...this.own].join('\n'));
      } finally {
        turn.dispose();
      }
    } catch (error) {
      // disks of other machines may know no locks; what else is wrong with the folder is told by who writes to it
      processLog.warn('[文件导出]', this.folder, error);
      for (const name of wanted) this.own.add(name);
    }
  }

  /** What ended terminals have left is removed. */
  private ofOthers(): Set<string> {
    const names: string[] = [];
    for (const file of readdirSync(this.folder)) {
      const id = LISTS.exec(file)?.[1];
      if (!id || id === this.id) continue;
      const [list, path] = [join(this.folder, file), join(this.folder, `.exports-${id}.lock`)];
      const left = lockFile(path);
      if (!left) names.push(...listIn(list));
      left?.dispose();
      if (left) for (const old of [list, path]) rmSync(old, { force: true });
    }
    return new Set(names);
  }

  private pathOf(kind: string): string {
    return join(this.folder, `.exports-${this.id}.${kind}`);
  }
}

function listIn(path: string): string[] {
  try {
    return readFileSync(path, 'utf8').split('\n');
  } catch (error) {
    // its terminal has ended just now; what others hold stands all the same
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return [];
    throw error;
  }
}
