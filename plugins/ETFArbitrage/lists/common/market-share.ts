import { Dict, formatPercent, type ListDescription, type ListSource, numberOf, type TradeRow, textOf } from '@ob/trade';

// How much of the day's turnover of each ETF is the user's own.

/** Of one ETF: his quantity and amount, the market's, and what part of it that is. */
export interface MatchSummary extends TradeRow {
  readonly etfmatchqty: unknown;
  readonly etfmatchamt: unknown;
  readonly matchqty: unknown;
  readonly matchamt: unknown;
  readonly numRate: unknown;
  readonly amountRate: unknown;
}

export interface MarketShareHost {
  readonly source: ListSource;
  /** Nothing for an ETF that the firm has no figures of. */
  summaryOf(market: string, etfcode: string): MatchSummary | undefined;
}

const figures = ['etfmatchqty', 'matchqty', 'numRate', 'etfmatchamt', 'matchamt', 'amountRate'] as const;
const labels = ['成交数量', '市场成交数量', '数量占比', '成交金额', '市场成交金额', '金额占比'];
const isRate = (field: string) => field.endsWith('Rate');

export function marketShare({ source, summaryOf }: MarketShareHost): ListDescription {
  const of = (row: TradeRow) => summaryOf(textOf(row['market']), textOf(row['etfcode0']));
  return {
    name: 'EtfMarketShareQry',
    source,
    columns: [
      { title: 'etfcode0', label: '证券代码', dataType: 'string', width: 84 },
      { title: 'ofname', label: '证券名称', width: 130 },
      { title: 'marketCn', label: '市场', width: 72 },
      ...figures.map((title, at) => ({
        ...{ title, label: labels[at]!, minWidth: 110 },
        ...(!isRate(title) && { dataType: title.endsWith('qty') ? ('number' as const) : ('money' as const) }),
      })),
    ],
    values: {
      marketCn: (row) => (Dict.MarketCn as Readonly<Record<string, string>>)[textOf(row['market'])] ?? '',
      ...Object.fromEntries(
        figures.map((field) => [
          field,
          (row: TradeRow) => {
            const value = (of(row) ?? row)[field];
            return isRate(field) && value !== undefined ? formatPercent(numberOf(value), 2) : value;
          },
        ]),
      ),
    },
    // what nothing is known of comes before what is 0
    orders: Object.fromEntries(
      figures.map((field) => [
        field,
        (row: TradeRow) => {
          const value = numberOf(of(row)?.[field]);
          return Number.isFinite(value) ? value : -1;
        },
      ]),
    ),
    cellClass: (field) => {
      const colour = field === 'ofname' || field === 'etfcode0' ? 'yellow1' : 'white';
      return `${colour} ${(figures as readonly string[]).includes(field) ? 'data' : 'text-left'}`;
    },
    filters: [],
    sort: { sortKey: 'etfcode0', asc: true },
    empty: '没有可套利的ETF',
    exportName: 'ETF市场占比',
  };
}
