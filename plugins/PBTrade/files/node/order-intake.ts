/*
 * Turns the content of taken order files into records and rows. `begin` has to come first, as
 * `receive` drops a file while there are no scan settings. Whole files come in through `receive`,
 * growing ones through `receiveLines`. Readable rows go on to `accept`, while unreadable whole
 * files, leftovers and late additions go to `refuse`. Both wait for `save` before `handOver`, so
 * the window gets no record that a restart wouldn't find.
 */
import { FoProgressStatus, formatIntToTime, getFileorderKid } from '@ob/trade';
import type { FileLine, GrownLine, ResultLine } from '../common/day-record';
import type { FileOrderInit, FileRecord, ResultMessage, RowNo, ScanStart } from '../common/file-orders';
import { dayOf, kindOfName, momentOf, type OrderKind, type TakenFile } from '../common/order-kinds';
import { faultResults, type ReadOrders, readOrders, readRawOrders, rowContextOf } from '../common/order-reading';
import type { RowContext } from '../common/row-context';
import type { Standing } from './day-journal';
import { codeOf, decode } from './file-text';
import type { GrownLines } from './growing-file';

export interface OrderIntakeHost {
  /** By the server's clock. */
  now(): Date;
  /**
   * `nextTaken` asks again and again until the answer is no, so it must be false for some later
   * moment.
   */
  isKnown(kid: string): boolean;
  /** Lines of the result files for rows that have none yet. */
  newLines(message: ResultMessage): ResultLine[];
  /** Numbers of rows that a file had when it was read before. */
  usedIn(file: TakenFile): ReadonlySet<RowNo>;
  /** Rows of a growing file that went out today. */
  sentRows(path: string): ReadonlyMap<RowNo, string> | undefined;
  /** Settles when they are on record. */
  save(lines: readonly (FileLine | GrownLine | ResultLine)[]): Promise<void>;
  /** To the window. */
  handOver(file: FileRecord): void;
  /**
   * `tag` is `scan` for what concerns the folder, or the kid for what concerns one file.
   */
  log(tag: string, text: string, isError?: boolean): void;
}

/** Makes records of the files that were taken: read, checked, on record, and only then handed over. */
export class OrderIntake {
  private init: FileOrderInit | undefined;
  private scan: ScanStart | undefined;
  private context: RowContext | undefined;
  private code = 'gb2312';
  private order = 0;
  private last = 0;
  private owner = '';

  constructor(private readonly host: OrderIntakeHost) {}

  get folder(): string {
    return this.scan?.filePath ?? '';
  }

  /** `order` is the last one of the day. */
  begin(init: FileOrderInit, scan: ScanStart, order: number, owner: string): void {
    // The context was built from the former settings, so the next checked reading has to build it
    // anew.
    Object.assign(this, { init, scan, owner, context: undefined });
    // A later `begin` may bring a smaller number than those given out since. The larger one stays,
    // so that running numbers don't repeat.
    this.order = Math.max(this.order, order);
    this.code = codeOf(scan.fileConfig.importFileCode, this.code);
  }

  /** Its running number, and a moment that makes its name its own, also when the clock was set back. */
  nextTaken(name: string): TakenFile {
    // At least one millisecond after the last moment, whatever the name: if that was 5000 and the
    // clock now says 4200, this gives 5001. The loop below then goes on in single milliseconds
    // while the kid for this name is known.
    this.last = Math.max(this.host.now().getTime(), this.last + 1);
    while (this.host.isKnown(kidOf({ name, moment: momentOf(new Date(this.last)) }))) this.last++;
    return { name, moment: momentOf(new Date(this.last)), order: ++this.order, owner: this.owner };
  }

  async receive(file: TakenFile, content: Buffer | Error): Promise<void> {
    const kind = kindOfName(file.name);
    const { scan } = this;
    if (!kind || !scan) return;
    const title = `${kind.caption} ${file.name}`;
    // A file that can't be read still gets a record, with the reason as its remark, instead of an
    // exception.
    if (content instanceof Error) return this.refuse(this.blankOf(file, kind), title, readFault(content));
    const text = decode(content, this.code);
    const used = this.host.usedIn(file);
    // Speed mode reads the rows raw and does without the row context. In both cases the numbers
    // used before go along.
    const read = scan.isSpeedMode
      ? readRawOrders(kind, text, new Map([...used].map((no) => [no, ''])))
      : readOrders(kind, text, this.contextOf(scan), used);
    if (read) await this.accept(file, kind, read);
    else await this.refuse(this.blankOf(file, kind), title, '文件格式错误：第1行不是列名，或有重复的列名');
  }

  /** What a growing file has got. */
  async receiveLines(kind: OrderKind, { name, heading, lines, path, readTo }: GrownLines): Promise<void> {
    // With the heading in front, the new lines read like a file of their own.
    const text = decode(Buffer.concat([heading, lines]), this.code);
    const read = readRawOrders(kind, text, this.host.sentRows(path));
    // Without rows there is no record and no running number is used up; just the place read up to
    // is saved.
    if (read?.found.sum) await this.accept(this.nextTaken(name), kind, read, { path, readTo });
    else await this.host.save([{ t: 'grown', path, readTo }]);
  }

  private async accept(file: TakenFile, kind: OrderKind, read: ReadOrders, grown?: FileLine['grown']): Promise<void> {
    const { keys, rows, faults } = read;
    // `data` and `minModeData` stay out of the saved record. The journal line carries `keys` and
    // `rows` instead, and the window gets the other two with the hand-over.
    const { data, minModeData, ...counts } = read.found;
    const record: FileRecord = { ...this.blankOf(file, kind), ...counts, end: this.now() };
    // Rows with faults have their results at once: with 5 rows and 2 faults, two numbers go in
    // here. The lines that come back are saved together with the file's own.
    const refused = this.host.newLines({
      ...{ type: kind.kind, kid: record.kid, nos: faults.map(({ no }) => no) },
      resultObj: faultResults(kind, file.name, faults),
    });
    const line: FileLine = { t: 'file', record, dir: this.folder, keys, rows, ...(grown && { grown }) };
    // If this fails, the error goes to the caller and nothing is handed over. Handing over first
    // could let rows go out that are missing from the records after a kill.
    await this.host.save([line, ...refused]);
    this.host.handOver({ ...record, ...(data && { data }), ...(minModeData && { minModeData }) });
    const title = `${kind.caption} ${file.name}`;
    this.host.log('scan', `${title} ${minModeData ? '文件' : ''}读取成功`);
    this.host.log(record.kid, `${title} 文件 进行处理`);
    const summary = `总数数量${record.sum}条，有效数量${record.effective}条，无效数量${record.invalid}条。`;
    const details = faults.length ? `具体结果如下：${faults.map(({ message }) => `|${message}`).join('')}` : '';
    this.host.log(record.kid, `${title} 文件 数据校验完成，${summary}${details}`, faults.length > 0);
  }

  /** An earlier run has taken it and ended before it was put away. What may have been sent is never read again. */
  async receiveLeft(file: TakenFile, standing: Standing): Promise<void> {
    const kind = kindOfName(file.name);
    // A file that is `known` gets no second record.
    if (!kind || standing === 'known') return;
    const remark =
      standing === 'unsent'
        ? '上次退出时尚未读取，其中的内容均未发送。文件已移至done目录，需要下达请重新放入'
        : '上次退出前已取走，没有当时的记录，请在指令明细中确认是否已发送。文件已移至done目录';
    // Both remaining cases end as `cancel` and not as `fail`. Just the remark differs: nothing was
    // sent, or the user has to look it up.
    await this.refuse(this.blankOf(file, kind), `${kind.caption} ${file.name}`, remark, FoProgressStatus.cancel);
  }

  /**
   * `file` needs a number and moment of its own, as `OrderScan.lookBack` takes for it. With those
   * of the first reading its kid would be the same as that record's.
   */
  async receiveLate(file: TakenFile): Promise<void> {
    const kind = kindOfName(file.name);
    const remark = '文件读取后又写入了内容，后写入的部分未发送，需要下达请重新放入';
    if (kind) await this.refuse(this.blankOf(file, kind), `${kind.caption} ${file.name}`, remark);
  }

  private async refuse(
    blank: FileRecord,
    title: string,
    remark: string,
    progressStatus: FileRecord['progressStatus'] = FoProgressStatus.fail,
  ): Promise<void> {
    const record: FileRecord = { ...blank, progressStatus, remark, end: this.now() };
    // Nothing of the content is kept: keys and rows are empty, and the counts stay at 0 even if
    // the file had rows.
    await this.host.save([{ t: 'file', record, dir: this.folder, keys: [], rows: [] }]);
    this.host.handOver(record);
    this.host.log('scan', `${title} ${remark}`, true);
  }

  private contextOf(scan: ScanStart): RowContext {
    const today = dayOf(this.host.now());
    // Built anew on the first checked reading of another day, too. The cast holds because `begin`
    // sets `init` together with `scan`, and `receive` goes no further without `scan`.
    if (this.context?.today !== today) this.context = rowContextOf(this.init as FileOrderInit, scan, today);
    return this.context;
  }

  private now(): string {
    return formatIntToTime(momentOf(this.host.now()));
  }

  /**
   * `accept` puts its counts over these zeros and sets `end`; `start` is the moment of taking, not
   * of reading.
   */
  private blankOf({ name, moment, order, began }: TakenFile, { type }: OrderKind): FileRecord {
    return {
      ...(began && { began }),
      ...{ kid: kidOf({ name, moment }), order, name, type },
      ...{ start: formatIntToTime(moment), start_format: moment, progressStatus: FoProgressStatus.notExec },
      ...{ sum: 0, effective: 0, invalid: 0, successNum: 0, failNum: 0, remark: '' },
    };
  }
}

/**
 * Name and moment alone make the kid; the running number has no part in it. That is why
 * `nextTaken` moves the moment to tell two files with one name apart.
 */
export function kidOf({ name, moment }: Pick<TakenFile, 'name' | 'moment'>): string {
  return getFileorderKid({ name, start_format: moment }) ?? '';
}

function readFault({ message, errno }: NodeJS.ErrnoException): string {
  return `文件读取失败,原因：errno:${errno},msg:${message}`;
}
