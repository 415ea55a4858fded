import { resolve } from 'node:path';
import type { Channel, Port } from '../../../shell/common/types';
import type { Clock } from '../../core/common/clock';
import { isReady, LOG_CHANNEL, LOG_SYNC_CHANNEL, READY } from '../../core/common/log/entries';
import { IntervalTimer } from '../../core/common/log/interval-timer';
import { isLevelName, type LevelName } from '../../core/common/log/levels';
import { textOf } from '../../core/common/log/line';
import { LogWriterProxy, setServerTimeDiff } from '../../core/node/log/log-writer-proxy';
import { RotatingFileWriter } from '../../core/node/log/rotating-file-writer';

export interface LogThreadHost {
  /** {logPath, logLevel}, unless a "READY" message brings them later. */
  readonly data: unknown;
  readonly port: Port;
  channel(name: string): Channel;
}

/** The thread may end with its process at any moment, so no line waits for a batch to fill. */
const delayed = false;

/**
 * Writes what pages, processes and worker threads post on the log channel into the run's log file, and the files that
 * the trading window keeps for its users.
 */
export class LogThread {
  private readonly entries: Channel;
  private readonly answers: Channel;
  private readonly heartbeat: IntervalTimer;
  private readonly userFiles = new Map<string, RotatingFileWriter>();
  private file: LogWriterProxy | undefined;

  constructor(
    host: LogThreadHost,
    private readonly clock: Clock,
  ) {
    this.entries = host.channel(LOG_CHANNEL);
    this.answers = host.channel(LOG_SYNC_CHANNEL);
    this.heartbeat = new IntervalTimer('日志线程', clock, { log: (text) => this.note('log', textOf(text)) });
    this.entries.onMessage((message) => this.receive(message));
    host.port.onMessage((message) => this.command(message));
    host.port.onClose(() => void this.flush());
    this.open(host.data);
  }

  /** Settles when all lines are on the disk. */
  async flush(): Promise<void> {
    await Promise.all([this.file?.close(), ...[...this.userFiles.values()].map((file) => file.flush())]);
  }

  private open(settings: unknown): void {
    const { logPath, logLevel } = record(settings);
    if (typeof logPath !== 'string' || !logPath) return;
    void this.file?.close();
    const level = typeof logLevel === 'string' ? logLevel : undefined;
    this.file = new LogWriterProxy(logPath, { clock: this.clock, level, delayed });
    this.heartbeat.start();
    this.answers.postMessage(READY);
  }

  private receive(message: unknown): void {
    if (!this.file) return;
    if (isReady(message)) return this.answers.postMessage(READY);
    // lines for files of their own
    if (!Array.isArray(message)) return this.command(message);
    for (const entry of message) {
      const { type, time, msg } = record(entry);
      const text = Array.isArray(msg)
        ? msg.map((part) => (part === null ? 'null' : textOf(part))).join(' ')
        : textOf(msg);
      this.file.log(isLevelName(type) ? type : 'log', typeof time === 'number' ? time : undefined, text);
    }
  }

  private command(message: unknown): void {
    const { type, payload } = record(message);
    if (type === 'READY') return this.open(payload);
    const { subTopic, data } = record(payload);
    const { target, fpath, logDir, msg, timeDiff } = record(data);
    switch (subTopic) {
      case 'WKBaseInfo.TimeDiff':
        return setServerTimeDiff(Number(timeDiff));
      case 'WKFoLogInit':
        this.openUserFile(target, resolve(String(logDir ?? ''), String(fpath)));
        return;
      case 'WKFoLog':
        return this.writeUserLine(this.userFiles.get(String(target)), target, msg);
      case 'WKNetLog':
        // an error file is named by its path and needs no opening
        return this.writeUserLine(this.userFiles.get(String(target)) ?? this.openUserFile(target, target), target, msg);
      default:
        this.note('warn', `[日志线程] unknown request ${textOf(message)}`);
    }
  }

  /** These may lie among the user's own files, of which none may ever be removed. */
  private openUserFile(target: unknown, path: unknown): RotatingFileWriter {
    const file = new RotatingFileWriter(String(path), this.clock, { fileLimit: Number.POSITIVE_INFINITY });
    this.userFiles.set(String(target), file);
    return file;
  }

  private writeUserLine(file: RotatingFileWriter | undefined, target: unknown, line: unknown): void {
    if (file) file.write(`${textOf(line)}\n`, delayed);
    else this.note('warn', `[日志线程] no file was opened for "${target}": ${textOf(line)}`);
  }

  private note(level: LevelName, text: string): void {
    this.file?.log(level, undefined, text);
  }
}

function record(value: unknown): Record<string, unknown> {
  return typeof value === 'object' && value !== null ? (value as Record<string, unknown>) : {};
}
