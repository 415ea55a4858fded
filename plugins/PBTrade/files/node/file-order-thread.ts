/*
 * Ties together the scans of a folder, the record of the day and the result files for one desk,
 * and pushes what comes of it to the window. `begin` has to open the record before `start` can
 * scan. Scans pass files to the intake, which records them and puts them into a queue that is
 * handed over in batches. The window answers with states through `monitor` and with results
 * through `writeResult`. Troubles from all these places are gathered and pushed as one text.
 */
import { type Clock, FoProgressStatus, processLog, sleep, textOf } from '@ob/trade';
import { BufferQueue } from '../common/buffer-queue';
import type { RecordLine, ResultLine } from '../common/day-record';
import { diskFaultOf } from '../common/disk-errors';
import { type FileDesk, orderDesk } from '../common/file-desks';
import type {
  FileBatch,
  FileConfig,
  FileOrderInit,
  FileRecord,
  FinishAnswer,
  InitAnswer,
  LogMessage,
  MonitorAnswer,
  MonitorMessage,
  ResultMessage,
  ScanError,
  ScanStart,
  ScanState,
} from '../common/file-orders';
import { dayOf, type OrderKind } from '../common/order-kinds';
import { newResultLines } from '../common/result-lines';
import { DayJournal } from './day-journal';
import { codeOf } from './file-text';
import { FileTurns } from './file-turns';
import { FolderLock } from './folder-lock';
import { GrowingFile } from './growing-file';
import { kidOf, OrderIntake } from './order-intake';
import { OrderScan } from './order-scan';
import type { OpenFile } from './record-file';
import { type OpenResultFile, ResultFiles } from './result-files';

export interface FileOrderHost {
  readonly clock: Clock;
  /** By the server's clock. */
  now(): Date;
  push(subTopic: string, data: unknown): void;
  readonly openRecord?: OpenFile;
  readonly openResult?: OpenResultFile;
}

/**
 * What the scan of dropped files and the one of a growing file have in common. A promise from
 * `stop` is waited for before a new scan begins.
 */
interface Scan {
  watch(): void;
  scanOnce(): Promise<void>;
  stop(): Promise<void> | void;
}

/**
 * Milliseconds between two tries to write the record, and between two looks at whether taken files
 * are put away.
 */
const PAUSE = 1000;
/** The thread itself has little more when its window is gone. */
const PATIENCE = 100;
const READ_AT_ONCE = 32_768;
/** The terminal's end waits a little longer. */
const LAST_MOMENT = 2500;

/**
 * Everything that order files have to do with the disk. A file is on record before the window hears of it, and a result
 * before it is written: whatever ends this run, the next one knows what it has done.
 */
export class FileOrderThread {
  /**
   * Undefined until `begin` has succeeded. The callbacks below are made earlier and have to cope
   * with that.
   */
  private journal: DayJournal | undefined;
  /**
   * Shared by calls of `begin` that overlap, and waited for by `start`.
   */
  private opening: Promise<string> | undefined;
  private given: FileOrderInit | undefined;
  /**
   * Every stop puts a new array here, so comparing arrays tells whether a scan is still the
   * current one.
   */
  private scans: Scan[] = [];
  /** Settles with all scans that were stopped so far. */
  private ended: Promise<unknown> = Promise.resolve();
  private folder: FolderLock;
  private readonly intake: OrderIntake;
  private readonly results: ResultFiles;
  private readonly queue: BufferQueue<FileRecord>;
  /**
   * Handed to each scan of dropped files in turn, so that it outlives a single scan. The folder is
   * not given up while something is in it.
   */
  private readonly inHand = new Set<string>();
  /**
   * Kept here and not in a scan, because the order of files has to hold when a new scan takes
   * over.
   */
  private readonly turns = new FileTurns();
  private isSplit = false;
  private isClosed = false;
  /** What the user has to see to, by what it is about. */
  private readonly troubles = new Map<string, string>();
  private keeping: Promise<unknown> = Promise.resolve();
  /** Results that come while the last ones are put on record. */
  private told: ReturnType<FileOrderThread['keepNext']> | undefined;

  constructor(
    private readonly host: FileOrderHost,
    private readonly desk: FileDesk = orderDesk,
  ) {
    const { clock } = host;
    this.folder = new FolderLock('', desk.worker);
    this.queue = new BufferQueue(clock, (files) => this.handOver(files));
    this.results = new ResultFiles({
      clock,
      waiting: () => this.journal?.record.results ?? new Map(),
      // A failed save goes straight back to the result files. The `save` of this class would
      // repeat it until it works.
      save: async (lines, isSafe) => this.journal?.save(lines, isSafe),
      apply: (line) => this.journal?.record.apply(line),
      onTrouble: (path, error) =>
        this.onTrouble(path, error ? `反馈文件${path}导出失败，${diskFaultOf(error)}，恢复后补写` : '', error),
      ...(host.openResult && { openFile: host.openResult }),
    });
    this.intake = new OrderIntake({
      now: () => host.now(),
      isKnown: (kid) => this.journal?.record.files.has(kid) ?? false,
      newLines: (message) => this.newLines([message]),
      usedIn: (file) => this.journal?.record.usedIn(file) ?? new Set(),
      sentRows: (path) => this.journal?.record.grownFile(path)?.rows,
      save: async (lines) => {
        // This returns only when the lines are on record. The result files are written afterwards
        // and not waited for, so one that can't be written does not hold up the intake.
        await this.save(lines);
        for (const line of lines) if (line.t === 'result') void this.results.write(line.path);
      },
      handOver: (file) => this.queue.add([file]),
      log: (tag, text, isError) => this.log({ tag, text, ...(isError && { isError }) }),
    });
  }

  /** `InitData` */
  async begin(given: FileOrderInit): Promise<InitAnswer> {
    this.given = given;
    this.queue.count = given.bfCacheDequeueNum;
    this.queue.ms = given.bfCacheDequeueTime;
    if (given.fileConfig) this.configure(given.fileConfig);
    // A further call takes over the new settings but does not open the record a second time.
    this.opening ??= this.open(given.userDirPath);
    const errmsg = await this.opening;
    if (!this.journal) {
      // Cleared so that the next `begin` tries again, for instance when the other terminal has
      // ended.
      this.opening = undefined;
      return { files: [], errmsg };
    }
    // Rows that an earlier run recorded but did not get into their files are written now. The
    // answer does not wait for them.
    void this.results.writeEverything();
    return { files: this.journal.record.left(), errmsg: '' };
  }

  private async open(folder: string): Promise<string> {
    const { caption } = this.desk;
    try {
      const { clock, now, openRecord: openFile } = this.host;
      this.journal = await DayJournal.open(folder, { clock, now, name: this.desk.record, openFile });
      // No journal without an error means that another terminal has the record of this user.
      return this.journal ? '' : `该用户的${caption}正由另一个终端处理，请先退出该终端`;
    } catch (error) {
      processLog.error(`[${caption}记录]`, error);
      return `${caption}记录无法读取，${diskFaultOf(error)}，未启动扫描`;
    }
  }

  /** `ReadFilesStart` and `ManualStart`. A new scan takes the place of the one before. */
  async start(scan: ScanStart, isAuto: boolean): Promise<void> {
    const ended = this.endScan();
    // Taken after `endScan` has put the new array in place. The scans made below are pushed into
    // this same array, which is how a later stop finds them.
    const { scans } = this;
    await Promise.all([this.opening, ended]);
    // another one was started or stopped meanwhile
    if (scans !== this.scans) return;
    const { given, journal } = this;
    if (!given || !journal) return this.tellState('cease');
    this.configure(scan.fileConfig);
    // With an unchanged path the lock is kept, so no other terminal can get in between two scans.
    if (scan.filePath !== this.folder.path) {
      this.folder.release();
      this.folder = new FolderLock(scan.filePath, this.desk.worker);
    }
    // Numbering goes on behind the highest order on record: after 1, 2 and 5 it continues from 5,
    // and with nothing on record from 0.
    const orders = [...journal.record.files.values()].map(({ record }) => record.order);
    this.intake.begin(given, scan, Math.max(0, ...orders), journal.owner);
    if (scan.isSingleFileMode) scans.push(...this.desk.kinds.map((kind) => this.growingFile(kind, scan, journal)));
    else scans.push(this.orderScan(scan, journal));
    if (isAuto) {
      for (const one of scans) one.watch();
      this.tellState('start');
    } else {
      // A manual scan looks once, and then gives the folder up as soon as all that was taken is
      // put away.
      await Promise.all(scans.map((one) => one.scanOnce()));
      void this.leaveFolder(scans);
    }
    const interval = isAuto ? `，扫描间隔:${scan.scanInterval}ms` : '';
    const text = `${this.desk.caption}${isAuto ? '自动' : '手动'}扫描启动成功，扫描路径:${scan.filePath}${interval}`;
    this.log({ tag: 'scan', text });
  }

  private orderScan({ filePath, scanInterval }: ScanStart, journal: DayJournal): OrderScan {
    return new OrderScan(filePath, scanInterval, {
      ...{ clock: this.host.clock, now: this.host.now, inHand: this.inHand, turns: this.turns },
      hold: () => this.hold(),
      kinds: this.desk.kinds,
      nextTaken: (file) => this.intake.nextTaken(file),
      onFile: (file, content) => this.intake.receive(file, content),
      onLeft: async (file) => this.intake.receiveLeft(file, await journal.standingOf(kidOf(file), file)),
      onLate: (file) => this.intake.receiveLate(file),
      onTrouble: (path, error) => this.onTrouble(path, error ? `${path}无法读取，${diskFaultOf(error)}` : '', error),
    });
  }

  /** The next terminal would wait for one that has ended in the middle of a look. */
  private hold(): void {
    // A scan may still be in a look, or be started, after `close`. The error keeps it from taking
    // the folder again.
    if (this.isClosed) throw new Error('终端已退出');
    this.folder.hold();
  }

  private growingFile(kind: OrderKind, { filePath, scanInterval, maxReadSize }: ScanStart, journal: DayJournal) {
    const options = { folder: filePath, interval: scanInterval, maxReadSize: maxReadSize || READ_AT_ONCE };
    return new GrowingFile(kind, options, {
      ...{ clock: this.host.clock, now: this.host.now, hold: () => this.hold() },
      known: (path) => journal.record.grownFile(path),
      // How far the file was read goes on record through `save`, which does not return while the
      // disk is full.
      note: (grown) => this.save([{ t: 'grown', ...grown }]),
      onLines: (lines) => this.intake.receiveLines(kind, lines),
      onLate: (name) => this.intake.receiveLate(this.intake.nextTaken(name)),
      onTrouble: (path, text, error) => this.onTrouble(path, text, error),
    });
  }

  /** Settles when nothing is read any more that a new scan could read as well. */
  private endScan(): Promise<unknown> {
    // The earlier promise is included, so two stops in quick succession still wait for the scans
    // of both.
    this.ended = Promise.all([this.ended, ...this.scans.map((scan) => scan.stop())]);
    this.scans = [];
    return this.ended;
  }

  /** `ReadFilesStop`. What was taken is still handed over. */
  stop(): void {
    const ended = this.endScan();
    // Read after `endScan`, so this is the new empty array. Taken before it, it would never match
    // in `leaveFolder` and the folder would stay locked.
    const { scans } = this;
    void ended.then(() => this.leaveFolder(scans));
    this.tellState('cease');
  }

  /** Another terminal may have it when all that was taken is put away, unless another scan than `scans` has begun. */
  private async leaveFolder(scans: readonly Scan[]): Promise<void> {
    const { folder } = this;
    while (this.inHand.size) await sleep(this.host.clock, PAUSE);
    // If `start` was called during the wait, `this.scans` is another array and the lock now
    // belongs to that scan.
    if (scans === this.scans) folder.release();
  }

  configure({ exportFileCode, exportFileMode }: Partial<FileConfig>): void {
    // The present code is passed along as the one to fall back on, and a missing mode changes
    // nothing either.
    this.results.code = codeOf(exportFileCode, this.results.code);
    if (exportFileMode) this.isSplit = exportFileMode === 'split';
  }

  /** `EndLineBreak` */
  set endLineBreak(isOn: boolean) {
    this.results.endLineBreak = isOn;
  }

  /** `sendMonitorMsg` */
  async monitor({ datas }: MonitorMessage): Promise<MonitorAnswer> {
    // The rows themselves are left out, and only the state of each file is recorded.
    const lines = datas.map(({ data: _data, minModeData: _text, ...record }): RecordLine => ({ t: 'state', record }));
    // The window may send as soon as it has the answer, so a batch with a file about to be sent is
    // saved with this flag.
    const isSafe = datas.some(({ progressStatus }) => progressStatus === FoProgressStatus.process);
    try {
      if (!this.journal) return { errmsg: `${this.desk.caption}记录尚未打开` };
      // Saved directly and not through `save`: the window needs a refusal now, not an answer that
      // waits until the disk has room.
      await this.journal.save(lines, isSafe);
      this.onTrouble('record');
      return { errmsg: '' };
    } catch (error) {
      return { errmsg: this.tellUnrecorded(error) };
    }
  }

  /** `WriteResult`. True when the rows are in their file. */
  async writeResult(message: ResultMessage): Promise<true> {
    // Messages that come while an earlier batch is being recorded join one waiting batch. If three
    // arrive during a save, they are recorded together after it.
    this.told ??= this.keepNext();
    this.told.messages.push(message);
    await this.told.written;
    return true;
  }

  /** One batch after the other, or two results of one row would both find that it has none. */
  private keepNext() {
    const messages: ResultMessage[] = [];
    const kept = this.keeping.then(async () => {
      // The batch is closed before its messages are read, with no `await` in between. A later
      // message then starts a new batch and can't be missed by this one.
      this.told = undefined;
      const lines = this.newLines(messages);
      if (lines.length) await this.save(lines);
      return new Set(lines.map(({ path }) => path));
    });
    // The chain goes on after a failure, while those who wait for `written` still get the error.
    this.keeping = kept.catch((error) => processLog.error('[WriteResult]', error));
    const written = kept.then((paths) => Promise.all([...paths].map((path) => this.results.write(path))));
    return { messages, written };
  }

  /** The terminal ends. */
  async finish(): Promise<FinishAnswer> {
    void this.endScan();
    const written = this.keeping.then(() => this.results.writeEverything());
    // Rows that don't make it within 2.5 seconds are counted below. They are on record, so the
    // next `begin` writes them.
    await Promise.race([written, sleep(this.host.clock, LAST_MOMENT)]);
    const { unwritten } = this.results;
    return { errmsg: unwritten ? `${unwritten}条${this.desk.caption}反馈未写入，下次登录后补写` : '' };
  }

  /** The window is gone. Whoever takes over waits for this. */
  async close(): Promise<void> {
    await Promise.race([this.endScan(), sleep(this.host.clock, PATIENCE)]);
    this.queue.dispose();
    // Set before the lock is released, or a look still under way could take the folder once more.
    this.isClosed = true;
    this.folder.release();
    // Result files save to the journal as they write, so they have to stop before it is closed.
    await this.results.stop();
    await this.journal?.close();
  }

  private newLines(messages: readonly ResultMessage[]): ResultLine[] {
    const { journal, given, isSplit } = this;
    if (!journal) return [];
    // Only accounts listed in `asset` can get a file of their own. Without the split mode the set
    // is empty.
    const split = new Set(isSplit ? given?.asset.map(({ projectid }) => textOf(projectid)) : []);
    const day = dayOf(this.host.now());
    return newResultLines(journal.record, messages, (kid) => {
      // A result goes to the folder its order file came from, even if another one is scanned by
      // now. The scanned folder serves for files that are not on record.
      const folder = journal.record.files.get(kid)?.file.dir ?? this.intake.folder;
      return { folder, day, split };
    });
  }

  /** Nothing goes on before it is on record: not while the disk is full either. */
  private async save(lines: readonly RecordLine[]): Promise<void> {
    // There is no limit to the tries. Whoever waits for this stands still, so nothing new is
    // handed over in the meantime.
    for (;;) {
      try {
        await this.journal?.save(lines);
        return this.onTrouble('record');
      } catch (error) {
        this.tellUnrecorded(error);
        await sleep(this.host.clock, PAUSE);
      }
    }
  }

  private tellUnrecorded(error: unknown): string {
    const { caption } = this.desk;
    const text = `${caption}记录无法写入，${diskFaultOf(error)}，恢复前不读取也不下达${caption}`;
    this.onTrouble('record', text, error);
    return text;
  }

  private onTrouble(about: string, text?: string, error?: unknown): void {
    // A trouble that is told again in the same words is dropped. Without this the tries of `save`
    // would push and log the same text every second.
    if ((this.troubles.get(about) ?? '') === (text ?? '')) return;
    if (text) this.troubles.set(about, text);
    else this.troubles.delete(about);
    if (text) processLog.error(`[${this.desk.caption}]`, text, error);
    // All troubles still open are sent as one text, so clearing one leaves the others in sight. An
    // empty text means there are none.
    const told: ScanError = { FoScanError: [...this.troubles.values()].join('；') };
    this.host.push(this.desk.topics.FileScanError, told);
  }

  private handOver(files: readonly FileRecord[]): void {
    const { kinds, topics } = this.desk;
    // Each kind gets an entry in the batch, with an empty list if no file of its type is there.
    const sorted = kinds.map(({ kind, type }) => [kind, files.filter((file) => file.type === type)] as const);
    processLog.info('[bfCacheDequeueFn]', ...sorted.map(([kind, { length }]) => `${kind}:${length}`));
    const batch: FileBatch = Object.fromEntries(sorted);
    this.host.push(topics.ReadFiles, batch);
  }

  private tellState(status: ScanState['status']): void {
    const state: ScanState = { status };
    this.host.push(this.desk.topics.AutoScanConfrim, state);
  }

  private log(line: LogMessage): void {
    this.host.push(this.desk.topics.WriteLog, line);
  }
}
