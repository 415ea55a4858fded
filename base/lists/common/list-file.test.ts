/*
 * Runs withGroups over two pages made by hand and compares the name and qty of the returned rows,
 * in order.
 */
import { expect, test } from 'vitest';
import type { TradeRow } from '../../core/common/trade/row';
import type { ListDescription } from './list';
import { withGroups } from './list-file';

test('a file has the row of each group before its members, with the sums of all of them', async () => {
  const list = {
    ...{ columns: [{ title: 'qty' }, { title: 'name' }], values: { name: (row: TradeRow) => `第${row['no']}行` } },
    group: (row: TradeRow) => ({ group: true, id: String(row['account']) }),
    sums: { qty: (row: TradeRow) => row['qty'] },
    groupValues: ([first]: readonly TradeRow[], { qty }: TradeRow) => ({ name: first?.['account'], qty }),
  } as unknown as ListDescription;
  // as they come page by page: a group may go on in the next one
  async function* pages() {
    yield [
      { no: 1, account: '甲', qty: 0.1 },
      { no: 2, account: '乙', qty: 5 },
    ];
    // This row belongs to the group begun on the first page, so it must come before 乙. Its qty is
    // text: the sum must still be exactly 0.3, while the row itself keeps '0.2'.
    yield [{ no: 3, account: '甲', qty: '0.2' }];
  }
  const rows = await withGroups(list, pages());
  expect(rows.map(({ name, qty }) => [name, qty])).toEqual([
    ['甲', 0.3],
    ['第1行', 0.1],
    ['第3行', '0.2'],
    ['乙', 5],
    ['第2行', 5],
  ]);
});
