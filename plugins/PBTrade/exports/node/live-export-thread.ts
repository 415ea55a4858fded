/*
 * Writes trade records to csv files and keeps them up to date, besides full exports, timed ones at
 * market close and rows that were queried. `begin` ends what earlier settings started, then starts
 * what the new ones ask for. Pushed records go through `hear` into DayRows, which hands rows to
 * the live file of their account, and a pass every 100 ms has the files write. `given` and `owned`
 * are replaced when settings change, and work that has awaited something compares them to learn
 * whether it is out of date. Faults gather in `troubles` and go to the window.
 */
import { existsSync } from 'node:fs';
import { stat } from 'node:fs/promises';
import { join } from 'node:path';
import {
  type Clock,
  DisposableStore,
  ExportCVSStatus,
  ExportSource,
  formatDate,
  processLog,
  sleep,
  TranslateExportSource,
  textOf,
  WK_SUBTOPIC,
} from '@ob/trade';
import { diskFaultOf } from '../../files/common/disk-errors';
import { codeOf } from '../../files/node/file-text';
import { type Closing, ClosingRuns } from '../common/closing-times';
import { type FileKind, headingOf } from '../common/export-columns';
import { accountsWith, fileKinds, fileNameOf, kindPlans, type LiveKind, liveKinds } from '../common/export-kinds';
import type { ExportRow } from '../common/export-rows';
import {
  type ExportTrouble,
  type LiveExportAnswer,
  type LiveExportInit,
  LOADED_WITHIN,
  NOT_LOADED,
  type QueriedData,
  type Source,
} from '../common/live-exports';
import { newIssueLines } from '../common/new-issue-rows';
import { orderLogLine } from '../common/order-log';
import { queriedLines } from '../common/queried-rows';
import { CsvFile, type CsvForm, type OpenCsv } from './csv-file';
import { DayRows, type ReadTable } from './day-rows';
import { FileClaims } from './file-claims';
import { LiveFile, linesOf } from './live-file';

/**
 * Two times are needed: `clock` drives timers and gives the day in file names, while `now` follows
 * the server and is what closing times are held against.
 */
export interface LiveExportHost {
  readonly clock: Clock;
  /** By the server's clock. */
  now(): Date;
  push(subTopic: string, data: unknown): void;
  readonly readTable: ReadTable;
  readonly openFile?: OpenCsv;
}

const { start, cease } = ExportCVSStatus;
/**
 * Milliseconds. PASS is the rhythm of writing, AGAIN the delay before new issues are tried again,
 * and LAST_MOMENT the longest that `stop` waits for the disk. The USUAL ones stand in for a
 * setting that is empty or zero.
 */
const PASS = 100;
const AGAIN = 5000;
const USUAL_PULSE = 300_000;
const USUAL_CHECK = 5000;
const LAST_MOMENT = 2000;
const NOT_BEGUN = '导出线程正在重新启动，请稍后重试';
const OVERTAKEN = '导出设置已更改，全量导出未进行，请重试';
/** When a whole disk fails, not every file is named. */
const NAMED = 3;

/** One file of a kind, and whose rows stand in it. */
interface Part {
  readonly kind: FileKind;
  /** "" for all accounts. */
  readonly unit: string;
  readonly accounts: ReadonlySet<string>;
}

/**
 * Keeps the files that other systems read. Settings come from the window, each time in the place of the earlier ones;
 * records come from the push side and, after each load, from the local tables.
 */
export class LiveExportThread {
  /**
   * Also serves as a token: a call that finds another object here after an await has been
   * overtaken.
   */
  private given: LiveExportInit | undefined;
  private form: CsvForm = { code: 'gb2312', endLineBreak: false };
  private readonly records: DayRows;
  /**
   * By full path, and kept over a change of settings, so that old and new writers of a path share
   * one CsvFile.
   */
  private readonly disk = new Map<string, CsvFile>();
  private claims = new FileClaims('');
  /** The files of `day` that follow their rows, by kind and account. */
  private live = new Map<string, LiveFile>();
  private day = '';
  /** Yesterday's, while rows still wait for them. */
  private leaving: LiveFile[] = [];
  /**
   * Timers of the present settings. `stop` disposes the store and puts a new one here, which also
   * tells callbacks that they are too late.
   */
  private owned = new DisposableStore();
  /**
   * By file path, or by 'records', 'newstk' or 'after' for what concerns no single file.
   */
  private readonly troubles = new Map<string, string>();

  constructor(private readonly host: LiveExportHost) {
    // A row without a live file is passed over here; a file that begins later takes its rows from
    // `records.list`.
    const onRow = (kind: LiveKind, row: ExportRow) => this.fileFor(kind, row.projectid)?.add(row);
    this.records = new DayRows({ ...host, now: () => host.now(), localDay: () => this.localDay(), onRow });
  }

  /** What the push side says on its port. */
  hear(message: unknown): void {
    this.records.hear(message);
  }

  /** `WKExportCVS.Init` */
  async begin(given: LiveExportInit): Promise<LiveExportAnswer> {
    // Set before the first await, so that of two overlapping calls the later one's settings win
    // and the earlier returns without following anything.
    this.given = given;
    const unwritten = await this.stop();
    if (this.given !== given) return { status: cease, errmsg: given.exportConfig.isFullExport ? OVERTAKEN : '' };
    const { exportConfig, exportStore, fileConfig, pbtradesettingctrl } = given;
    const { filePath, handle, isFullExport } = exportConfig;
    const { realTime, after } = exportStore.exportTime;
    this.form = { code: codeOf(fileConfig.exportFileCode), endLineBreak: exportConfig.endLineBreak === true };
    this.records.configure(given);
    // others wait for them, and a long day takes a while to read
    this.claims.keep(filePath === this.claims.folder ? this.namesIn(given) : new Set());
    if (!filePath) return { status: cease, errmsg: isFullExport || handle === start ? '未选择导出路径' : '' };
    // The old folder's claims were let go just above; replacing the object first would leave its
    // lock held.
    if (filePath !== this.claims.folder) this.claims = new FileClaims(filePath);

    const errmsg = isFullExport ? await this.writeEverything(given, ExportSource.full) : unwritten;
    // other settings have come meanwhile
    if (this.given !== given) return { status: cease, errmsg };
    const isLive = realTime.isCheck && pbtradesettingctrl.can_setting_export_realtime === true && handle === start;
    if (isLive) this.follow(given);
    if (after.isCheck) this.watchClosing(given);
    this.leaveFiles();
    return { status: isLive ? start : cease, errmsg };
  }

  /** `Export.ApiQuery` */
  async writeQueried(queried: QueriedData): Promise<LiveExportAnswer> {
    const { exportSource: source, exportFileName: kind, isLate, isKept } = queried;
    const status = this.live.size ? start : cease;
    const { given } = this;
    // this thread was started again, and its settings are on their way
    if (!given) return { status, errmsg: NOT_BEGUN };
    if (!given.exportConfig.filePath) return { status, errmsg: '' };
    const parts = partsOf(given, kind, source === ExportSource.after);
    const written = isKept ? [] : undefined;
    const errors = parts.map((part) =>
      this.write(given, part, () => queriedLines(queried, part.unit), source, !isLate, written),
    );
    const errmsg = await joined(errors);
    this.leaveFiles();
    return { status, errmsg, ...(written && { written }) };
  }

  /** What was written once, and is kept no longer, another terminal may write, too. */
  private leaveFiles(): void {
    const { exportStore, exportConfig } = this.given!;
    const { after, realTime } = exportStore.exportTime;
    if (!after.isCheck && !(realTime.isCheck && exportConfig.handle === start)) this.claims.dispose();
  }

  /** The window is gone. What isn't written stands in the files when the next one begins. */
  async close(): Promise<void> {
    // Writing comes first: once the claims are gone, another terminal may begin the same files.
    await this.stop();
    this.claims.dispose();
  }

  /** What has come until now is written. Gives what could not be. */
  private async stop(): Promise<string> {
    // Timers go first, so that no new pass starts while files finish. A stuck disk is waited for 2
    // seconds at most, by the host's clock.
    this.owned.dispose();
    this.owned = new DisposableStore();
    const files = [...this.live.values(), ...this.leaving];
    const written = Promise.all(files.map((file) => file.finish()));
    await Promise.race([written, sleep(this.host.clock, LAST_MOMENT)]);
    if (files.length) processLog.info('文件单导出停止成功');
    this.live.clear();
    this.leaving = [];
    // Read before the loop below, which empties the map and so clears the window's message too.
    const faults = [...this.troubles.values()];
    for (const path of [...this.troubles.keys()]) this.onTrouble(path);
    return faults.length ? `${shortened(faults)}；下次启动时整体重写` : '';
  }

  /** Real time. */
  private follow(given: LiveExportInit): void {
    const { filePath, hasExportTime, exportInterval } = given.exportConfig;
    // In ms: '60000' gives a minute, while '' becomes 0 and so 300000.
    const interval = Number(exportInterval) || USUAL_PULSE;
    processLog.info(`文件单实时导出启动成功，导出路径:${filePath}， 导出间隔${interval} ms`);
    this.whenComplete(() => {
      this.pass(given);
      void this.keepNewIssues(given, this.owned);
      this.owned.add(this.host.clock.every(PASS, () => this.pass(given)));
      if (hasExportTime) this.owned.add(this.host.clock.every(interval, () => this.pulse()));
    });
  }

  /** Files of another day, or with other settings, begin whole. Yesterday's get what still waits for them. */
  private beginDay(given: LiveExportInit): void {
    const { clock } = this.host;
    const day = this.localDay();
    if (day !== this.day) {
      // Files with rows still to write live on, the rest are let go. They hold their CsvFile
      // themselves, so dropping the paths without, say, '.20270105' from `disk` doesn't stop them.
      this.leaving = [...this.live.values()].filter((file) => file.unwritten);
      for (const path of this.disk.keys()) if (!path.includes(`.${day}`)) this.disk.delete(path);
    }
    this.day = day;
    this.live = new Map(
      liveKinds.flatMap((kind) =>
        partsOf(given, kind, false).map((part) => {
          // Appended kinds are written at each pass. The others are too, unless export times are
          // set: then they wait for the pulse.
          const { isAppended } = kindPlans[kind];
          const file: LiveFile = new LiveFile(this.fileAt(given, part), {
            ...{ clock, isAppended, isPulsed: !isAppended && given.exportConfig.hasExportTime === true },
            ...{ form: () => this.formOf(kind), list: () => this.records.list(kind, part.accounts) },
            accounts: part.accounts,
            onAppended: (rows) => {
              if (kind === 'order') processLog.log(orderLogLine(rows, this.host.now(), clock.passed()));
              if (kind === 'order' && given.isWriteOrderLog) processLog.log(linesOf(rows).join('\n'));
              processLog.log(`${file.path}新增${rows.length}条`);
            },
            onTrouble: (path, error) => this.onTrouble(path, error ? faultOf(path, error) : '', error),
          });
          return [keyOf(kind, part.unit), file] as const;
        }),
      ),
    );
  }

  private fileFor(kind: LiveKind, projectid: string): LiveFile | undefined {
    // A merged file has the key 'order ', a split one 'order 1001'. The check of accounts matters
    // for the merged one: a row of an account whose export is off finds the file, but must not get
    // in.
    const file = this.live.get(keyOf(kind, '')) ?? this.live.get(keyOf(kind, projectid));
    return file?.host.accounts.has(projectid) ? file : undefined;
  }

  private pass(given: LiveExportInit): void {
    // Midnight is noticed here, by the first pass that sees another date; `live` is also empty
    // after each change of settings.
    if (this.localDay() !== this.day || !this.live.size) this.beginDay(given);
    for (const file of this.leaving) void file.write();
    // A pulsed file that `isNew` doesn't wait for the next pulse, which may be minutes away.
    for (const file of this.live.values()) if (!file.host.isPulsed || file.isNew) void file.write();
  }

  private pulse(): void {
    // One time for all files. It is set after the write, which would change it again, and without
    // new rows too, so that readers see each pulse.
    const now = new Date(this.host.clock.now());
    for (const file of this.live.values()) {
      const failed = (error: unknown) => processLog.error('changeFilesTime', file.path, 'fail', error);
      void file.write().then(() => file.touch(now).catch(failed));
    }
  }

  private watchClosing(given: LiveExportInit): void {
    const { clock } = this.host;
    const { closeMarketTime: times = [], filePath } = given.exportConfig;
    processLog.info(`文件单定时导出启动成功，导出路径:${filePath}`);
    this.whenComplete(() =>
      this.owned.add(
        new ClosingRuns({
          ...{ clock, times, every: given.exportStore.exportTime.after.time || USUAL_CHECK, pause: 0 },
          // Closing times are the server's, so a wrong clock on this machine doesn't shift them.
          now: () => this.host.now(),
          write: (closing) => this.writeEverything(given, ExportSource.after, closing),
          tell: (fault) => this.onTrouble('after', fault && `定时导出未完成：${fault}`),
        }),
      ),
    );
  }

  /** Gives what wasn't written and why, or "". */
  private async writeEverything(given: LiveExportInit, source: Source, closing?: Closing): Promise<string> {
    processLog.info(`文件单${TranslateExportSource[source]}启动成功，导出路径:${given.exportConfig.filePath}`);
    await Promise.race([this.records.complete(), sleep(this.host.clock, LOADED_WITHIN)]);
    // Looks at the flag and not at who won the race, as records may have come in the last moment.
    if (!this.records.isComplete) return NOT_LOADED;
    const isArrival = !closing?.isLate;
    const once = async (kind: FileKind, write: () => Promise<string>) => {
      // A closing that is tried again skips the kinds already done. One entry for a kind is
      // enough, because a timed kind has one file; full exports pass no `closing` and write the
      // file of every account.
      if (closing?.done.has(kind)) return '';
      const fault = await write();
      if (!fault) closing?.done.add(kind);
      return fault;
    };
    const files = liveKinds.flatMap((kind) =>
      partsOf(given, kind, source === ExportSource.after).map((part) => {
        const lines = () => linesOf(this.records.list(kind, part.accounts));
        return once(kind, () => this.write(given, part, lines, source, isArrival));
      }),
    );
    return joined([...files, once('newstk', () => this.writeNewIssues(given, source, isArrival))]);
  }

  /** They are written once, when that is possible. */
  private async keepNewIssues(given: LiveExportInit, owned: DisposableStore): Promise<void> {
    const errmsg = await this.writeNewIssues(given, ExportSource.realTime);
    if (owned !== this.owned) return;
    this.onTrouble('newstk', errmsg);
    if (errmsg) owned.add(this.host.clock.after(AGAIN, () => void this.keepNewIssues(given, owned)));
  }

  private async writeNewIssues(given: LiveExportInit, source: Source, isArrival = true): Promise<string> {
    // `true` asks for one file for all accounts, whatever the mode. Without accounts there is no
    // part and no fault; with them, an empty `ipoInfo` will do, but a missing one is a fault.
    const [part] = partsOf(given, 'newstk', true);
    if (part && !given.ipoInfo) return '新股信息未加载，新股文件未写入';
    const lines = () => newIssueLines(given, (projectid) => this.records.moneyOf(projectid));
    return part ? this.write(given, part, lines, source, isArrival) : '';
  }

  private async write(
    given: LiveExportInit,
    part: Part,
    linesNow: () => string[],
    source: Source,
    isArrival = true,
    written?: string[],
  ): Promise<string> {
    const isTimed = source === ExportSource.after;
    const file = this.fileAt(given, part, isTimed);
    // A late run fills gaps and leaves a file that is already there as it is, which counts as
    // success; one in time goes on to replace it.
    if (isTimed && !isArrival && existsSync(file.path)) return '';
    try {
      const lines = linesNow();
      const isWritten = await file.replace(lines, this.formOf(part.kind), written !== undefined);
      if (!isWritten) return '';
      written?.push(await stateOf(file.path), `${file.path}新增${lines.length}条`);
      processLog.info(`${TranslateExportSource[source]},${file.path}新增${lines.length}条`);
      return '';
    } catch (error) {
      const text = faultOf(file.path, error);
      processLog.error('[ExportCSV.outPutCsv]', text, error);
      return text;
    }
  }

  /** One for each path, whoever writes to it. */
  private fileAt({ exportConfig }: LiveExportInit, { kind, unit }: Part, isTimed = false): CsvFile {
    const name = fileNameOf(kind, { unit, day: this.localDay(), isTimed });
    const path = join(exportConfig.filePath, name);
    // Looks up `claims` when called, since the CsvFile may outlive the claims it was made under.
    const hold = () => this.claims.hold(name);
    const file = this.disk.get(path) ?? new CsvFile(path, headingOf(kind), hold, this.host.openFile);
    this.disk.set(path, file);
    return file;
  }

  /** Of all files that are kept from now on. */
  private namesIn(given: LiveExportInit): Set<string> {
    const isTimed = given.exportStore.exportTime.after.isCheck;
    const parts = fileKinds.flatMap((kind) => partsOf(given, kind, isTimed || kind === 'newstk'));
    return new Set(parts.map(({ kind, unit }) => fileNameOf(kind, { unit, day: this.localDay(), isTimed })));
  }

  private formOf(kind: FileKind): CsvForm {
    return { ...this.form, isWithoutQuotes: kind === 'order' && this.given?.isReplaceOrderSpecialSymbol === true };
  }

  private whenComplete(begin: () => void): void {
    // `begin` is not run if settings changed meanwhile. Overdue records are reported after
    // LOADED_WITHIN, but the wait goes on, and their arrival takes the report back.
    const { owned } = this;
    const late = this.host.clock.after(LOADED_WITHIN, () => this.onTrouble('records', NOT_LOADED));
    owned.add(late);
    void this.records.complete().then(() => {
      if (owned !== this.owned) return;
      late.dispose();
      this.onTrouble('records');
      begin();
    });
  }

  private onTrouble(about: string, text = '', error?: unknown): void {
    // A file that fails in the same way at every pass is reported once; a different text, or none
    // after a fault, is sent again. The message has the open faults together, so '' means that
    // none is left.
    if ((this.troubles.get(about) ?? '') === text) return;
    if (text) this.troubles.set(about, text);
    else this.troubles.delete(about);
    if (text) processLog.error('[文件导出]', text, error);
    const trouble: ExportTrouble = { errmsg: shortened([...this.troubles.values()]) };
    this.host.push(WK_SUBTOPIC.WKExportCVS.ErrorMsg, trouble);
  }

  /** As the names of files have it. */
  private localDay(): string {
    return formatDate('yyyyMMdd', this.host.clock.now());
  }
}

const keyOf = (kind: FileKind, unit: string) => `${kind} ${unit}`;
async function stateOf(path: string): Promise<string> {
  // somebody may have taken it already
  const state = await stat(path).catch(() => undefined);
  return `${path}大小${state?.size ?? ''}，修改时间${state ? formatDate('hh:mm:ss.S', state.mtime) : ''}`;
}

const faultOf = (path: string, error: unknown) => `${path}导出失败，${diskFaultOf(error)}`;

/** The files of a kind: one, or one for each account, whether it has rows or not. At closing times there is only one. */
function partsOf(given: LiveExportInit, kind: FileKind, isTimed: boolean): Part[] {
  const accounts = accountsWith(kind, given).map(({ projectid }) => textOf(projectid));
  // Accounts 1001 and 1002 give two parts in split mode, with units '1001' and '1002', but one
  // part with unit '' when merged. No accounts give no part, hence no file.
  if (given.fileConfig.exportFileMode === 'split' && !isTimed) {
    return accounts.map((unit) => ({ kind, unit, accounts: new Set([unit]) }));
  }
  return accounts.length ? [{ kind, unit: '', accounts: new Set(accounts) }] : [];
}

async function joined(errors: readonly Promise<string>[]): Promise<string> {
  return shortened((await Promise.all(errors)).filter(Boolean));
}

function shortened(texts: readonly string[]): string {
  // Five texts give the first three and '；共5个文件未写入'; three or fewer stand alone.
  return texts.slice(0, NAMED).join('；') + (texts.length > NAMED ? `；共${texts.length}个文件未写入` : '');
}
