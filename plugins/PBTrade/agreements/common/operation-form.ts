import {
  type Clock,
  Form,
  isBlankValue,
  type LbmAnswer,
  outcomesIn,
  processLog,
  type RowOutcome,
  risk_precalc,
  type TradeRow,
  textOf,
  type ValidationSummary,
  type Validator,
} from '@ob/trade';
import { action, computed, makeObservable, observableRef, runInAction } from 'mobx';
import { TRIAL_LIMIT } from '../../confirm-popups/common/confirmation';
import { isBanned, overdue, type RiskVerdict, trying, verdictIn } from '../../confirm-popups/common/risk-trial';
import type { AgreementBusiness } from './businesses';
import { type Case, type Desk, type Inquiry, inputOf } from './operation';
import { type PledgeChange, pledgeFault } from './pledge';

/** What checks and sends it. */
export interface InquiryRules {
  /** With a filter only these of its conditions count. */
  validate(input: TradeRow, option?: { filter?(validator: Validator): boolean }): ValidationSummary;
  order(input: TradeRow): Promise<readonly LbmAnswer[]>;
}

export interface OperationHost {
  readonly clock: Pick<Clock, 'after'>;
  /** yyyyMMdd */
  today?(): string;
  readonly rules: InquiryRules;
  bond(market: string, stkcode: string): TradeRow | undefined;
  /** Whether the user wants it all the same. */
  ask(title: string, question: string): Promise<boolean>;
  /** Whether it may go to whom it would go next. The user has been told why not. */
  vaildNextFlow(projectid: unknown, bsflag: string, market: string): Promise<boolean>;
  /** Why it doesn't leave after all, or ''. */
  whyNot?(): Promise<string>;
  /** It leaves now. `outcome` is unknown until `later` tells it. */
  sending?(outcome: RowOutcome): void;
}

/** Of quantities: the bond that they count. */
const counted: Readonly<Record<string, string>> = { instrqty: 'stkcode', oriInstrqty: 'oriStkcode' };

/** None is chosen while another one is typed: whoever leaves it so has typed what is none. */
const isBond = (label: string) => (value: unknown) =>
  value === undefined && `您所输入的${label}代码无法识别，请确认核实`;

const NEXT_DAY = '已是新的一天，期限和利息需按今天重新计算：未提交，请关闭后重新打开';
const UNKNOWN = '申报结果未知，请先核对指令，不要重复提交';

/** One operation on one contract, or one answer, from what is typed to what became of it. */
export class OperationForm {
  readonly form: Form;
  /** What has become of it, once it has left. */
  outcome: RowOutcome | undefined = undefined;
  /** The bonds in pledge, as far as the firm has told them. */
  pledged: readonly TradeRow[] | undefined = undefined;
  /** It has not told them. */
  lacksPledged = false;
  private tried: { readonly values: string; readonly verdict: RiskVerdict } | undefined = undefined;

  constructor(
    readonly business: Pick<AgreementBusiness, 'type' | 'partner' | 'buttons' | 'warning'>,
    readonly operation: Inquiry,
    readonly desk: Desk,
    private readonly host: OperationHost,
  ) {
    this.form = new Form({
      fields: operation.fields(desk).map(({ name, props, isHidden, ...field }) => ({
        ...{ ...field, name, hidden: (form: Form) => isHidden?.(form.values) ?? false },
        ...(field.kind === 'bond' && { validators: [isBond(field.label)] }),
        props: { ...props, ...(operation.follow?.[name] && { onChange: (typed: unknown) => this.type(name, typed) }) },
      })),
      onSubmit: () => this.send(),
    });
    makeObservable<this, 'tried'>(this, {
      ...{ outcome: observableRef, pledged: observableRef, lacksPledged: observableRef, tried: observableRef },
      ...{ terms: computed, input: computed, found: computed, type: action },
    });
  }

  private get case(): Case {
    return { ...this.desk, values: this.form.values };
  }

  /** What the form shows besides what is typed. */
  get terms(): TradeRow {
    return this.operation.terms(this.case);
  }

  get input(): TradeRow {
    return inputOf(this.operation, this.case);
  }

  private get found(): ValidationSummary {
    return this.host.rules.validate(this.input);
  }

  /** What the user has to know, and may go on. He learns it while he types, whatever is still missing elsewhere. */
  get warning(): string {
    const { hasError, shouldDoOrder, errorMsg } = this.found;
    if (shouldDoOrder) return hasError ? errorMsg : '';
    const isKnown = ({ shouldDoOrder: isWarning, errorField = '' }: Validator) =>
      isWarning === true && !this.lacksBond(counted[errorField]);
    return this.host.rules.validate(this.input, { filter: isKnown }).errorMsg;
  }

  private lacksBond(name = ''): boolean {
    return this.form.has(name) && !this.form.values[name];
  }

  /** Of the values that stand there now: others haven't been tried. */
  get verdict(): RiskVerdict | undefined {
    return this.tried?.values === this.typed ? this.tried?.verdict : undefined;
  }

  /** A note changes nothing that risk rules look at: what they forbid stays forbidden. */
  private get typed(): string {
    const { buybackRemark: _, investstrategy: __, ...values } = this.form.values as TradeRow;
    return JSON.stringify(values);
  }

  get canSend(): boolean {
    const { verdict } = this;
    return verdict !== trying && !(verdict && isBanned(verdict)) && this.outcome?.state !== 'unknown';
  }

  /** There is something to be tried. */
  get canTry(): boolean {
    const { answer, oriParam } = this.input;
    const { targetseat: _, buybackRemark: __, ...terms } = oriParam as TradeRow;
    const isKnown = Object.values(terms).every((value) => !isBlankValue(value));
    return this.operation.isTried === true && answer !== 'no' && isKnown;
  }

  type(name: string, typed: unknown): void {
    this.form.$(name).edit(typed);
    this.form.set(this.operation.follow![name]!(typed, this.case));
  }

  /** Somebody from the address book. */
  choose(values: TradeRow): void {
    this.form.set(Object.fromEntries(Object.entries(values).filter(([name]) => this.form.has(name))));
  }

  /** Asks the firm's risk rules, without sending anything. */
  async tryRisk(): Promise<void> {
    const { typed, input, host } = this;
    if (!this.passes()) return;
    const tell = (verdict: RiskVerdict) => runInAction(() => (this.tried = { values: typed, verdict }));
    tell(trying);
    const limit = host.clock.after(TRIAL_LIMIT, () => this.verdict === trying && tell(overdue));
    const [answer] = await this.order({ ...input, risk_precalc });
    limit.dispose();
    if (this.tried?.values === typed && this.tried.verdict === trying) tell(verdictIn(answer));
  }

  /** Says what is wrong, at its field. */
  private passes(): boolean {
    const { errorMsg, errorField = '', shouldDoOrder } = this.found;
    const pledge = this.form.values['impawn_list'] as PledgeChange | undefined;
    const fault = shouldDoOrder ? pledge && pledgeFault(pledge, this.pledged ?? []) : errorMsg;
    if (!fault) return true;
    this.form.invalidate(fault, shouldDoOrder ? 'impawn_list' : errorField);
    return false;
  }

  private async send(): Promise<void> {
    if (!this.canSend) return;
    const { today = () => this.desk.today } = this.host;
    // terms and interest are worked out once, and the form may have stood there overnight
    const isOld = () => today() !== this.desk.today;
    if (isOld()) return this.form.invalidate(NEXT_DAY);
    if (!this.passes()) return;
    const { input, host, business } = this;
    const question = business.warning?.(input, host.bond);
    if (question && !(await host.ask('债券协议回购风险提示', question))) return;
    const { projectid, bsFlag, market } = input;
    if (!(await host.vaildNextFlow(projectid, textOf(bsFlag), textOf(market)))) return;
    const reason = await host.whyNot?.();
    if (reason) return this.form.invalidate(reason);
    // so may a question
    if (isOld()) return this.form.invalidate(NEXT_DAY);
    const unknown = { row: input, state: 'unknown', reason: '' } as const;
    const later = this.order(input).then(([answer]) => (answer ? outcomesIn([input], answer)[0]! : unknown));
    host.sending?.({ ...unknown, later });
    this.take(await later);
  }

  /** An answer that comes late counts too. */
  private take(outcome: RowOutcome): void {
    runInAction(() => (this.outcome = outcome));
    if (outcome.state === 'refused') this.form.invalidate(`未提交：${outcome.reason}`);
    if (outcome.state === 'unknown') this.form.invalidate(UNKNOWN);
    void outcome.later?.then((later) => this.take(later));
  }

  /** What the rules find while it is sent is an answer too: nothing has left then. */
  private async order(input: TradeRow): Promise<readonly LbmAnswer[]> {
    try {
      return await this.host.rules.order(input);
    } catch (fault) {
      const { errorMsg } = Object(fault) as Partial<ValidationSummary>;
      if (errorMsg) return [{ errcode: -1, errmsg: errorMsg, isUnsent: true } as LbmAnswer];
      processLog.error('[OperationForm] it is unknown whether this went out', input, fault);
      return [];
    }
  }
}
