import {
  type Clock,
  codesFilter,
  columnTable,
  div,
  PBDicts as F,
  type ListAction,
  type ListDescription,
  type ListSource,
  marketsOfCounters,
  marketType,
  mul,
  nameOrder,
  numberOf,
  PB_LBM,
  percentOf,
  processLog,
  queriedSource,
  Refreshing,
  type SourceTarget,
  stkType_const,
  stockFilter,
  sub,
  type TradeRow,
  textOf,
  toFixed,
  withPercentSign,
} from '@ob/trade';
import { genDurationOptions } from './durations';
import type { LendingHub } from './lending-hub';
import { firstDay, type LendingDays } from './lending-rules';
import type { LendingService } from './lending-service';

// What the lender has, security by security, with the terms on which it can be had.

export type SupplyDay = 'T0' | 'T1';

export interface SupplyTab {
  readonly id: SupplyDay;
  readonly label: string;
  readonly tip: string;
  readonly interfaces: readonly [summary: number, detail: number];
}

export const supplyTabs: readonly SupplyTab[] = [
  {
    ...{ id: 'T0', label: '即时券供给' },
    tip: '券源融入成功后, 券源将在当天锁券到账, 到账后当天可用于融券卖出',
    interfaces: [PB_LBM.SECURITIESLENDING_T0_QUOTE_SUMMARY, PB_LBM.SECURITIESLENDING_T0_QUOTE_DETAIL],
  },
  {
    ...{ id: 'T1', label: '预约券供给' },
    tip: '券源融入成功后, 券源将在T+1日锁券到账, 到账后当天可用于融券卖出',
    interfaces: [PB_LBM.SECURITIESLENDING_T1_QUOTE_SUMMARY, PB_LBM.SECURITIESLENDING_T1_QUOTE_DETAIL],
  },
];

/** Milliseconds. */
const EVERY = 30_000;
export const NO_SOURCE = '暂无此券源, 您可以进行券源申请或联系您的客户经理';
const LOG = '[PBTrade][securitiesLending]';

const exchanges = new Set<unknown>([marketType.sh, marketType.sz]);
const lent = new Set<unknown>([stkType_const.gp, stkType_const.etf]);
export const isBorrowed = ({ market, stktype }: { market: string; stktype: string }): boolean =>
  exchanges.has(market) && lent.has(stktype);

const keyOf = (row: TradeRow) => `${textOf(row['exchangeType'])}:${textOf(row['stockCode'])}`;

/** Each item with what is said of its security as a whole. Items of securities of which nothing is said are left out. */
export function mergeSupply(summary: readonly TradeRow[], details: readonly TradeRow[], clientId: string) {
  const summaries = new Map(summary.map((row) => [keyOf(row), row]));
  const excluded = new Set<string>();
  const rows = details.flatMap((detail): TradeRow[] => {
    const key = keyOf(detail);
    const whole = summaries.get(key);
    if (!whole) {
      excluded.add(key);
      return [];
    }
    const { newFlag, indtChName, exchangeType, stockCode, rate, stockNum } = whole;
    return [
      {
        ...{ ...detail, clientId, newFlag, indtChName, exchangeType, stkcode: stockCode, totalRate: rate },
        ...{ totalStockNum: stockNum, kid: `${key}:${textOf(detail['id'])}` },
        ...{ stkname: detail['stockName'], market: marketsOfCounters.get(textOf(exchangeType)) },
      },
    ];
  });
  if (excluded.size) processLog.info(`${LOG}[行情被排除数据], `, [...excluded].join(', '));
  return rows;
}

/** The price now and what it has changed since yesterday. A price of 0 is none. */
export function pricedRow(row: TradeRow, quote: TradeRow | undefined): TradeRow {
  const close = numberOf(quote?.['closeprice']) || 0;
  const lastprice = [quote?.['lastprice'], quote?.['openprice'], close, row['lastprice']]
    .map((price) => numberOf(price) || 0)
    .find((price) => price > 0);
  if (!lastprice || !close) return { ...row, lastprice: lastprice ?? '--', quotechange: '--' };
  const change = toFixed(mul(div(sub(lastprice, close), close), 100), 2);
  return { ...row, lastprice, quotechange: `${Number(change) > 0 ? '+' : ''}${change}%` };
}

export interface SupplyHost {
  readonly service: Pick<LendingService, 'fetchEach'>;
  readonly clock: Clock;
  /** Of the account for which something is to be borrowed; '' without one. */
  clientId(): string;
  quotes(securities: readonly { market: string; stkcode: string }[]): Promise<readonly TradeRow[]>;
}

async function readSupply(host: SupplyHost, { id, interfaces }: SupplyTab): Promise<TradeRow[]> {
  const { clock, service } = host;
  const begun = clock.passed();
  processLog.info(`${LOG}[券源初始化][${id} 开始]`);
  const params = { clientId: host.clientId(), sort: 'id,desc' };
  const { parts, fault } = await service.fetchEach(interfaces.map((interface_id) => ({ interface_id, params })));
  const [summary = [], details = []] = parts;
  const counts = `[母单:${summary.length}][子单:${details.length}]`;
  processLog.info(`${LOG}[券源初始化][券源请求][${id}][耗时:${clock.passed() - begun}]${counts}`, fault);
  if (fault) throw new Error(fault);
  return mergeSupply(summary, details, params.clientId);
}

const stockOf = (row: TradeRow) => ({ market: textOf(row['market']), stkcode: textOf(row['stkcode']) });
const placeOf = (row: TradeRow) => Object.values(stockOf(row)).join(':');

/** All of them in one question. */
async function quotesOf(host: SupplyHost, { id }: SupplyTab, rows: readonly TradeRow[]) {
  const begun = host.clock.passed();
  const securities = new Map(rows.map((row) => [placeOf(row), stockOf(row)]));
  const quotes = await host.quotes([...securities.values()]);
  processLog.info(`${LOG}[券源初始化][${id}][行情请求][耗时:${host.clock.passed() - begun}]`);
  return new Map(quotes.map((quote) => [placeOf(quote), quote]));
}

/** Rows are shown before their prices have come, and keep the last ones while they are asked for anew. */
export function supplySource(host: SupplyHost, tab: SupplyTab): ListSource {
  return {
    open(target: SourceTarget) {
      let shown: readonly TradeRow[] = [];
      let quotes: ReadonlyMap<string, TradeRow> = new Map();
      const priced = () => shown.map((row) => pricedRow(row, quotes.get(placeOf(row))));
      const price = async () => {
        const rows = shown;
        if (!rows.length) return;
        const latest = await quotesOf(host, tab, rows);
        // others may have taken their place
        if (rows !== shown) return;
        quotes = latest;
        target.rows.push(priced());
      };
      const read = async () => {
        shown = await readSupply(host, tab);
        return priced();
      };
      return queriedSource(read, host.clock).open({
        ...target,
        progress(state) {
          target.progress?.(state);
          if (!state.reading) void price();
        },
      });
    },
  };
}

const sortable = true;
const columns = columnTable([
  { title: F.FN_STKCODE, label: '证券代码', group: true, brief: true, isAllExpand: 0, sortable, width: 82 },
  { title: F.FN_STKNAME, label: '证券名称', sortable, width: 76 },
  { title: F.FN_DURATION, label: '期限(天)', dataType: 'string', sortable, width: 62 },
  { title: F.FN_RATE, label: '费率', dataType: 'string', sortable, width: 64 },
  { title: F.FN_STOCK_NUM, label: '可借数量', dataType: 'number', sortable, width: 76 },
  { title: F.FN_LASTPRICE, label: '最新价', dataType: 'money', sortable, width: 60 },
  { title: F.FN_QUOTE_CHANGE, label: '涨跌幅', dataType: 'string', sortable, width: 62 },
  { title: F.FN_INDT_CH_NAME, label: '行业', sortable, width: 56 },
]);

export const supplyFilters = (industries: () => readonly string[]) => ({
  lendingStock: stockFilter('lendingStock'),
  lendingIndustry: codesFilter({
    ...{ name: '行业', index: 'lendingIndustry', all: '全部行业', field: F.FN_INDT_CH_NAME, isShown: true },
    options: () => industries().map((name) => ({ value: name, label: name })),
  }),
});
export type SupplyFilterKey = keyof ReturnType<typeof supplyFilters>;

/** What goes from a source into the form. Of a security as a whole only how much there is. */
export function carried(row: TradeRow, clientId: string, isGroup = false) {
  const client = clientId && { clientId };
  const stock = { stkcode: textOf(row['stkcode']), market: textOf(row['market']), name: textOf(row['stockName']) };
  if (isGroup) return { stock, demandNum: row['totalStockNum'], ...client };
  const durations = genDurationOptions(row['duration'], percentOf(row['rate']));
  return { stock, demandNum: row['stockNum'], durations, ...client };
}

const changeOf = (row: TradeRow) => Number.parseFloat(textOf(row[F.FN_QUOTE_CHANGE])) || 0;
const sideOf = (row: TradeRow) => (changeOf(row) > 0 ? 'red' : changeOf(row) < 0 ? 'green' : 'white');

export interface SupplyListHost extends SupplyHost {
  readonly hub: Pick<LendingHub, 'lendingStockCode'>;
  readonly days: LendingDays;
  readonly actions: readonly ListAction[];
  /** What a double click does with a row that goes into a form. */
  openInForm(take: (row: TradeRow) => void): NonNullable<ListDescription['open']>;
}

export function supplyList(host: SupplyListHost, tab: SupplyTab): ListDescription<SupplyFilterKey> {
  const carry = (row: TradeRow, isGroup?: boolean) =>
    host.hub.lendingStockCode.fire({
      ...carried(row, host.clientId(), isGroup),
      beginDate: firstDay(tab.id, host.days),
    });
  const openGroup = host.openInForm((first) => carry(first, true));
  const refreshing = new Refreshing({ clock: host.clock, every: EVERY });
  return {
    ...{ name: `securitySrouce_table-${tab.id}`, columns, refreshing },
    source: refreshing.source(supplySource(host, tab)),
    values: {
      [F.FN_RATE]: (row) => (Array.isArray(row['children']) ? row[F.FN_RATE] : withPercentSign(row[F.FN_RATE])),
    },
    orders: {
      [F.FN_RATE]: (row) => numberOf(row[F.FN_RATE]) || 0,
      [F.FN_DURATION]: (row) => Number(row[F.FN_DURATION]) || 0,
      [F.FN_LASTPRICE]: (row) => numberOf(row[F.FN_LASTPRICE]) || 0,
      [F.FN_QUOTE_CHANGE]: changeOf,
      [F.FN_INDT_CH_NAME]: nameOrder(F.FN_INDT_CH_NAME),
    },
    cellClass(field, row) {
      if (field === F.FN_STKCODE || field === F.FN_STKNAME) return 'yellow1 text-left';
      if (field === F.FN_LASTPRICE || field === F.FN_QUOTE_CHANGE) return `${sideOf(row)} data`;
      return field === F.FN_INDT_CH_NAME ? 'white text-left' : 'white data';
    },
    filters: ['lendingStock', 'lendingIndustry'],
    sort: { sortKey: F.FN_STKCODE, asc: true },
    group: (row) => ({ group: true, id: textOf(row[F.FN_STKCODE]) }),
    groupValues([first = {}]) {
      const { stkcode, stkname, market, lastprice, quotechange, indtChName, newFlag, totalRate, totalStockNum } = first;
      return {
        ...{ stkcode, stkname: `${textOf(stkname)}${textOf(newFlag) === '1' ? ' 新' : ''}`, market, lastprice },
        ...{ quotechange, indtChName, stockNum: totalStockNum, rate: `${withPercentSign(totalRate)}起` },
      };
    },
    actions: host.actions,
    open: host.openInForm((row) => carry(row)),
    openGroup: ([first], ...how) => first && openGroup(first, ...how),
    empty: NO_SOURCE,
  };
}
