import { ADMIN_PAGE_LBM, textOf } from '@ob/trade';
import { Button, ShowMessageBox } from '@ob/ui';
import { useRef } from 'react';
import type { PagedGridHandle } from '../../forms/page/paged-grid';
import { openAdminDialog } from '../../page/admin-dialog';
import { dictionaries, PBACacheStore } from '../../page/admin-host';
import { ReadGrid, useReadList } from '../../page/read-list';
import { askRows } from '../../page/requests';
import { MenuTemplateEditDialog } from './menu-template-dialog';
import type { RecordAction } from './role-edit-dialog';

const headers = [
  { title: 'org', label: '所属机构', width: 220 },
  { title: 'menumodelname', label: '模板名称', width: 260 },
  { title: 'type', label: '模板类型', width: 160 },
];
const titles = { add: '新增菜单模板', modify: '修改菜单模板', delete: '删除菜单模板' } as const;

export default function MenuTemplatesPage() {
  const grid = useRef<PagedGridHandle>(null);
  const list = useReadList(async () => {
    await PBACacheStore.getCacheConfigData(['@org']);
    return askRows(ADMIN_PAGE_LBM.QUERY_MENU_TEMPLATES);
  });
  const { all, again } = list;
  const shown = all?.map((row) => ({
    ...{ ...row, kid: textOf(row['menumodelid']), type: dictionaries.getDictSubItemName('11011', row['modeltype']) },
    org: `${textOf(row['orgid'])} - ${dictionaries.getDictSubItemName('@org', row['orgid'])}`,
  }));
  const edit = (action: RecordAction) => {
    const at = grid.current?.getFocusRow()?.index;
    const menuInfo =
      action === 'add' || at === undefined
        ? undefined
        : all?.find((row) => textOf(row['menumodelid']) === grid.current?.getFocusRow()?.kid);
    if (action !== 'add' && !menuInfo) return ShowMessageBox('提示', '请先选中一条数据!');
    const props = { action, menuInfo };
    openAdminDialog({
      title: titles[action],
      Dialog: MenuTemplateEditDialog,
      props,
      doAction: async () => again(),
      width: 400,
    });
  };
  return (
    <div className="universal-query">
      <div className="universal-page">
        <div className="universal-actions">
          <Button className="bg-green" onClick={() => edit('add')}>
            新增
          </Button>
          <Button className="bg-blue" onClick={() => edit('modify')}>
            修改
          </Button>
          <Button className="bg-red" onClick={() => edit('delete')}>
            删除
          </Button>
        </div>
        <ReadGrid
          ref={grid}
          list={list}
          keyId="MenuTemplates"
          headers={headers}
          data={shown}
          gridProps={{ onDblClick: () => edit('modify') }}
        />
      </div>
    </div>
  );
}
