import type { RowOutcome, TradeRow } from '@ob/trade';
import { splitList, textOf } from '@ob/trade';
import type { LbminField } from '../../forms/common/definitions';

// Settings that are made once, as a template, and applied to many records: users, or accounts.

export interface Batch {
  readonly keyId: string;
  /** What a record is: "用户". */
  readonly subject: string;
  /** The column by which one is known. */
  readonly key: string;
  readonly templateTitle: string;
  /** Whose log lines these are. */
  readonly logTag: string;
  readonly queryInterface: number;
  readonly modifyInterface: number;
  /** The firm takes so many of these in one question. */
  readonly limit: { readonly field: string; readonly most: number; readonly refusal: string };
  /** What can be set. What is left empty stays as it is. */
  readonly template: readonly LbminField[];
}

/** Why a question isn't sent, or ''. */
export const limitFault = ({ limit }: Pick<Batch, 'limit'>, params: TradeRow): string =>
  splitList(params[limit.field]).length > limit.most ? limit.refusal : '';

/** What the template sets. */
export const settingsOf = ({ template }: Pick<Batch, 'template'>, filled: TradeRow): TradeRow =>
  Object.fromEntries(
    template.flatMap(({ paramname }) => (textOf(filled[paramname]).trim() ? [[paramname, filled[paramname]]] : [])),
  );

export interface HttpAnswer {
  readonly errorCode: string;
  readonly errorMsg: string;
  readonly data?: unknown;
  /** What became of it is unknown. */
  readonly isLost?: boolean;
}

const rowsIn = (data: unknown): readonly TradeRow[] => (Array.isArray(data) ? data : []);

/** What became of each record. One that the firm doesn't speak of is unknown. */
export function outcomesOf({ key }: Pick<Batch, 'key'>, rows: readonly TradeRow[], answer: HttpAnswer): RowOutcome[] {
  const { errorCode, errorMsg, isLost, data } = answer;
  if (isLost) return rows.map((row) => ({ row, state: 'unknown', reason: errorMsg }));
  if (errorCode !== '0') return rows.map((row) => ({ row, state: 'refused', reason: errorMsg }));
  const told = new Map(rowsIn(data).map((one) => [textOf(one[key]), one]));
  return rows.map((row) => {
    const one = told.get(textOf(row[key]));
    if (!one) return { row, state: 'unknown', reason: '没有该条的结果' };
    // it may have a word for what is done, too, which is no reason to look at it
    if (textOf(one['errorCode']) === '0') return { row, state: 'done', reason: '' };
    return { row, state: 'refused', reason: textOf(one['errorMsg']) };
  });
}
