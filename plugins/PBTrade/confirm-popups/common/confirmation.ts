import {
  type Clock,
  calcMoneyDepositRate,
  div,
  type LbmAnswer,
  mul,
  numberOf,
  numTypeConst,
  opTypeConst,
  PriceMode,
  round,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { action, computed, makeObservable, observableRef, runInAction } from 'mobx';
import type { RulesCache } from '../../rules/common/order-form';
import { priceFault } from './price-fault';
import { isBanned, type RiskVerdict, trying, untold, verdictIn } from './risk-trial';

export interface ConfirmationHost {
  readonly clock: Clock;
  readonly cache: RulesCache;
  /** Tries a row against the risk rules. Without it none is tried. */
  readonly tryRow?: ((row: TradeRow) => Promise<LbmAnswer | undefined>) | undefined;
  /** What the user has to know of a row that he changed. */
  readonly remarkOf?: ((row: TradeRow) => string) | undefined;
  /** The rows are instructions that the firm has already: there is nothing in them to be checked or typed over. */
  readonly isPlaced?: boolean | undefined;
}

/** So long the user waits for the risk rules. Then he decides without them. */
export const TRIAL_LIMIT = 10_000;

/** One row of a confirmation: what came from the panel, and what the user made of it. */
export class ConfirmLine {
  isTicked = true;
  verdict: RiskVerdict | undefined = undefined;
  /** As typed. */
  typed: { readonly price?: string; readonly qty?: string } = {};
  /** Counts the trials: an answer to an earlier one is none to what the row is now. */
  trials = 0;
  /** The risk rules took it from the order. */
  isHeld = false;
  /** What was typed when it was last tried. */
  tried: ConfirmLine['typed'] | undefined;

  constructor(
    private readonly source: TradeRow,
    readonly kid: string,
    private readonly host: ConfirmationHost,
  ) {
    const observed = { isTicked: observableRef, verdict: observableRef, typed: observableRef };
    makeObservable(this, { ...observed, row: computed, fault: computed });
  }

  /** What is sent. A row that nobody changed is the panel's own. */
  get row(): TradeRow {
    const { source, typed, host } = this;
    if (typed.price === undefined && typed.qty === undefined) return source;
    const price = typed.price === undefined ? numberOf(source['price']) : Number(typed.price);
    const qty = typed.qty === undefined ? numberOf(source['qty']) : Number(typed.qty);
    const amount = mul(price, qty);
    // at any price it is as much for each share as the form reckoned
    const reckoned = () => round(mul(div(numberOf(source['money']), numberOf(source['qty'])), qty), 2);
    const isSale = source['opType'] === opTypeConst.Sale;
    const money = !price && !this.hasOwnPrice ? reckoned() : isSale ? round(amount, 2) : calcMoneyDepositRate(amount);
    const wanted = typed.qty === undefined ? {} : { inputNum: qty, numType: numTypeConst.NUM_TYPE };
    const row = { ...source, ...wanted, price, qty, money };
    return { ...row, remark: host.remarkOf?.(row) ?? '' };
  }

  /** Prices that the market makes can't be typed over. */
  get hasOwnPrice(): boolean {
    return textOf(this.source['pricemode']) === PriceMode.LIMIT_PRICE;
  }

  /** What keeps the row from going out as it is. */
  get fault(): string {
    if (this.host.isPlaced) return '';
    const { price, qty } = this.row;
    if (!(numberOf(qty) > 0)) return '请输入正确的数量';
    return this.hasOwnPrice && !(numberOf(price) > 0) ? '请输入正确的价格' : '';
  }
}

export type TrialStatus = '' | 'pending' | 'success' | 'fail';

/** A confirmation while it is open: which rows go out, how they were changed, and what the risk rules say to them. */
export class Confirmation {
  readonly lines: readonly ConfirmLine[];
  remark = '';

  constructor(
    rows: readonly TradeRow[],
    private readonly host: ConfirmationHost,
  ) {
    this.lines = rows.map((row, index) => new ConfirmLine(row, String(index), host));
    makeObservable(this, {
      ...{ remark: observableRef, trial: computed, chosen: computed, refusal: computed, warning: computed },
      ...{ edit: action, tick: action },
    });
  }

  get isPlaced(): boolean {
    return this.host.isPlaced ?? false;
  }

  get canTry(): boolean {
    return this.host.tryRow !== undefined;
  }

  get chosen(): readonly ConfirmLine[] {
    return this.lines.filter(({ isTicked }) => isTicked);
  }

  get trial(): TrialStatus {
    const verdicts = this.lines.flatMap(({ verdict }) => verdict ?? []);
    if (verdicts.includes(trying)) return 'pending';
    if (!verdicts.length) return '';
    return verdicts.some(({ level }) => !level) ? 'fail' : 'success';
  }

  /** Why rows go out untried, if any do. */
  get trialFault(): string {
    return this.lines.find(({ verdict }) => verdict?.level === '')?.verdict?.reason ?? '';
  }

  /** Why it can't be confirmed now. */
  get refusal(): string {
    if (this.trial === 'pending') return '结束后才能确认';
    if (!this.chosen.length) return this.isPlaced ? '请勾选指令' : '没有可下达的指令';
    return this.chosen.find(({ fault }) => fault)?.fault ?? '';
  }

  /** What the exchange would refuse, as far as it can be seen from here. */
  get warning(): string {
    if (this.isPlaced) return '';
    for (const { row, hasOwnPrice } of this.chosen) {
      const fault = hasOwnPrice ? priceFault(this.host.cache, row) : '';
      if (fault) return fault;
    }
    return '';
  }

  tick(line: ConfirmLine, isTicked: boolean): void {
    line.isTicked = isTicked && !line.isHeld;
  }

  edit(line: ConfirmLine, field: 'price' | 'qty', text: string): void {
    line.typed = { ...line.typed, [field]: text };
  }

  /** The user left a field: what he changed is tried again. */
  typedIn(line: ConfirmLine): void {
    if (line.tried && line.tried !== line.typed && !line.fault) this.startTrial([line]);
  }

  /** Returns at once; the verdicts come one by one. */
  startTrial(lines: readonly ConfirmLine[] = this.lines): void {
    const { tryRow, clock } = this.host;
    if (!tryRow) return;
    const started = lines.filter(({ fault }) => !fault).map((line) => ({ line, trial: ++line.trials }));
    const tell = ({ line, trial }: (typeof started)[number], verdict: RiskVerdict) =>
      runInAction(() => {
        if (line.trials !== trial) return;
        line.verdict = verdict;
        const isHeld = isBanned(verdict);
        // what the rules took from the order comes back when they let it pass
        if (isHeld) line.isTicked = false;
        else if (line.isHeld) line.isTicked = true;
        line.isHeld = isHeld;
      });
    runInAction(() => {
      for (const { line } of started) {
        line.verdict = trying;
        line.tried = line.typed;
      }
    });
    for (const one of started) {
      tryRow(one.line.row).then(
        (answer) => tell(one, verdictIn(answer)),
        (error: unknown) => tell(one, untold(String(error))),
      );
    }
    clock.after(TRIAL_LIMIT, () => {
      for (const one of started) if (one.line.verdict === trying) tell(one, untold('风控试算超时'));
    });
  }
}
