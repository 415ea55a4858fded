import {
  div,
  type ImportDescription,
  type ImportOutcome,
  mul,
  readDay,
  splitList,
  TIMED_OUT,
  type TradeRow,
  textOf,
} from '@ob/trade';
import type { Dictionaries } from '../../common/dictionaries';
import type { LbminField } from './definitions';
import { getByteLength, isNumeric, missing, toNonExponential } from './form-box';
import { type ActionAnswer, refusalOf } from './universal-query';

// Records of a file for a function that the firm names. Its description has one row for each column.

export interface ImportSettings extends TradeRow {
  readonly caption?: string;
  /** The function that takes a record, and what each of them is sent with. */
  readonly callid?: unknown;
  readonly defaultparams?: string;
}

/** A code, or what it is called, unless others are called the same. Or what is wrong with it. */
function codeOf(dictitem: string, text: string, dicts: Dictionaries): { value: string } | string {
  if (dicts.entryOf(dictitem, text)) return { value: text };
  const named = dicts.getDict(dictitem).filter(({ subitemname }) => subitemname === text);
  const [value, ...others] = new Set(named.map(({ subitem }) => subitem));
  if (others.length) return `有多个（${[value, ...others].slice(0, 3).join('、')}），请填写代码`;
  return value === undefined ? '不存在' : { value };
}

/** Several of them, as lists say them and forms send them. */
function codesOf(dictitem: string, text: string, dicts: Dictionaries): { value: string } | string {
  const codes: string[] = [];
  for (const part of splitList(text.replaceAll('，', ','))) {
    const found = codeOf(dictitem, part.trim(), dicts);
    if (typeof found === 'string') return `中的“${part.trim()}”${found}`;
    codes.push(found.value);
  }
  return { value: codes.toSorted((one, other) => one.localeCompare(other)).join() };
}

/** "action=A;status=0" */
const paramsIn = (text: unknown): TradeRow =>
  Object.fromEntries(
    textOf(text)
      .split(';')
      .filter(Boolean)
      .map((part) => [part.slice(0, part.indexOf('=')).trim(), part.slice(part.indexOf('=') + 1).trim()]),
  );

/** A cell as the firm stores it, or what is wrong with it. "5.00%" is 0.05, as lists and their exports say it. */
function stored(text: string, { ctrltype, ctrlstyles = {}, ...field }: LbminField): { value: string } | string {
  if (ctrltype === 'b') {
    const day = readDay(text, '');
    return day ? { value: day } : '不是有效日期';
  }
  if (!isNumeric(field)) return { value: text };
  const [, digits, percent] =
    /^(-?(?:\d+|\d{1,3}(?:,\d{3})+)(?:\.\d+)?)\s*(%?)$/.exec(text.normalize('NFKC').trim()) ?? [];
  const scale = Number(ctrlstyles['scale'] || 0);
  if (digits === undefined || (percent && !scale)) return '不是有效数字';
  const plain = digits.replaceAll(',', '');
  const value = toNonExponential(percent ? div(plain, 100) : plain);
  if (field.paramtype === 'I' && !Number.isInteger(Number(value))) return '不是整数';
  const shown = Number(scale ? mul(value, 10 ** scale) : value);
  const unit = percent || '';
  if (Number(ctrlstyles['max']) && shown > Number(ctrlstyles['max'])) return `大于${textOf(ctrlstyles['max'])}${unit}`;
  if (textOf(ctrlstyles['min']) && shown < Number(ctrlstyles['min'])) return `小于${textOf(ctrlstyles['min'])}${unit}`;
  // a 5 below "%" is meant as five of a hundred, and would be five hundred where the firm keeps fractions
  if (scale && !percent && textOf(ctrlstyles['suffixmsg'] ?? field['suffixmsg']) === '%' && shown > 100)
    return `没有百分号，请写成“${digits}%”`;
  return { value };
}

export interface ImportHost {
  readonly dicts: Dictionaries;
  /** What the same function is given by the page's own form. */
  readonly inputs: readonly LbminField[];
  /** Nobody waits for it any more: what hasn't gone out stays. */
  isLeft(): boolean;
  call(funcid: number, params: TradeRow): Promise<ActionAnswer>;
}

export function importOf(
  name: string,
  settings: ImportSettings,
  fields: readonly TradeRow[],
  { dicts, inputs, isLeft, call }: ImportHost,
): ImportDescription {
  const columns = fields.map((field) => ({
    ...{ title: textOf(field['fieldname']), label: textOf(field['displayname']) || textOf(field['fieldname']) },
    isRequired: textOf(field['allownull']) === '0',
    dictitem: textOf(field['dictitem']) === '0' ? '' : textOf(field['dictitem']),
    most: Number(field['datalen'] || 0),
    input: inputs.find(({ paramname }) => paramname === textOf(field['fieldname'])),
  }));
  const read = ({ dictitem, input }: (typeof columns)[number], text: string): { value: string } | string => {
    if (dictitem) return (input?.ctrltype === '5' ? codesOf : codeOf)(dictitem, text, dicts);
    return input ? stored(text, input) : { value: text };
  };
  const faultOf = (row: TradeRow): string => {
    for (const column of columns) {
      const { title, label, most } = column;
      const text = textOf(row[title]);
      if (!text) continue;
      const found = read(column, text);
      if (typeof found === 'string') return `${label}“${text}”${found}`;
      const length = getByteLength(found.value);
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
        if (isLeft()) {
          outcomes.push({ row, state: 'kept', reason: '未发送' });
          continue;
        }
        const values = columns.map((column) => {
          const { title, input } = column;
          const text = textOf(row[title]);
          if (!text) return [title, input ? missing(input) : text];
          const found = read(column, text);
          return [title, typeof found === 'string' ? text : found.value];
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
