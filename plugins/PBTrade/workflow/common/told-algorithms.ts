import { PBDicts as F, OriParamValue, type TradeRow, textOf } from '@ob/trade';

const termsOf = (row: TradeRow | undefined) => `${textOf(row?.[F.FN_PARAMVALUESTK])} ${textOf(row?.[F.FN_INSTRPRICE])}`;

/**
 * What algorithms were told last, for as long as their records don't say so: all parameters go out with each change, and who changes
 * one more right away would take back the one before.
 */
export class ToldAlgorithms {
  private readonly told = new Map<string, { readonly was: string; readonly now: TradeRow }>();

  constructor(private readonly record: (kid: string) => TradeRow | undefined) {}

  /** These are about to be told something else. What it gives is called when the firm has taken it. */
  telling(rows: readonly TradeRow[], params: TradeRow, price?: number): () => void {
    const before = rows.map((row) => [textOf(row[F.FN_KID]), termsOf(row)] as const);
    const now = {
      [F.FN_PARAMVALUESTK]: OriParamValue.setVal('{}', OriParamValue.Module.StkAlgoParam, params),
      ...(price && { [F.FN_INSTRPRICE]: price }),
    };
    return () => {
      for (const [kid, was] of before) if (termsOf(this.record(kid)) === was) this.told.set(kid, { was, now });
    };
  }

  /** Records have changed: what these say counts again. */
  heard(changed: Pick<ReadonlyMap<string, TradeRow>, 'get'>): void {
    for (const [kid, { was }] of this.told) {
      const record = changed.get(kid);
      if (record && termsOf(record) !== was) this.told.delete(kid);
    }
  }

  /** An instruction with what its algorithm goes by. */
  latest(row: TradeRow): TradeRow {
    return { ...row, ...this.told.get(textOf(row[F.FN_KID]))?.now };
  }
}
