import { type Day, PBDicts as F, formatQty, percentOf, type TradeRow, textOf } from '@ob/trade';
import { makeAutoObservable, runInAction } from 'mobx';
import { contentOf, faultOf } from './connector';
import { type Borrowed, isRepeatedTerm, mayBorrowAgain, mergedDemand } from './demands';
import { type LendingHub, NOT_OPEN } from './lending-hub';
import { firstDay, type LendingDays, type LendingValidators, type RuleResult, worstOf } from './lending-rules';
import type { LendingService, LendingSummary } from './lending-service';
import type { SupplyDay } from './supply';

// Sources that are borrowed as they are offered: one, or several for the same client.

const RATE_FAULT = '费率数据获取异常，可能会影响申请，可刷新获取';
const NOTHING = '请勾选需融入的券源。';
const CHANGED = '内容已修改，请核对后重新提交。';

type Field = 'num' | 'duration' | 'rate';

/** One source, and what the user wants of it. */
export class MergeLine {
  borrow_duration: string;
  borrow_rate: string;
  borrow_num = '';
  /** What the lender asks for now; '' while nobody has said it. */
  lastRate = '';
  isTicked = true;
  /** Shown to be wrong, and why the lender refused it. */
  error: Field | undefined = undefined;
  refusal = '';

  constructor(readonly row: TradeRow) {
    const days = textOf(row['duration']);
    this.borrow_duration = /^\d+$/.test(days) ? days : '';
    this.borrow_rate = this.borrow_duration && percentOf(row['rate']);
    makeAutoObservable(this, { row: false });
  }

  /** The lender leaves it to the client for how long. */
  get isAnyDuration(): boolean {
    return !/^\d+$/.test(textOf(this.row['duration']));
  }

  get kid(): string {
    return textOf(this.row['kid']);
  }

  get values(): TradeRow {
    const { borrow_duration, borrow_rate, borrow_num, lastRate } = this;
    return { stockNum: this.row['stockNum'], borrow_duration, borrow_rate, borrow_num, lastRate };
  }
}

export interface MergeDesk {
  readonly service: Pick<
    LendingService,
    'queryLendingRates' | 'queryOpenDemands' | 'submitLendingDemandBatch' | 'doubtAbout'
  >;
  readonly hub: LendingHub;
  readonly rules: LendingValidators;
  readonly days: LendingDays;
}

export class SecurityMerge {
  lines: readonly MergeLine[];
  clientId: string;
  beginDate: Day;
  rateFault = '';
  /** What stopped the last submission. */
  errorTips = '';
  private readonly begun: string;
  private asked = 0;
  /** The latest question for each row's rate. */
  private readonly questions = new WeakMap<MergeLine, number>();

  constructor(
    private readonly desk: MergeDesk,
    rows: readonly TradeRow[],
    readonly day: SupplyDay,
    clientId = '',
  ) {
    this.lines = rows.map((row) => new MergeLine(row));
    this.clientId = clientId;
    this.beginDate = firstDay(day, desk.days);
    makeAutoObservable<this, 'desk' | 'begun' | 'asked' | 'questions'>(this, {
      ...{ desk: false, begun: false, asked: false, questions: false, day: false },
    });
    this.begun = this.content;
    if (clientId) void this.updateLastFeed();
  }

  get ticked(): readonly MergeLine[] {
    return this.lines.filter(({ isTicked }) => isTicked);
  }

  get accountTips(): string {
    return this.clientId ? this.desk.hub.checkWhiteListErrorMsg(this.clientId) : '请选择产品账户。';
  }

  /** What there is today is credited today. */
  get isDateFixed(): boolean {
    return this.day === 'T0';
  }

  checkDataHasChanges(): boolean {
    return this.content !== this.begun;
  }

  selectAccount(clientId: string): void {
    this.clientId = clientId;
    this.errorTips = '';
    void this.updateLastFeed();
  }

  setBeginDate(day: Day): void {
    this.beginDate = day;
    this.errorTips = '';
  }

  tick(kids: ReadonlySet<string>): void {
    const before = this.ticked;
    for (const line of this.lines) line.isTicked = kids.has(line.kid);
    if (this.ticked.some((line) => !before.includes(line))) void this.updateLastFeed();
  }

  type(line: MergeLine, typed: Partial<Pick<MergeLine, 'borrow_duration' | 'borrow_rate' | 'borrow_num'>>): void {
    if (typed.borrow_duration !== undefined) {
      // the lender's rate was that of other days, and so is what he may still be answering
      this.questions.delete(line);
      if (line.borrow_rate === line.lastRate) line.borrow_rate = '';
      line.lastRate = '';
    }
    Object.assign(line, typed, { error: undefined, refusal: '' });
    this.errorTips = '';
  }

  /** The user has left the field: other terms have other rates. */
  async checkDuration(line: MergeLine): Promise<void> {
    const { disabled } = this.desk.rules.validateDuration(line.borrow_duration, line.values);
    runInAction(() => (line.error = disabled ? 'duration' : undefined));
    if (line.borrow_duration && !disabled) await this.askRates([line]);
  }

  /** What the lender asks for now of all that is ticked, security by security. */
  async updateLastFeed(): Promise<void> {
    const bySecurity = new Map<string, MergeLine[]>();
    for (const line of this.ticked) {
      const code = textOf(line.row['stockCode']);
      bySecurity.set(code, [...(bySecurity.get(code) ?? []), line]);
    }
    this.rateFault = '';
    await Promise.all([...bySecurity.values()].map((lines) => this.askRates(lines)));
  }

  /** Of one security. What isn't told isn't known any more. */
  private async askRates(lines: readonly MergeLine[]): Promise<void> {
    const { clientId, desk } = this;
    const wanted = lines.filter((line) => line.borrow_duration);
    const [first] = wanted;
    if (!clientId || !first || desk.hub.isRefused(clientId)) return;
    const question = ++this.asked;
    for (const line of wanted) this.questions.set(line, question);
    const duration = [...new Set(wanted.map((line) => line.borrow_duration))].join();
    const stockCode = textOf(first.row['stockCode']);
    const result = await desk.service.queryLendingRates({ clientId, stockCode, duration });
    const hasFailed = faultOf(result) !== '';
    const rates = new Map(contentOf(result).map((row) => [textOf(row['duration']), percentOf(row['rate'])]));
    runInAction(() => {
      if (hasFailed) this.rateFault = RATE_FAULT;
      for (const line of wanted) {
        if (this.questions.get(line) !== question) continue;
        const before = line.lastRate;
        line.lastRate = (!hasFailed && rates.get(line.borrow_duration)) || '';
        // what the user typed himself stays
        if (!line.borrow_rate || line.borrow_rate === before) line.borrow_rate = line.lastRate;
      }
    });
  }

  /** What is to be known of a row, whether it stops the batch or not. */
  check(line: MergeLine): RuleResult & { field: Field | undefined } {
    const { rules } = this.desk;
    const { values } = line;
    const results: readonly (readonly [Field, RuleResult])[] = [
      ['num', rules.validateBorrowQty(line.borrow_num, values)],
      ['duration', rules.validateDuration(line.borrow_duration, values)],
      ['rate', rules.validateBorrowRate(line.borrow_rate, values)],
    ];
    const worst = worstOf(results.map(([, result]) => result));
    return { ...worst, field: worst.isvalid ? undefined : results.find(([, result]) => result === worst)?.[0] };
  }

  /** Why nothing can be sent, or ''. The first wrong field is marked. */
  validateSubmitData(): string {
    const { rules, hub } = this.desk;
    if (!this.clientId) return '请选择产品账户。';
    if (hub.isRefused(this.clientId)) return NOT_OPEN;
    const day = rules.validateSpecialLendingDate(this.beginDate);
    if (day.disabled) return day.message;
    if (!this.ticked.length) return NOTHING;
    for (const line of this.ticked) {
      const { disabled, field, message } = this.check(line);
      if (!disabled) continue;
      line.error = field;
      return message;
    }
    return '';
  }

  /** Nothing when it can't be sent. What was refused stays, with the reason; the rest has gone out and can't again. */
  async submitData(): Promise<LendingSummary | undefined> {
    this.errorTips = this.validateSubmitData();
    if (this.errorTips) return undefined;
    const sent = this.ticked;
    const { res } = await this.desk.service.submitLendingDemandBatch(this.borrowed.map(mergedDemand));
    const { failReason } = res.data;
    runInAction(() => {
      for (const [at, line] of sent.entries())
        line.refusal = failReason[at]!.state === 'refused' ? failReason[at]!.failReason : '';
      const gone = new Set(sent.filter((_line, at) => failReason[at]!.state !== 'refused'));
      this.lines = this.lines.filter((line) => !gone.has(line));
    });
    this.desk.hub.refreshApplyDetailData.fire();
    return res.data;
  }

  /** Whether it goes out though the lender may have some of it already. */
  async mayRepeat(agrees: (question: string) => Promise<boolean>): Promise<boolean> {
    const { borrowed, clientId } = this;
    const doubt = this.desk.service.doubtAbout(borrowed.map(mergedDemand));
    if (!doubt()) return true;
    const isSame = (row: TradeRow) => borrowed.some((one) => isRepeatedTerm(row, one));
    if (!(await mayBorrowAgain(this.desk, { clients: [clientId], doubt, isSame }, agrees))) return false;
    // what was typed while the lender was asked is something else
    const isAsAsked = JSON.stringify(borrowed) === JSON.stringify(this.borrowed);
    if (!isAsAsked) runInAction(() => (this.errorTips = CHANGED));
    return isAsAsked;
  }

  private get borrowed(): readonly Borrowed[] {
    const { clientId, beginDate } = this;
    return this.ticked.map(({ row, borrow_num, borrow_duration, borrow_rate }) => ({
      ...{ clientId, beginDate, demandCode: textOf(row['stockCode']), demandNum: borrow_num },
      ...{ duration: borrow_duration, rate: borrow_rate },
    }));
  }

  private get content(): string {
    return JSON.stringify(
      this.lines.map((line) => [line.kid, line.borrow_num, line.isAnyDuration && line.borrow_duration]),
    );
  }
}

/** What is told of a batch, and how. */
export function mergeMessage({ total, success, fail, unknown }: LendingSummary): {
  type: 'success' | 'error' | 'warning';
  content: string;
} {
  const open = unknown ? `${unknown}条券源申请结果未知，请核对申请明细` : '';
  if (success === total) return { type: 'success', content: '券源融入成功' };
  if (fail === total) return { type: 'error', content: '券源融入失败，请重试' };
  const content = [fail && `有${fail}条券源申请提交失败`, open].filter(Boolean).join('，');
  return { type: fail ? 'error' : 'warning', content };
}

export const mostText = (stockNum: unknown): string => (textOf(stockNum) ? `最多可借入${formatQty(stockNum)}` : '');

export const mergeColumns = [
  { title: F.FN_STOCK_CODE, label: '证券代码', width: 84 },
  { title: F.FN_STOCK_NAME, label: '证券名称', width: 104 },
  { title: 'borrow_duration', label: '借入期限(天)', dataType: 'number', width: 150 },
  { title: 'borrow_rate', label: '借入费率(%)', dataType: 'number', width: 190 },
  { title: 'borrow_num', label: '借入数量', dataType: 'number', width: 240 },
] as const;
