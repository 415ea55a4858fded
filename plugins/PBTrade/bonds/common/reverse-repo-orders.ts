import {
  buildStkid,
  div,
  PBDicts as F,
  formatMilliisecondToTime,
  formatMoneyDefault,
  instr_sub_type_const,
  numberOf,
  opTypeConst,
  PriceMode,
  PriceType,
  TimerOrderState,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { makeObservable, observableRef, runInAction } from 'mobx';
import { type AlgoSelectionStore, snapshotOf } from '../../algorithms/common/algo-store';
import type { RowTerms } from '../../confirm-popups/common/confirmation';
import { accountNames, priceTypeText, sideText } from '../../confirm-popups/common/row-values';
import type { RulesCache } from '../../rules/common/order-form';
import { algorithmTerms, lotOf, offStep, type Repo } from './reverse-repo';

// What strategies wanted lent today, on its way to the firm. The firm keeps what became of each: it goes out once, whoever
// confirms it and however often.

export const isUnconfirmed = ({ strategy_status }: TradeRow): boolean =>
  textOf(strategy_status) === TimerOrderState.unconfirmed;

/** Captions of `strategy_status`. */
export const orderStates: Readonly<Record<string, string>> = {
  [TimerOrderState.unconfirmed]: '待确认',
  [TimerOrderState.ordered]: '已下单',
  [TimerOrderState.failed]: '下单失败',
};

/** An order of the day as its user is reminded of it, in texts. */
export function remindedOrder(order: TradeRow, cache: RulesCache) {
  const { projectid, pricetype, subpricetype, price, amt, strategy_status } = order;
  const { fundname, projectname } = accountNames(cache, projectid);
  const isFollowing = textOf(pricetype) === PriceMode.FOLLOW_PRICE;
  return {
    key: textOf(order['logsno']),
    isOfAlgorithm: textOf(order['instrsubtype']).startsWith(instr_sub_type_const.algo),
    time: formatMilliisecondToTime(textOf(order['logtime']), false),
    account: projectname && `${fundname}/${projectname}`,
    ...{ stkcode: textOf(order['stkcode']), side: sideText(order['bsflag']) },
    price: isFollowing
      ? priceTypeText({ pricemode: pricetype, pricetype: textOf(subpricetype) || PriceType.LAST_PRICE })
      : formatMoneyDefault(price, 3),
    amount: formatMoneyDefault(div(numberOf(amt) || 0, 10_000)),
    state: orderStates[textOf(strategy_status)] ?? textOf(strategy_status),
    fault: textOf(strategy_status) === TimerOrderState.failed ? textOf(order['remark']) || '下单失败' : '',
  };
}

/** The rows of a confirmation, from the firm's records. */
export function repoRowsOf(orders: readonly TradeRow[], repos: readonly Repo[]): TradeRow[] {
  const choices = repos.map((repo) => ({
    value: `${repo.market}:${repo.stkcode}`,
    label: `${repo.stkcode} ${repo.name}`,
    row: { market: repo.market, stkcode: repo.stkcode, stkname: repo.name, repo },
  }));
  return orders.map((order) => {
    const { market, stkcode, pricetype, subpricetype, price, amt } = order;
    const repo = repos.find((one) => one.market === textOf(market) && one.stkcode === textOf(stkcode));
    return reckonRepo({
      ...{ ...order, market: textOf(market), stkcode: textOf(stkcode), repo, repos: choices },
      ...{ [F.FN_KID]: textOf(order['logsno']), opType: opTypeConst.BondAntiRepo, remark: '' },
      // any price is an algorithm's affair
      pricemode: textOf(pricetype) === PriceMode.FOLLOW_PRICE ? PriceMode.FOLLOW_PRICE : PriceMode.LIMIT_PRICE,
      pricetype: textOf(subpricetype) || PriceType.LAST_PRICE,
      ...{ price: numberOf(price) || 0, money: numberOf(amt) || 0 },
    });
  });
}

/** What an amount comes to: whole units alone are lent. */
export function reckonRepo(row: TradeRow): TradeRow {
  const lot = lotOf((row['repo'] as Repo | undefined) ?? { buyunit: 10 });
  const money = numberOf(row['money']) || 0;
  const lent = Math.floor(money / lot) * lot;
  return {
    ...row,
    money,
    lent,
    qty: lent / 100,
    remark: lent === money ? '' : `金额须为${lot}元的整数倍，取${lent}元`,
  };
}

/** Why a row can't go out as it is, or '' */
export function repoFault({ pricemode, price, repo }: TradeRow): string {
  const step = (repo as Repo | undefined)?.priceunit;
  const isOff = pricemode === PriceMode.LIMIT_PRICE && offStep(numberOf(price), step);
  return isOff ? `逆回购价格须为${step}的整数倍` : '';
}

/** Whom its strategy leaves an order to, and at which price: what was chosen for other orders holds for those. */
export function beginWith(selection: AlgoSelectionStore, { algo_strategy_id, pricetype }: TradeRow): void {
  const algorithm = textOf(algo_strategy_id);
  selection.choose(algorithm === '0' ? '' : algorithm);
  selection.setPriceMode(textOf(pricetype) === PriceMode.ANY_PRICE ? PriceMode.ANY_PRICE : PriceMode.LIMIT_PRICE);
}

const hasFailed = ({ strategy_status }: TradeRow) => textOf(strategy_status) === TimerOrderState.failed;

const keyOf = ({ busidate, logsno }: TradeRow) => `${textOf(busidate)}_${textOf(logsno)}`;

/** What strategies want ordered today, as the firm has it. */
export class OrdersOfToday {
  private told: { readonly day: string; readonly rows: readonly TradeRow[] } | undefined = undefined;
  /** Why they may be old. */
  fault = '';
  private asked = 0;
  /** The user was asked about these, whatever he did with them: they wait in the list of the day, and don't come again. */
  private readonly offered = new Set<string>();

  constructor(private readonly host: { today(): string; query(): Promise<readonly TradeRow[]> }) {
    makeObservable<this, 'told'>(this, { told: observableRef, fault: observableRef });
  }

  /** Nothing before the firm has told them: those of yesterday are over. */
  get rows(): readonly TradeRow[] | undefined {
    return this.told?.day === this.host.today() ? this.told.rows : undefined;
  }

  /** Those that the user hasn't been asked about. */
  get news(): readonly TradeRow[] {
    return (this.rows ?? []).filter((row) => isUnconfirmed(row) && !this.offered.has(keyOf(row)));
  }

  /** Those that the firm placed by itself in vain, each given once: nobody has asked for them who would look. */
  takeFailures(): readonly TradeRow[] {
    const failed = (this.rows ?? []).filter((row) => hasFailed(row) && !this.offered.has(keyOf(row)));
    for (const row of failed) this.offered.add(keyOf(row));
    return failed;
  }

  /** Which of them the user can still decide about. */
  offer(orders: readonly TradeRow[]): readonly TradeRow[] {
    const open = orders.filter(isUnconfirmed);
    for (const row of open) this.offered.add(keyOf(row));
    return open;
  }

  async load(): Promise<void> {
    const asked = ++this.asked;
    const day = this.host.today();
    const answer = await this.host.query().catch((error: Error) => error);
    // the latest question counts
    if (asked !== this.asked) return;
    runInAction(() => {
      this.fault = answer instanceof Error ? answer.message : '';
      if (!(answer instanceof Error)) this.told = { day, rows: answer };
    });
  }

  /** They belong to who was logged in. */
  clear(): void {
    this.asked++;
    this.offered.clear();
    runInAction(() => {
      this.told = undefined;
      this.fault = '';
    });
  }
}

/** All rows may be left to an algorithm. It prices them at their limit, or at any price. */
export class RepoOrderTerms implements RowTerms {
  readonly tips = '';

  constructor(
    private readonly selection: AlgoSelectionStore,
    private readonly authFault: (row: TradeRow, algoType: string) => string,
  ) {}

  applied(row: TradeRow): TradeRow {
    const pricemode = this.selection.QXAlgoPrimode;
    if (!pricemode) return row;
    return { ...row, flagAlgo: true, primode: pricemode, pricemode };
  }

  get refusal(): string {
    return this.selection.selectStore?.error ?? '';
  }

  get choice(): string {
    const { selectStore } = this.selection;
    return JSON.stringify([selectStore?.priceMode, selectStore?.items]);
  }

  faultOf(row: TradeRow): string {
    return this.selection.isQXAlgo ? this.authFault(row, this.selection.algorithms.algoType) : '';
  }

  get algorithm() {
    return snapshotOf(this.selection);
  }

  agreed(): void {}
}

/** As the firm takes it: its own record, with what the user made of it. */
export function repoOrderOf(row: TradeRow, selection: AlgoSelectionStore, next: unknown): TradeRow {
  const { busidate, logsno, market, stkcode, stkname, pricemode, pricetype, price, qty, projectid } = row;
  const isFollowing = pricemode === PriceMode.FOLLOW_PRICE;
  return {
    ...{ busidate: numberOf(busidate), logsno: numberOf(logsno), market, stkcode, stkname },
    stkid: buildStkid(textOf(market), textOf(stkcode)),
    ...{ pricetype: pricemode, subpricetype: isFollowing ? pricetype : '', qty },
    ...{ price: pricemode === PriceMode.LIMIT_PRICE ? numberOf(price) : 0, amt: numberOf(row['lent']) },
    ...{ param_value: textOf(row['param_value']), projectid: numberOf(projectid) },
    ...{ transferoperid: numberOf(next) || 0, ...algorithmTerms(selection) },
  };
}
