import { daysBetween, ETF_TYPE, formatDate, isDay, marketType, type TradeRow, textOf } from '@ob/trade';

// What the code field of forms for many securities lists instead of securities: baskets, ETFs, the firm's own holding.

export type TemplateKind = 'basket' | 'etf' | 'position' | 'buyback';

export interface CodeTemplate {
  readonly stkcode: string;
  readonly market: string;
  readonly name: string;
  /** An ETF that is bought and given back in several ways consists of something else in each. */
  readonly chaneltype?: string;
  /** The basket or security itself. */
  readonly data: object;
}

export interface TemplateHost {
  readonly cache: {
    getBasketInfo(): readonly TradeRow[];
    getETFBaseInfo(market: string, stkcode: string): readonly TradeRow[];
  };
  /** The firm's day. */
  today(): Date;
  nameOfWay(chaneltype: string): string;
  etfs(): readonly Named[];
  buybacks(): readonly Named[];
}

const exchanges: Readonly<Record<string, string>> = { [marketType.sz]: 'SZ', [marketType.sh]: 'SS' };

/** What the firm is told of it: instructions are found by that again. */
export function queryOf(kind: TemplateKind, { stkcode, market }: Pick<CodeTemplate, 'stkcode' | 'market'>): string {
  if (kind === 'basket') return `4,${stkcode}`;
  return kind === 'etf' ? `3,${stkcode}${exchanges[market] ?? ''}` : '';
}

type Named = Omit<CodeTemplate, 'data'>;

/** So many ETFs are offered at once. */
const MOST = 10;
/** An ETF's list is of the day. Older ones than these, in days, say nothing any more. */
const OLDEST = 2;

/** The ways in which an ETF can be had by a list that still holds. */
export function currentWays(ways: readonly TradeRow[], stkcode: string, today: Date): readonly TradeRow[] {
  const now = formatDate('yyyyMMdd', today);
  return ways.filter((way) => {
    const day = textOf(way['tradingday']);
    const isOfOther = textOf(way['etftype']) === ETF_TYPE.XJZQETF && textOf(way['ofcode']) !== stkcode;
    return !isOfOther && !(isDay(day) && daysBetween(day, now) > OLDEST);
  });
}

const position: CodeTemplate = { stkcode: '0', market: '', name: '公仓', data: {} };

/** Securities come once a day; baskets are the user's, who may change them at any time. */
export class CodeTemplates {
  /** With the list of ETFs that they were made of: another day has another. */
  private readonly known = new Map<TemplateKind, { of: unknown; items: readonly CodeTemplate[] }>();

  constructor(private readonly host: TemplateHost) {}

  of(kind: TemplateKind): readonly CodeTemplate[] {
    if (kind === 'basket') return this.baskets();
    if (kind === 'position') return [position];
    const etfs = kind === 'etf' ? this.host.etfs() : undefined;
    const known = this.known.get(kind);
    if (known && known.of === etfs) return known.items;
    const securities = etfs ?? this.host.buybacks();
    const items = securities.map((data) => ({ stkcode: data.stkcode, market: data.market, name: data.name, data }));
    // none may mean that they have not come yet
    if (items.length) this.known.set(kind, { of: etfs, items });
    return items;
  }

  /** By a part of the code or of the name. What is called just so comes first: Enter takes that. */
  search(kind: TemplateKind, text: string): readonly CodeTemplate[] {
    const code = text.toLowerCase();
    const distance = ({ stkcode, name }: CodeTemplate) => (stkcode.toLowerCase() === code ? 0 : name === text ? 1 : 2);
    const found = this.of(kind)
      .filter(({ stkcode, name }) => stkcode.toLowerCase().includes(code) || name.includes(text))
      .sort((one, other) => distance(one) - distance(other));
    return kind === 'etf' ? found.slice(0, MOST).flatMap((etf) => this.waysOf(etf)) : found;
  }

  /** Each way of an ETF is a template of its own. */
  private waysOf(etf: CodeTemplate): CodeTemplate[] {
    const { cache, today } = this.host;
    const ways = new Map<string, TradeRow>();
    for (const way of currentWays(cache.getETFBaseInfo(etf.market, etf.stkcode), etf.stkcode, today())) {
      const chaneltype = textOf(way['chaneltype']);
      if (!ways.has(chaneltype)) ways.set(chaneltype, way);
    }
    return [...ways].map(([chaneltype, way]) => {
      const name = textOf(way['ofname']) || etf.name;
      const told = ways.size > 1 ? this.host.nameOfWay(chaneltype) : '';
      return { ...etf, chaneltype, name: told ? `${name}（${told}）` : name };
    });
  }

  private baskets(): readonly CodeTemplate[] {
    const items = this.host.cache.getBasketInfo().map((data) => ({
      ...{ stkcode: textOf(data['indexid']), market: '', name: textOf(data['indexname']), data },
    }));
    return items.sort((one, other) => other.name.localeCompare(one.name, 'zh'));
  }
}
