/*
 * Builds an import list that already holds rows in different states and shows it between a
 * template upload area and the import tips. Five text rows are read into `ImportRows`, two of them
 * are sent, and the result is wrapped in a `ListPage` for the panel to display.
 */
import { useState } from 'react';
import { importFilters, importList } from '../../../../../base/imports/common/import-list';
import { type ImportDescription, ImportRows } from '../../../../../base/imports/common/import-rows';
import { FilterCatalog } from '../../../../../base/lists/common/filter-catalog';
import { ListPage } from '../../../../../base/lists/common/list-page';
import { ImportTips, ListPanel, UploadContent } from '../../../../../base/ui/page/ui-package';

export const title = '导入';

const spec: ImportDescription = {
  name: 'show',
  columns: [
    { label: '证券代码', title: 'stkcode', isRequired: true },
    { label: '买卖方向', title: 'side' },
    { label: '数量', title: 'qty', dataType: 'number', isRequired: true },
  ],
  checks: [({ qty }) => (Number(qty) % 100 ? '数量须为 100 的整数倍' : '')],
  // The outcome depends on the position within the batch sent, not on the row itself: the first is
  // done, the second refused, the third done.
  send: async (rows) =>
    rows.map((row, at) => ({ row, state: at % 2 ? 'refused' : 'done', reason: at % 2 ? '证券停牌，不能委托' : '' })),
};
const tips = [
  {
    description: '指令导入',
    data: [
      { 字段: '证券代码', 字段类型: '文本', 是否必填: '是', 字段说明: '6 位代码' },
      { 字段: '数量', 字段类型: '整数', 是否必填: '是', 字段说明: '100 的整数倍' },
    ],
  },
];

export default function Imports() {
  // The initializer function runs on mount and not on later renders, so rows are not read and sent
  // again.
  const [page] = useState(() => {
    const rows = new ImportRows(spec);
    // 150 breaks the check, as 150 % 100 is 50. The empty text passes it, because `Number('')` is
    // 0, but the column is required.
    const texts = ['200', '150', '', '300', '400'].map((qty, at) => ({
      证券代码: `60000${at}`,
      买卖方向: '买入',
      数量: qty,
    }));
    rows.read([{ name: '', headers: ['证券代码', '买卖方向', '数量'], rows: texts }]);
    // Needs the `read` above, which supplies the rows. Quantities 200 and 300 go out, and come
    // back done and refused. The call is not awaited, so the page can appear before the results.
    void rows.send([rows.rows[0]!, rows.rows[3]!]);
    return new ListPage(importList(rows), new FilterCatalog(importFilters));
  });
  return (
    <div style={{ display: 'flex', flexDirection: 'column', height: 460 }}>
      <UploadContent tipsConfig={{ title: '指令导入模板说明', configs: tips }} />
      <ListPanel page={page} />
      <ImportTips configs={tips} />
    </div>
  );
}
