import { type TradeRow, textOf } from '@ob/trade';
import type { LbminField } from './definitions';

// Looking for a text among the rows of a grid.

const matches: Readonly<Record<string, (text: string, wanted: string) => boolean>> = {
  '0': (text, wanted) => text.includes(wanted),
  '1': (text, wanted) => text === wanted,
  '2': (text, wanted) => text.startsWith(wanted),
  '3': (text, wanted) => text.endsWith(wanted),
};

/** What is asked, as a form of its own; the first column is meant unless another is chosen. */
export function findFields(headers: readonly { title: string; label: string; hide?: boolean }[]): LbminField[] {
  const columns = headers.filter(({ hide }) => !hide);
  const whole = { begincol: 1, endcol: 2 };
  const onlyNames = { fe_onlyShowName: true, nullable: false };
  const choice = { ctrltype: '4', paramtype: 'S' };
  return [
    {
      paramname: 'keyword',
      caption: '查找内容',
      ctrltype: '0',
      beginrow: 1,
      ...whole,
      ctrlstyles: { nullable: false },
    },
    {
      ...{ paramname: 'fieldName', caption: '范围', ...choice, beginrow: 2, ...whole, ctrlstyles: onlyNames },
      dictitem: columns.map(({ title, label }) => `${title}|${label}`).join(';'),
      defaultvalue: columns[0]?.title ?? '',
    },
    {
      ...{ paramname: 'matchType', caption: '方式', ...choice, beginrow: 3, begincol: 1, ctrlstyles: onlyNames },
      ...{ dictitem: '0|包含匹配; 1|全字匹配;2|前缀匹配;3|后缀匹配', defaultvalue: '0' },
    },
    { paramname: 'caseSensitive', caption: '大小写敏感', ctrltype: '6', beginrow: 3, begincol: 2, defaultvalue: '0' },
    {
      ...{ paramname: 'direction', caption: '方向', ...choice, beginrow: 4, begincol: 1, ctrlstyles: onlyNames },
      ...{ dictitem: '0|向上;1|向下;2|全部', defaultvalue: '2' },
    },
    { paramname: 'fromViewData', caption: '格式化匹配', ctrltype: '6', beginrow: 4, begincol: 2, defaultvalue: '1' },
  ];
}

/**
 * The place of the next row that fits, -1 when there is none. Upwards and downwards from the row with the focus; in all rows it
 * begins anew behind the last one.
 */
export function findRow(
  rows: readonly TradeRow[],
  question: TradeRow,
  from: number,
  viewOf: (row: TradeRow) => TradeRow,
): number {
  const { keyword, fieldName, matchType, caseSensitive, direction, fromViewData } = question;
  const plain = (value: unknown) => (textOf(caseSensitive) === '1' ? textOf(value) : textOf(value).toLowerCase());
  const fits = matches[textOf(matchType)] ?? matches['0']!;
  const isFound = (row: TradeRow | undefined) => {
    if (!row) return false;
    const shown = textOf(fromViewData) === '1' ? viewOf(row) : row;
    return fits(plain(shown[textOf(fieldName)]), plain(keyword));
  };
  const step = textOf(direction) === '0' ? -1 : 1;
  const count = textOf(direction) === '2' ? rows.length : step > 0 ? rows.length - from - 1 : from;
  for (let steps = 1; steps <= count; steps++) {
    const at = (from + step * steps + rows.length) % rows.length;
    if (isFound(rows[at])) return at;
  }
  return -1;
}
