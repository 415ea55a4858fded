import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { type Disposable, processLog } from '@ob/trade';
import { lockFile } from '@ob/workers';

/**
 * One terminal at a time takes orders from a folder, whoever its user is. Two would take each other's files for what an earlier
 * run has left, and send the rows of a growing file twice.
 */
export class FolderLock {
  private lock: Disposable | undefined;

  constructor(
    readonly path: string,
    /** Files of other sorts may lie in the same folder. */
    private readonly sort: string,
  ) {}

  /** Throws while another terminal has it. */
  hold(): void {
    const path = join(this.path, `.${this.sort}.lock`);
    if (this.lock && existsSync(path)) return;
    // the folder was removed, and perhaps made again
    this.release();
    if (!existsSync(this.path)) return;
    try {
      this.lock = lockFile(path);
    } catch (error) {
      if ((error as { code?: string }).code === 'SQLITE_CANTOPEN') throw new Error('没有写入权限');
      // some disks of other machines know no locks
      return processLog.warn('[文件单扫描]', this.path, error);
    }
    if (!this.lock) throw new Error('另一个终端正在扫描该文件夹，请先在那里停止扫描');
  }

  release(): void {
    this.lock?.dispose();
    this.lock = undefined;
  }
}
