import { type Clock, type Disposable, type Event, ExportSource, type TradeRow, textOf } from '@ob/trade';
import { ExportScheduler } from './export-scheduler';
import {
  type ExportSettings,
  type LiveExportAnswer,
  LOADED_WITHIN,
  NOT_LOADED,
  type QueriedData,
  THREAD_ENDED,
} from './live-exports';

export interface TaskExportHost {
  readonly clock: Clock;
  /** Something may have become of a task. */
  readonly onChange: Event<void>;
  /** Nothing while the day's records are being loaded: a file made of a part of them would look complete. */
  details(): readonly TradeRow[] | undefined;
  /** Products whose tasks are in the file. */
  fundids(): readonly unknown[];
  /** To the thread that writes the file. Nothing when it has ended: another one begins with the next message. */
  handOver(settings: ExportSettings, code: string): Promise<LiveExportAnswer | undefined>;
  send(data: QueriedData): Promise<LiveExportAnswer | undefined>;
  log(text: string, isError?: boolean): void;
  warn(text: string): void;
}

export interface TaskFile {
  readonly filePath: string;
  readonly fileCode: string;
}

const LOOK = 1000;
/** Somebody may have taken the file away. */
const LOOK_FOR_FILE = 10_000;
/** Changes within so many milliseconds are written together. */
const TOGETHER = 100;

/** Keeps a file of the day that tells what has become of each task ("task_detail.20270104.csv"). */
export class TaskExport implements Disposable {
  private readonly scheduler: ExportScheduler;
  private file: TaskFile = { filePath: '', fileCode: '' };
  /** The thread knows the folder. */
  private isHandedOver = false;
  private hasChanged = true;
  private isRunning = false;
  /** Why it could not be written the last time. */
  private fault = '';
  private lookAgain = 0;
  private setAt = 0;
  private readonly listening: Disposable;

  constructor(private readonly host: TaskExportHost) {
    const { clock, onChange, warn } = host;
    this.listening = onChange(() => {
      this.hasChanged = true;
    });
    this.scheduler = new ExportScheduler({
      ...{ clock, serverTime: () => new Date(clock.now()), delay: () => TOGETHER },
      files: [{ every: () => LOOK, onChange, export: ({ exportSource }) => this.write(exportSource) }],
      warn: (text) => warn(`策略单${text}`),
    });
  }

  dispose(): void {
    this.listening.dispose();
    this.scheduler.dispose();
  }

  /** Writes it again and again, or with no file no more. */
  follow(file: TaskFile | undefined): void {
    const isWanted = file !== undefined && file.filePath !== '';
    if (isWanted === this.isRunning) return;
    this.isRunning = isWanted;
    if (!isWanted) {
      this.scheduler.dispose();
      return this.host.log('策略单导自动导出停止成功');
    }
    this.set(file);
    this.host.log(`策略单自动导出启动成功，导出路径:${file.filePath}`);
    this.scheduler.start(this.settings);
  }

  async writeOnce(file: TaskFile): Promise<void> {
    if (!file.filePath) return;
    this.set(file);
    this.host.log(`策略单手动导出启动成功，导出路径:${file.filePath}`);
    const fault = await this.write(ExportSource.full);
    if (fault) this.host.warn(`策略单导出：${fault}`);
  }

  /** The thread has ended, with all that it knew. */
  forget(): void {
    this.isHandedOver = false;
    this.hasChanged = true;
  }

  private set(file: TaskFile): void {
    this.file = file;
    this.setAt = this.host.clock.passed();
    this.isHandedOver = false;
    this.hasChanged = true;
  }

  /** All products, in real time: the engine writes no more for it than what it is sent. */
  private get settings(): ExportSettings {
    return {
      exportStore: { exportTime: { realTime: { isCheck: true }, after: { isCheck: false, time: 0 } } },
      exportConfig: { filePath: this.file.filePath, exportInterval: '', endLineBreak: true, handle: 'start' },
      exportUserConfig: Object.fromEntries(this.host.fundids().map((fundid) => [textOf(fundid), { orderFlag: true }])),
    };
  }

  private async write(exportSource: QueriedData['exportSource']): Promise<string> {
    const { host, file } = this;
    const { clock } = host;
    const isLive = exportSource === ExportSource.realTime;
    if (!this.hasChanged && clock.passed() < this.lookAgain && isLive) return '';
    const data = host.details();
    // the next look may find them
    if (!data) return isLive && clock.passed() - this.setAt < LOADED_WITHIN ? '' : NOT_LOADED;
    this.hasChanged = false;
    this.lookAgain = clock.passed() + LOOK_FOR_FILE;
    if (!this.isHandedOver) {
      this.isHandedOver = true;
      if (!(await host.handOver(this.settings, file.fileCode))) this.forget();
    }
    const answer = await host.send({ exportSource, exportFileName: 'task_detail', data, isKept: true });
    const fault = answer ? answer.errmsg : THREAD_ENDED;
    for (const text of answer?.written ?? []) host.log(text);
    // the next look tries again
    if (fault) this.hasChanged = true;
    if (fault && fault !== this.fault) host.log(fault, true);
    this.fault = fault;
    return fault;
  }
}
