import { type ImportDescription, type ImportOutcome, TIMED_OUT, type TradeRow, textOf } from '@ob/trade';
import type { Dictionaries } from '../../common/dictionaries';
import { getByteLength } from './form-box';
import { type ActionAnswer, refusalOf } from './universal-query';

// Records of a file for a function that the firm names. Its description has one row for each column.

export interface ImportSettings extends TradeRow {
  readonly caption?: string;
  /** The function that takes a record, and what each of them is sent with. */
  readonly callid?: unknown;
  readonly defaultparams?: string;
}

/** A code, or what it is called. */
const codeOf = (dictitem: unknown, text: string, dicts: Dictionaries): string | undefined => {
  const entries = dicts.getDict(dictitem);
  const found =
    entries.find(({ subitem }) => subitem === text) ?? entries.find(({ subitemname }) => subitemname === text);
  return found?.subitem;
};

/** "action=A;status=0" */
const paramsIn = (text: unknown): TradeRow =>
  Object.fromEntries(
    textOf(text)
      .split(';')
      .filter(Boolean)
      .map((part) => [part.slice(0, part.indexOf('=')).trim(), part.slice(part.indexOf('=') + 1).trim()]),
  );

export function importOf(
  name: string,
  settings: ImportSettings,
  fields: readonly TradeRow[],
  { dicts, call }: { dicts: Dictionaries; call(funcid: number, params: TradeRow): Promise<ActionAnswer> },
): ImportDescription {
  const columns = fields.map((field) => ({
    ...{ title: textOf(field['fieldname']), label: textOf(field['displayname']) || textOf(field['fieldname']) },
    isRequired: textOf(field['allownull']) === '0',
    dictitem: textOf(field['dictitem']),
    most: Number(field['datalen'] || 0),
  }));
  const faultOf = (row: TradeRow): string => {
    for (const { title, label, dictitem, most } of columns) {
      const text = textOf(row[title]);
      if (!text) continue;
      if (dictitem && codeOf(dictitem, text, dicts) === undefined) return `${label}“${text}”不存在`;
      const length = getByteLength(text);
      if (most && length > most) return `[${label}]长度${length}超过限制长度(最大为${most})`;
    }
    return '';
  };
  return {
    ...{ name, columns, checks: [faultOf] },
    async send(rows, heard) {
      const outcomes: ImportOutcome[] = [];
      // one after the other: what the firm refuses says why
      for (const row of rows) {
        const values = columns.map(({ title, dictitem }) => {
          const text = textOf(row[title]);
          return [title, dictitem && text ? codeOf(dictitem, text, dicts) : text];
        });
        const params = { ...paramsIn(settings.defaultparams), ...Object.fromEntries(values) };
        const answer = await call(Number(settings.callid), params);
        const state = answer.errcode === 0 ? 'done' : answer.errcode === TIMED_OUT ? 'unknown' : 'refused';
        const outcome = { row, state, reason: refusalOf(answer) };
        outcomes.push(outcome);
        heard?.([outcome]);
      }
      return outcomes;
    },
  };
}
