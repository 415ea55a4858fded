/*
 * Reckons the rows that the trading lists should show straight from the firm's simulated books, so
 * that a test can hold them against the window. The list descriptions at the end pair menu, tabs
 * and captions with a function of time, and nothing is read from the books until that function is
 * called. Holdings, credit contracts, and instructions or orders each have their own way into a
 * map from row name to figures. Only accounts that the caller owns at that moment are let in.
 */
import {
  accountNameOf,
  businessProps,
  contractType,
  isFtMarket,
  isHKMarket,
  isStockOptionStkType,
  marketType,
  opTypeConst,
  StockOptionHoldDirection,
  standardBonds,
  type TradeRow,
} from '@ob/trade';
import { valuationOf } from '../../../../practice/common/bonds/terms';
import type { Account } from '../../../../practice/common/exchange/account';
import { hongKongRates } from '../../../../practice/common/exchange/currency';
import type { HoldingRow } from '../../../../practice/common/exchange/rows';
import type { World } from './world.testing';

// What lists have to say, reckoned in plain numbers from the firm's books, each row by what names it.

export type Figures = Readonly<Record<string, number>>;
/**
 * For holdings the key is the account name, the code and a third part with blanks between, in the
 * order of the list's `names`. Changing one without the other leaves rows that match nothing.
 */
type Rows = ReadonlyMap<string, Figures>;

export interface BookList {
  readonly menu: string;
  readonly tabs: readonly string[];
  /** Fields of its cells that name a row, the last one not in the row of a group. */
  readonly names: readonly string[];
  /** By their captions below the list, what is added up. */
  readonly sums: Readonly<Record<string, string>>;
  /** At the prices of a moment. */
  rows(time: number): Rows;
}

/** The figure that a cell shows, by its field. */
export const figureOf: Readonly<Record<string, string>> = {
  ...{ stkholdqty: 'qty', t0stkavl: 'free', targetqty: 'target', lastprice: 'last', s_s: 'value' },
  ...{ FN_EX_FLOATPROFIT_S: 'profit', profit_rate: 'rate', margin: 'margin', premargin: 'margin' },
  ...{ FN_EX_SHORT_HOLD_QTY: 'qty', FN_EX_SHORT_STKMKTVALUE: 'value', instrqty: 'qty', orderqty: 'qty' },
  ...{ total_unrepaid_contract_amt: 'debt', floatprofit: 'profit', unrepaid_contract_qty: 'left' },
};

const ALLOTTED = '764010';
/**
 * Hong Kong amounts become yuan by these: holdings at the middle of the two, orders at the one for
 * their side.
 */
const { buy, sale } = hongKongRates;
const { right } = StockOptionHoldDirection;
const directions: Readonly<Record<string, string>> = { B: '多头', S: '空头', 0: '权利方', 1: '义务方', 2: '备兑方' };
const traded = { 买入: 'bought', 卖出: 'sold' };
const worth = { 成本: 'cost', 市值: 'value', 浮动盈亏: 'profit' };

/** `own`: the accounts whose lists they are. `uid`: whose orders. */
export function bookLists({ firm }: World, uid: number, own: () => readonly Account[]): readonly BookList[] {
  const { exchange, prices } = firm.practice;
  const lastOf = (one: { market: string; stkcode: string }, time: number) =>
    prices.quote(exchange.security(one), time).last;
  // Undefined for an account that isn't among his own, which the callers use to drop the row.
  const accountOf = (id: number) => own().find(({ project }) => project.projectid === id);
  const isOption = (held: HoldingRow) => isStockOptionStkType(exchange.security(held).stktype);
  // Whatever is neither futures, CW nor option counts as shares, so bonds land here too.
  const isOfShares = (held: HoldingRow) => !isFtMarket(held.market) && held.market !== marketType.CW && !isOption(held);

  // 300 held at a cost of 10 and a price of 9, with multiplier 1 in yuan, cost 3000 and are worth
  // 2700: profit -300, rate -10, net 2700. Were they owed, profit would be 300, rate 10 and net
  // -2700.
  const figures = (account: Account, held: HoldingRow, time: number): Figures => {
    const security = exchange.security(held);
    const isStandard = standardBonds.has(held.stkcode);
    const last = isStandard || held.stkcode === ALLOTTED ? 100 : lastOf(held, time);
    // A net valuation goes before the last price in value and profit, while `last` itself stays
    // the quoted one.
    const price = valuationOf(security)?.net ?? last;
    const units = held.stkholdqty * security.multiplier * (isHKMarket(held.market) ? (buy + sale) / 2 : 1);
    const cost = (isStandard ? 100 : held.costprice) * units;
    const value = price * units;
    // What is owed gains when its price falls. For options that is each direction but the right
    // one, the covered one included.
    const isOwed = held.direction === 'S' || (isOption(held) && held.direction !== right);
    const profit = isOwed ? cost - value : value - cost;
    const { t0stkavl, margin, ftmargin } = account.holdingRow(held);
    return {
      ...{ last, cost, value, profit, rate: cost ? (profit / cost) * 100 : 0, net: isOwed ? -value : value },
      ...{ qty: held.stkholdqty, free: Number(t0stkavl), target: Number(held['targetqty']) },
      ...{ margin: Number(margin ?? ftmargin ?? 0), earned: held.lastprofit },
      // they stand for bonds in pledge, which are counted themselves
      ...{ counted: isStandard ? 0 : 1 },
    };
  };
  // A row stays after all of it is sold, as long as something was bought, sold or in the base
  // quantity. A missing `baseqty` becomes NaN, which is not above zero and so doesn't keep the
  // row.
  const wasHeld = (held: HoldingRow) =>
    held.stkcode === ALLOTTED ||
    [held.stkholdqty, held.buyqty, held.saleqty, Number(held['baseqty'])].some((qty) => qty > 0);
  // The third part of the name has to tell apart holdings of one code in one account: with equal
  // names the map keeps only the later one.
  const holdings = (isMeant: (held: HoldingRow) => boolean, nameOf: (held: HoldingRow) => unknown) => (time: number) =>
    new Map(
      own().flatMap((account) =>
        [...account.holdings.values()]
          .filter((held) => isMeant(held) && wasHeld(held))
          .map((held) => [
            `${accountNameOf(account.project)} ${held.stkcode} ${nameOf(held)}`,
            figures(account, held, time),
          ]),
      ),
    );

  // Contracts of one account and code make one row. With 300 and then 200 left at a price of 8,
  // the row goes from 300 worth 2400 to 500 worth 4000. Those with nothing left are skipped.
  const shorts = (time: number) => {
    const rows = new Map<string, Figures>();
    for (const one of exchange.credit.contracts.values()) {
      const [account, left] = [accountOf(one.projectid), one.unrepaid_contract_qty];
      if (!account || !left || one.contract_type !== contractType.securities) continue;
      const name = `${accountNameOf(account.project)} ${one.stkcode}`;
      const [last, qty] = [lastOf(one, time), left + (rows.get(name)?.['qty'] ?? 0)];
      rows.set(name, { last, qty, value: qty * last });
    }
    return rows;
  };
  const contracts = (time: number) =>
    new Map(
      [...exchange.credit.contracts.values()].flatMap((one): [string, Figures][] => {
        // the counters of others are asked
        if (one.projectid !== 1010 || !accountOf(one.projectid)) return [];
        const [last, price] = [lastOf(one, time), Number(one['matchprice'])];
        const left = one.unrepaid_contract_qty;
        const isShort = one.contract_type === contractType.securities;
        // Borrowed securities are owed at today's price, so this debt moves with the market;
        // borrowed money is owed as the contract states it.
        const debt = isShort ? left * last : Number(one['total_unrepaid_contract_amt']);
        // Securities sold at 10 with 300 left gain 600 when the price is 8. For borrowed money the
        // whole matched quantity counts, not only what is left to repay.
        const profit = isShort ? (price - last) * left : (last - price) * Number(one['matchqty']);
        return [[String(one['contract_sno']), { debt, profit, left }]];
      }),
    );

  /** What he has ordered, in yuan by its side. */
  const placed =
    (all: () => Iterable<TradeRow & { market: string; projectid: number }>, name: string, field: string) => () =>
      new Map(
        [...all()].flatMap((one): [string, Figures][] => {
          // Futures have no place in these sums, nor have accounts of others.
          if (isFtMarket(one.market) || !accountOf(one.projectid)) return [];
          const isSale = businessProps[String(one['bsflag'])]?.opType === opTypeConst.Sale;
          // `field` is the prefix of the amount and quantity fields, `instr` or `order`. A Hong
          // Kong sale is turned into yuan at the buy rate and a purchase at the sale rate.
          const amount = Number(one[`${field}amt`]) * (isHKMarket(one.market) ? (isSale ? buy : sale) : 1);
          // One of the two is zero in each row, so adding up a column gives the total of its side
          // alone.
          const sides = { bought: isSale ? 0 : amount, sold: isSale ? amount : 0 };
          return [[String(one[name]), { ...sides, qty: Number(one[`${field}qty`]) }]];
        }),
      );
  const instructions = () => [...exchange.instrs.values()].filter((one) => Number(one['directoperid']) === uid);
  // An order is found to be his through its instruction's number. Rows whose `cancelflag` is T are
  // left out.
  const orders = () => {
    const numbers = new Set(instructions().map(({ instrsno }) => instrsno));
    return [...exchange.orders.values()].filter((one) => numbers.has(one.instrsno) && one['cancelflag'] !== 'T');
  };

  // Holdings with a scheme and those without go to different tabs below, so no share holding is
  // counted in both.
  const ofShares = { menu: '单券指令' };
  return [
    {
      ...{ ...ofShares, tabs: ['持仓', '总仓'], names: ['7_8_n', 'stkcode', 'secuid'], sums: worth },
      rows: holdings(
        (held) => isOfShares(held) && !held.schemeid,
        ({ secuid }) => secuid ?? '',
      ),
    },
    {
      ...{ ...ofShares, tabs: ['持仓', '组合仓'], names: ['7_8_n', 'stkcode', 'schemename'], sums: worth },
      rows: holdings(
        (held) => isOfShares(held) && held.schemeid > 0,
        ({ schemename }) => schemename,
      ),
    },
    { ...ofShares, tabs: ['持仓', '空头仓'], names: ['7_8_n', 'stkcode'], sums: { 空头市值: 'value' }, rows: shorts },
    {
      ...{ ...ofShares, tabs: ['信用合约', '两融合约'], names: ['contract_sno'], sums: { 合约负债: 'debt' } },
      rows: contracts,
    },
    {
      ...{ ...ofShares, tabs: ['今日指令'], names: ['instrsno_s'], sums: traded },
      rows: placed(instructions, 'instrsno', 'instr'),
    },
    { ...ofShares, tabs: ['委托'], names: ['ordersno'], sums: traded, rows: placed(orders, 'ordersno', 'order') },
    {
      ...{ menu: '期货指令', tabs: ['持仓', '总仓'], names: ['7_8_n', 'FN_EX_CONTRACT_ID', '5_s'], sums: worth },
      rows: holdings(
        (held) => isFtMarket(held.market) && !held.schemeid,
        ({ direction }) => directions[direction],
      ),
    },
    {
      ...{ menu: '股票期权', tabs: ['期权持仓'], names: ['7_8_n', 'stkcode', 'direction_s'] },
      sums: { 净市值: 'net', 占用保证金: 'margin', 浮动盈亏: 'profit', 实现盈亏: 'earned' },
      rows: holdings(
        (held) => isOption(held) && !held.schemeid,
        ({ direction }) => directions[direction],
      ),
    },
  ];
}
