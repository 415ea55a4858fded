import { ADMIN_PAGE_LBM, concurrency, GridSelected, type TradeRow, textOf } from '@ob/trade';
import { toast } from '@ob/ui';
import { useState } from 'react';
import { PagedGrid } from '../../forms/page/paged-grid';
import { type AdminDialogProps, Explained, Fault, useReading, useSaving } from '../../page/admin-dialog';
import { type Asked, askRows, change } from '../../page/requests';
import { roleChanges } from '../common/roles';

const headers = [
  { title: 'orgid', label: '机构代码', width: 120 },
  { title: 'roleid', label: '角色代码', width: 120 },
  { title: 'rolename', label: '角色名称', width: 240 },
  { title: 'roledesc', label: '角色描述', width: 380 },
];
const AT_ONCE = 10;

/** The roles that a user has. Those of whom that isn't known can't be changed: an empty list would take them all. */
export function AssignRolesDialog(props: { userInfo: TradeRow } & AdminDialogProps) {
  const { userInfo, doAction } = props;
  const { userid, username } = userInfo;
  const [selected] = useState(() => new GridSelected());
  const [current, setCurrent] = useState<readonly string[]>([]);
  const { rows, waiting } = useReading(async (): Promise<Asked> => {
    const [all, own] = await Promise.all(
      [ADMIN_PAGE_LBM.QUERY_ROLES, ADMIN_PAGE_LBM.QUERY_USER_ROLES].map((funcid) =>
        askRows(funcid, { roleid: 0, userid }),
      ),
    );
    const fault = all!.fault || own!.fault;
    if (fault) return { rows: [], fault };
    const ids = own!.rows.map(({ roleid }) => textOf(roleid));
    setCurrent(ids);
    for (const id of ids) selected.set(id, true);
    return { rows: all!.rows.map((row) => ({ ...row, kid: textOf(row['roleid']) })), fault: '' };
  });
  const fault = useSaving(props, Boolean(rows), async () => {
    // a role that isn't offered is none that was taken away
    const offered = new Set(rows?.map(({ kid }) => kid));
    const changes = roleChanges(
      current.filter((roleid) => offered.has(roleid)),
      selected.keys.filter((roleid) => offered.has(roleid)),
    );
    if (!changes.length) {
      toast({ type: 'info', content: '用户角色没有改变' });
      return '';
    }
    const outcomes = await concurrency(
      changes.map((one) => async () => {
        const { refusal } = await change(ADMIN_PAGE_LBM.SET_USER_ROLES, { userid, ...one });
        return { ...one, refusal };
      }),
      AT_ONCE,
    );
    const done = outcomes.filter(({ refusal }) => !refusal);
    const added = done.flatMap(({ roleid, action }) => (action === 'A' ? roleid : []));
    const gone = new Set(done.flatMap(({ roleid, action }) => (action === 'D' ? roleid : [])));
    setCurrent([...current.filter((roleid) => !gone.has(roleid)), ...added]);
    await doAction();
    const refused = outcomes.filter(({ refusal }) => refusal);
    if (refused.length) {
      return `${done.length}项已设置，${refused.length}项未成功：${refused.map(({ roleid, refusal }) => `【${roleid}】${refusal}`).join('；')}`;
    }
    toast({ type: 'success', content: '用户角色设置成功' });
    return '';
  });
  return (
    <>
      <Explained>
        为用户【{textOf(userid)} - {textOf(username)}】分配角色，使用户拥有角色的执行权限,
        新增加的角色权限，在下次登录时生效，撤销的角色权限会立即生效。
      </Explained>
      <p className="admin-asked">请选择用户角色</p>
      <div className="admin-dialog-grid" style={{ height: 520 }}>
        {waiting ?? (
          <PagedGrid
            keyId="assignRoles"
            headers={headers}
            data={rows}
            currentPageSize={1000}
            autoHidePagination
            emptyTip=""
            gridProps={{ checkable: true, map: { selected } }}
          />
        )}
      </div>
      <Fault>{fault}</Fault>
    </>
  );
}
