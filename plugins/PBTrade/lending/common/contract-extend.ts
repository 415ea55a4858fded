/*
 * Keeps the editing state for extending several lending contracts at once and turns it into one
 * application. Rows become ExtendLine objects. A setting for all is first worked out by propose
 * and then written by batchApply, while newDateOnChange and extendDateOnChange edit a single line.
 * Rates are kept in one map by contract and days, and the lines take theirs from it. Notes and
 * error flags are derived from the lines whenever they are read. The submit method consults
 * neither hasErrors nor whyNot, so both belong before it.
 */
import {
  askAgain,
  type Clock,
  type Day,
  DONE_SINCE,
  daysBetween,
  PBDicts as F,
  isDay,
  isSameRate,
  numberOf,
  percentOf,
  shiftDay,
  type TradeRow,
  textOf,
  writeDay,
} from '@ob/trade';
import { makeAutoObservable, runInAction } from 'mobx';
import type { LendingDays } from './lending-rules';
import type { LendingService, LendingSummary } from './lending-service';

// Contracts that shall end later: all by the same days or on the same day, or each as the user says.

const LONGEST = 182;
/**
 * Shown once a rate was asked for and none is known; the application then carries the contract's
 * present rate.
 */
const RATE_UNKNOWN = '展期费率未能查询，将按Stavel平台的费率展期';

export const adjustmentOptions = [
  { value: '1', label: '是' },
  { value: '0', label: '否' },
] as const;

/**
 * An 'error' counts in hasErrors, a 'warn' doesn't.
 */
export interface ExtendNote {
  readonly field: 'durationNum' | 'compactExpiredDate' | 'expiredDate' | 'newRatePercent_s';
  readonly type: 'error' | 'warn';
  readonly msg: string;
}

/**
 * Used as a pair of opposites: a typed term becomes a date through the first, a chosen date
 * becomes a term through the second.
 */
export const getNewDate = (due: Day, days: number): Day => shiftDay(due, days);
export const getExtendDay = (due: Day, newDate: Day): number => daysBetween(due, newDate);

/** One contract, and how long it shall go on. */
export class ExtendLine {
  /** Days. */
  durationNum = '';
  /**
   * Empty while the term isn't usable; both change handlers keep it in step with durationNum.
   */
  compactExpiredDate: Day = '';
  acceptAdjustment = '1';
  expiredDate: Day = '';
  /** What the lender asks for then, a fraction; nothing while nobody has said it. */
  rate: number | undefined = undefined;
  /**
   * Tells a rate nobody has asked for from one that was asked for without an answer: both leave
   * rate undefined, but just the second is worth a warning.
   */
  hasAsked = false;

  constructor(readonly row: TradeRow) {
    // The row stays a plain object, so the getters below don't react when somebody changes it in
    // place.
    makeAutoObservable(this, { row: false });
  }

  get kid(): string {
    return textOf(this.row['kid']);
  }
  get compactId(): string {
    return textOf(this.row[F.FN_CASH_COMPACT_ID]);
  }
  /** Until when it runs now. */
  get due(): Day {
    return textOf(this.row[F.FN_VALID_DATE]);
  }
  get refoccuped_rate(): unknown {
    return this.row[F.FN_REFOCCUPED_RATE];
  }
  get hasOtherRate(): boolean {
    // A rate that isn't known doesn't count as a different one.
    return this.rate !== undefined && !isSameRate(this.rate, this.refoccuped_rate);
  }
}

/**
 * The days and the date are both kept while the user switches; selectType decides which of them is
 * read.
 */
interface TopInfo {
  selectType: 'extendDay' | 'newDate';
  extendDay: string;
  newDate: Day;
  acceptAdjustment: string;
  expiredDate: Day;
}

/** What the setting for all makes of a contract. */
interface Proposed {
  readonly line: ExtendLine;
  readonly days: number;
  readonly date: Day;
  /** The next trading day, where the date is none. */
  readonly moved: Day | undefined;
}

export interface ExtendDesk {
  readonly service: Pick<LendingService, 'queryExtendRates' | 'submitContractExtensions' | 'doubtAboutExtensions'>;
  readonly days: LendingDays;
}

/**
 * The days go through textOf so that those of an answer and those typed in a field meet in one
 * key, such as 'C1_14'.
 */
const rateKey = (compactId: string, days: unknown) => `${compactId}_${textOf(days)}`;

export class LendingExtendSettings {
  readonly lines: readonly ExtendLine[];
  readonly topInfoState: TopInfo = {
    ...{ selectType: 'extendDay', extendDay: '', newDate: '', acceptAdjustment: '1', expiredDate: '' },
  };
  /**
   * Answers stay here as long as the object lives, so going back to a term needs no second
   * question. The map isn't observable: a rate shows up when it is copied to its line.
   */
  private readonly rateMap = new Map<string, number>();
  private hasChanges = false;

  constructor(
    private readonly desk: ExtendDesk,
    rows: readonly TradeRow[],
  ) {
    this.lines = rows.map((row) => new ExtendLine(row));
    makeAutoObservable<this, 'desk' | 'rateMap'>(this, { desk: false, lines: false, rateMap: false });
  }

  checkDataHasChanges(): boolean {
    // Turns true with the first edit and never back, even if that edit is undone. Changing the
    // setting for all doesn't count until it is applied.
    return this.hasChanges;
  }

  setTop(change: Partial<TopInfo>): void {
    Object.assign(this.topInfoState, change);
  }

  /** Why the setting for all can't be used, or ''. */
  get topFault(): string {
    // Just the selected field is checked, so a bad value left in the other one doesn't block. A
    // date too far off for a single contract is found later, by notesOf.
    const { selectType, extendDay, newDate } = this.topInfoState;
    if (selectType === 'newDate') return isDay(newDate) ? '' : '请选择新到期日';
    return isTerm(extendDay) ? '' : `展期期限需为1至${LONGEST}天的整数`;
  }

  /** All contracts have the days that stand there. */
  get isSet(): boolean {
    return this.lines.every(({ durationNum }) => durationNum === this.topInfoState.extendDay);
  }

  /** What it comes to for each contract. The user is asked about days on which nobody trades. */
  propose(): readonly Proposed[] {
    const { selectType, extendDay, newDate } = this.topInfoState;
    return this.lines.map((line) => {
      if (selectType === 'newDate') {
        // One date was chosen for all, so it isn't moved here; notesOf warns if nobody trades on
        // it.
        return { line, date: newDate, days: getExtendDay(line.due, newDate), moved: undefined };
      }
      const date = getNewDate(line.due, Number(extendDay));
      // The same term ends on different dates for different contracts, so each gets its own
      // replacement. Nothing is written yet.
      const moved = this.desk.days.isTradeDay(date) ? undefined : this.desk.days.nextTradeDay(date);
      return { line, date, days: Number(extendDay), moved };
    });
  }

  async batchApply(proposed: readonly Proposed[], isMoved: boolean): Promise<void> {
    const { acceptAdjustment, expiredDate } = this.topInfoState;
    runInAction(() => {
      // Moved contracts may end up with different terms, so no common one can stand in the field
      // any longer.
      if (isMoved && proposed.some(({ moved }) => moved)) this.topInfoState.extendDay = '';
      for (const { line, days, date, moved } of proposed) {
        // A moved date needs its term counted again: 7 days that end on a Saturday become 9 when
        // the Monday after is the next trading day.
        const end = isMoved && moved ? moved : date;
        Object.assign(line, {
          compactExpiredDate: end,
          durationNum: textOf(end === date ? days : getExtendDay(line.due, end)),
        });
        // An empty expiredDate leaves what each line has, while acceptAdjustment overwrites it.
        Object.assign(line, { acceptAdjustment, ...(expiredDate && { expiredDate }) });
      }
      this.hasChanges = true;
    });
    // Comes after the new terms are written, as the question is built from them. If it fails, the
    // lines keep their new days.
    await this.queryAllRates();
  }

  /** The days follow from the date, and the other way round: they never say two things. */
  newDateOnChange(line: ExtendLine, date: Day): void {
    line.compactExpiredDate = date;
    line.durationNum = isDay(date) ? textOf(getExtendDay(line.due, date)) : '';
    this.edited(line);
  }

  extendDateOnChange(line: ExtendLine, days: string): void {
    line.durationNum = days;
    // What was typed stays, even if it can't be used, so that its note can appear: '200' remains
    // as the days and the date is emptied.
    line.compactExpiredDate = isTerm(days) ? getNewDate(line.due, Number(days)) : '';
    this.edited(line);
  }

  change(line: ExtendLine, values: Partial<Pick<ExtendLine, 'acceptAdjustment' | 'expiredDate'>>): void {
    Object.assign(line, values);
    this.hasChanges = true;
  }

  private edited(line: ExtendLine): void {
    this.hasChanges = true;
    // Needs the new durationNum in place, so both handlers call this last. A term not asked for
    // before loses the old rate and stays without a warning until it is queried.
    line.rate = this.rateMap.get(rateKey(line.compactId, line.durationNum));
    line.hasAsked = line.rate !== undefined;
  }

  /** The next day of trade, where the chosen one is none. */
  movedDate(date: Day): Day | undefined {
    return isDay(date) && !this.desk.days.isTradeDay(date) ? this.desk.days.nextTradeDay(date) : undefined;
  }

  queryRate(line: ExtendLine): Promise<void> {
    return this.askRates([line]);
  }
  queryAllRates(): Promise<void> {
    return this.askRates(this.lines);
  }

  /** All that aren't known yet, in one question. */
  private async askRates(lines: readonly ExtendLine[]): Promise<void> {
    const wanted = lines.filter(
      (line) => isTerm(line.durationNum) && !this.rateMap.has(rateKey(line.compactId, line.durationNum)),
    );
    const body = wanted.map((line) => ({
      ...{ clientId: line.row['client_id'], compactId: line.compactId, duration: Number(line.durationNum) },
      gt: line.row['gt'],
    }));
    // With nothing left to ask, the service isn't called at all.
    for (const { compactId, duration, rate } of body.length ? await this.desk.service.queryExtendRates({ body }) : []) {
      // A blank rate isn't stored, so the next query asks for it again.
      if (textOf(rate)) this.rateMap.set(rateKey(textOf(compactId), duration), numberOf(rate));
    }
    // What follows an await is outside the action that began the method, so the writes need one of
    // their own.
    runInAction(() => {
      for (const line of lines) {
        // The key is built anew after the wait: an answer for 7 days doesn't land on a line
        // changed to 14 meanwhile. Lines whose rate was known already get theirs here, too.
        line.rate = this.rateMap.get(rateKey(line.compactId, line.durationNum));
        line.hasAsked = isTerm(line.durationNum);
      }
    });
  }

  notesOf(line: ExtendLine): ExtendNote[] {
    const { days } = this.desk;
    const { durationNum, compactExpiredDate: end, expiredDate, hasOtherRate, rate, hasAsked } = line;
    // Days are compared as text, which works as they are written year first, like 20240105. The
    // two rate notes exclude each other, since one needs a rate and the other its absence.
    const notes: (ExtendNote | false)[] = [
      !isTerm(durationNum) && { field: 'durationNum', type: 'error', msg: `展期期限需为1至${LONGEST}天的整数` },
      isDay(end) &&
        !days.isTradeDay(end) && { field: 'compactExpiredDate', type: 'warn', msg: '新到期日不在交易日期内' },
      expiredDate !== '' &&
        (!isDay(expiredDate) || expiredDate < days.today()) && {
          ...{ field: 'expiredDate', type: 'error', msg: '申请有效期需大于等于当天的日期' },
        },
      hasOtherRate && {
        ...{ field: 'newRatePercent_s', type: 'warn' },
        msg: `费率由${percentOf(line.refoccuped_rate)}%调整为${percentOf(rate)}%`,
      },
      hasAsked && rate === undefined && { field: 'newRatePercent_s', type: 'warn', msg: RATE_UNKNOWN },
    ] as (ExtendNote | false)[];
    return notes.filter((note) => note !== false);
  }

  get hasErrors(): boolean {
    return this.lines.some((line) => this.notesOf(line).some(({ type }) => type === 'error'));
  }
  get hasRateNotes(): boolean {
    // Wider than getErrorMsg, which speaks of changed rates alone: this is also true where a rate
    // couldn't be found out.
    return this.lines.some((line) => this.notesOf(line).some(({ field }) => field === 'newRatePercent_s'));
  }

  getErrorMsg(): string {
    return this.lines.some(({ hasOtherRate }) => hasOtherRate)
      ? '部分合约费率有调整（具体查看备注提示），展期后将按新费率执行'
      : '';
  }

  private get wanted(): readonly TradeRow[] {
    // Each contract goes out with its whole remaining quantity. Without a new rate the present one
    // is sent, and an empty expiredDate stays empty.
    return this.lines.map((line) => ({
      ...{ clientId: line.row['client_id'], compactId: line.compactId, projectid: line.row['projectid'] },
      ...{ demandCode: line.row['stkcode'], demandNum: line.row[F.FN_LEFT_COMPACT_AMOUNT] },
      ...{ durationNum: Number(line.durationNum), compactExpiredDate: writeDay(line.compactExpiredDate) },
      rate: line.rate ?? numberOf(line.refoccuped_rate),
      ...{ acceptAdjustment: line.acceptAdjustment, expiredDate: line.expiredDate && writeDay(line.expiredDate) },
    }));
  }

  /** Why they don't go out, as the lender may have been asked for the same before; '' when they can. Nothing when their user says no. */
  async whyNot(
    agrees: (question: string) => Promise<boolean>,
    clock: Pick<Clock, 'passed'>,
  ): Promise<string | undefined> {
    // Taken once, so that the question and the check after it concern the same list, even if a
    // line is edited during the wait.
    const { wanted, desk } = this;
    const cameSince = await askAgain(desk.service.doubtAboutExtensions(wanted), wanted, agrees, clock);
    return cameSince && (cameSince(wanted).length ? DONE_SINCE : '');
  }

  submit(): Promise<LendingSummary> {
    return this.desk.service.submitContractExtensions(this.wanted);
  }
}

/**
 * The pattern comes first because Number alone would let '1e2' or ' 7 ' pass; then '0' and '183'
 * fall outside the range.
 */
const isTerm = (days: string): boolean => /^\d+$/.test(days) && Number(days) >= 1 && Number(days) <= LONGEST;

export const extendStates = { done: '申请成功', refused: '申请失败', unknown: '结果未知' } as const;

/** What is told below the results. */
export function extendMessage({ success, fail, unknown }: LendingSummary): {
  type: 'success' | 'error' | 'warn';
  content: string;
} {
  // An unknown result outranks the others, so even 2 successes and 1 unknown give a warning:
  // '提交申请2条成功, 1条结果未知'. Counts of zero are left out.
  if (unknown) {
    const known = [success && `${success}条成功`, fail && `${fail}条失败`, `${unknown}条结果未知`];
    return { type: 'warn', content: `提交申请${known.filter(Boolean).join(', ')}` };
  }
  if (success && fail) return { type: 'warn', content: `提交申请${success}条成功, ${fail}条失败` };
  if (success) return { type: 'success', content: `提交申请${success}条成功` };
  return fail ? { type: 'error', content: `提交申请${fail}条失败` } : { type: 'warn', content: '提交申请成功' };
}
