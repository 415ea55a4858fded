import { existsSync, readdirSync, readFileSync, statSync, unlinkSync } from 'node:fs';
import { basename, extname, join } from 'node:path';
import type { Clock } from '../../base/core/common/clock';
import { formatDate } from '../../base/core/common/date';
import { DB } from '../../base/core/common/log/levels';
import type { CLogger } from '../../base/core/common/log/logger';
import { redactText } from '../../base/core/common/log/redact';
import { writeWholeFile } from '../../base/core/node/files';

export interface CrashStatsHost {
  userData: string;
  /** Where the operating system and Chromium leave crash dumps. */
  crashDumps: string;
  env: Readonly<Record<string, string | undefined>>;
  clock: Pick<Clock, 'now'>;
  logger: CLogger;
  process: Pick<NodeJS.Process, 'pid' | 'platform' | 'uptime'>;
  /** The crash-report client, when there is one. */
  captureMessage?: (message: string, tag: string) => void;
}

interface DumpStats {
  files: Record<string, DumpFile>;
  /** A dump was found that nobody was told about yet. */
  changed?: boolean;
  updatetime?: number;
}

interface DumpFile {
  mtime: string;
  birthtime: string;
  size: number;
  isFile: boolean;
  mode: number;
}

const timeForm = 'yyyyMMddhhmmssS';
/** What the log store takes of a text. A process that crashed again and again has left more than that. */
const longestRow = 3900;

/** Keeps what is known about crashes until the back end's log store has it. The only writer of the crash folder. */
export class CrashStats {
  readonly folder: string;
  private readonly statsPath: string;

  constructor(private readonly host: CrashStatsHost) {
    this.folder = join(host.userData, 'log', 'crashed');
    this.statsPath = join(this.folder, 'tempCrashStats.json');
  }

  /** Notes a crash in this process's crash log. */
  writeToFile(info: string, tag = ''): void {
    const { env, clock, logger, process, captureMessage } = this.host;
    captureMessage?.(info, tag);
    try {
      const path = join(this.folder, `${process.pid}.log`);
      const notes = this.readJSON(path);
      let time = clock.now();
      while (formatDate(timeForm, time) in notes) time++;
      const version = env['CONTENT_VERSION'] ?? '';
      notes[formatDate(timeForm, time)] = `[${tag}] ${redactText(info)}_ver:${version}_runtime:${process.uptime()}`;
      writeWholeFile(path, JSON.stringify(notes));
    } catch (error) {
      logger.error('[CrashReport]error', tag, info, error);
    }
  }

  /** Looks for new crash dumps, which only Windows leaves; with `report` it also hands them to the log store. */
  collectFromTemp(report = false): void {
    if (this.host.process.platform !== 'win32' || !existsSync(this.host.crashDumps)) return;
    try {
      this.collect(report);
    } catch (error) {
      this.host.logger.error('collectFromTemp error', error);
    }
  }

  /** Hands everything collected to the log store. What it doesn't take stays for the next time. */
  report(): void {
    const { logger } = this.host;
    if (!logger.canWriteToDB) return;
    this.collectFromTemp(true);
    try {
      for (const name of existsSync(this.folder) ? readdirSync(this.folder) : []) {
        if (extname(name) !== '.log') continue;
        const path = join(this.folder, name);
        const notes = readFileSync(path, 'utf8');
        for (let at = 0; at < notes.length; at += longestRow) {
          logger.writeToDB(DB.SYSTEM_ERROR_TRACE, `[FromCache]crashed info: ${notes.slice(at, at + longestRow)}`);
        }
        unlinkSync(path);
        logger.info('[reportFromCache]', 'unlink file', path);
      }
    } catch (error) {
      logger.error('[CrashReport]error', error);
    }
  }

  private collect(report: boolean): void {
    const { clock, env, logger, captureMessage } = this.host;
    const stats: DumpStats = { files: {}, changed: false, ...this.readJSON(this.statsPath) };
    const seen = new Set<string>();
    for (const path of filesBelow(this.host.crashDumps)) {
      const name = basename(path);
      seen.add(name);
      const file = describe(path);
      if (stats.files[name]?.birthtime === file.birthtime) continue;
      stats.files[name] = file;
      stats.updatetime = clock.now();
      if (name.endsWith('.dmp')) stats.changed = true;
    }
    if (!stats.changed) return;
    if (report) {
      const { changed: _, ...known } = stats;
      const tag = `[${env['OB_PKG_NAME'] ?? ''}][crash][tempinfo]`;
      const text = JSON.stringify(known);
      captureMessage?.(text, tag);
      if (logger.writeToDB(DB.SYSTEM_ERROR_TRACE, tag + text)) delete stats.changed;
    } else {
      for (const name of Object.keys(stats.files)) if (!seen.has(name)) delete stats.files[name];
    }
    writeWholeFile(this.statsPath, JSON.stringify(stats));
  }

  private readJSON(path: string): Record<string, unknown> {
    if (!existsSync(path)) return {};
    try {
      return Object(JSON.parse(readFileSync(path, 'utf8')));
    } catch (error) {
      this.host.logger.warn('[CrashReport] begun anew, as the file could not be read:', path, error);
      return {};
    }
  }
}

function filesBelow(folder: string): string[] {
  const entries = readdirSync(folder, { withFileTypes: true, recursive: true });
  return entries.filter((entry) => !entry.isDirectory()).map((entry) => join(entry.parentPath, entry.name));
}

function describe(path: string): DumpFile {
  const stats = statSync(path);
  return {
    mtime: formatDate(timeForm, stats.mtime),
    birthtime: formatDate(timeForm, stats.birthtime),
    size: stats.size,
    isFile: stats.isFile(),
    mode: stats.mode,
  };
}
