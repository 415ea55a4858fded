import { type Clock, type Disposable, DisposableStore, Emitter, sleep, type TaskWorkers } from '@ob/trade';
import { type FileDesk, orderDesk } from './file-desks';
import type {
  FileBatch,
  FileOrderInit,
  FinishAnswer,
  InitAnswer,
  LogMessage,
  MonitorAnswer,
  MonitorMessage,
  ResultMessage,
  ScanError,
  ScanStart,
  ScanState,
} from './file-orders';

export interface BridgeHost {
  readonly clock: Clock;
  readonly workers: Pick<TaskWorkers<FileDesk['worker']>, 'send' | 'ask' | 'on' | 'onLost' | 'dispose'>;
  /** What the thread has to know of the user and his accounts. */
  init(): FileOrderInit;
}

const AGAIN = 3000;

/**
 * The window's side of the thread that reads and writes order files. A thread that took the place of another is told first
 * what the other one knew, and gets the results that it has not written.
 */
export class WorkerTaskBridge implements Disposable {
  private begun: Promise<InitAnswer> | undefined;
  private readonly unwritten = new Set<ResultMessage>();
  private readonly inited = new Emitter<InitAnswer>();
  /** A thread has begun, and tells what the day has brought so far. */
  readonly onInit = this.inited.event;
  private readonly lost = new Emitter<void>();
  readonly onLost = this.lost.event;
  private readonly owned = new DisposableStore();
  /** How often a scan was begun or ended: the last word counts, also where the thread takes a while to start. */
  private commands = 0;

  constructor(
    private readonly host: BridgeHost,
    readonly desk: FileDesk = orderDesk,
  ) {
    const { clock, workers } = host;
    this.owned.add(
      workers.onLost(() => {
        this.begun = undefined;
        this.lost.fire();
        // what it has not written is written by another one; not at once: one that can't start would keep the window busy
        this.owned.add(clock.after(AGAIN, () => void this.sendWKFileOrderInitData()));
      }),
    );
  }

  dispose(): void {
    this.owned.dispose();
    this.host.workers.dispose();
  }

  private get ended(): string {
    return `${this.desk.caption}线程已中断`;
  }

  /** Starts the thread, unless it runs. */
  sendWKFileOrderInitData(): Promise<InitAnswer> {
    this.begun ??= this.begin();
    return this.begun;
  }

  private async begin(): Promise<InitAnswer> {
    const { workers, init } = this.host;
    const told = await workers.ask<InitAnswer>(this.desk.worker, this.desk.topics.InitData, init());
    const answer = told ?? { files: [], errmsg: this.ended };
    // whoever needs it asks again
    if (answer.errmsg) this.begun = undefined;
    this.inited.fire(answer);
    return answer;
  }

  private async ask<T>(subTopic: string, data: unknown): Promise<T | undefined> {
    const { errmsg } = await this.sendWKFileOrderInitData();
    return errmsg ? undefined : this.host.workers.ask<T>(this.desk.worker, subTopic, data);
  }

  /** What is known of accounts and algorithms may have changed since the thread began. */
  private async startScan(subTopic: string, scan: ScanStart): Promise<string> {
    const { workers } = this.host;
    const command = ++this.commands;
    const { errmsg } = await this.sendWKFileOrderInitData();
    if (errmsg || command !== this.commands) return errmsg;
    const { worker, topics } = this.desk;
    const init = this.host.init();
    workers.send(worker, topics.InitData, init);
    // a scan that goes on with other accounts was begun with the settings of then
    workers.send(worker, subTopic, { ...scan, fileConfig: { ...scan.fileConfig, ...init.fileConfig } });
    return '';
  }

  /** Answers why nothing is scanned, or ''. */
  readFileOrderStart(scan: ScanStart): Promise<string> {
    return this.startScan(this.desk.topics.ReadFilesStart, scan);
  }

  readFileOrderManualStart(scan: ScanStart): Promise<string> {
    return this.startScan(this.desk.topics.ManualStart, scan);
  }

  readFileOrderStop(): void {
    this.commands++;
    if (this.begun) this.host.workers.send(this.desk.worker, this.desk.topics.ReadFilesStop, {});
  }

  /** What was set for the files that it writes. A thread that starts later is told at its start. */
  changeSetting(event: string, value: string): void {
    if (this.begun) this.host.workers.send(this.desk.worker, event, value);
  }

  /** Resolves when the rows are in their file, which may take until the disk has room. */
  async writeFoResult(message: ResultMessage): Promise<void> {
    this.unwritten.add(message);
    while (!(await this.ask(this.desk.topics.WriteResult, message))) await sleep(this.host.clock, AGAIN);
    this.unwritten.delete(message);
  }

  /** Results that aren't in their files yet. */
  get unwrittenRows(): number {
    let count = 0;
    for (const { nos } of this.unwritten) count += nos.length;
    return count;
  }

  async sendMonitorMsg(message: MonitorMessage): Promise<MonitorAnswer> {
    return (await this.ask<MonitorAnswer>(this.desk.topics.sendMonitorMsg, message)) ?? { errmsg: this.ended };
  }

  /** The terminal ends: what could not be written, as the user reads it, or ''. */
  async finishWrite(): Promise<string> {
    if (!this.begun && !this.unwrittenRows) return '';
    const { workers } = this.host;
    const answer = this.begun && (await workers.ask<FinishAnswer>(this.desk.worker, this.desk.finish, {}));
    return answer ? answer.errmsg : `${this.ended}，${this.unwrittenRows}条反馈未写入`;
  }

  onFiles(listener: (batch: FileBatch) => void): Disposable {
    return this.host.workers.on(this.desk.topics.ReadFiles, listener);
  }

  onScanState(listener: (state: ScanState) => void): Disposable {
    return this.host.workers.on(this.desk.topics.AutoScanConfrim, listener);
  }

  onScanError(listener: (error: ScanError) => void): Disposable {
    return this.host.workers.on(this.desk.topics.FileScanError, listener);
  }

  onLog(listener: (line: LogMessage) => void): Disposable {
    return this.host.workers.on(this.desk.topics.WriteLog, listener);
  }
}
