import {
  businessProps,
  type Clock,
  concurrency,
  type Disposable,
  div,
  isInstrFinalState,
  type LbmAnswer,
  mul,
  numberOf,
  numTypeConst,
  PBDicts,
  PriceMode,
  READING,
  raceTimeout,
  round,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { action, computed, makeObservable, observableRef, runInAction } from 'mobx';
import type { RulesCache } from '../../rules/common/order-form';
import { orderMoney } from '../../rules/common/order-money';
import { isSelling } from '../../rules/common/sides';
import { priceFault } from './price-fault';
import { isBanned, overdue, type RiskVerdict, trying, untold, verdictIn } from './risk-trial';

/** What the user chooses for all rows, above them: how they are priced, or who carries them out. */
export interface RowTerms {
  /** The row under what is chosen now. All that it reads is observable, prices that it follows too. */
  applied(row: TradeRow): TradeRow;
  /** Why nothing can go out like this, or "". */
  readonly refusal: string;
  /** What the choice means. */
  readonly tips: string;
  /** Another text with every choice. The rows are tried anew then. */
  readonly choice: string;
  /** Why a single row can't go out under them. */
  faultOf?(row: TradeRow): string;
  /** What is done with a row that goes out other than it was typed. */
  warningOf?(row: TradeRow): string;
  /** What becomes of a price that was typed, when the user leaves it. '' for one that stays. */
  settledPrice?(row: TradeRow): string;
  /** The user agreed: with this he begins the next time. */
  agreed(): void;
}

export interface ConfirmationHost {
  readonly clock: Clock;
  readonly cache: RulesCache;
  readonly terms?: RowTerms | undefined;
  /** Tries a row against the risk rules. Without it none is tried. */
  readonly tryRow?: ((row: TradeRow) => Promise<LbmAnswer | undefined>) | undefined;
  /** What the user has to know of a row that he changed. */
  readonly remarkOf?: ((row: TradeRow) => string) | undefined;
  /** Why a row can't go out as it is, where its business has limits of its own. '' for nothing. */
  readonly faultOf?: ((row: TradeRow) => string) | undefined;
  /** What a changed row comes to, where that isn't its price times its quantity. */
  readonly reckon?: ((row: TradeRow) => TradeRow) | undefined;
  /** The rows are instructions that the firm has already: there is nothing in them to be checked or typed over. */
  readonly isPlaced?: boolean | undefined;
  /** That the firm may have the same already, as things stand. */
  readonly doubt?: (() => string) | undefined;
  /** These have come to their end: what they traded is taken back. */
  readonly isOfTrades?: boolean | undefined;
  /** The rows are an offer: those go out for which the user typed a quantity. */
  readonly isOptional?: boolean | undefined;
  /** The rows have no price, and may be for an amount. */
  readonly isUnpriced?: boolean | undefined;
  /** An amount is typed, and the quantity follows from it. */
  readonly isOfMoney?: boolean | undefined;
  /** They are as the firm wants them, with a quantity or without. */
  readonly isDescribed?: boolean | undefined;
  /** For rows that are made of instructions: what they come to when pushes have changed these. */
  readonly renewed?: ((instr: TradeRow) => TradeRow) | undefined;
  /** The smallest step of the row's price, where the security doesn't tell it. */
  readonly tickOf?: ((row: TradeRow) => number) | undefined;
}

/** Choices that follow each other are tried as one. */
const CHOOSING = 400;
/** So long the user waits for the risk rules. Then he decides without them. */
export const TRIAL_LIMIT = 10_000;
export const UNREAD = '请先核对是否重复';
/** So many rows are tried at once. The verdicts of more are told together, after so many milliseconds. */
const FEW = 100;
const TOGETHER = 200;

/** One row of a confirmation: what came from the panel, and what the user made of it. */
export class ConfirmLine {
  /** The user has left it in. */
  isWanted = true;
  verdict: RiskVerdict | undefined = undefined;
  /** As typed. */
  typed: {
    readonly price?: string;
    readonly qty?: string;
    readonly money?: string;
    readonly bsflag?: string;
    readonly contract?: string;
    /** What was chosen in other columns, as the row has it. */
    readonly chosen?: TradeRow;
  } = {};
  /** What was typed when the user last left a field. */
  left = this.typed;
  /** Counts the trials: an answer to an earlier one is none to what the row is now. */
  trials = 0;
  /** It can't go out as it is: the firm's trial took it from the order, or its remark says why. */
  isHeld: boolean;
  /** It stands at the end. One that the user has changed himself stays where he works. */
  isLast: boolean;
  /** Its instruction has come to its end. */
  private isOver = false;
  /** What was typed when it was last tried. */
  tried: ConfirmLine['typed'] | undefined;

  constructor(
    private source: TradeRow,
    readonly kid: string,
    private readonly host: ConfirmationHost,
  ) {
    this.isHeld = this.isUnfit;
    this.isLast = this.isHeld;
    const observed = {
      ...{ isWanted: observableRef, isHeld: observableRef, isLast: observableRef, verdict: observableRef },
      ...{ typed: observableRef, source: observableRef },
    };
    makeObservable<this, 'given' | 'source'>(this, { ...observed, given: computed, row: computed, fault: computed });
  }

  /** Whatever is typed into it, it can't go out. */
  get isUnfit(): boolean {
    return this.isOver || this.source['isHasError'] === true;
  }

  /** What the rules took from the order comes back when they let it pass, unless the user had taken it out himself. */
  get isTicked(): boolean {
    return this.isWanted && !this.isHeld;
  }

  get goesOut(): boolean {
    return this.isTicked && !this.isEmpty;
  }

  /** The firm's pushes have it otherwise now. One that has come to its end can't be taken back or passed on any more. */
  follow(changed: Pick<ReadonlyMap<string, TradeRow>, 'get'>): void {
    const now = changed.get(textOf(this.source[PBDicts.FN_KID]));
    if (!now) return;
    this.source = { ...this.source, ...(this.host.renewed?.(now) ?? now) };
    if (this.host.isOfTrades || !isInstrFinalState(this.source)) return;
    this.verdict = untold('指令已结束');
    this.isOver = true;
    this.isHeld = true;
  }

  /** What has become known of the row since, or is otherwise now. What was typed stays. */
  learn(values: TradeRow): void {
    this.source = { ...this.source, ...values };
  }

  /** The panel's row under the terms that are chosen for all. */
  private get given(): TradeRow {
    const { source, host } = this;
    const { bsflag, contract } = this.typed;
    const side = { bsflag, opType: businessProps[bsflag ?? '']?.opType, isSideChosen: true };
    const chosen = contractsOf(source).find(({ value }) => value === contract)?.row ?? this.typed.chosen;
    const row = bsflag || chosen ? { ...source, ...(bsflag && side), ...chosen } : source;
    return host.terms?.applied(row) ?? row;
  }

  /** What is sent. A row that nobody changed is the panel's own. */
  get row(): TradeRow {
    const { given, typed, host } = this;
    const isTyped = [typed.price, typed.qty, typed.money, typed.contract, typed.chosen].some(
      (one) => one !== undefined,
    );
    if (host.isPlaced || (!isTyped && !host.terms)) return given;
    const price = typed.price === undefined || !this.hasOwnPrice ? numberOf(given['price']) : Number(typed.price);
    const qty = typed.qty === undefined ? numberOf(given['qty']) : Number(typed.qty);
    const wanted = typed.qty === undefined ? {} : { inputNum: qty, numType: numTypeConst.NUM_TYPE };
    const amount = typed.money === undefined ? {} : { money: Number(typed.money) };
    if (host.reckon) return host.reckon({ ...given, ...wanted, ...amount, price, qty });
    const isSale = isSelling(textOf(given['opType']));
    // at any price it is as much for each share as the form reckoned
    const reckoned = () => round(mul(div(numberOf(given['money']), numberOf(given['qty'])), qty), 2);
    const priced = () => orderMoney(host.cache, { ...given, price, qty }, { isSale });
    const money = !price && !this.hasOwnPrice ? reckoned() : priced();
    const row = { ...given, ...wanted, price, qty, money };
    return { ...row, remark: this.isEmpty ? textOf(given['remark']) : (host.remarkOf?.(row) ?? '') };
  }

  /** Under the chosen terms there is nothing to order. The user may still type a quantity. */
  get isEmpty(): boolean {
    if (this.host.isPlaced) return false;
    if (this.host.isOptional) return !Number(this.typed.qty ?? this.given['qty'] ?? 0);
    return this.host.terms !== undefined && this.typed.qty === undefined && !numberOf(this.given['qty']);
  }

  /** Prices that the market makes can't be typed over. */
  get hasOwnPrice(): boolean {
    return !this.host.isUnpriced && textOf(this.given['pricemode']) === PriceMode.LIMIT_PRICE;
  }

  /** What keeps the row from going out as it is. */
  get fault(): string {
    if (this.host.isPlaced || this.host.isDescribed) return '';
    const { price, qty, money } = this.row;
    if (this.host.isUnpriced) return numberOf(qty) > 0 || numberOf(money) > 0 ? '' : '请输入正确的数量';
    if (!(numberOf(qty) > 0))
      return this.host.isOptional && this.isEmpty ? '' : `请输入正确的${this.host.isOfMoney ? '金额' : '数量'}`;
    if (this.host.isOptional) return this.host.terms?.faultOf?.(this.row) ?? '';
    if (this.hasOwnPrice && !(numberOf(price) > 0)) return '请输入正确的价格';
    const own = this.host.faultOf?.(this.row);
    if (own) return own;
    return this.host.terms?.faultOf?.(this.row) ?? '';
  }
}

export interface ContractOption {
  readonly value: string;
  readonly label: string;
  /** What the order says then. */
  readonly row: TradeRow;
}

/** The contracts of which a row can be for one. */
export function contractsOf({ opts }: TradeRow): readonly ContractOption[] {
  return Array.isArray(opts) ? opts : [];
}

export type TrialStatus = '' | 'pending' | 'success' | 'fail';

/** A confirmation while it is open: which rows go out, how they were changed, and what the risk rules say to them. */
export class Confirmation {
  readonly lines: readonly ConfirmLine[];
  remark = '';
  /** That the firm may have the same already, as its user reads it. */
  doubt = '';
  /** The row that the user looks at. */
  current: ConfirmLine | undefined = undefined;
  /** What the user wants to see of the rows. All of them go out. */
  filter: ((row: TradeRow) => boolean) | undefined = undefined;
  private choosing: Disposable | undefined;
  /** What its user has yet to read: an Enter that comes sooner was one too many, and would order twice. */
  private unread = '';
  private reading: Disposable | undefined;

  constructor(
    rows: readonly TradeRow[],
    private readonly host: ConfirmationHost,
  ) {
    this.lines = rows.map((row, index) => new ConfirmLine(row, String(index), host));
    makeObservable<this, 'unread'>(this, {
      unread: observableRef,
      ...{
        remark: observableRef,
        doubt: observableRef,
        current: observableRef,
        filter: observableRef,
        trial: computed,
        chosen: computed,
        untried: computed,
        refusal: computed,
        warning: computed,
      },
      ...{ edit: action, choose: action, untype: action, tick: action, learn: action, askAnew: action },
    });
    this.lookAgain();
  }

  /**
   * An order before it may have got no answer since the question was opened. Answers whether that is news: its user reads it before he
   * agrees. What has arrived meanwhile he has yet to hear of.
   */
  lookAgain(): boolean {
    const doubt = this.host.doubt?.() ?? '';
    if (!doubt || doubt === this.doubt) return false;
    runInAction(() => (this.doubt = doubt));
    this.askAnew();
    return true;
  }

  /** What its user has to read stands there from now on. */
  askAnew(unread = UNREAD): void {
    this.unread = unread;
    this.reading?.dispose();
    this.reading = this.host.clock.after(READING, () => runInAction(() => (this.unread = '')));
  }

  /** Who presses on in a hurry hasn't read it any better. */
  pressedEarly(): void {
    if (this.unread) this.askAnew(this.unread);
  }

  get isPlaced(): boolean {
    return this.host.isPlaced ?? false;
  }

  get canTry(): boolean {
    return this.host.tryRow !== undefined;
  }

  get termsTips(): string {
    return this.host.terms?.tips ?? '';
  }

  get chosen(): readonly ConfirmLine[] {
    return this.lines.filter(({ goesOut }) => goesOut);
  }

  get trial(): TrialStatus {
    const verdicts = this.lines.flatMap(({ verdict }) => verdict ?? []);
    if (verdicts.includes(trying)) return 'pending';
    if (!verdicts.length) return '';
    return verdicts.some(({ level }) => !level) ? 'fail' : 'success';
  }

  /** Could not go out when all were tried, and can now, though nobody is typing: their price has come. */
  get untried(): readonly ConfirmLine[] {
    if (!this.canTry || this.host.terms?.refusal) return [];
    return this.chosen.filter(({ verdict, fault, typed, left }) => !verdict && !fault && typed === left);
  }

  /** Why rows go out untried, if any do. */
  get trialFault(): string {
    return this.lines.find(({ verdict }) => verdict?.level === '')?.verdict?.reason ?? '';
  }

  /** Why it can't be confirmed now. */
  get refusal(): string {
    if (this.trial === 'pending') return '结束后才能确认';
    if (this.unread) return this.unread;
    if (this.host.terms?.refusal) return this.host.terms.refusal;
    if (!this.chosen.length) return this.isPlaced ? '请勾选指令' : '没有可下达的指令';
    return this.chosen.find(({ fault }) => fault)?.fault ?? '';
  }

  /** What the exchange would refuse, as far as it can be seen from here. */
  get warning(): string {
    if (this.isPlaced) return '';
    for (const { row, hasOwnPrice } of this.chosen) {
      const fault = hasOwnPrice ? priceFault(this.host.cache, row, this.host.tickOf?.(row)) : '';
      const told = fault || this.host.terms?.warningOf?.(row);
      if (told) return told;
    }
    const left = this.lines.find(({ isTicked, isEmpty, row }) => isTicked && isEmpty && row['remark']);
    return textOf(left?.row['remark']);
  }

  /** Instructions change while the user reads them. */
  follow(changed: Pick<ReadonlyMap<string, TradeRow>, 'get'>): void {
    if (!this.isPlaced && !this.host.renewed) return;
    runInAction(() => {
      for (const line of this.lines) line.follow(changed);
    });
  }

  /** By the keys of the given rows. */
  learn(news: ReadonlyMap<string, TradeRow>): void {
    for (const line of this.lines) {
      const values = news.get(textOf(line.row['kid']));
      if (values) line.learn(values);
    }
  }

  tick(line: ConfirmLine, isTicked: boolean): void {
    if (!line.isHeld) line.isWanted = isTicked;
  }

  edit(line: ConfirmLine, field: Exclude<keyof ConfirmLine['typed'], 'chosen'>, text: string): void {
    line.typed = { ...line.typed, [field]: text };
  }

  choose(line: ConfirmLine, chosen: TradeRow): void {
    line.typed = { ...line.typed, chosen: { ...line.typed.chosen, ...chosen } };
  }

  /** A choice for all rows takes the place of what was typed into them. */
  untype(field: keyof ConfirmLine['typed']): void {
    for (const line of this.lines) {
      const { [field]: _, ...others } = line.typed;
      if (field in line.typed) Object.assign(line, { typed: others, left: others });
    }
  }

  /** The user left a field: what he changed is tried again. */
  typedIn(line: ConfirmLine): void {
    const isPriced = line.hasOwnPrice && Number(line.typed.price) > 0;
    const price = isPriced ? this.host.terms?.settledPrice?.(line.row) : undefined;
    if (price) {
      this.edit(line, 'price', price);
      this.askAnew('价格已改为涨跌停价，请核对');
    }
    line.left = line.typed;
    // one that was wrong at first has never been tried
    if (line.tried !== line.typed && !line.fault) this.startTrial([line]);
  }

  /** What was said of the rows was said under other terms: nothing goes out before they are tried anew. */
  termsChanged(): void {
    if (!this.canTry) return;
    runInAction(() => {
      for (const line of this.lines) {
        line.trials++;
        line.verdict = trying;
      }
    });
    this.choosing?.dispose();
    this.choosing = this.host.clock.after(CHOOSING, () => this.startTrial());
  }

  /** Returns at once; the verdicts come one by one. */
  startTrial(lines: readonly ConfirmLine[] = this.lines): void {
    const { tryRow, clock } = this.host;
    if (!tryRow) return;
    if (this.host.terms?.refusal) {
      runInAction(() => {
        for (const line of lines) line.verdict = undefined;
      });
      return;
    }
    const isTried = ({ fault, isEmpty, isUnfit }: ConfirmLine) =>
      !fault && !isUnfit && !(this.host.isOptional && isEmpty);
    const started = lines.filter(isTried).map((line) => ({ line, trial: ++line.trials }));
    const unfit = lines.filter((line) => !isTried(line));
    const take = ({ line, trial }: (typeof started)[number], verdict: RiskVerdict) => {
      if (line.trials !== trial) return;
      line.verdict = verdict;
      line.isHeld = isBanned(verdict);
      if (lines === this.lines) line.isLast = line.isHeld;
    };
    // each one changes what is said of all: thousands are told together
    const heard: Parameters<typeof take>[] = [];
    const tellHeard = () =>
      runInAction(() => {
        for (const news of heard.splice(0)) take(...news);
      });
    const tell = (...news: Parameters<typeof take>) => {
      if (heard.push(news) > 1) return;
      if (started.length > FEW) clock.after(TOGETHER, tellHeard);
      else tellHeard();
    };
    runInAction(() => {
      for (const line of unfit) if (!line.isUnfit) line.verdict = undefined;
      for (const { line } of started) {
        line.verdict = trying;
        line.tried = line.typed;
      }
    });
    let isSilent = false;
    const ask = async (one: (typeof started)[number]) => {
      const silence = () => {
        isSilent = true;
        if (one.line.verdict === trying) tell(one, overdue);
      };
      // who doesn't answer the first ones isn't waited for with each of the others
      if (isSilent) return silence();
      const answer = tryRow(one.line.row).then(
        (told) => tell(one, verdictIn(told)),
        (error: unknown) => tell(one, untold(String(error))),
      );
      await raceTimeout(answer, TRIAL_LIMIT, silence, clock);
    };
    void concurrency(
      started.map((one) => () => ask(one)),
      FEW,
    );
  }
}
