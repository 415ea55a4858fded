import { appendFileSync, existsSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { mkdir, rename } from 'node:fs/promises';
import { createRequire } from 'node:module';
import { homedir } from 'node:os';
import { isAbsolute, join, relative } from 'node:path';
import { processLog } from '../../base/core/common/process-log';
import { isRecord } from '../../base/core/common/trade/row';
import { rmrfAsync, writeWholeFile } from '../../base/core/node/files';
import {
  readUpdateRecord,
  UNPACKED,
  UPDATE_FILES,
  type UpdateRecord,
} from '../../base/renderer/common/update/package-files';

// Newer scripts and pages than the installation's. Each version has a folder of its own, which is never written again,
// and one small file says which of them runs. Whatever ends the program in between, the next start finds either the old
// state or the new one.

export interface Content {
  /** In the folder "content". */
  readonly folder: string;
  readonly version: string;
}

interface State {
  /** The installation that they were taken over for. Another one has come with its own. */
  installation: string;
  /** Without it the installation's own run. */
  current?: Content;
  /** Has not come up yet. `current` stays until then. */
  trial?: Content;
}

export interface ContentHost {
  readonly userData: string;
  readonly resource: string;
  readonly containerVersion: string;
  readonly contentVersion: string;
}

/** The program that a start runs, of the installation or of an update. */
export const PROGRAM = join('node', 'terminal.js');
/** In the folder of a version: who has started it since it came up last, a process id a line. */
const BEGUN = 'begun';
const mostStarts = 3;
/** The only package that isn't built in. It belongs to the installation, as it is made for the machine. */
const native = 'better-sqlite3';

/** The version in this folder works: both of its windows do. */
export function hasComeUp(appPath: string): void {
  rmSync(join(appPath, BEGUN), { force: true });
}

export class InstalledContent {
  private readonly folder: string;
  private readonly update: string;

  constructor(private readonly host: ContentHost) {
    this.folder = join(host.userData, 'content');
    this.update = join(host.userData, 'update');
  }

  pathOf({ folder }: Content): string {
    return join(this.folder, folder);
  }

  read(): State {
    const installation = this.installation();
    try {
      const state: unknown = JSON.parse(readFileSync(this.statePath, 'utf8'));
      if (isRecord(state) && state['installation'] === installation) return state as unknown as State;
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'ENOENT') processLog.error('[content] begun anew', error);
    }
    return { installation };
  }

  /**
   * False for a version that was started several times and never came up, whatever ended it: nobody could ever get past
   * it. Those that may still be at it don't count.
   */
  begin(which: Content): boolean {
    const path = join(this.pathOf(which), BEGUN);
    try {
      appendFileSync(path, `${process.pid}\n`);
      const starts = readFileSync(path, 'utf8').trim().split('\n');
      return starts.filter((pid) => !isRunning(Number(pid))).length < mostStarts;
    } catch (error) {
      processLog.warn('[content] not counted', error);
      return true;
    }
  }

  /** What came for another installation, or for this one before it was renewed, only takes room. */
  async dropForeign(): Promise<void> {
    const state = this.read();
    if (state.current || state.trial || !existsSync(this.statePath)) return;
    if (readFileSync(this.statePath, 'utf8') === JSON.stringify(state)) return;
    this.write(state);
    await this.tidy();
  }

  /** Takes what an update has left for this start. Answers why it couldn't, as users read it, or ''. */
  async takeOver(): Promise<string> {
    const record = this.waiting();
    if (!record) return this.dropParts();
    // only who has something to take pays for it
    const { lockFile } = await import('../../base/core/node/file-lock');
    const lock = lockFile(this.lockPath);
    // a terminal that starts beside this one is at it
    if (!lock) return '';
    try {
      const { containerVersion, contentVersion } = this.host;
      const isMeant =
        record.targetContainerVersion === containerVersion && record.targetContentVersion === contentVersion;
      if (isMeant) await this.install(record);
      await this.dropUpdate();
      return '';
    } catch (error) {
      processLog.error('[content] not taken over', error);
      await this.dropUpdate().catch((left) => processLog.error('[content]', left));
      const isFull = ['ENOSPC', 'EDQUOT'].includes((error as NodeJS.ErrnoException).code ?? '');
      return `新版本 ${record.contentVersion} 未能安装（${isFull ? '磁盘空间不足' : '升级包已损坏或无法写入'}），仍使用原版本`;
    } finally {
      lock.dispose();
    }
  }

  /** The trial has come up: it is what runs from now on, and nobody needs the one before. */
  async prove(): Promise<void> {
    const { trial: current, installation } = this.read();
    if (!current) return;
    this.write({ installation, current });
    await this.tidy();
  }

  /** Unless something else has taken its place meanwhile. The same version may come again, as a new download. */
  async giveUp({ folder }: Content): Promise<void> {
    const { installation, current, trial } = this.read();
    const isKept = (one: Content | undefined) => one && one.folder !== folder;
    this.write({ installation, ...(isKept(current) && { current }), ...(isKept(trial) && { trial }) });
    await this.tidy();
    await this.forgetPages();
  }

  /** The browser keeps scripts for good. Damaged ones would be what the next version gets under the same names. */
  private async forgetPages(): Promise<void> {
    const { hasOtherInstance } = await import('../../shell/node/instance');
    const { userData } = this.host;
    if (hasOtherInstance(userData, 0)) return;
    const { XDG_CONFIG_HOME: config = join(homedir(), '.config'), XDG_CACHE_HOME: cache = join(homedir(), '.cache') } =
      process.env;
    // of profiles below the one folder, Linux has it below the other
    const place = relative(config, userData);
    const roots = place.startsWith('..') || isAbsolute(place) ? [userData] : [userData, join(cache, place)];
    for (const root of roots.filter(existsSync)) {
      for (const profile of readdirSync(root).filter((name) => name.startsWith('chromium'))) {
        for (const kept of ['Cache', 'Code Cache']) await rmrfAsync(join(root, profile, 'Default', kept));
      }
    }
  }

  private async install(record: UpdateRecord): Promise<void> {
    const { contentVersion: version, md5: digest } = record;
    const { md5, unzip } = await import('./update.entry');
    const archive = join(this.update, UPDATE_FILES.content);
    if (!digest || md5(archive, true) !== digest) throw new Error(`${archive} isn't what was announced`);
    const trial: Content = { folder: `${version.replaceAll(/[^\w-]/g, '_')}-${digest.slice(0, 8)}`, version };
    const state = this.read();
    if (state.current?.folder === trial.folder) return;
    const [path, part] = [this.pathOf(trial), `${this.pathOf(trial)}.part`];
    for (const left of [path, part]) await rmrfAsync(left);
    await unzip(archive, part);
    if (!existsSync(join(part, PROGRAM))) throw new Error('there is no program in the package');
    writeWholeFile(join(part, 'package.json'), JSON.stringify({ type: 'module', version }));
    const shim = join(part, 'node_modules', native);
    await mkdir(shim, { recursive: true });
    const own = createRequire(join(this.host.resource, 'package.json')).resolve(native);
    writeWholeFile(join(shim, 'package.json'), JSON.stringify({ name: native, main: 'index.cjs' }));
    writeWholeFile(join(shim, 'index.cjs'), `module.exports = require(${JSON.stringify(own)});\n`);
    await rename(part, path);
    this.write({ ...state, trial });
  }

  private waiting(): UpdateRecord | undefined {
    const path = join(this.update, UPDATE_FILES.record);
    if (!existsSync(path)) return undefined;
    try {
      const record = readUpdateRecord(readFileSync(path, 'utf8'));
      // one without is still on its way
      return record.targetContentVersion === undefined ? undefined : record;
    } catch (error) {
      processLog.error('[content]', path, error);
      return undefined;
    }
  }

  /** What a download has left that was killed; one that goes on in another terminal needs it. */
  private async dropParts(): Promise<string> {
    if (!existsSync(this.update)) return '';
    const parts = readdirSync(this.update).filter((name) => name.startsWith(UPDATE_FILES.package) || name === UNPACKED);
    if (!parts.length) return '';
    const { hasOtherInstance } = await import('../../shell/node/instance');
    if (!hasOtherInstance(this.host.userData, 0)) {
      for (const name of parts) await rmrfAsync(join(this.update, name));
    }
    return '';
  }

  /** The record first: without it the rest is nothing. Other files there belong to others. */
  private async dropUpdate(): Promise<void> {
    const { record, ...others } = UPDATE_FILES;
    for (const name of [record, ...Object.values(others)]) await rmrfAsync(join(this.update, name));
  }

  /** Removes what no state names and no terminal runs from. */
  private async tidy(): Promise<void> {
    const { isFolderHeld, lockFile } = await import('../../base/core/node/file-lock');
    const lock = lockFile(this.lockPath);
    // another terminal is putting a version there
    if (!lock) return;
    try {
      const { current, trial } = this.read();
      const kept = [current?.folder, trial?.folder];
      const folders = readdirSync(this.folder, { withFileTypes: true }).filter((entry) => entry.isDirectory());
      for (const { name } of folders.filter((entry) => !kept.includes(entry.name))) {
        const path = join(this.folder, name);
        try {
          if (!isFolderHeld(path)) await rmrfAsync(path);
        } catch (error) {
          processLog.warn('[content] left behind:', path, error);
        }
      }
    } finally {
      lock.dispose();
    }
  }

  private get lockPath(): string {
    return join(this.host.userData, 'content.lock');
  }

  private get statePath(): string {
    return join(this.folder, 'state.json');
  }

  private write(state: State): void {
    writeWholeFile(this.statePath, JSON.stringify(state));
  }

  /** Also one that was built anew under the same version. */
  private installation(): string {
    const { resource, containerVersion, contentVersion } = this.host;
    const stamp = join(resource, 'dist', '.built');
    const build = existsSync(stamp) ? readFileSync(stamp, 'utf8') : '';
    return [resource, containerVersion, contentVersion, build].join(' ');
  }
}

function isRunning(pid: number): boolean {
  try {
    return process.kill(pid, 0);
  } catch (error) {
    // it is another user's
    return (error as NodeJS.ErrnoException).code === 'EPERM';
  }
}
