/*
 * Turns the firm's column descriptions into grid columns, and a raw value of a row into what its
 * cell says. An "@" entry may settle the cell at once; otherwise the value is read, made a number
 * where that is exact, named by its dictionary, scaled, perhaps replaced through a selector, and
 * formatted last. Emptiness is judged before all that, so an empty cell is neither named, scaled
 * nor formatted, but can still get a value through the selector.
 */
import {
  formartDate,
  formatIntToTime,
  formatMoneyDefault,
  type GridColumn,
  mul,
  type TradeRow,
  textOf,
} from '@ob/trade';
import type { Dictionaries } from '../../common/dictionaries';
import type { LbmoutField } from './definitions';

const numbers = ['I', 'F', 'L'];
const typeOf = ({ datatype = '' }: LbmoutField) =>
  datatype === 'C' ? 'money' : numbers.includes(datatype) ? 'number' : 'string';
/** Pixels of a character of `displaywidth`, of one of the caption, and the least. */
const width = { character: 8, caption: 25, least: 90 };

/** The columns that an answer of the firm is shown in. */
export const getTableColumns = (fields: readonly LbmoutField[] | undefined): GridColumn[] =>
  (fields ?? []).map((field) => ({
    ...{ title: field.fieldname, label: textOf(field.displayname) || field.fieldname, dataType: typeOf(field) },
    sortable: Number(field['redundant']) !== 1,
    ...(textOf(field['visible']) === '0' && { hide: true }),
    ...(Number(field['displaywidth']) > 0 && {
      width: Math.max(
        Number(field['displaywidth']) * width.character,
        textOf(field.displayname).length * width.caption,
        width.least,
      ),
    }),
  }));

/** What a cell says. "@" stands for all where something is chosen. */
export function transValueByLbmout(row: TradeRow, field: LbmoutField, dicts: Dictionaries): unknown {
  const dictitem = textOf(field['dictitem']);
  if (dictitem === '@if') return row[field.fieldname] === 0 ? '是' : '否';
  if (dictitem.startsWith('@')) {
    const found = dicts.lookUp(dictitem, row, field.fieldname);
    if (found !== undefined && found !== '') return found;
  }
  // What stands between "#" and the next "|" names the column to read instead: "a#b|c" reads
  // row.b.
  const other = /#([^|]+)/.exec(dictitem)?.[1];
  let value = row[other ?? field.fieldname];
  if (value === '@' && dictitem) return '全部';
  const isEmpty = value === undefined || value === null || value === '';
  // longer ones are no amounts but names, and would lose their last figures
  const isExact = Math.abs(Number(value)) <= Number.MAX_SAFE_INTEGER || Number.isNaN(Number(value));
  if (!isEmpty && isExact && numbers.includes(field.datatype ?? '')) value = Number(value);
  if (!isEmpty && dictitem && dictitem !== '0') {
    value = /,/.test(textOf(value)) ? dicts.getMultiSubItemName(dictitem, value) : nameOr(dicts, dictitem, value);
  }
  if (dictitem.startsWith('@user') && Number(value) === 0) return '';
  const scale = Number(field['scale']);
  // A scale of 2 makes 0.05 into 5. This comes after the naming, so a name that is no number is
  // left alone.
  if (scale && !isEmpty && Number.isFinite(Number(value))) value = mul(value as number, 10 ** scale);
  // It reads the row afresh, so a rule that fits overrides the naming and scaling above; undefined
  // keeps their result.
  value = bySelector(row, textOf(field['valuelist']), dicts) ?? value;
  return isEmpty ? (value ?? '') : written(value, field);
}

const nameOr = (dicts: Dictionaries, dictitem: unknown, value: unknown): unknown =>
  dicts.getDictSubItemName(dictitem, value) || value;

/** "…@.value@selector=1|10012#2|10013": another field says in which dictionary a value stands. */
function bySelector(row: TradeRow, valuelist: string, dicts: Dictionaries): unknown {
  const at = valuelist.indexOf('=');
  // Without "=" the slice is empty, both names stay '' and no rule applies.
  const [, valueField = '', selector = ''] = valuelist.slice(0, Math.max(at, 0)).split('@');
  if (!valueField || !selector) return undefined;
  const pairs = valuelist.slice(at + 1).split('#');
  // In the example above, a selector of 2 finds the pair 2|10013, so row.value is looked up in
  // dictionary 10013; slice(1) drops the dot before the name.
  const [, dictitem] = pairs.map((pair) => pair.split('|')).find(([one]) => one === textOf(row[selector])) ?? [];
  return dictitem && nameOr(dicts, dictitem, row[valueField.slice(1)]);
}

function written(value: unknown, field: LbmoutField): unknown {
  const format = textOf(field['displayformat']);
  const text = textOf(value);
  // 93005 is padded to 093005, so that hours before ten have two digits, too.
  if (format === 'HMS' || format === '00:00:00') return formatIntToTime(text.padStart(6, '0'), false);
  if (format === 'Y-M-D' || format === '0000-00-00') return asDay(text, '-');
  if (format === 'YMD') return asDay(text, '/');
  // "#,##0.00%" gives the zeros "00" and the sign "%": two decimals with the sign behind. Nothing
  // is multiplied here; that is left to the scale.
  const [, zeros, percent] = /#,##0\.(0+)(%?)/.exec(format) ?? [];
  if (zeros) return Number.isFinite(Number(value)) ? formatMoneyDefault(value, zeros.length) + percent : value;
  const isFraction = !format && field.datatype === 'F' && Number.isFinite(Number(value));
  return isFraction ? formatMoneyDefault(value, Number(field['declen']) || 0) : value;
}

/** What is no day stays as it is, but for the firm's 0. */
const asDay = (text: string, separator: string): string =>
  /^\d{8}$/.test(text) ? formartDate(text, separator) : text === '0' ? '' : text;
