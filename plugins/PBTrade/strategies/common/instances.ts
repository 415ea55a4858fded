/*
 * Keeps a polled list of strategy instances and the log of what they did and said, and sends one
 * command to several instances at once. Both classes ask every three seconds while followed,
 * number their questions with an AnswerOrder, and drop an answer older than the last one taken.
 * What arrives replaces the arrays as a whole, and then listeners are told. Choosing another
 * strategy or instance outdates the open questions first, so that a late answer can't fill the new
 * view.
 */
import {
  answerFault,
  type Clock,
  type Disposable,
  Emitter,
  instrSource,
  type LiveRecords,
  strategyInstanceManageType as manage,
  numberOf,
  PB_LBM,
  PBDicts,
  strategyInstanceStatus as status,
  TIMED_OUT,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { makeObservable, observableRef, runInAction } from 'mobx';
import { AnswerOrder, momentOf, type PlatformHost, STARTING } from './platform';

// The user's instances, as the platform has them, and what is done with several at once.

export type Operation = 'P' | 'R' | 'S' | 'D';

interface OperationWords {
  readonly cmd: string;
  readonly word: string;
  /** What can be tried when it has failed. */
  readonly next: string;
}
const operations: Readonly<Record<Operation, OperationWords>> = {
  P: { cmd: manage.pause, word: '暂停', next: '可尝试再次暂停或停止实例。' },
  R: { cmd: manage.rec, word: '恢复', next: '可尝试再次恢复或停止实例。' },
  S: { cmd: manage.stop, word: '停止', next: '可尝试再次停止实例。' },
  D: { cmd: manage.del, word: '删除', next: '可尝试再次删除实例。' },
};
export const wordOf = (type: Operation): string => operations[type].word;

export interface Operated {
  readonly type: Operation;
  readonly total: number;
  /** Refused, or without an answer: with the reason in `remark`. */
  readonly failResult: readonly TradeRow[];
}

/** What an operation has come to, in the words of the user's question. */
export function operationResult({ type, total, failResult }: Operated): { message: string; title: string } {
  const { word, next } = operations[type];
  // Of five instances with two failures, 5 - 2 = 3 are counted as done. An empty selection has no
  // failures either and takes the first return.
  const failed = failResult.length;
  if (!failed) return { message: `全部实例${word}成功`, title: '' };
  return { message: `${word}成功${total - failed}个实例，失败${failed}个实例，${next}`, title: `${word}失败的实例：` };
}

const finished: readonly string[] = [status.stop, status.abort, status.fail];
export const isFinished = (row: TradeRow): boolean => finished.includes(textOf(row['instance_status']));
/**
 * Not the opposite of isFinished: an instance that is starting, or a row without a state, is
 * neither. mayRunAnother needs that difference to ask its question in the right words.
 */
export const isEditable = (row: TradeRow): boolean =>
  [status.running, status.pause].some((one) => one === textOf(row['instance_status']));

/** Orders of strategies say where they come from. */
export const isOfStrategy = (row: TradeRow | null | undefined): boolean =>
  textOf(row?.[PBDicts.FN_INSTRSOURCE]) === instrSource.strategy;

/** Those that trade, or are about to. */
export const countRunning = (rows: readonly TradeRow[]): number =>
  rows.filter(({ instance_status: is }) => textOf(is) === status.running || numberOf(is) === STARTING).length;

const EVERY = 3000;
/** Without an answer for so long what is shown may have changed. */
const OLD = 10_000;
const ASKING = '查询中...';

export class StrategyInstances {
  /**
   * Replaced as a whole, not changed in place: observableRef notices a new array, but no change
   * inside one.
   */
  rows: readonly TradeRow[] = [];
  /** Finished ones are hidden. */
  filter = false;
  selectInstance: TradeRow | undefined;
  note = '';
  /**
   * -1 means that nothing is chosen and holds back the queries. 0 is a real choice, hence the
   * checks for less than zero.
   */
  private strategy = -1;
  /**
   * The clock at the last successful answer, or at the start of follow(). A refusal doesn't move
   * it.
   */
  private heard = 0;
  private readonly order = new AnswerOrder();
  private readonly changed = new Emitter<void>();

  constructor(private readonly host: PlatformHost & { readonly clock: Pick<Clock, 'every' | 'passed'> }) {
    makeObservable(this, {
      ...{ rows: observableRef, filter: observableRef, selectInstance: observableRef, note: observableRef },
    });
  }

  /** For a list of them. */
  readonly records: LiveRecords = {
    all: () => this.rows.filter((row) => !this.filter || !isFinished(row)),
    // Rows are not announced here. A change of rows, filter or note reaches the list through
    // onNote instead.
    onChange: () => ({ dispose() {} }),
    note: () => this.note,
    onNote: (listener) => this.changed.event(() => listener(true)),
  };

  /** Keeps them as they are at the platform for as long as somebody looks. */
  follow(): Disposable {
    const { clock } = this.host;
    this.heard = clock.passed();
    void this.queryData();
    return clock.every(EVERY, () => {
      // Checked once per tick: after an answer at 9 s, the tick at 18 s finds 9 s of silence and
      // says nothing, the one at 21 s finds 12 s and sets the note. The rows stay.
      if (this.strategy >= 0 && clock.passed() - this.heard >= OLD) this.tell('平台没有应答，状态可能不是最新');
      void this.queryData();
    });
  }

  /** Of one strategy, or of all. */
  choose(strategy: number): void {
    if (strategy === this.strategy) return;
    this.strategy = strategy;
    // Has to come before the new question: open answers are about the strategy chosen before, and
    // would otherwise fill this list.
    this.order.begin();
    // Set before take() fires, so that whoever hears of the emptied list already reads the right
    // note.
    this.set({ note: strategy < 0 ? '' : ASKING });
    this.take([]);
    void this.queryData();
  }

  updateFilter(filter: boolean): void {
    this.set({ filter });
    this.changed.fire();
  }

  updateSelectInstance(selectInstance: TradeRow | undefined): void {
    this.set({ selectInstance });
  }

  async queryData(): Promise<void> {
    if (this.strategy < 0) return;
    const isNews = this.order.next();
    const params = { strategy_sno: this.strategy, instance_sno: 0 };
    const { errcode, errmsg, data } = await this.host.ask(PB_LBM.STRATEGY_INSTANCE_QUERY, params);
    // another strategy has been chosen, or a later answer is there
    if (!isNews()) return;
    if (errcode) return this.tell(`实例查询失败，状态可能不是最新：${errmsg}`);
    this.heard = this.host.clock.passed();
    this.set({ note: '' });
    // `kid` is the same for an instance in each answer, and take() finds the selected row again by
    // it.
    this.take(data.map((row) => ({ ...row, kid: textOf(row['instance_sno']) })));
  }

  /** One after the other has its own answer. */
  async instanceOperate(type: Operation, rows: readonly TradeRow[]): Promise<Operated> {
    const { cmd } = operations[type];
    // The commands leave together. A row gives an empty list on success and a list of one on
    // failure, so flat() leaves just the failures.
    const answers = await Promise.all(
      rows.map(async (row) => {
        const { strategy_sno, instance_sno } = row;
        const told = await this.host.send(PB_LBM.STRATEGY_INSTANCE_MANAGE, { cmd, strategy_sno, instance_sno });
        const remark = told.errcode === TIMED_OUT ? '网络超时，结果请以实例状态为准' : answerFault(told);
        return told.errcode ? [{ ...row, remark, isUnheard: told.errcode === TIMED_OUT }] : [];
      }),
    );
    // Only after the last answer: a query asked while the commands were under way may still tell
    // the states from before them. The query below gets the first turn that counts again.
    this.order.begin();
    void this.queryData();
    const failed = answers.flat().sort((one, other) => Number(other.isUnheard) - Number(one.isUnheard));
    return { type, total: rows.length, failResult: failed };
  }

  private tell(note: string): void {
    this.set({ note });
    this.changed.fire();
  }

  private take(rows: readonly TradeRow[]): void {
    // The selection moves to the new row of the same instance, and is dropped when the instance is
    // no longer listed.
    const selected = this.selectInstance && rows.find(({ kid }) => kid === this.selectInstance?.['kid']);
    this.set({ rows, selectInstance: selected });
    this.changed.fire();
  }

  private set(change: Partial<Pick<this, 'rows' | 'filter' | 'selectInstance' | 'note'>>): void {
    runInAction(() => Object.assign(this, change));
  }
}

export const beginOf = ({ begin_date, begin_time }: TradeRow): string => momentOf(begin_date, begin_time);
export const endOf = ({ end_date, end_time }: TradeRow): string => momentOf(end_date, end_time);

const LINES = 5000;

/** What instances do, and what they say. Operations are asked for; the rest comes by itself while the window lives. */
export class StrategyInstanceLogs {
  private operations: readonly TradeRow[] = [];
  private said: readonly TradeRow[] = [];
  /**
   * With 0 the running lines are shown for all instances, and operations are not asked for.
   */
  private instance = 0;
  private note = '';
  /**
   * Not set back when lines are cut off, so no `kid` is given twice.
   */
  private lines = 0;
  private readonly order = new AnswerOrder();
  private readonly changed = new Emitter<void>();
  private readonly added = new Emitter<readonly TradeRow[]>();

  constructor(private readonly host: PlatformHost & { readonly clock: Pick<Clock, 'every'> }) {}

  recordsOf(type: 'operate' | 'running'): LiveRecords {
    return {
      all: () => (type === 'operate' ? this.operations : this.said.filter((row) => this.isMeant(row))),
      onChange: (listener) =>
        this.added.event((rows) => type === 'running' && listener(rows.filter((row) => this.isMeant(row)))),
      note: () => (type === 'operate' ? this.note : ''),
      onNote: (listener) => this.changed.event(() => listener(true)),
    };
  }

  setSelectInstance(sno: number): void {
    if (sno === this.instance) return;
    this.instance = sno;
    this.operations = [];
    this.note = sno ? ASKING : '';
    this.order.begin();
    this.changed.fire();
    void this.load();
  }

  follow(): Disposable {
    void this.load();
    return this.host.clock.every(EVERY, () => void this.load());
  }

  incrData(rows: readonly TradeRow[]): void {
    const added = rows.map((row) => ({ ...row, kid: `r${++this.lines}` }));
    this.said = [...this.said, ...added];
    // Cutting waits for twice the limit, so it is rare: 9,999 lines and one more make 10,000, of
    // which the newest 5,000 stay. `added` can't express removed lines, so `changed` fires
    // instead.
    if (this.said.length < 2 * LINES) return this.added.fire(added);
    this.said = this.said.slice(-LINES);
    this.changed.fire();
  }

  private isMeant({ instance_sno }: TradeRow): boolean {
    return !this.instance || numberOf(instance_sno) === this.instance;
  }

  private async load(): Promise<void> {
    const { instance } = this;
    if (!instance) return;
    const isNews = this.order.next();
    const { errcode, errmsg, data } = await this.host.ask(PB_LBM.CMBL_KELVOINSTANCEOPLOGQUERY, {
      instance_sno: instance,
    });
    if (!isNews()) return;
    this.note = errcode ? `日志查询失败，可能不是最新：${errmsg}` : '';
    // A refusal keeps the lines shown before and changes only the note.
    if (!errcode) this.operations = data.map((row, index) => ({ ...row, kid: textOf(row['logsno'] ?? index) }));
    this.changed.fire();
  }
}
