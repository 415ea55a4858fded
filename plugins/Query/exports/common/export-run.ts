import {
  type Clock,
  concurrency,
  type ExportFileSpec,
  type Form,
  fileRowsOf,
  isDay,
  type ListDescription,
  processLog,
  reasonOf,
  safeFileName,
  shiftDay,
  type TradeRow,
} from '@ob/trade';
import { action, makeObservable, observableRef, runInAction } from 'mobx';
import type { CheckHost } from '../../common/query-checks';
import type { QueryValues } from '../../common/query-form';

// Many lists in one go, each in a file of its own. A list is asked through its own form, so that what holds for its users holds
// here, and its columns are its own. Whatever becomes of one file, the others are written; and of each it is said what is there.

export interface ExportContent {
  readonly kid: string;
  readonly text: string;
  readonly groupText: string;
  /** The menu whose lists these are. */
  readonly menuId: number;
  readonly menuText: string;
  readonly list: ListDescription;
}

/** A menu with one list is called like it. */
export const fullTextOf = ({ menuText, groupText, text }: ExportContent): string =>
  [...new Set([menuText, groupText, text])].join('-');

export const ExportStatus = { pending: 0, waiting: 1, processing: 2, done: 3, fail: 4, cancelled: 5 } as const;
export type ExportStatus = (typeof ExportStatus)[keyof typeof ExportStatus];

export const statusTexts: readonly string[] = ['未开始', '等待中', '导出中', '已导出', '导出失败', '已取消'];

export interface ExportRecord {
  readonly kid: string;
  readonly fullText: string;
  readonly status: ExportStatus;
  /** Rows that were read. How many there are nobody knows before the last one. */
  readonly progressDone: number;
  /** What the file has, or why there is none. */
  readonly note: string;
  readonly path?: string | undefined;
}

/** Whose records, of which days. */
export type ExportChoice = Pick<QueryValues, 'funds' | 'dates' | 'intraday'>;

export interface ExportRunHost extends Pick<CheckHost, 'isTradeDay' | 'businessDate'> {
  readonly clock: Pick<Clock, 'passed'>;
  /** Answers where the file is, or throws why there is none. Then nothing of it is left. */
  write(file: ExportFileSpec, folder: string): Promise<string>;
}

export interface ExportOutcome {
  readonly type: 'success' | 'warning' | 'error';
  readonly text: string;
}

const AT_ONCE = 3;
/** Milliseconds between two reports of how far a file is. */
const REPORT = 200;
const CANCELLED = '已取消，没有生成文件';

export class ExportQueryStore {
  selectedMenu: readonly ExportContent[] = [];
  /** The folder. */
  selectedPath = '';
  resultTableSourceData: readonly ExportRecord[] = [];
  isFetchingData = false;
  /** How the last run ended. */
  outcome: ExportOutcome | undefined = undefined;
  private isCancelled = false;
  private stop = () => {};

  constructor(private readonly host: ExportRunHost) {
    makeObservable(this, {
      ...{ resultTableSourceData: observableRef, isFetchingData: observableRef, outcome: observableRef },
      ...{ selectedMenu: observableRef, selectedPath: observableRef, setPath: action },
    });
  }

  setPath(folder: string): void {
    this.selectedPath = folder;
  }

  /** Others than before. Not while they are being written. */
  updateSelectedMenu(contents: readonly ExportContent[]): void {
    if (this.isFetchingData) return;
    const { pending: status } = ExportStatus;
    runInAction(() => {
      this.outcome = undefined;
      this.selectedMenu = contents;
      this.resultTableSourceData = contents.map((content) => ({
        ...{ kid: content.kid, fullText: fullTextOf(content), status, progressDone: 0, note: '' },
      }));
    });
  }

  /** Resolves when of each it is known what became of it. */
  async handleExport(choice: ExportChoice): Promise<void> {
    if (this.isFetchingData) return;
    const contents = this.selectedMenu;
    const missing = !this.selectedPath ? '请选择导出路径' : !contents.length ? '请选择导出内容' : '';
    if (missing) {
      return runInAction(() => {
        this.outcome = { type: 'error', text: missing };
      });
    }
    this.updateSelectedMenu(contents);
    this.isCancelled = false;
    const stopped = new Promise<undefined>((resolve) => {
      this.stop = () => resolve(undefined);
    });
    runInAction(() => {
      this.isFetchingData = true;
    });
    for (const { kid } of contents) this.tell(kid, { status: ExportStatus.waiting });
    const names = fileNames(contents);
    const today = this.host.businessDate();
    // what begins after midnight is about the day that was chosen, too
    const chosen = () => (this.host.businessDate() === today ? choice : ofDay(choice, today));
    await concurrency(
      contents.map((content, at) => () => this.exportOne(content, names[at]!, chosen(), stopped)),
      AT_ONCE,
    );
    runInAction(() => {
      this.isFetchingData = false;
      this.outcome = outcomeOf(this.resultTableSourceData);
    });
  }

  /** Nothing more is read. What has been read whole is still written. */
  cancel(): void {
    this.isCancelled = true;
    this.stop();
  }

  private async exportOne(
    { kid, list }: ExportContent,
    fileName: string,
    choice: ExportChoice,
    stopped: Promise<undefined>,
  ): Promise<void> {
    const { cancelled, processing, done, fail } = ExportStatus;
    if (this.isCancelled) return this.tell(kid, { status: cancelled, note: CANCELLED });
    this.tell(kid, { status: processing });
    let count = 0;
    let toldAt = this.host.clock.passed();
    const read = (rows: number) => {
      count += rows;
      if (this.host.clock.passed() < toldAt + REPORT) return;
      toldAt = this.host.clock.passed();
      this.tell(kid, { progressDone: count });
    };
    try {
      const asked = await askedOf(list, choice, this.host);
      const rows = () => rowsOf(list, asked, stopped, read);
      const columns = (list.columnsFor?.(asked) ?? list.columns).filter(({ isEmptyColumn }) => !isEmptyColumn);
      const path = await this.host.write({ fileName, ...fileRowsOf(list, columns, rows) }, this.selectedPath);
      const note = `${list.askedFor?.(asked) || '现状'}，${count} 条`;
      this.tell(kid, { status: done, progressDone: count, note, path });
    } catch (error) {
      if (this.isCancelled && error instanceof Error && error.message === CANCELLED) {
        return this.tell(kid, { status: cancelled, note: CANCELLED });
      }
      const note = reasonOf(error);
      processLog.warn('[ExportQueryStore] not exported:', kid, note);
      this.tell(kid, { status: fail, note });
    }
  }

  private tell(kid: string, news: Partial<ExportRecord>): void {
    runInAction(() => {
      this.resultTableSourceData = this.resultTableSourceData.map((record) =>
        record.kid === kid ? { ...record, ...news } : record,
      );
    });
  }
}

/** Today is a day like others once it is over. */
const ofDay = (choice: ExportChoice, today: string): ExportChoice =>
  choice.intraday ? { ...choice, intraday: false, dates: { begin: today, end: today } } : choice;

/** What the list's form is sent with for the choice. It throws what the form has against it. */
export async function askedOf(
  list: ListDescription,
  { funds, dates, intraday }: ExportChoice,
  host: Pick<ExportRunHost, 'isTradeDay' | 'businessDate'>,
): Promise<object> {
  let asked: object | undefined;
  const form = list.query?.((values) => {
    asked = values;
  }) as unknown as Form<QueryValues> | undefined;
  if (!form) throw new Error('该列表不支持汇总导出');
  const today = host.businessDate();
  const days = intraday ? { begin: today, end: today } : dates;
  const canBeToday = form.has('intraday');
  if (form.has('funds')) form.set({ funds });
  if (canBeToday) form.set({ intraday });
  if (!canBeToday || !intraday) {
    if (form.has('dates')) form.set({ dates: days });
    if (form.has('date')) form.set({ date: lastDayOf(days, host) });
  }
  await form.submit();
  if (!asked) throw new Error(form.errorMsg || '查询条件有误');
  return asked;
}

/** What stands as it was on one day is asked for on the last one of trading. */
function lastDayOf({ begin, end }: QueryValues['dates'], { isTradeDay }: Pick<ExportRunHost, 'isTradeDay'>): string {
  for (let day = end; isDay(day) && day >= begin; day = shiftDay(day, -1)) if (isTradeDay(day)) return day;
  return end;
}

async function* rowsOf(
  list: ListDescription,
  asked: object,
  stopped: Promise<undefined>,
  read: (rows: number) => void,
): AsyncGenerator<readonly TradeRow[]> {
  const pages = list.everyRow!(asked)[Symbol.asyncIterator]();
  for (;;) {
    const page = await Promise.race([stopped, pages.next()]);
    if (!page) throw new Error(CANCELLED);
    if (page.done) return;
    const rows = page.value.filter((row) => list.accepts?.(row) ?? true);
    read(rows.length);
    yield rows;
  }
}

/** No two of them are the same. */
function fileNames(contents: readonly ExportContent[]): string[] {
  const short = contents.map(({ text }) => safeFileName(text));
  return contents.map((content, at) =>
    short.indexOf(short[at]!) === short.lastIndexOf(short[at]!) ? short[at]! : safeFileName(fullTextOf(content)),
  );
}

/** So many of those that failed are named, where the user may not see them in the list. */
const NAMED = 3;

function outcomeOf(records: readonly ExportRecord[]): ExportOutcome {
  const count = (status: ExportStatus) => records.filter((record) => record.status === status).length;
  const [done, failed, cancelled] = [ExportStatus.done, ExportStatus.fail, ExportStatus.cancelled].map(count);
  const names = records.flatMap(({ status, fullText }) =>
    status === ExportStatus.fail ? (fullText.split('-').at(-1) ?? []) : [],
  );
  if (done === records.length) return { type: 'success', text: '所有文件全部导出成功' };
  const counts = [
    `已导出 ${done} 个文件`,
    ...(failed ? [`${failed} 个失败（${names.slice(0, NAMED).join('、')}${failed! > NAMED ? '等' : ''}）`] : []),
    ...(cancelled ? [`${cancelled} 个因取消未导出`] : []),
  ].join('，');
  if (cancelled) return { type: 'warning', text: `导出已取消：${counts}` };
  if (!done) return { type: 'error', text: '所有文件导出失败' };
  return { type: 'warning', text: `部分导出成功部分失败：${counts}` };
}
