/*
 * Shows the users of the back office in a list and opens the dialogs that work on them. The search
 * form asks the server, while the tree of organisations and the boxes for states only narrow down
 * what has been loaded. Every dialog is opened through open, which first checks whether the
 * operation is possible, and gets doAction to call after saving. doAction repeats the last
 * question, not what the form holds now, and changes as little of the shown list as it can.
 * Dictionaries and grades are loaded before the first question, and nothing is drawn until the
 * grades are there.
 */
import { ADMIN_PAGE_LBM, type TradeRow, textOf } from '@ob/trade';
import { Button, ResizePanel, ShowMessageBox } from '@ob/ui';
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { getTableColumns, transValueByLbmout } from '../../forms/common/columns';
import type { SelectOption } from '../../forms/common/definitions';
import type { FormBox } from '../../forms/common/form-box';
import { CheckBoxGroup, UserSearchSelect } from '../../forms/page/choices';
import { ConfigableFormBox } from '../../forms/page/configable-form-box';
import { EntryTree } from '../../forms/page/entry-tree';
import { PagedGrid, type PagedGridHandle } from '../../forms/page/paged-grid';
import { type AdminDialogProps, openAdminDialog } from '../../page/admin-dialog';
import { dictionaries, PBACacheStore } from '../../page/admin-host';
import { askRows } from '../../page/requests';
import { AssignRolesDialog } from '../../rights/page/assign-roles-dialog';
import { UserMenuRightDialog } from '../../rights/page/menu-right-dialog';
import { OperateRightDialog } from '../../rights/page/operate-right-dialog';
import { UserOrgRightDialog } from '../../rights/page/organisation-rights';
import { SpecialRightDialog } from '../../rights/page/special-right-dialog';
import { gradeName, gradesOf, searchFields, USER_STATES, userColumns } from '../common/user-fields';
import {
  operationFault,
  operations,
  type UserOperation,
  visibleOrganisations,
  withStatus,
} from '../common/user-operations';
import { CopyPermissionsDialog } from './copy-permissions-dialog';
import { NetworkPointsDialog } from './network-points-dialog';
import { ResetPasswordDialog } from './reset-password-dialog';
import { UserEditDialog } from './user-edit-dialog';
import { UserStatusDialog } from './user-status-dialog';
import '../users.css';

/**
 * Also the key of the tree's root, so picking the root lifts the restriction to one organisation.
 */
const ALL = '';
const headers = getTableColumns(userColumns);
const tables = ['@org', '@dept', '@user'];

/** A user in the search form: his number is what is asked for. */
const UserControl = ({ value, onChange, ...props }: { value: string; onChange(userid: string): void }) => {
  // An empty value stays empty and isn't looked up.
  const label = value && dictionaries.getDictSubItemName('@user', value);
  const clear = (
    <button type="button" className="bare" aria-label="清空" onClick={() => onChange('')}>
      ×
    </button>
  );
  return (
    <UserSearchSelect
      {...props}
      {...(value && { value: { value, label: `${value} - ${label}` }, suffix: clear })}
      onSelect={(user) => onChange(user.value)}
    />
  );
};
/**
 * The key is the control name that searchFields gives to the userid field. Kept outside the page
 * so that the component stays the same between renders and isn't mounted anew.
 */
const controls = { user: UserControl };

/** Users of the back office's organisations, and all that can be done with one. */
export default function UserManagerPage() {
  // All rows of the last good answer, before states and organisation are applied.
  const [users, setUsers] = useState<readonly TradeRow[]>([]);
  // Undefined until loading has ended, with or without success; an empty list already lets the
  // page appear.
  const [grades, setGrades] = useState<readonly SelectOption[]>();
  // Normal and frozen users are shown at first, cancelled ones only when their box is ticked.
  const [checkedValue, setCheckedValue] = useState<readonly string[]>(['0', '1']);
  const [branch, setBranch] = useState(ALL);
  // An object and not just the number, so that each addition is a new value and the effect runs
  // again even for the same kid.
  const [added, setAdded] = useState<{ readonly kid: string }>();
  const [isLoading, setLoading] = useState(false);
  const [fault, setFault] = useState('');
  const search = useRef<FormBox>(null);
  const grid = useRef<PagedGridHandle>(null);
  // Number of the latest question, by which older answers are recognised.
  const asked = useRef(0);
  /** What was asked for last, whatever stands in the form since. */
  const askedFor = useRef<TradeRow>({});

  // Without params it repeats the last question, as after saving or on a retry. Undefined means
  // that the list is to stay as it is, either because the question failed or because a newer one
  // was asked.
  async function query(params = askedFor.current): Promise<readonly TradeRow[] | undefined> {
    const turn = ++asked.current;
    askedFor.current = params;
    const { rows, fault } = await askRows(ADMIN_PAGE_LBM.QUERY_USER_LIST, params);
    // If question 1 is answered after question 2 was asked, 1 is not 2 and the answer is dropped,
    // fault included.
    if (turn !== asked.current) return undefined;
    setFault(fault);
    return fault ? undefined : rows.map((row) => ({ ...row, kid: textOf(row['userid']) }));
  }
  async function find(params?: TradeRow): Promise<void> {
    setLoading(true);
    const found = await query(params);
    setLoading(false);
    if (!found) return;
    setUsers(found);
    // A new search starts at the first page; doAction leaves the page alone.
    void grid.current?.go(1);
  }
  const begin = useEffectEvent(async () => {
    // Awaited first, because the tree, the search form and the cells take their names from these
    // tables.
    await PBACacheStore.getCacheConfigData(tables);
    const { rows, fault } = await askRows(ADMIN_PAGE_LBM.QUERY_USER_GRADES, { roleid: 0, role_categorys: 1 });
    // Told, but not a reason to stop: the users are still loaded, and a grade without a label
    // shows its number.
    if (fault) ShowMessageBox('提示', `用户级别加载失败：${fault}`);
    setGrades(gradesOf(rows));
    await find({});
  });
  useEffect(() => void begin(), []);

  /** Something was saved: the list says so, and what was asked for stays what is asked for. */
  async function doAction(code?: string): Promise<void> {
    const isAdded = code !== undefined;
    // Taken before the question is asked, so that it is the row that was in focus when saving
    // ended.
    const focus = grid.current?.getFocusRow();
    const found = await query();
    if (isAdded) {
      void PBACacheStore.getCacheConfigData(['@user'], true);
      // colleagues may have added others, and the list may leave him out, or not have come
      setAdded({ kid: textOf(found?.find(({ usercode }) => textOf(usercode) === code)?.['kid']) });
    }
    // After a failure the old rows stay, and the fault set by query stands with them.
    if (!found) return;
    // After a change only this row is replaced, so order and neighbours don't jump, even if he no
    // longer fits the search. If he is gone from the answer, nothing was in focus or a user was
    // added, the whole list is taken over.
    const fresh = found.find(({ kid }) => kid === focus?.kid);
    // the others stay as they are shown
    if (!isAdded && focus && fresh) setUsers((shown) => shown.map((row) => (row['kid'] === focus.kid ? fresh : row)));
    else setUsers(found);
  }
  // his rights are what comes next, and nobody else is to get them
  useEffect(() => {
    // Done in an effect because the grid has to have the new rows first; a call straight from
    // doAction would still meet the old ones.
    if (added) grid.current?.show(added.kid);
  }, [added]);

  const organisations = dictionaries.getDict('@org');
  // Both restrictions work on loaded rows and ask nothing. With no state ticked, withStatus lets
  // every state through.
  const shown = withStatus(users, checkedValue).filter(({ orgid }) => branch === ALL || textOf(orgid) === branch);

  async function open(operation: UserOperation): Promise<void> {
    const focus = grid.current?.getFocusRow()?.row;
    const refusal = operationFault(operation, focus);
    if (refusal) return ShowMessageBox('提示', refusal);
    const title = operations[operation];
    // The empty object is only reached by add, since operationFault refuses every other operation
    // without a row.
    const userInfo = focus ?? {};
    // The type parameter ties the props to the dialog, so a missing one is an error when
    // compiling. Title and doAction are the same for all.
    const show = <P extends object>(Dialog: React.ComponentType<P & AdminDialogProps>, props: P, width?: number) =>
      openAdminDialog({ title, Dialog, props, doAction, ...(width && { width }) });
    const orgList = textOf(search.current?.getFormParams()['orgid']);
    const edited = { orgList, grades: grades ?? [] };
    switch (operation) {
      case 'add':
        // The row only suggests an organisation: the one in focus, else the first shown, else
        // none, and then the dialog falls back on orgList.
        return show(UserEditDialog, { ...edited, action: 'add', row: focus ?? shown[0] ?? {} });
      case 'modify':
        return show(UserEditDialog, { ...edited, action: 'modify', row: userInfo });
      case 'status':
        return show(UserStatusDialog, { userInfo }, 440);
      case 'pwd':
        return show(ResetPasswordDialog, { userInfo }, 400);
      case 'netaddr':
        return show(NetworkPointsDialog, { userInfo });
      case 'right':
        return show(UserMenuRightDialog, { userInfo });
      case 'orgidacl':
        return show(UserOrgRightDialog, { userInfo });
      case 'specialRight':
        return show(SpecialRightDialog, { userInfo });
      case 'assignRoles':
        return show(AssignRolesDialog, { userInfo }, 1000);
      case 'copyPermissions':
        // All loaded users and not just the shown ones, so one hidden by state or organisation can
        // still be the template.
        return show(CopyPermissionsDialog, { userInfo, tableData: users });
      case 'operateRight': {
        // Asked before opening, because the dialog needs the list. Undefined means that the reason
        // has already been shown and no dialog opens.
        const origId = await organisationsOf(userInfo);
        return origId && show(OperateRightDialog, { userInfo, origId }, 1000);
      }
    }
  }

  /** Organisations that a user sees, when his own is one of them. */
  async function organisationsOf({ userid, username, orgid }: TradeRow): Promise<readonly string[] | undefined> {
    const { rows, fault } = await askRows(ADMIN_PAGE_LBM.QUERY_ORGID_PRODUCT_RIGHT, { userid });
    const visible = visibleOrganisations(
      rows[0] ?? {},
      organisations.map(({ subitem }) => subitem),
    );
    // A failed request comes first, since the list means nothing then. Otherwise his own
    // organisation has to be in it: a user of 12 who may see 1 and 3 is refused.
    const refusal =
      fault ||
      (visible.includes(textOf(orgid))
        ? ''
        : `用户 [${textOf(userid)}.${textOf(username)}] 没有机构为[${textOf(orgid)}]的权限, 请先设置`);
    if (!refusal) return visible;
    ShowMessageBox('提示', refusal);
    return undefined;
  }

  // A button with a class of its own keeps the normal size, the others are small. All are off
  // while a search is running.
  const button = (operation: UserOperation, className = '', caption: string = operations[operation]) => (
    <Button
      key={operation}
      {...(className ? { className } : { size: 's' as const })}
      disabled={isLoading}
      onClick={() => void open(operation)}
    >
      {caption}
    </Button>
  );
  // Makes the texts of the cells from a raw row. The grade comes last on purpose, as it replaces
  // what the column loop made of the bare number.
  const viewOf = (row: TradeRow): TradeRow => ({
    ...Object.fromEntries(userColumns.map((one) => [one.fieldname, transValueByLbmout(row, one, dictionaries)])),
    user_gradeid: gradeName(grades ?? [], row['user_gradeid']),
  });
  const tree = [
    {
      ...{ key: ALL, title: '全部机构' },
      children: organisations.map(({ subitem: key, subitemname }) => ({ key, title: `${key} - ${subitemname}` })),
    },
  ];
  // searchFields below needs the grades. Until then neither form nor grid exists, so their refs
  // are null and are used with ?. above.
  if (!grades) return null;
  return (
    <div className="universal-query user-manager">
      <ResizePanel width={200} minWidth={120} maxWidth={480} className="universal-tree">
        <EntryTree label="全部机构" entries={tree} value={branch} onPick={setBranch} />
      </ResizePanel>
      <div className="universal-page">
        <ConfigableFormBox
          ref={search}
          className="search-box col-4"
          lbmin={searchFields(grades)}
          actiontype="1"
          controls={controls}
          isShowBtn
          noToday
          isLoading={isLoading}
          onBtnClick={(params) => find(params as TradeRow)}
          leftBtns={
            <>
              {button('add', 'bg-green', '新增')}
              {button('modify', 'bg-blue', '修改')}
              {button('status', 'bg-red')}
            </>
          }
        />
        <section className="user-list">
          <header>
            <b>用户列表</b>
            <CheckBoxGroup label="用户状态" options={USER_STATES} value={checkedValue} onChange={setCheckedValue} />
            <span className="room" />
            {button('pwd')}
            {button('netaddr')}
          </header>
          <PagedGrid
            ref={grid}
            keyId="UserManager"
            question={JSON.stringify([branch, checkedValue])}
            headers={headers}
            data={shown}
            isLoading={isLoading}
            stale={
              fault && (
                <>
                  {fault}
                  <Button size="s" onClick={() => void find()}>
                    重试
                  </Button>
                </>
              )
            }
            gridConfig={{ dataForRow: viewOf }}
            gridProps={{ onDblClick: () => void open('modify') }}
          />
          <footer>
            {(['right', 'orgidacl', 'specialRight', 'assignRoles', 'operateRight', 'copyPermissions'] as const).map(
              (one) => button(one),
            )}
          </footer>
        </section>
      </div>
    </div>
  );
}
