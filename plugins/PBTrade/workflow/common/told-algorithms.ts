import {
  PBDicts as F,
  type KeptDoubts,
  type LbmAnswer,
  OriParamValue,
  outcomesIn,
  TIMED_OUT,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { SentAnswers } from '../../rules/common/sent-answers';

const termsOf = (row: TradeRow | undefined) => `${textOf(row?.[F.FN_PARAMVALUESTK])} ${textOf(row?.[F.FN_INSTRPRICE])}`;

const keyOf = (row: TradeRow) => textOf(row[F.FN_KID]);
const OVERTAKEN = '上一次修改结果未知，可能在本次修改之后才生效，并取代本次的参数和价格。请先核对，确定仍要修改？';

/**
 * What algorithms were told last, for as long as their records don't say so: all parameters go out with each change, and who changes
 * one more right away would take back the one before. One that has no answer may do the same to the next.
 */
export class ToldAlgorithms {
  private readonly told = new Map<string, { readonly was: string; readonly now: TradeRow }>();
  private readonly sent: SentAnswers;
  /** What the records said when it left. */
  private readonly before = new Map<string, string>();

  /** `kept`: the next page knows what is unknown here, too. */
  constructor(
    private readonly record: (kid: string) => TradeRow | undefined,
    kept?: KeptDoubts,
  ) {
    this.sent = new SentAnswers(kept);
  }

  /** That one before it may be carried out only after the next change, and take its place; or ''. */
  doubtAbout(rows: readonly TradeRow[]): string {
    const isShown = (kid: string) => this.before.has(kid) && this.before.get(kid) !== termsOf(this.record(kid));
    const open = rows.filter((row) => !isShown(keyOf(row)));
    return this.sent.doubtAbout(open, keyOf, (sent) => (sent.some(Boolean) ? OVERTAKEN : '')).text;
  }

  /** It leaves: from now on nobody knows. */
  sending(rows: readonly TradeRow[], answering: Promise<readonly LbmAnswer[]>): void {
    for (const row of rows) this.before.set(keyOf(row), termsOf(this.record(keyOf(row))));
    const outcomes = answering.then(([answer]) => outcomesIn(rows, answer ?? { errcode: TIMED_OUT }));
    for (const [at, row] of rows.entries())
      this.sent.note(
        keyOf(row),
        '',
        outcomes.then((all) => all[at]!),
      );
  }

  /** These are about to be told something else. What it gives is called when the firm has taken it. */
  telling(rows: readonly TradeRow[], params: TradeRow, price?: number): () => void {
    const before = rows.map((row) => [keyOf(row), termsOf(row)] as const);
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
    return { ...row, ...this.told.get(keyOf(row))?.now };
  }
}
