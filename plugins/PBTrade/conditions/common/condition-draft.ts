import {
  type ConditionKind,
  type ConditionSign,
  conditionOrderValidPeriod,
  type Disposable,
  type RowOutcome,
  readCondition,
  type TradeRow,
  textOf,
  untilKnown,
  writeCondition,
} from '@ob/trade';
import { action, makeObservable, observableRef, runInAction } from 'mobx';
import { conditionChange, conditionCreation, conditionWordsOf, type NextOperator } from './condition-requests';
import { type ConditionDesk, type ConditionRow, conditionFault, conditionRowOf } from './condition-row';
import { type ConditionSender, sendConditions } from './condition-sending';
import { ConditionTable, type ConditionTableHost, type EditedOrder } from './condition-table';

// Condition orders as a user writes them: one condition, and the orders that wait for it.

export interface ConditionTerms {
  readonly kind: ConditionKind;
  /** Whose price is watched. Without one each order waits for its own security. */
  readonly stkid: string;
  readonly stkname: string;
  /** One is typed, and not chosen yet: it must not be taken for none. */
  readonly isOpen: boolean;
  readonly sign: ConditionSign;
  readonly value: string;
  readonly reference: string;
  readonly valid_period: string;
  /** HHmmss. Both empty: at once. */
  readonly begin: string;
  readonly end: string;
}

export interface DraftHost extends ConditionDesk, ConditionSender, ConditionTableHost {
  readonly nextOperator: NextOperator;
  /** It takes no part as the firm has it now. */
  isIdle(order: TradeRow): boolean;
  /** The user means their prices, whatever the exchange takes today. */
  meansPrices(rows: readonly ConditionRow[]): Promise<boolean>;
  /** For who has closed the form. */
  tell(text: string): void;
}

const beginning: ConditionTerms = {
  ...{ kind: 'LAST', stkid: '', stkname: '', isOpen: false, sign: '>=', value: '', reference: '' },
  ...{ valid_period: conditionOrderValidPeriod.once, begin: '', end: '' },
};

/** What the checks call by the names of a sheet's columns, as the form calls it. */
const labels: Readonly<Record<string, string>> = {
  ...{ project_id: '产品/账户', stk_id: '证券', bs_flag: '买卖方向', price_mode: '价格模式', price_type: '价格类型' },
  ...{ offset_type: '偏移单位', offset_vol: '偏移量', price: '价格', qty: '数量', amt: '金额' },
  ...{ effect_time: '生效时间', valid_period: '有效时长' },
};
const names = new RegExp(` ?\\b(${Object.keys(labels).join('|')})\\b ?(字段值|值(?=不))?`, 'g');
export const inWordsOfForm = (fault: string): string =>
  fault.replace(/（(代码\+后缀|篮子模板代码)）$/, '').replace(names, (_, name: string) => labels[name] ?? name);

export const isLimitKind = (kind: ConditionKind): boolean => kind === 'TPAMT' || kind === 'TPDOWN';

export class ConditionDraft implements Disposable {
  terms = beginning;
  readonly table: ConditionTable;
  /** What became of the orders that went out, by `kid`. */
  outcomes: ReadonlyMap<string, RowOutcome> = new Map();
  /** What is said of the whole. */
  message = '';
  isSending = false;
  /** Faults are told once the user has wanted to send. */
  private isAsked = false;
  private isReplaced = false;
  private isClosed = false;
  private following: Disposable | undefined;

  /** `original`: an order that takes no part any more, and goes once the new one stands. */
  constructor(
    private readonly host: DraftHost,
    readonly original?: TradeRow,
  ) {
    this.table = new ConditionTable(host);
    makeObservable<this, 'isAsked'>(this, {
      ...{ terms: observableRef, outcomes: observableRef, message: observableRef },
      ...{ isSending: observableRef, isAsked: observableRef, change: action },
    });
    if (original) this.read(original);
    else this.table.addOrder();
  }

  change(terms: Partial<ConditionTerms>): void {
    const before = this.terms;
    this.terms = { ...before, ...terms };
    const { kind, stkid } = this.terms;
    if (isLimitKind(kind))
      this.terms = { ...this.terms, ...{ begin: '', end: '', valid_period: beginning.valid_period } };
    if (kind !== before.kind || stkid !== before.stkid)
      this.table.setStkInfo(kind, stkid, (row) => this.isSettled(row));
  }

  /** What an order waits for, as the firm reads it; or what is missing. */
  conditionOf(row: Pick<EditedOrder, 'stkid' | 'instr_type'>): { text: string; fault: string } {
    const { kind, sign, value, reference, isOpen } = this.terms;
    const stkid = this.terms.stkid || (row.instr_type === '1' ? row.stkid : '');
    const missing = (fault: string) => ({ text: '', fault });
    if (isOpen || !stkid) return missing('请从列表中选择监控的证券或指数');
    if (isLimitKind(kind)) return { text: writeCondition({ kind, stkid }), fault: '' };
    if (kind === 'REF' && !(Number(reference) > 0)) return missing('请填写参考价');
    if (!(Number(value) > 0)) return missing(kind === 'LAST' ? '请填写触发价格' : '请填写触发幅度');
    const isDown = kind === 'REF' && sign === '<=';
    const more = { sign, value: isDown ? -Number(value) : Number(value) };
    const text = writeCondition({ kind, stkid, ...more, ...(kind === 'REF' && { reference: Number(reference) }) });
    return { text, fault: readCondition(text).fault };
  }

  /** What speaks against an order, or what became of it. */
  faultOf(row: EditedOrder): string {
    const outcome = this.outcomes.get(row.kid);
    if (outcome) return outcome.state === 'done' ? '' : outcome.reason;
    return this.isAsked ? inWordsOfForm(this.check(row)) : '';
  }

  stateOf(row: EditedOrder): RowOutcome['state'] | undefined {
    return this.outcomes.get(row.kid)?.state;
  }

  /** It went out, or may have: it is neither changed nor sent again. */
  isSettled(row: EditedOrder): boolean {
    const state = this.stateOf(row);
    return state === 'done' || state === 'unknown';
  }

  /** A change of an order that was refused makes it another one. */
  touched(row: EditedOrder): void {
    if (!this.outcomes.has(row.kid) || this.isSettled(row)) return;
    runInAction(() => {
      this.outcomes = new Map([...this.outcomes].filter(([kid]) => kid !== row.kid));
    });
  }

  /** Answers whether all of them stand. */
  async send(): Promise<boolean> {
    if (this.isSending) return false;
    const open = this.table.rows.filter((row) => !this.isSettled(row));
    const isFaulty = open.some((row) => this.check(row));
    const isRunning = this.isRunning();
    runInAction(() => {
      this.isAsked = true;
      this.outcomes = new Map([...this.outcomes].filter(([, { state }]) => state === 'done' || state === 'unknown'));
    });
    if (!open.length || isFaulty || isRunning) return false;
    this.setSending(true);
    const { nextOperator, clock } = this.host;
    const taskNo = textOf(this.original?.['local_task_no']);
    // what was checked is what goes out: the condition may be changed while some still wait for their turn
    const checked = new Map<TradeRow, ConditionRow>(open.map((row) => [row, this.rowOf(row)]));
    // somebody may have started it again while the user was reading
    if (!(await this.host.meansPrices([...checked.values()])) || this.isRunning()) {
      this.setSending(false);
      return false;
    }
    const request = (row: TradeRow) => conditionCreation(checked.get(row)!, nextOperator, taskNo);
    const sent = await sendConditions(this.host, open, request);
    // what was unknown may be heard of later
    this.following?.dispose();
    this.following = untilKnown(clock, [...this.outcomes.values(), ...sent], (news) => void this.settle(news));
    const isDone = await this.settle([...this.outcomes.values(), ...sent]);
    this.setSending(false);
    return isDone;
  }

  /** A change whose answer is still to come is carried through: the old order would stand beside the new one, for anybody to start. */
  dispose(): void {
    this.isClosed = true;
    if (!this.original || this.isReplaced) this.following?.dispose();
  }

  /** Two of them could fire: the user is told to stop it first. */
  private isRunning(): boolean {
    const isRunning = this.original !== undefined && !this.host.isIdle(this.original);
    runInAction(() => (this.message = isRunning ? '原条件单的状态已改变，请先停止后再修改' : ''));
    return isRunning;
  }

  private setSending(isSending: boolean): void {
    runInAction(() => (this.isSending = isSending));
  }

  /** The old order goes once the new one stands. */
  private async settle(outcomes: readonly RowOutcome[]): Promise<boolean> {
    // one that was refused and sent again may be among them twice: the last counts
    const latest = new Map(outcomes.map((outcome) => [textOf(outcome.row['kid']), outcome]));
    runInAction(() => {
      this.outcomes = latest;
    });
    if (![...latest.values()].every(({ state }) => state === 'done')) return false;
    if (!this.original || this.isReplaced) return true;
    this.isReplaced = true;
    const fault = await this.removeOriginal(this.original);
    if (!fault) return true;
    const message = `新条件单已提交；${fault}`;
    if (this.isClosed) this.host.tell(message);
    runInAction(() => (this.message = message));
    return false;
  }

  /** Why it is still there, or ''. */
  private async removeOriginal(original: TradeRow): Promise<string> {
    // while the answer was awaited somebody may have started it, and deleted the new one
    if (!this.host.isIdle(original)) return '原条件单的状态已改变，未删除，请在列表中核对，以免两者都触发';
    const request = (order: TradeRow) => conditionChange('delete', order, this.host.nextOperator);
    const [outcome] = await sendConditions(this.host, [original], request);
    if (outcome?.state === 'done') return '';
    const what = outcome?.state === 'unknown' ? '原条件单是否已删除未知' : '原条件单未能删除';
    return `${what}，请在列表中核对：${outcome?.reason ?? ''}`;
  }

  private check(row: EditedOrder): string {
    const { fault } = this.conditionOf(row);
    const { begin, end } = this.terms;
    const times = Boolean(begin) === Boolean(end) ? '' : '请填写完整的生效时间段';
    return conditionFault(this.host, this.rowOf(row), fault || times);
  }

  private rowOf(row: EditedOrder) {
    const { valid_period, begin, end } = this.terms;
    const times = begin && end ? `${begin}-${end}` : '';
    const words = { ...this.table.wordsOf(row), condition: this.conditionOf(row).text, valid_period };
    return conditionRowOf(this.host.cache, { ...words, effect_time: times });
  }

  private read(order: TradeRow): void {
    const { condition: text, valid_period, effect_time } = conditionWordsOf(order);
    const { condition } = readCondition(textOf(text));
    const [begin = '', end = ''] = textOf(effect_time).split('-');
    const { kind = 'LAST', stkid = '', sign = '>=', value, reference } = condition ?? {};
    this.terms = {
      ...{ kind, sign, stkid, begin, end, stkname: '', isOpen: false, valid_period: textOf(valid_period) },
      ...{ value: value === undefined ? '' : String(Math.abs(value)), reference: textOf(reference) },
    };
    this.table.setStkInfo(kind, stkid);
    this.table.open(order);
    if (!condition) this.message = `原触发条件“${textOf(text)}”无法识别，请重新设置`;
  }
}
