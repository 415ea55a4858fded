import { Emitter } from '../../../core/common/lifecycle';

export interface Listed {
  readonly market: string;
  readonly stkcode: string;
}

/** The key under which everyone names a security: its market first. */
export function stockKey(market: string, stkcode: string): string {
  return `${market}:${stkcode}`;
}

/**
 * Records of securities by market and code, to be read without waiting. A security has one place here for as long as the
 * page lives, so `onChange` is all that a list needs which shows one that is still on its way.
 */
export class SecurityMap<T extends Listed> {
  private readonly markets = new Map<string, Map<string, T>>();
  private readonly changes = new Emitter<readonly T[]>();
  private count = 0;
  /** Rises with every change. */
  version = 0;

  /** The records that came, changed or went, all that came together in one go. */
  readonly onChange = this.changes.event;

  get size(): number {
    return this.count;
  }

  get(market: string, stkcode: string): T | undefined {
    return this.markets.get(market)?.get(stkcode);
  }

  has(market: string, stkcode: string): boolean {
    return this.get(market, stkcode) !== undefined;
  }

  /** A record without market or code is none. */
  put(records: readonly T[]): void {
    let market: string | undefined;
    let codes = new Map<string, T>();
    for (const record of records) {
      if (!record.market || !record.stkcode) continue;
      if (record.market !== market) {
        market = record.market;
        codes = this.markets.get(market) ?? new Map();
        this.markets.set(market, codes);
      }
      const before = codes.size;
      codes.set(record.stkcode, record);
      this.count += codes.size - before;
    }
    this.changed(records);
  }

  /** These are all there are now, or all of the market: what was here and isn't among them is no longer traded. */
  replace(records: readonly T[], market?: string): void {
    const listed = new Set(records.map((record) => stockKey(record.market, record.stkcode)));
    const before = market === undefined ? this.values() : this.ofMarket(market);
    for (const old of before) {
      if (!listed.has(stockKey(old.market, old.stkcode))) this.delete(old.market, old.stkcode);
    }
    this.put(records);
  }

  delete(market: string, stkcode: string): boolean {
    const record = this.get(market, stkcode);
    if (!record) return false;
    this.markets.get(market)?.delete(stkcode);
    this.count--;
    this.changed([record]);
    return true;
  }

  values(): T[] {
    return [...this.markets.values()].flatMap((codes) => [...codes.values()]);
  }

  ofMarket(market: string): T[] {
    return [...(this.markets.get(market)?.values() ?? [])];
  }

  private changed(records: readonly T[]): void {
    if (!records.length) return;
    this.version++;
    this.changes.fire(records);
  }
}
