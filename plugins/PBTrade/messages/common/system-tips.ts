import { isConvertibleBond, parseStkid, type TradeRow, textOf } from '@ob/trade';

// What users are reminded of today: new issues, and bonds that can be sold back or changed into shares.

export interface IssuesOfToday {
  shares: TradeRow[];
  bonds: TradeRow[];
}

const SHARE = '0';
const bondTypes = new Set(['8', 'B']);
const isBond = (stktype: string) => bondTypes.has(stktype) || isConvertibleBond(stktype);

export function issuesOfToday(rows: readonly TradeRow[]): IssuesOfToday {
  return {
    shares: rows.filter(({ stktype }) => textOf(stktype) === SHARE),
    bonds: rows.filter(({ stktype }) => isBond(textOf(stktype))),
  };
}

export interface PutOption {
  stkid: string;
  market: string;
  code: string;
  kind: '回售' | '转股';
  /** Under which it is ordered. */
  orderCode: string;
  price: unknown;
  begin: string;
  end: string;
}

/** `held`: only those that the user holds, by their numbers. */
export function putOptions(rows: readonly TradeRow[], held?: ReadonlySet<string>): PutOption[] {
  return rows.flatMap(({ stkid: given, type, hszgcode, price, begindate, enddate }) => {
    const stkid = textOf(given);
    if (held && !held.has(stkid)) return [];
    const { market = '', stkcode = stkid } = parseStkid(stkid) ?? {};
    const kind = textOf(type) === '1' ? '回售' : '转股';
    // the exchange stands behind the code
    const orderCode = textOf(hszgcode).slice(0, -2);
    return [{ stkid, market, code: stkcode, kind, orderCode, price, begin: textOf(begindate), end: textOf(enddate) }];
  });
}
