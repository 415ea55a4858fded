/*
 * Shows the roles of one organisation, or the common ones, beside a tree, and opens the dialogs
 * that edit them and their rights. All roles are read at once, and picking a tree entry merely
 * filters them while rendering. The buttons for an existing role work on the grid's focused row.
 * After a dialog has acted, the list is read again, so grid, parent names and later dialogs use
 * the same data.
 */
import { ADMIN_PAGE_LBM, type TradeRow, textOf } from '@ob/trade';
import { Button, ResizePanel, ShowMessageBox } from '@ob/ui';
import { useRef, useState } from 'react';
import { EntryTree } from '../../forms/page/entry-tree';
import type { PagedGridHandle } from '../../forms/page/paged-grid';
import { openAdminDialog } from '../../page/admin-dialog';
import { dictionaries, PBACacheStore } from '../../page/admin-host';
import { ReadGrid, useReadList } from '../../page/read-list';
import { askRows } from '../../page/requests';
import { COMMON_ROLES } from '../common/roles';
import { RoleMenuRightDialog } from './menu-right-dialog';
import { RoleOrgRightDialog } from './organisation-rights';
import { type RecordAction, RoleEditDialog } from './role-edit-dialog';
import '../rights.css';

/**
 * `parent`, `userroletypes` and `sprights` are display texts made in `shown`. The raw fields they
 * come from stay in the row, because the dialogs need the codes.
 */
const headers = [
  { title: 'roleid', label: '角色代码', width: 110 },
  { title: 'rolename', label: '角色名称', width: 180 },
  { title: 'parent', label: '上级角色', width: 180 },
  { title: 'roledesc', label: '角色描述', width: 280 },
  { title: 'userroletypes', label: '其他属性', width: 160 },
  { title: 'sprights', label: '特殊权限', width: 220 },
];
const titles = { add: '新增角色', modify: '修改角色', delete: '删除角色' } as const;

/** Roles of each organisation, and those that all have. */
export default function RoleManagerPage() {
  const [currentKey, setCurrentKey] = useState(COMMON_ROLES);
  const grid = useRef<PagedGridHandle>(null);
  // The organisation dictionary is awaited before the roles are asked for, since the tree and the
  // grid are drawn from both. The role query takes the same parameters as the comparison in the
  // edit dialog.
  const list = useReadList(async () => {
    await PBACacheStore.getCacheConfigData(['@org']);
    return askRows(ADMIN_PAGE_LBM.QUERY_ROLES, { roleid: 0, userid: 0 });
  });
  const { all, again } = list;
  // Searches all roles, not just those shown, so a parent outside the picked entry is named too.
  // Ids are compared as texts, so 12 and '12' match.
  const nameOf = (roleid: unknown) =>
    textOf(all?.find((role) => textOf(role['roleid']) === textOf(roleid))?.['rolename']);
  // Filters and maps in one pass: an empty array drops the role. A role without an organisation
  // belongs to the common ones.
  const shown = (all ?? []).flatMap((role) => {
    if ((textOf(role['orgid']) || COMMON_ROLES) !== currentKey) return [];
    // '0' means no parent and is shown empty. If parent '12' isn't among the roles, the cell shows
    // '12' rather than nothing.
    const parent = textOf(role['parentroleid']);
    return {
      ...{ ...role, kid: textOf(role['roleid']), parent: parent === '0' ? '' : nameOf(parent) || parent },
      userroletypes: dictionaries.getMultiSubItemName('11014', role['userroletype']),
      sprights: dictionaries.getMultiSubItemName('50078', role['spright']),
    };
  });
  const tree = [
    { key: COMMON_ROLES, title: '公共角色' },
    ...dictionaries.getDict('@org').map(({ subitem: key, subitemname }) => ({ key, title: `${key} - ${subitemname}` })),
  ];
  const doAction = async () => again();
  // Tells the user to pick a row when none is focused; callers then only have to stop.
  const focused = (): TradeRow | undefined => {
    const roleInfo = grid.current?.getFocusRow()?.row;
    if (!roleInfo) ShowMessageBox('提示', '请先选中一条数据!');
    return roleInfo;
  };
  const edit = (action: RecordAction) => {
    const roleInfo = action === 'add' ? undefined : focused();
    if (action !== 'add' && !roleInfo) return;
    // Gets the unfiltered list, as the dialog offers parents for whichever organisation is chosen
    // in the form, not only for the entry picked here.
    const props = { action, roleInfo, currentKey, roleLists: all ?? [] };
    openAdminDialog({
      ...{ title: titles[action], Dialog: RoleEditDialog, props },
      // Also runs when the edit dialog refuses to save a role that was changed meanwhile, so the
      // list is refreshed in that case as well.
      async doAction() {
        // the new role's rights are what comes next, and no other is to get them
        if (action === 'add') grid.current?.show('');
        again();
      },
    });
  };
  // Both rights dialogs take just roleInfo besides the common dialog props, which is why the type
  // of one serves for the other.
  const open = (title: string, Dialog: typeof RoleMenuRightDialog) => {
    const roleInfo = focused();
    if (roleInfo) openAdminDialog({ title, Dialog, props: { roleInfo }, doAction });
  };
  return (
    <div className="universal-query">
      <ResizePanel width={200} minWidth={120} maxWidth={480} className="universal-tree">
        <EntryTree label="机构" entries={tree} value={currentKey} onPick={setCurrentKey} />
      </ResizePanel>
      <div className="universal-page">
        <div className="universal-actions">
          <Button className="bg-green" disabled={!all} onClick={() => edit('add')}>
            新增
          </Button>
          <Button className="bg-blue" onClick={() => edit('modify')}>
            修改
          </Button>
          <Button className="bg-red" onClick={() => edit('delete')}>
            删除
          </Button>
          <Button onClick={() => open('角色执行菜单权限设置', RoleMenuRightDialog)}>角色执行菜单权限设置</Button>
          <Button onClick={() => open('角色机构访问权限设置', RoleOrgRightDialog)}>角色机构访问权限设置</Button>
        </div>
        <ReadGrid
          ref={grid}
          list={list}
          keyId="RoleManager"
          headers={headers}
          data={shown}
          gridProps={{ onDblClick: () => edit('modify') }}
        />
      </div>
    </div>
  );
}
