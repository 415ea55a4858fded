import {
  add,
  answerFault,
  buildStkid,
  type Clock,
  PBDicts as F,
  formatMoneyDefault,
  formatPercent,
  getStockDirection,
  isFtMarket,
  isHKMarket,
  isStockOptionStkType,
  marketType,
  mul,
  numberOf,
  processLog,
  type Stock,
  standardBonds,
  type Told,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { computed, makeObservable, observableRef, runInAction } from 'mobx';
import { toldApart } from '../../holdings/common/holding-query';

// What the accounts of one product hold, and what each of them has.

interface Settings {
  get(key: string): unknown;
  set(key: string, value: unknown, save?: boolean): unknown;
}

export interface HoldDetailHost {
  readonly clock: Pick<Clock, 'now'>;
  /** Of one product. */
  holdings(fundid: unknown): Promise<Told>;
  units(fundid: unknown): Promise<Told>;
  readonly settings: Settings;
}

/** The unit that was looked at last, by its product. */
const CHOSEN = 'cacheAllCurFundProjectId';

export class HoldDetailStore {
  fundid: unknown = undefined;
  curProjectId = '';
  /** The product's units, with what each is worth. */
  assets: readonly TradeRow[] = [];
  allData: readonly TradeRow[] = [];
  /** When the holdings were told. */
  toldAt: number | undefined = undefined;
  isLoading = false;
  /** Why the units or the holdings are missing, or are no newer than they are. */
  faults: readonly string[] = [];
  private asked = 0;

  constructor(private readonly host: HoldDetailHost) {
    makeObservable(this, {
      ...{ fundid: observableRef, curProjectId: observableRef, assets: observableRef, allData: observableRef },
      ...{ toldAt: observableRef, isLoading: observableRef, faults: observableRef, shown: computed },
    });
  }

  /** Those of the unit that is looked at. */
  get shown(): readonly TradeRow[] {
    return this.allData.filter(({ projectid }) => textOf(projectid) === this.curProjectId);
  }

  /** Another product, or the same one anew. */
  async onChangeFundid(fundid: unknown): Promise<void> {
    const turn = ++this.asked;
    if (textOf(fundid) !== textOf(this.fundid)) {
      // what another one has is none of this one's
      runInAction(() => {
        Object.assign(this, { fundid, curProjectId: '', assets: [], allData: [], toldAt: undefined, faults: [] });
        this.isLoading = false;
      });
    }
    if (!textOf(fundid)) return;
    runInAction(() => {
      this.isLoading = true;
    });
    const [units, holdings] = await Promise.all([this.host.units(fundid), this.host.holdings(fundid)]);
    if (turn !== this.asked) return;
    const faults = [...faultOf('账户', units), ...faultOf('持仓明细', holdings)];
    if (faults.length) processLog.warn('[HoldDetailStore]', fundid, faults);
    runInAction(() => {
      this.isLoading = false;
      this.faults = faults;
      if (!units.errcode) this.assets = units.data;
      if (!holdings.errcode) {
        this.allData = toldApart(holdings.data.map((row) => ({ ...row, [F.FN_KID]: keyOf(row) })));
        this.toldAt = this.host.clock.now();
      }
      this.choose();
    });
  }

  setCurAsset(fundid: unknown, projectid: unknown): void {
    runInAction(() => {
      this.curProjectId = textOf(projectid);
    });
    this.host.settings.set(CHOSEN, { [textOf(fundid)]: this.curProjectId }, true);
  }

  private choose(): void {
    const ids = this.assets.map(({ projectid }) => textOf(projectid));
    const last = textOf(Object(this.host.settings.get(CHOSEN))[textOf(this.fundid)]);
    this.curProjectId = [this.curProjectId, last].find((id) => id && ids.includes(id)) ?? ids[0] ?? '';
  }
}

const faultOf = (what: string, told: Told) => (told.errcode ? [`${what}查询失败：${answerFault(told)}`] : []);

/** One share may be held in both directions. */
export const keyOf = ({ projectid, direction, market, stkcode }: TradeRow): string =>
  [projectid, ...(textOf(direction) ? [direction] : []), market, stkcode].map(textOf).join('_');

type Security = Pick<Stock, 'precision'> | undefined;

/** Decimals of a price, a quantity and a cost. */
function decimalsOf({ market, stktype }: { market: string; stktype: string }, security: Security) {
  if (market === marketType.CW) return { price: 4, qty: 2, cost: 4 };
  if (isStockOptionStkType(stktype)) return { price: 4, qty: 0, cost: 4 };
  if (isFtMarket(market)) return { price: 3, qty: 0, cost: 3 };
  return { price: security?.precision || 3, qty: 0, cost: 3 };
}

const connects: Readonly<Record<string, string>> = { [marketType.ggt]: ' (沪)', [marketType.szgt]: ' (深)' };
export type Colour = 'red' | 'green' | '';
const colourOf = (value: unknown): Colour => {
  const number = numberOf(value) || 0;
  return number > 0 ? 'red' : number < 0 ? 'green' : '';
};
/** What the firm didn't tell isn't 0. */
const isTold = (value: unknown) => textOf(value).trim() !== '' && Number.isFinite(numberOf(value));

/** What the card of a holding says. */
export function cardOf(row: TradeRow, security: Security) {
  const [market, stktype] = [textOf(row['market']), textOf(row['stktype'])];
  const decimals = decimalsOf({ market, stktype }, security);
  const currency = isHKMarket(market) ? '(HKD)' : '';
  const amount = (field: string, places: number) =>
    isTold(row[field]) ? formatMoneyDefault(row[field], places) : '--';
  const profit = colourOf(row['floatprofit']);
  return {
    id: buildStkid(market, textOf(row['stkcode'])),
    code: textOf(row['stkcode']),
    name: textOf(row['stkname']) + (connects[market] ?? ''),
    costPrice: amount('costprice', decimals.cost) + currency,
    lastPrice: amount('lastprice', decimals.price) + currency,
    profit: amount('floatprofit', decimals.price),
    change: isTold(row['pricechange']) ? formatPercent(row['pricechange']) : '--',
    qty: amount('holdqty', decimals.qty),
    cost: amount('holdcost', 3),
    value: amount('mktvalue', decimals.price),
    colours: { profit, change: colourOf(row['pricechange']) },
  };
}

export interface HoldSums {
  readonly value: number | undefined;
  readonly profit: number | undefined;
}

/**
 * What they come to, in yuan as the firm tells it. What was sold without having it counts against the rest, and standard bonds
 * don't count besides the bonds in pledge that they stand for.
 */
export function sumsOf(all: readonly TradeRow[]): HoldSums {
  const rows = all.filter(({ stkcode }) => !standardBonds.has(textOf(stkcode)));
  const sum = (field: string, of: (row: TradeRow) => number) =>
    rows.every((row) => isTold(row[field])) ? add(0, ...rows.map(of)) : undefined;
  return {
    value: sum('mktvalue', (row) => mul(numberOf(row['mktvalue']), getStockDirection(row))),
    profit: sum('floatprofit', (row) => numberOf(row['floatprofit'])),
  };
}

/** By code or name. */
export function found(rows: readonly TradeRow[], text: string): readonly TradeRow[] {
  const wanted = text.trim().toLowerCase();
  const isFound = (row: TradeRow) =>
    [row['stkcode'], row['stkname']].some((value) => textOf(value).toLowerCase().includes(wanted));
  return wanted ? rows.filter(isFound) : rows;
}
