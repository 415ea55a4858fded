import { Emitter, isRecord, type TradeRow, textOf } from '@ob/trade';

// What is to be gained from ETFs now: the firm works it out for all its users and tells what has changed.

export interface EtfProfit extends TradeRow {
  readonly stkid: string;
  /** Orders that follow from it name it. */
  readonly sno: string;
  readonly validflag: string;
}

type ProfitField = 'premium_profit' | 'discount_profit' | 'diopv';
/** The flag is one digit, not a set of bits. */
const valid: Readonly<Record<ProfitField, string>> = {
  premium_profit: '2367',
  discount_profit: '4567',
  diopv: '123567',
};

/** Nothing for what isn't valid at the moment. */
export function profitValue(profit: TradeRow | undefined, field: ProfitField): unknown {
  const flag = textOf(profit?.['validflag']);
  return flag.length === 1 && valid[field].includes(flag) ? profit?.[field] : undefined;
}

export class EtfProfits {
  /** Since when nothing new can come, as the line to the firm is down. */
  oldSince: number | undefined;
  private readonly profits = new Map<string, EtfProfit>();
  private readonly changes = new Emitter<readonly string[]>();
  private readonly states = new Emitter<void>();
  readonly onStateChange = this.states.event;
  /** With the `stkid` of each that has changed. */
  readonly onUpdate = this.changes.event;

  /** What is known stays, and is old until the line is there again. */
  setLost(at: number | undefined): void {
    if ((at === undefined) === (this.oldSince === undefined)) return;
    this.oldSince = at;
    this.states.fire();
  }

  /** Those that are told, of which there may be one. The others stay. */
  update(told: unknown): void {
    const rows = [told].flat().filter(isRecord) as EtfProfit[];
    for (const row of rows) this.profits.set(textOf(row.stkid), row);
    if (rows.length) this.changes.fire(rows.map(({ stkid }) => textOf(stkid)));
  }

  /** What was to be gained yesterday isn't any more, though nothing new has come yet. */
  beginDay(): void {
    const known = [...this.profits.keys()];
    this.profits.clear();
    if (known.length) this.changes.fire(known);
  }

  of(stkid: string | undefined): EtfProfit | undefined {
    return stkid ? this.profits.get(stkid) : undefined;
  }
}
