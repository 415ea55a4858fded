import { isRecord, numberOf, type TradeRow, textOf } from '../../../base/core/common/trade/row';
import { versionFault } from './versions';

// What ETF arbitrage costs the clients of an organisation: for each kind of fee a common rate, and ETFs with their own.

const kinds = [
  { feeid: '1', feename: '二级市场交易费', min: 5, rate: 0.03 },
  { feeid: '2', feename: '申购赎回费', min: 10, rate: 0.5 },
];

interface Fees {
  version: number;
  named: TradeRow[];
}

export class EtfFees {
  private readonly fees = new Map<string, Fees>();

  constructor(
    private readonly organisations: () => readonly TradeRow[],
    private readonly isFund: (market: string, stkcode: string) => boolean,
  ) {}

  sets(orgid: string): TradeRow[][] {
    const rows = kinds.map((kind) => ({ ...kind, version: this.of(orgid, kind.feeid).version }));
    return [rows, kinds.flatMap(({ feeid }) => this.of(orgid, feeid).named.map((row) => ({ feeid, ...row })))];
  }

  /** All that are named, in place of those before. Answers why it isn't done. */
  change(params: TradeRow): string {
    const [orgid, feeid] = [textOf(params['orgid']), textOf(params['feeid'])];
    if (!this.organisations().some((one) => textOf(one['orgid']) === orgid)) return `机构不存在：${orgid}`;
    const kind = kinds.find((one) => one.feeid === feeid);
    if (!kind) return `费用不存在：${feeid}`;
    const fees = this.of(orgid, feeid);
    const stale = versionFault(fees, params, kind.feename);
    if (stale) return stale;
    const { etf_list } = params;
    if (!Array.isArray(etf_list)) return 'etf_list有误';
    const named = etf_list.filter(isRecord).map((row) => {
      const [market, stkcode] = [textOf(row['market']), textOf(row['stkcode'])];
      return { market, stkcode, min: numberOf(row['min']), rate: numberOf(row['rate']) };
    });
    const wrong = named.find(
      ({ market, stkcode, min, rate }) => !this.isFund(market, stkcode) || !(min >= 0) || !(rate >= 0),
    );
    if (wrong) return `ETF费率有误：${wrong.stkcode}`;
    Object.assign(fees, { named, version: fees.version + 1 });
    return '';
  }

  private of(orgid: string, feeid: string): Fees {
    const key = `${orgid}:${feeid}`;
    const known = this.fees.get(key) ?? { version: 1, named: [] };
    this.fees.set(key, known);
    return known;
  }
}
