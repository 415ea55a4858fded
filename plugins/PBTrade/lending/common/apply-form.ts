import { type Day, Form, formatQty, percentOf, type TradeRow, textOf } from '@ob/trade';
import { makeObservable, observableRef, runInAction } from 'mobx';
import { contentOf, faultOf, type LendingOutcome, outcomeOf } from './connector';
import { type Applied, demandsOf, isRepeated, mayBorrowAgain } from './demands';
import { type DurationOption, durationOptions, OTHERS } from './durations';
import { type LendingHub, type LendingSecurity, type LendingStock, NOT_OPEN } from './lending-hub';
import { firstDay, type LendingDays, type LendingValidators, type RuleResult, worstOf } from './lending-rules';
import type { LendingDemand, LendingService } from './lending-service';

// One application: of one client, for one security, for one or several terms.

export interface ApplyValues {
  clientId: string;
  stock: LendingSecurity | '' | undefined;
  durations: readonly DurationOption[];
  demandNum: string;
  leastNum: string;
  beginDate: Day;
  lastBeginDate: Day;
}

export interface ApplyDesk {
  readonly service: Pick<
    LendingService,
    'queryLendingRates' | 'queryLeastRange' | 'queryOpenDemands' | 'submitLendingDemand' | 'doubtAbout'
  >;
  readonly hub: LendingHub;
  readonly rules: LendingValidators;
  readonly days: LendingDays;
  agrees(title: string, text: string): Promise<boolean>;
  /** It has left. The lender takes up to two minutes to answer. */
  sent?(count: number, answers: Promise<unknown>): void;
  /** What has become of each demand that was sent, in words: the form may show the next one by then. */
  told(outcome: LendingOutcome, demand: string): void;
}

/** What it begins with. An application that is there already has its id. */
export type ApplyStart = Partial<ApplyValues> & { readonly id?: string };

const RATE_FAULT = '费率数据获取异常，可能会影响申请，可重试获取';
/** Where no rate is known none is offered. */
const defaultRate = '';

function demandText({ demandCode, demandNum, demandDurationList }: LendingDemand, name: string): string {
  const terms = demandDurationList.map(({ durationNum }) => `${durationNum}天`).join('、');
  return `${name || demandCode} ${formatQty(demandNum)}股 ${terms}`;
}

const steps = ['clientId', 'stock', 'durations', 'demandNum', 'leastNum', 'beginDate', 'lastBeginDate'] as const;

export class LendingApplyForm {
  readonly form: Form<ApplyValues>;
  /** Why rates are missing. Observable. */
  rateFault = '';
  /** What became of the last submission. */
  outcomes: readonly LendingOutcome[] = [];
  private readonly id: string;
  private readonly begun: string;
  private least: { min: number } | undefined;
  /** How much there is of what was taken from the sources. */
  private carried:
    | { readonly stkcode: string; readonly most: unknown; readonly beginDate: Day | undefined }
    | undefined;
  private asked = 0;
  /** The latest question for each term's rate: an earlier answer is none any more. */
  private readonly questions = new Map<string, number>();
  /** Terms whose rate the user has said himself since they were asked about. */
  private readonly typed = new Set<string>();
  /** The security whose rates stand in the form. */
  private ratesOf = '';

  constructor(
    private readonly desk: ApplyDesk,
    { id = '', ...start }: ApplyStart = {},
  ) {
    this.id = id;
    makeObservable(this, { rateFault: observableRef });
    const first = firstDay('T0', desk.days);
    const field = <N extends keyof ApplyValues>(name: N, label: string, kind: string, value: ApplyValues[N]) => ({
      ...{ name, label, kind, value: (start[name] ?? value) as ApplyValues[N] },
      validators: [
        () => {
          const { disabled, message } = this.check(name);
          return disabled && message;
        },
      ],
    });
    this.form = new Form<ApplyValues>({
      fields: [
        field('clientId', '产品账户', 'lendingAccount', ''),
        field('stock', '证券代码', 'stock', ''),
        field('demandNum', '借入数量', 'quantity', ''),
        field('leastNum', '最小数量', 'quantity', ''),
        field('durations', '借入期限', 'durations', durationOptions),
        field('beginDate', '专项融券日', 'date', first),
        field('lastBeginDate', '最迟融券日', 'date', ''),
      ],
      observers: [
        {
          of: ['clientId', 'stock'],
          run: () => {
            void this.handleRateQuery();
            void this.getLeastNum();
          },
        },
      ],
      onSubmit: async () => {
        this.outcomes = [];
        // the next one may be filled in while this one is on its way
        const { applied, content } = this;
        if (!(await this.mayRepeat(applied))) return;
        this.outcomes = await this.onSubmit(applied);
        if (content === this.content) this.forgetSent();
      },
    });
    this.begun = this.content;
    if (start.clientId && start.stock) {
      void this.getLeastNum();
      if (id) this.ratesOf = start.stock.stkcode;
      void this.askRates(
        this.form.values.durations.filter(({ duration }) => duration),
        // what an application offers already is its own
        ({ checked }) => id !== '' && checked,
      );
    }
  }

  get clientErrMsg(): string {
    const { clientId } = this.form.values;
    return clientId && this.desk.hub.checkWhiteListErrorMsg(clientId);
  }

  /** What is to be known of a field, whether it stops the application or not. */
  check(name: keyof ApplyValues): RuleResult {
    const { rules, hub } = this.desk;
    const { stock, ...values } = this.form.values;
    const { clientId, lastBeginDate } = values;
    const isCarried = stock && stock.stkcode === this.carried?.stkcode;
    const row: TradeRow = { ...values, leastMin: this.least?.min, ...(isCarried && { stockNum: this.carried?.most }) };
    const blocked = (message: string): RuleResult => ({ isvalid: !message, disabled: message !== '', message });
    switch (name) {
      case 'clientId':
        return blocked(clientId ? (hub.isRefused(clientId) ? NOT_OPEN : '') : '请选择产品账户。');
      case 'stock':
        return blocked(stock ? '' : '请输入需借入的证券。');
      case 'durations':
        return rules.validateDurations(values.durations, row);
      case 'demandNum':
        return rules.validateBorrowQty(values.demandNum, row);
      case 'leastNum':
        return rules.validateLeastQty(values.leastNum, row);
      case 'beginDate':
        return rules.validateSpecialLendingDate(values.beginDate, row, { lastBeginDate });
      case 'lastBeginDate':
        return rules.validateLatestLendingDate(lastBeginDate, row);
    }
  }

  onValidate(): { isBlock: boolean; errMsg: string } {
    const { disabled, message } = worstOf(steps.map((name) => this.check(name)));
    return { isBlock: disabled, errMsg: message };
  }

  checkDataHasChanges(): boolean {
    return this.content !== this.begun;
  }

  /** Takes over what was chosen among the sources. */
  async take({ stock, demandNum, durations, clientId, beginDate }: LendingStock): Promise<void> {
    const { form } = this;
    const before = [form.values.clientId, (form.values.stock || undefined)?.stkcode];
    form.hush();
    if (durations) this.ratesOf = stock.stkcode;
    this.carried = { stkcode: stock.stkcode, most: demandNum, beginDate };
    form.set({
      ...{ stock, demandNum: textOf(demandNum), ...(clientId && { clientId }) },
      ...(durations && { durations }),
      // a source for tomorrow can't be had today; what was said of another one isn't said of this
      ...(beginDate && { beginDate }),
      ...(before[1] !== stock.stkcode && { leastNum: '', lastBeginDate: '' }),
    });
    // another security or client asks by itself
    if (before[0] === form.values.clientId && before[1] === stock.stkcode) await this.handleRateQuery();
  }

  tick(value: string, checked: boolean): void {
    this.changeDuration(value, (option) => ({
      checked,
      ...(checked && !Number(option.rate) && { rate: option.lastRate }),
    }));
  }

  type(value: string, typed: Partial<Pick<DurationOption, 'duration' | 'rate'>>): void {
    if (typed.rate !== undefined) this.typed.add(value);
    if (typed.duration === undefined) return this.changeDuration(value, () => typed);
    // what is still on its way is the rate of other days, as what stands there is
    this.questions.delete(value);
    this.changeDuration(value, ({ rate, lastRate }) => ({
      ...{ lastRate: '', rate: this.typed.has(value) && rate !== lastRate ? rate : defaultRate },
      ...typed,
    }));
  }

  private changeDuration(value: string, change: (option: DurationOption) => Partial<DurationOption>): void {
    const field = this.form.$('durations');
    field.edit(field.value.map((option) => (option.value === value ? { ...option, ...change(option) } : option)));
  }

  /** What the lender asks for now, for all terms. A rate that he doesn't tell isn't the one of another security. */
  async handleRateQuery(): Promise<void> {
    await this.askRates(this.form.values.durations.filter(({ duration }) => duration));
  }

  /**
   * A form that stays open overnight: nothing can be had from yesterday on, and the lender may ask for something else. What its
   * user has said himself stays.
   */
  async beginDay(): Promise<void> {
    const { days } = this.desk;
    const { beginDate } = this.form.values;
    if (beginDate && beginDate < days.today()) this.form.set({ beginDate: firstDay('T0', days) });
    const typed = [...this.typed];
    const asking = this.askRates(this.form.values.durations.filter(({ duration }) => duration));
    // before the answer: another security may be chosen meanwhile, and what was said of this one isn't said of that
    for (const value of typed) this.typed.add(value);
    await asking;
  }

  /** The same for the term whose days are typed. */
  async handleOtherRateQuery(): Promise<void> {
    await this.askRates(this.form.values.durations.filter(({ value, duration }) => value === OTHERS && duration));
  }

  private async askRates(
    options: readonly DurationOption[],
    isOwn: (option: DurationOption) => boolean = () => false,
  ): Promise<void> {
    const { clientId, stock } = this.form.values;
    const code = stock ? stock.stkcode : '';
    const question = ++this.asked;
    for (const { value } of options) {
      this.questions.set(value, question);
      this.typed.delete(value);
    }
    const apply = (rateOf: (option: DurationOption) => string, fault = '') =>
      runInAction(() => {
        this.rateFault = fault;
        this.form.set({
          durations: this.form.values.durations.map((option) => {
            if (this.questions.get(option.value) !== question) return option;
            const lastRate = rateOf(option);
            return { ...option, lastRate, ...(!isOwn(option) && !this.typed.has(option.value) && { rate: lastRate }) };
          }),
        });
      });
    if (code !== this.ratesOf) apply(() => defaultRate);
    this.ratesOf = code;
    const duration = options.map((one) => one.duration).join();
    if (!code || !clientId || this.desk.hub.isRefused(clientId) || !duration) return;
    const result = await this.desk.service.queryLendingRates({ clientId, stockCode: code, duration });
    if (faultOf(result)) return apply(() => defaultRate, RATE_FAULT);
    const rates = new Map(contentOf(result).map((row) => [textOf(row['duration']), percentOf(row['rate'])]));
    apply((option) => rates.get(option.duration) || defaultRate);
  }

  async getLeastNum(): Promise<void> {
    const { clientId, stock } = this.form.values;
    this.least = undefined;
    if (!clientId || !stock) return;
    const least = await this.desk.service.queryLeastRange(clientId, stock.stkcode);
    const now = this.form.values;
    if (now.clientId === clientId && now.stock === stock) this.least = least;
  }

  private mayRepeat(applied: Applied): Promise<boolean> {
    const { desk } = this;
    const today = desk.days.today();
    const repetition = {
      ...{ clients: [applied.clientId], code: applied.stkcode },
      doubt: desk.service.doubtAbout(demandsOf(applied, today)),
      isSame: (row: TradeRow) => isRepeated(row, applied, today),
    };
    return mayBorrowAgain(desk, repetition, (question) => desk.agrees('提示', question));
  }

  /** All at once. */
  async onSubmit(applied = this.applied): Promise<LendingOutcome[]> {
    const { stock } = this.form.values;
    const demands = demandsOf(applied, this.desk.days.today());
    const answers = Promise.all(demands.map((demand) => this.desk.service.submitLendingDemand(demand)));
    this.desk.sent?.(demands.length, answers);
    const results = await answers;
    const outcomes = results.map(outcomeOf);
    const name = stock && stock.stkcode === applied.stkcode ? stock.name : '';
    for (const [at, outcome] of outcomes.entries()) this.desk.told(outcome, demandText(demands[at]!, name));
    this.desk.hub.refreshApplyDetailData.fire();
    return outcomes;
  }

  /** What has gone out isn't sent again by the next Enter. Terms that were refused stay. */
  private forgetSent(): void {
    const ticked = this.form.values.durations.filter(({ checked }) => checked);
    const isRefused = ({ value }: DurationOption) => {
      const at = this.outcomes.length > 1 ? ticked.findIndex((one) => one.value === value) : 0;
      return this.outcomes[at]?.state === 'refused';
    };
    const left = ticked.filter(isRefused).map(({ value }) => value);
    if (left.length === ticked.length) return;
    this.form.set({
      // the next one begins with the lender's rates again
      durations: this.form.values.durations.map((one) =>
        left.includes(one.value) ? one : { ...one, checked: false, rate: one.lastRate },
      ),
      ...(!left.length && { demandNum: '', leastNum: '' }),
      // the day was that of the source, not of what comes next
      ...(!left.length &&
        this.form.values.beginDate === this.carried?.beginDate && { beginDate: firstDay('T0', this.desk.days) }),
    });
    this.form.hush();
    if (!left.length) this.form.goOn('stock');
  }

  private get applied(): Applied {
    const { stock, ...values } = this.form.values;
    return { ...values, id: this.id, stkcode: stock ? stock.stkcode : '' };
  }

  private get content(): string {
    const { durations, ...values } = this.applied;
    // rates come by themselves
    const ticked = durations.filter(({ checked }) => checked).map(({ value, duration }) => [value, duration]);
    return JSON.stringify([values, ticked]);
  }
}
