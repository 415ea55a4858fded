import type { MenuPageProps } from '@ob/renderer';
import { ADMIN_PAGE_LBM, type TradeRow, textOf } from '@ob/trade';
import { Button, Empty, ResizePanel, ShowMessageBox, Veil } from '@ob/ui';
import { useEffect, useRef, useState } from 'react';
import type { SelectOption } from '../../forms/common/definitions';
import { fieldOf } from '../../forms/common/written-field';
import { ConfigableFormBox } from '../../forms/page/configable-form-box';
import { EntryTree } from '../../forms/page/entry-tree';
import { PagedGrid, type PagedGridHandle } from '../../forms/page/paged-grid';
import { getPDC, updatePDC } from '../../page/admin-host';
import { changeRecord } from '../../page/change-record';
import { useRows } from '../../page/use-rows';
import { dictionariesOf } from '../common/dictionary-tree';

const GROUPS = '22';
const PAGE = 'dictManager';
const required = { allownull: '0' } as const;
const group = fieldOf('dictgroupid', '字典分组', {
  ...{ dictitem: GROUPS, ctrlstyle: 'topitemtext=0|全部' },
  getSelectOptions: (options: readonly SelectOption[]) =>
    options.toSorted((one, other) => Number(one.value) - Number(other.value)),
});
const columns = [
  { title: 'dictitem', label: '字典条目', width: 140 },
  { title: 'subitemname', label: '字典条目名称', width: 320 },
  { title: 'subitem', label: '字典子项', width: 140 },
];
const entryFields = [fieldOf('subitemname', '字典条目名称', required)];

/** What codes are called: the firm's dictionaries, and the entries of one. */
export default function DictManager(_page: MenuPageProps) {
  const { rows, isLoading, fault, ask } = useRows(ADMIN_PAGE_LBM.QUERY_DICT_INFO);
  const [groupid, setGroupid] = useState<unknown>(getPDC(PAGE)?.['dictgroupid'] ?? 0);
  const [chosen, setChosen] = useState('');
  const grid = useRef<PagedGridHandle>(null);
  const load = () => ask({ dictitem: 0 });
  useEffect(() => void ask({ dictitem: 0 }), [ask]);

  const all = dictionariesOf(rows, groupid);
  const current = all.find(({ dictitem }) => dictitem === chosen) ?? all[0];

  async function handle(operation: 'modify' | 'delete' | 'addItem' | 'modifyItem' | 'deleteItem'): Promise<void> {
    if (!current) return void ShowMessageBox('提示', '请先选择一个字典');
    const { dictitem, title, record } = current;
    const isOfEntry = operation === 'modifyItem' || operation === 'deleteItem';
    const entry = isOfEntry ? grid.current?.getFocusRow(true)?.row : undefined;
    if (isOfEntry && !entry) return;
    const params = { dictitem, version: record['version'], ...(entry && { subitem: entry['subitem'] }) };
    const changes = {
      modify: {
        title: '修改字典',
        action: 'U',
        row: record,
        fields: [fieldOf('itemname', '字典名称', required), { ...group, ...required, ctrlstyle: '' }],
      },
      delete: { title: '删除字典', action: 'D', subject: title },
      addItem: {
        title: '增加条目',
        action: 'A',
        fields: [fieldOf('subitem', '字典子项', { ...required, datalen: 20 }), ...entryFields],
      },
      modifyItem: { title: '修改条目', action: 'U', row: entry, fields: entryFields },
      deleteItem: {
        title: '删除条目',
        action: 'D',
        subject: `${title} ${textOf(entry?.['subitem'])} ${textOf(entry?.['subitemname'])}`,
      },
    } as const;
    await changeRecord({ ...changes[operation], params, funcid: ADMIN_PAGE_LBM.DICT_MODIFY });
    await load();
  }

  return (
    <div className="universal-query">
      <ResizePanel width={300} minWidth={220} maxWidth={560} className="universal-tree with-actions">
        <h3>字典列表</h3>
        <ConfigableFormBox
          className="search-box"
          keyId="dictGroups"
          lbmin={[group]}
          actiontype="1"
          isShowBtn
          isLoading={isLoading}
          initFormData={{ dictgroupid: textOf(groupid) }}
          onBtnClick={(params) => {
            updatePDC(PAGE, params);
            setGroupid(params['dictgroupid']);
            setChosen('');
            return load();
          }}
        />
        <Veil loading={isLoading} stale={fault && `刷新失败，内容可能已过时：${fault}`}>
          {all.length ? (
            <EntryTree
              label="字典列表"
              useSearch
              entries={all.map(({ dictitem, title }) => ({ key: dictitem, title }))}
              value={current?.dictitem ?? ''}
              onPick={setChosen}
            />
          ) : (
            <Empty title="没有符合的字典" />
          )}
        </Veil>
        <footer className="page-actions">
          <Button disabled={isLoading} onClick={() => void load()}>
            刷新
          </Button>
          <Button className="bg-blue" disabled={isLoading} onClick={() => void handle('modify')}>
            修改
          </Button>
          <Button className="bg-red" disabled={isLoading} onClick={() => void handle('delete')}>
            删除
          </Button>
        </footer>
      </ResizePanel>
      <div className="universal-page">
        <PagedGrid
          ref={grid}
          keyId={PAGE}
          headers={columns}
          data={(current?.entries ?? []).map((row): TradeRow => ({ ...row, kid: `${textOf(row['subitem'])}` }))}
          autoHidePagination
          emptyTip="该字典没有条目"
          gridConfig={{
            useRaw: true,
            cssClassForCell: ({ label }) => (label === 'subitemname' ? 'text-left' : 'text-right'),
          }}
          gridProps={{ onDblClick: () => void handle('modifyItem') }}
        />
        <footer className="page-actions">
          <Button className="bg-blue" disabled={isLoading} onClick={() => void handle('addItem')}>
            增加条目
          </Button>
          <Button className="bg-blue" disabled={isLoading} onClick={() => void handle('modifyItem')}>
            修改条目
          </Button>
          <Button className="bg-red" disabled={isLoading} onClick={() => void handle('deleteItem')}>
            删除条目
          </Button>
        </footer>
      </div>
    </div>
  );
}
