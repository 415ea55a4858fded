import { type Ask, marketType, PB_LBM, precisionOf, processLog, type TradeRow, textOf } from '@ob/trade';

/** The smallest step of a price on a fixed-income platform, with its decimals. */
export interface PriceUnit extends TradeRow {
  priceunit: unknown;
  precision: number;
}

const standard: PriceUnit = { priceunit: 0.001, precision: 3 };
/** By market, then by trading type; "@" is any other. */
const defaults: Readonly<Record<string, Readonly<Record<string, PriceUnit>>>> = {
  [marketType.sh]: { '@': standard },
  [marketType.sz]: { '@': standard },
};

/** Asked once a day for each bond and way of trading it. */
export class PriceUnits {
  private readonly known = new Map<string, PriceUnit>();

  constructor(private readonly ask: Ask) {}

  /** Another day has begun. */
  forget(): void {
    this.known.clear();
  }

  defaultOf(market: string, tradingtype: string): PriceUnit {
    return defaults[market]?.[tradingtype] ?? defaults[market]?.['@'] ?? standard;
  }

  /** The market's usual one when the firm doesn't say. */
  async getFixedIncomePriceUnit(market: string, stkcode: string, tradingtype: string): Promise<PriceUnit> {
    const units = await this.getBondTradeInfo(market, [stkcode], tradingtype);
    return units.get(`${market}:${stkcode}:${tradingtype}`) ?? this.defaultOf(market, tradingtype);
  }

  /** By market, code and trading type joined by ":". Those that the firm doesn't tell are not in it. */
  async getBondTradeInfo(
    market: string,
    codes: readonly string[],
    tradingtype: string,
  ): Promise<Map<string, PriceUnit>> {
    const keyOf = (stkcode: unknown) => `${market}:${stkcode}:${tradingtype}`;
    if (!market || !tradingtype)
      return new Map(codes.map((code) => [keyOf(code), this.defaultOf(market, tradingtype)]));
    const missing = codes.filter((code) => code && !this.known.has(keyOf(code)));
    if (missing.length) {
      const params = { market, stkcode: missing.join(), tradingtype };
      const { errcode, errmsg, data } = await this.ask(PB_LBM.QUERY_FIXEDINCOME_PRICE_UNIT, params);
      if (errcode) processLog.warn('[getBondTradeInfo]', market, missing, errcode, errmsg);
      const [only, ...others] = missing;
      for (const row of data) {
        // whose it is, is clear where one was asked about
        const stkcode = textOf(row['stkcode']) || (others.length ? '' : only);
        if (!stkcode) continue;
        const unit = row['priceunit'] || this.defaultOf(market, tradingtype).priceunit;
        const precision = precisionOf(Number(unit));
        this.known.set(keyOf(stkcode), { ...row, priceunit: unit, precision });
      }
    }
    return new Map(
      codes.flatMap((code) => (this.known.has(keyOf(code)) ? [[keyOf(code), this.known.get(keyOf(code))!]] : [])),
    );
  }
}
