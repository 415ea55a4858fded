import { appendFileSync, closeSync, existsSync, openSync, renameSync, rmSync, writeFileSync, writeSync } from 'node:fs';
import { join } from 'node:path';
import { endOf } from '../../files/common/order-csv';
import { OrderFolder, smallDisk } from '../../files/node/order-folder.testing';
import type { World } from './world.testing';

/**
 * A folder on another machine, where a program drops files in its own ways. Terminals can't always reach it, and their disks may be full.
 */
export class SharedFolder extends OrderFolder {
  readonly disk = smallDisk();
  private get away(): string {
    return `${this.path}.away`;
  }

  constructor(private readonly world: World) {
    super();
  }

  private at(name: string): string {
    return join(existsSync(this.away) ? this.away : this.path, name);
  }

  /** Gone for so long: something that is no folder stands in its place. */
  leave(ms: number): void {
    if (existsSync(this.away)) return;
    this.world.tell(`the folder can't be reached for ${ms}`);
    renameSync(this.path, this.away);
    writeFileSync(this.path, '');
    this.world.clock.after(ms, () => this.return());
  }

  return(): void {
    if (!existsSync(this.away)) return;
    rmSync(this.path);
    renameSync(this.away, this.path);
    this.world.tell('the folder is there again');
  }

  fill(ms: number): void {
    this.world.tell(`the disk is full for ${ms}`);
    this.disk.isFull = true;
    this.world.clock.after(ms, () => {
      this.disk.isFull = false;
    });
  }

  /** Lines for the one file that grows all day. */
  add(name: string, heading: string, lines: readonly string[]): void {
    const path = this.at(name);
    if (!existsSync(path)) writeFileSync(path, `${heading}\n`);
    appendFileSync(path, lines.map((line) => `${line}\n`).join(''));
  }

  /** Whole when it comes, or written where it is read, also without an end, or slowly. */
  bring(name: string, heading: string, lines: readonly string[]): void {
    const { clock, chance, pick, between, tell } = this.world;
    const text = [heading, ...lines, ...(chance(70) ? [''] : [])].join('\n');
    if (chance(60)) {
      writeFileSync(this.at('new'), text);
      return renameSync(this.at('new'), this.at(name));
    }
    const ms = pick([0, 300, 3000, 8000]);
    let cut = between(0, text.length);
    // nobody can tell a 10 from the beginning of 100, or whole rows from a whole file
    while (ms && endOf(Buffer.from(text.slice(0, cut))) !== 'cut') cut--;
    const file = openSync(this.at(name), 'w');
    writeSync(file, text.slice(0, cut));
    if (ms) tell(`the rest of ${name} comes in ${ms}`);
    const finish = () => {
      writeSync(file, text.slice(cut));
      closeSync(file);
    };
    if (ms) clock.after(ms, finish);
    else finish();
  }
}
