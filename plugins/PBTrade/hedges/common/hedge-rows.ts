/*
 * Turns a hedge with its two legs into one flat row, and describes the two lists that show such
 * rows. `hedgeRow` draws on the terms stored with the hedge, the first instruction of each leg and
 * the contract's last quote. The lists find their cells by field name, so a column's `title` has
 * to match a key that `hedgeRow` writes. Nothing is remembered between calls: a row is a snapshot,
 * and `basisOf` can renew its basis fields alone.
 */
import {
  Constants,
  Dict,
  PBDicts as F,
  getBsflagName,
  isRecord,
  type ListAction,
  type ListDescription,
  type ListSource,
  mul,
  numberOf,
  round,
  type TradeRow,
  textOf,
  toFixed,
} from '@ob/trade';
import type { HedgeLeg, HedgeNode } from '../../data/common/hedge-index';
import type { SearchFilterKey } from '../../lists/common/filters';
import { legsOf } from './hedge-legs';

const { hedgeStrategyStatus: status, hedgeMode, hedgeModeToCn, hedgeBasisSymbol } = Constants;

export interface HedgeRowHost {
  /** "产品/资产单元" */
  accountName(projectid: unknown): string;
  /**
   * Undefined where there is no quote; the basis is then shown as '--' and marked old.
   */
  quote(market: string, stkcode: string): TradeRow | undefined;
}

/** A hedge as lists show it: one row for both legs. */
export function hedgeRow({ accountName, quote }: HedgeRowHost, node: HedgeNode): TradeRow {
  const { uuid, hedgeParams, match, told: now } = node;
  // Terms without a monitor, or with one leg's part missing, become empty records, so the reads
  // below give undefined instead of throwing.
  const monitor = recordOf(hedgeParams['monitor']);
  const [stockTerms, futuresTerms] = [recordOf(monitor['stock']), recordOf(monitor['futures'])];
  const { stock, futures } = legsOf(match);
  // A stock leg can hold a whole basket. Its first row stands for all of them in account and
  // direction.
  const [share, contract] = [firstOf(stock), firstOf(futures)];
  const [market, stkcode] = [textOf(contract?.[F.FN_MARKET]), textOf(contract?.[F.FN_STKCODE])];
  const mode = textOf(monitor[F.FN_EX_HEDGE_MONITOR_HEDGEMODE]);
  // The key is the hedge's own id, not that of an instruction, which is what makes both legs one
  // row. Market and code are those of the futures. The status is kept twice: as a number for
  // filtering and colouring, and as text for display.
  return {
    ...{ [F.FN_KID]: uuid, [F.FN_HEDGEPARAMS]: hedgeParams, [F.FN_EX_HEDGE_MONITOR_HEDGEMODE]: mode },
    [F.FN_SCHEME_OPENTIME]: monitor[F.FN_EX_HEDGE_MONITOR_TIME],
    [F.FN_EX_HEDGE_STOCK_PROJECTID]: share?.[F.FN_PROJECTID],
    [F.FN_EX_HEDGE_FT_PROJECTID]: contract?.[F.FN_PROJECTID],
    ...{ [F.FN_ALGOSTATUS]: now, [F.FN_EX_ALGOSTATUS_S]: statusNames[now] ?? '' },
    [F.FN_EX_FT_BSFLAG]: (hedgeModeToCn as Record<string, string>)[mode] ?? '',
    ...{ [F.FN_MARKET]: market, [F.FN_STKCODE]: stkcode, [F.FN_EX_CONTRACT_NAME]: stkcode },
    [F.FN_EX_HEDGE_BASIS]: conditionOf(hedgeParams),
    ...basisOf(quote(market, stkcode)),
    ...legNumbers('stock', stock),
    [F.FN_EX_STOCK_ACCOUNT]: accountName(share?.[F.FN_PROJECTID]),
    ...{ stockBsFlag: share?.[F.FN_BSFLAG], stockBsFlagCn: share ? getBsflagName(share, 'instr') : '' },
    [F.FN_BASTKETID]: stockTerms[F.FN_EX_HEDGE_STOCK_MONITOR_BASKETID],
    [F.FN_BASTKETNAME]: stockTerms[F.FN_EX_HEDGE_STOCK_MONITOR_BASKETNAME],
    stockQtyStr: stockTerms[F.FN_EX_HEDGE_STOCK_MONITOR_QTYSTR],
    stockPriceStr: stockTerms[F.FN_EX_HEDGE_STOCK_MONITOR_PRICEMODE],
    [F.FN_EX_STOCK_SCHEME_ID]: textOf(stockTerms[F.FN_EX_HEDGE_STOCK_MONITOR_SCHEMEID]),
    [F.FN_EX_STOCK_SCHEME_NAME]: stockTerms[F.FN_EX_HEDGE_STOCK_MONITOR_SCHEMENAME],
    [F.FN_EX_STOCK_MATCHQTY_INSTRQTY]: percentOf(stock),
    ...legNumbers('ft', futures),
    [F.FN_EX_FT_ACCOUNT]: accountName(contract?.[F.FN_PROJECTID]),
    ...{ ftBsFlag: contract?.[F.FN_BSFLAG], ftBsFlagCn: contract ? getBsflagName(contract, 'instr') : '' },
    ftPriceStr: futuresTerms[F.FN_EX_HEDGE_FT_MONITOR_PRICEMODE],
    [F.FN_EX_FT_QTY]: numberOf(hedgeParams['ftOrderQty']),
    [F.FN_EX_FT_SCHEME_ID]: textOf(futuresTerms[F.FN_EX_HEDGE_FT_MONITOR_SCHEMEID]),
    [F.FN_EX_FT_SCHEME_NAME]: futuresTerms[F.FN_EX_HEDGE_FT_MONITOR_SCHEMENAME],
    [F.FN_EX_FT_MATCHQTY_INSTRQTY]: percentOf(futures),
  };
}

const statusNames = Dict.hedgeStrategyStatusCn as Readonly<Record<number, string>>;

/** The contract's last basis as its row shows it. One that has stopped coming says so. */
export function basisOf(quote: TradeRow | undefined): TradeRow {
  // A quote can be valid and old at once: its number stays visible, but `isBasisOld` turns it
  // grey. Without a valid basis there is no number, and it counts as old as well.
  const isKnown = textOf(quote?.['isvalidbasis']) === '1';
  return {
    [F.FN_EX_HEDGE_BASIS_LAST]: isKnown ? toFixed(numberOf(quote?.['basis']), 2) : '--',
    isBasisOld: !isKnown || quote?.['isOld'] === true,
  };
}

/**
 * With `FBG` and a basis of 10 this reads '≥ 10'; any other symbol gives '≤ 10'. A hedge without a
 * basis condition shows '无'.
 */
function conditionOf({ isBasis, symbol, basis }: TradeRow): string {
  return isBasis ? `${symbol === hedgeBasisSymbol.FBG ? '≥' : '≤'} ${basis}` : '无';
}

/**
 * The keys are put together here, as `stockInstrSno` or `ftInstrSnoModi`, so a search for the full
 * names does not lead to this place.
 */
function legNumbers(name: 'stock' | 'ft', leg: HedgeLeg | undefined): TradeRow {
  return { [`${name}InstrSno`]: leg?.FN_INSTRSNO, [`${name}InstrSnoModi`]: leg?.FN_INSTRSNOMODI };
}

/**
 * A matched part of 0.25 becomes 25. A leg that is missing counts as 0.
 */
const percentOf = (leg: HedgeLeg | undefined) => round(mul(leg?.FN_MATCHQTY_INSTRQTY ?? 0, 100), 2);
/**
 * Undefined for a missing leg and for one without rows, so callers have to allow for both.
 */
const firstOf = (leg: HedgeLeg | undefined): TradeRow | undefined => Object.values(leg?.data ?? {})[0];
const recordOf = (value: unknown): TradeRow => (isRecord(value) ? value : {});

type Columns = ListDescription['columns'];
const common: Columns = [
  { title: F.FN_SCHEME_OPENTIME, label: '下单时间', width: 84 },
  { title: F.FN_EX_ALGOSTATUS_S, label: '状态', width: 64 },
  { title: F.FN_EX_FT_BSFLAG, label: '类型', width: 76 },
  { title: F.FN_EX_CONTRACT_NAME, label: '合约', width: 68 },
];
/**
 * The texts for price, quantity and basket come from the monitor terms, written when the hedge was
 * sent. They do not follow later changes of the instructions.
 */
const legs: Columns = [
  { title: F.FN_EX_FT_QTY, label: '期货手数', width: 68, dataType: 'qty' },
  { title: 'ftPriceStr', label: '期货价格', width: 96 },
  { title: F.FN_EX_FT_ACCOUNT, label: '期货账户', minWidth: 130 },
  { title: F.FN_BASTKETNAME, label: '现货', minWidth: 96 },
  { title: 'stockQtyStr', label: '现货数量', width: 76 },
  { title: 'stockPriceStr', label: '现货价格', width: 110 },
  { title: F.FN_EX_STOCK_ACCOUNT, label: '现货账户', minWidth: 130 },
  { title: F.FN_EX_STOCK_SCHEME_NAME, label: '现货组合', minWidth: 90 },
  { title: F.FN_EX_FT_SCHEME_NAME, label: '期货组合', minWidth: 90 },
];
const progress: Columns = [
  { title: F.FN_EX_STOCK_MATCHQTY_INSTRQTY, label: '现货成交', width: 130, isProgress: true },
  { title: F.FN_EX_FT_MATCHQTY_INSTRQTY, label: '期货成交', width: 130, isProgress: true },
];

export interface HedgeListHost {
  readonly source: ListSource;
  readonly actions: readonly ListAction[];
  open(row: TradeRow): void;
}

/**
 * What both lists share, built anew on each call, so that they do not share one `values` object.
 * The opening time is text in the form hh:mm:ss, which sorts like the time itself; descending puts
 * the latest hedge on top.
 */
const described = ({ source, actions, open }: HedgeListHost) => ({
  ...{ source, actions, open, values: {} },
  filters: ['monitorFunds', 'monitorScheme'] as const,
  sort: { sortKey: F.FN_SCHEME_OPENTIME, asc: false },
});

/** Hedges that have not started yet, with the basis that they wait for. */
export function basisMonitorList(host: HedgeListHost): ListDescription<SearchFilterKey> {
  return {
    ...described(host),
    name: 'Hedge.BasisMonitorGridEx',
    // Compares the number, not the shown text. A hedge drops out of this list once its status
    // reaches `start`.
    accepts: (row) => numberOf(row[F.FN_ALGOSTATUS]) < status.start,
    columns: [
      ...common,
      { title: F.FN_EX_HEDGE_BASIS_LAST, label: '期现差', width: 76 },
      { title: F.FN_EX_HEDGE_BASIS, label: '触发条件', width: 76 },
      ...legs,
    ],
    // Every row accepted here is still waiting, so the status needs just one colour.
    cellClass: (field, row) => colourOf(field, row, 'green'),
    empty: '没有等待启动的期现单',
  };
}

/** All hedges of the day, and how far they have come. */
export function hedgeManagerList(host: HedgeListHost): ListDescription<SearchFilterKey> {
  return {
    ...described(host),
    name: 'Hedge.HedgeManagerGridEx',
    columns: [...common, ...progress, ...legs],
    // Without `accepts`, hedges of every status stay listed, and the colour tells them apart: grey
    // for invalid, white for ended, green for those between.
    cellClass(field, row) {
      const now = numberOf(row[F.FN_ALGOSTATUS]);
      return colourOf(field, row, now === status.invalid ? 'grey' : now === status.end ? 'white' : 'green');
    },
    empty: '今天还没有期现单',
  };
}

/**
 * Gives the colour and alignment classes of a cell. Only the status colour differs between the
 * lists, so the caller passes it in; fields not named here end as white text on the left.
 */
function colourOf(field: string, row: TradeRow, ofStatus: string): string {
  if (field === F.FN_EX_ALGOSTATUS_S) return `${ofStatus} text-left`;
  if (field === F.FN_EX_FT_BSFLAG) {
    // Red is for `LongShortOpen` alone; every other mode, also a missing one, is green.
    return `${row[F.FN_EX_HEDGE_MONITOR_HEDGEMODE] === hedgeMode.LongShortOpen ? 'red' : 'green'} text-left`;
  }
  if (field === F.FN_EX_HEDGE_BASIS_LAST) return row['isBasisOld'] ? 'grey data' : 'yellow data';
  if (field === F.FN_EX_FT_QTY) return 'white data';
  return 'white text-left';
}
