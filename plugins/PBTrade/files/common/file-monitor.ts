import {
  type Clock,
  type Disposable,
  DisposableStore,
  Emitter,
  FoProgressStatus,
  formatDate,
  processLog,
  type TradeRow,
} from '@ob/trade';
import { BufferQueue } from './buffer-queue';
import type { FileDesk } from './file-desks';
import type { FileBatch, FileRecord, LeftFile, MonitorAnswer, MonitorMessage, ResultMessage } from './file-orders';
import { notSentRemark, openRemark } from './left-files';
import { kindOfName } from './order-kinds';
import { type FileRow, failed, isDone, isInvalid, type RowResult, resultMessage, UNKNOWN_RESULT } from './row-results';
import type { Tell } from './row-sending';

/** How the rows of files get to the firm. */
export interface FileSender {
  /** How many rows may go out without waiting for others. Resolves when there are any. */
  room(): Promise<number>;
  /** Resolves when each row has its result. */
  send(file: FileRecord, isAutomatic: boolean, tell: Tell): Promise<void>;
  /** Nothing more of the files that are on their way. */
  stop(): void;
  /** Whether it doesn't wait behind `others`, whose turn comes next. */
  isUrgent(file: FileRecord, others: readonly FileRecord[]): boolean;
  /** Rows of an earlier run without a result. */
  leftRows(file: FileRecord, rows: readonly TradeRow[]): FileRow[];
  /** What complete records show of rows that an earlier run may have sent. */
  lookUp(file: FileRecord, rows: readonly FileRow[]): Promise<RowResult[]>;
  /** Whether a file that is done needn't be shown. */
  isLeftOut(file: FileRecord): boolean;
}

export interface FileMonitorHost {
  readonly clock: Clock;
  /** Resolves when no push is missing in the records. */
  whenCurrent(): Promise<void>;
  /** By the server's clock. */
  serverTime(): Date;
  /** To the thread that keeps the record and the result files. */
  readonly bridge: {
    onFiles(listener: (batch: FileBatch) => void): Disposable;
    /** Resolves when the rows are in their file. */
    writeFoResult(message: ResultMessage): Promise<void>;
    sendMonitorMsg(message: MonitorMessage): Promise<MonitorAnswer>;
  };
  /** Files go out as they come. Otherwise their user says which. */
  isAutomatic(): boolean;
  /** How many files begin at once, and after how many milliseconds the next ones. */
  pace(): { readonly count: number; readonly ms: number };
  /** The log of one file. */
  log(file: FileRecord, text: string, isError?: boolean): void;
  /** Something that the user has to look at. */
  warn(text: string): void;
}

interface MeantFile {
  readonly file: FileRecord;
  readonly isAutomatic: boolean;
}

const { notExec, complete, cancel, process } = FoProgressStatus;
/** Until files that could not be recorded are tried again. */
const AGAIN = 3000;
/** Files change many times a second while they are sent. */
const TOGETHER = 200;
/** Files that fail come in hundreds: their user hears of them together. */
const GATHERED = 2000;
const UNKNOWN_REMARK = `999 ${UNKNOWN_RESULT}`;

/**
 * The files of today, from the moment in which they were read until each of their rows has its result. Nothing of a file is
 * sent before it is on record that it is, and never twice.
 */
export class FileMonitor implements Disposable {
  /** The files that the list shows, by their keys. */
  readonly pageCache = new Map<string, FileRecord>();
  /** All that this window has ever had. */
  private readonly known = new Set<string>();
  private readonly queue: BufferQueue<MeantFile>;
  /** Their turn has come, when those before them have gone out. */
  private readonly next: MeantFile[] = [];
  private beginning: Promise<void> | undefined;
  private stops = 0;
  private readonly owned = new DisposableStore();
  private readonly changed = new Emitter<void>();
  /** The list has changed, told once for many changes. */
  readonly onChange = this.changed.event;
  private readonly removed = new Emitter<void>();
  /** Some files are not in the list any more. */
  readonly onRemoved = this.removed.event;
  private telling: Disposable | undefined;
  private hasRemoved = false;
  private readonly putOff = new Set<string>();
  private readonly failing: { name: string; count: number; reason: string }[] = [];

  constructor(
    readonly desk: FileDesk,
    private readonly host: FileMonitorHost,
    private readonly sender: FileSender,
  ) {
    this.queue = new BufferQueue(host.clock, (batch) => this.bfCacheDequeueFn(batch));
  }

  addListenerEvent(): void {
    this.owned.add(this.queue);
    this.owned.add(this.host.bridge.onFiles((batch) => this.addCache(batch)));
  }

  dispose(): void {
    this.owned.dispose();
    this.telling?.dispose();
  }

  /** How many files wait for their user, and how many are on their way. */
  get unfinished(): { waiting: number; processing: number } {
    const count = (status: string) =>
      [...this.pageCache.values()].filter((file) => file.progressStatus === status).length;
    return { waiting: count(notExec), processing: count(process) };
  }

  /** The user leaves: what has not gone out yet doesn't any more. Files of which nothing has are his, should he stay. */
  stop(): void {
    this.stops++;
    for (const { file } of [...this.next.splice(0), ...this.queue.clear()]) file.progressStatus = notExec;
    this.putOff.clear();
    this.sender.stop();
    this.tell();
  }

  /** Takes files that were read. */
  addCache(batch: FileBatch): void {
    const files = Object.values(batch).flat();
    processLog.info(`[addCache] ${this.desk.topics.ReadFiles}`, files.length);
    const fresh = files.filter(({ kid }) => !this.known.has(kid));
    for (const file of fresh) {
      file.instr_checked = true;
      this.put(file);
      // it could not be read
      if (file.progressStatus !== notExec) this.warn(file, 0);
    }
    this.tell();
    // what is left from before waits for its user, or is tried again by itself
    if (this.host.isAutomatic()) this.doExec((file) => fresh.includes(file));
  }

  private put(file: FileRecord): void {
    this.known.add(file.kid);
    this.pageCache.set(file.kid, file);
  }

  /** Begins with those that wait, where `isMeant`. False: there is none. */
  doExec(isMeant: (file: FileRecord) => boolean, isAutomatic = true): boolean {
    const files = [...this.pageCache.values()].filter((file) => file.progressStatus === notExec && isMeant(file));
    if (!files.length) return false;
    for (const file of files) {
      file.progressStatus = process;
      this.host.log(file, `${titleOf(file)}文件 进行${isAutomatic ? '数据处理' : '手工执行'}`);
    }
    const { count, ms } = this.host.pace();
    Object.assign(this.queue, { count, ms });
    this.queue.add(files.map((file) => ({ file, isAutomatic })));
    this.tell();
    return true;
  }

  /** The user has chosen files in the list. */
  doFoMonitorExec(kids: ReadonlySet<string>): boolean {
    return this.doExec(({ kid }) => kids.has(kid), false);
  }

  private bfCacheDequeueFn(batch: readonly MeantFile[]): void {
    for (const one of batch) {
      const others = this.next.map(({ file }) => file);
      if (this.sender.isUrgent(one.file, others)) void this.begin([one]);
      else this.next.push(one);
    }
    this.beginning ??= this.beginAll().finally(() => {
      this.beginning = undefined;
    });
  }

  /**
   * What would only wait behind others isn't recorded as being sent yet: nobody could say after a kill whether it was, and
   * its user would have to look for each row.
   */
  private async beginAll(): Promise<void> {
    while (this.next.length) {
      let room = await this.sender.room();
      const batch: MeantFile[] = [];
      for (let file = this.next[0]; file && room > 0; file = this.next[0]) {
        batch.push(file);
        this.next.shift();
        room -= file.file.minModeData ? 1 : file.file.effective;
      }
      if (batch.length) await this.begin(batch);
    }
  }

  private async begin(batch: readonly MeantFile[]): Promise<void> {
    const { stops } = this;
    const { errmsg } = await this.record(batch);
    if (stops !== this.stops) {
      for (const { file } of batch) file.progressStatus = notExec;
      void this.record(batch);
      this.tell();
    } else if (errmsg) this.putBack(batch, errmsg);
    else for (const { file, isAutomatic } of batch) void this.send(file, isAutomatic);
  }

  private record(batch: readonly MeantFile[]): Promise<MonitorAnswer> {
    return this.host.bridge.sendMonitorMsg({ datas: batch.map(({ file }) => stateOf(file)) });
  }

  private putBack(batch: readonly MeantFile[], errmsg: string): void {
    for (const { file } of batch) Object.assign(file, { progressStatus: notExec, remark: `未下达：${errmsg}` });
    this.tell();
    const isWaiting = this.putOff.size > 0;
    for (const { file, isAutomatic } of batch) if (isAutomatic) this.putOff.add(file.kid);
    if (isWaiting || !this.putOff.size) return;
    this.host.clock.after(AGAIN, () => {
      const kids = new Set(this.putOff);
      this.putOff.clear();
      this.doExec(({ kid }) => kids.has(kid));
    });
  }

  private async send(file: FileRecord, isAutomatic: boolean): Promise<void> {
    Object.assign(file, { successNum: 0, failNum: 0, remark: '' });
    const failures: RowResult[] = [];
    const tell = (results: readonly RowResult[]) => {
      failures.push(...results.filter((result) => !isDone(result) || result.hasLeftover));
      this.settle(file, results);
    };
    const step = kindOfName(file.name)?.step ?? '';
    const note = (moment: string, ...more: unknown[]) =>
      processLog.info(step.replace(']', `-${moment}]`), file.kid, ...more);
    note('start', '[data]', file.minModeData ?? file.data);
    try {
      await this.sender.send(file, isAutomatic, tell);
    } catch (error) {
      processLog.error('[doExec] it is unknown what of this file went out', file.kid, error);
      return this.noteUnknown(file, '下达中断，请在指令明细中确认');
    }
    note('end', file.successNum, file.failNum);
    this.changeRowDataMsg(file, failures);
  }

  private noteUnknown(file: FileRecord, remark: string): void {
    file.remark = remark;
    this.warn(file, file.effective - file.successNum - file.failNum);
    this.finish(file, cancel);
  }

  private warn({ name, remark: reason }: FileRecord, count: number): void {
    if (!this.failing.length) {
      this.host.clock.after(GATHERED, () => {
        const [first, ...others] = this.failing.splice(0) as [(typeof this.failing)[number]];
        const all = [first, ...others].reduce((sum, one) => sum + one.count, 0);
        const { caption } = this.desk;
        const files = others.length ? `${others.length + 1}个${caption}` : `${caption}${first.name}`;
        const rows = all ? `有${all}条指令未成功` : '未处理';
        // its reason counts its own rows
        const named = others.length ? `${first.name} ` : '';
        this.host.warn(`${files}${rows}：${named}${first.reason}。请在${caption}列表和反馈文件中查看。`);
      });
    }
    this.failing.push({ name, count, reason });
  }

  private settle(file: FileRecord, results: readonly RowResult[]): void {
    const done = results.filter(isDone).length;
    const invalid = results.filter(isInvalid).length;
    file.successNum += done;
    file.failNum += results.length - done - invalid;
    // only the window could tell
    file.invalid += invalid;
    file.effective -= invalid;
    void this.host.bridge.writeFoResult(resultMessage(file, results));
    this.tell();
  }

  /** Each row has its result. */
  private changeRowDataMsg(file: FileRecord, failures: readonly RowResult[]): void {
    const { host } = this;
    const lineOf = ({ row: { dataLine, no } }: RowResult) => (dataLine ? `第${dataLine}行：` : no && `${no}：`);
    const told = (failure: RowResult) => (isInvalid(failure) ? '' : lineOf(failure)) + failure.remark;
    const details = failures.map((failure) => `|${told(failure)}`).join('');
    const summary = `成功数量${file.successNum}条，失败数量${file.failNum}条。`;
    const text = `${titleOf(file)}文件 指令处理完成，${summary}${details && `具体结果如下：${details}`}`;
    host.log(file, text, failures.length > 0);
    const invalid = file.invalid ? `${file.invalid}条未通过数据校验` : '';
    file.remark = [invalid, remarkOf(failures)].filter(Boolean).join('；');
    if (file.remark) this.warn(file, file.invalid + failures.filter((failure) => !isInvalid(failure)).length);
    this.finish(file, complete);
    // whoever has thousands of them wants to see what went wrong
    if (file.minModeData && !failures.length) this.hasRemoved = this.pageCache.delete(file.kid);
    delete file.minModeData;
  }

  private finish(file: FileRecord, progressStatus: FileRecord['progressStatus']): void {
    file.progressStatus = progressStatus;
    file.perform = formatDate('yyyy-MM-dd hh:mm:ss.S', this.host.serverTime());
    delete file.data;
    void this.host.bridge.sendMonitorMsg({ datas: [stateOf(file)] });
    this.tell();
  }

  /**
   * Files of today that an earlier run of the terminal has read. What it has not sent is never sent; what it may have sent is
   * looked up as soon as the records are complete.
   */
  initFoMonitorOBLogData(files: readonly LeftFile[]): number {
    for (const { record, rows } of files) {
      // a new thread also tells of those that this window has in hand
      if (this.known.has(record.kid)) continue;
      if (!rows.length && record.progressStatus === complete && this.sender.isLeftOut(record)) continue;
      this.put(record);
      const open = this.sender.leftRows(record, rows);
      if (record.progressStatus === notExec) {
        const text = '终端已退出，未下达';
        this.settle(
          record,
          open.map((row) => failed(row, text)),
        );
        record.remark = notSentRemark(open.length);
        if (open.length) this.warn(record, open.length);
        this.finish(record, cancel);
      } else if (open.length || record.progressStatus === process) void this.lookUp(record, open);
    }
    this.tell();
    return this.pageCache.size + 1;
  }

  private async lookUp(record: FileRecord, open: readonly FileRow[]): Promise<void> {
    Object.assign(record, { progressStatus: cancel, remark: openRemark(open.length) });
    await this.host.whenCurrent();
    const results = open.length ? await this.sender.lookUp(record, open) : [];
    if (results.length) this.settle(record, results);
    const lost = results.filter((result) => !isDone(result)).length;
    record.remark = lost ? `${openRemark(lost)}；${UNKNOWN_REMARK}` : '';
    if (lost) this.warn(record, lost);
    this.finish(record, lost ? cancel : complete);
  }

  private tell(): void {
    this.telling ??= this.host.clock.after(TOGETHER, () => {
      this.telling = undefined;
      if (this.hasRemoved) this.removed.fire();
      else this.changed.fire();
      this.hasRemoved = false;
    });
  }
}

export const titleOf = ({ name }: FileRecord) => `${kindOfName(name)?.caption ?? ''} ${name}`;

/** As it is recorded: without its rows. */
function stateOf({ data: _rows, minModeData: _texts, ...record }: FileRecord): FileRecord {
  return record;
}

/** The first reason, and how many there are. */
function remarkOf(failures: readonly RowResult[]): string {
  if (failures.some(({ remark }) => remark === UNKNOWN_RESULT)) return UNKNOWN_REMARK;
  const reasons = [...new Set(failures.map(({ remark }) => remark))];
  return `${reasons[0] ?? ''}${reasons.length > 1 ? ` 等${reasons.length}种原因` : ''}`;
}
