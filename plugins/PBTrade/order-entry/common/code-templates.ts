import { marketType, type TradeRow, textOf } from '@ob/trade';

// What the code field of forms for many securities lists instead of securities: baskets, ETFs, the firm's own holding.

export type TemplateKind = 'basket' | 'etf' | 'position' | 'buyback';

export interface CodeTemplate {
  readonly stkcode: string;
  readonly market: string;
  readonly name: string;
  /** The basket or security itself. */
  readonly data: object;
}

export interface TemplateHost {
  readonly cache: { getBasketInfo(): readonly TradeRow[] };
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

const position: CodeTemplate = { stkcode: '0', market: '', name: '公仓', data: {} };

/** Securities come once a day; baskets are the user's, who may change them at any time. */
export class CodeTemplates {
  private readonly known = new Map<TemplateKind, readonly CodeTemplate[]>();

  constructor(private readonly host: TemplateHost) {}

  of(kind: TemplateKind): readonly CodeTemplate[] {
    if (kind === 'basket') return this.baskets();
    if (kind === 'position') return [position];
    const known = this.known.get(kind);
    if (known) return known;
    const securities = kind === 'etf' ? this.host.etfs() : this.host.buybacks();
    const items = securities.map((data) => ({ stkcode: data.stkcode, market: data.market, name: data.name, data }));
    // none may mean that they have not come yet
    if (items.length) this.known.set(kind, items);
    return items;
  }

  /** By a part of the code or of the name. */
  search(kind: TemplateKind, text: string): readonly CodeTemplate[] {
    const code = text.toLowerCase();
    return this.of(kind).filter(({ stkcode, name }) => stkcode.toLowerCase().includes(code) || name.includes(text));
  }

  private baskets(): readonly CodeTemplate[] {
    const items = this.host.cache.getBasketInfo().map((data) => ({
      ...{ stkcode: textOf(data['indexid']), market: '', name: textOf(data['indexname']), data },
    }));
    return items.sort((one, other) => other.name.localeCompare(one.name, 'zh'));
  }
}
