import { ADMIN_PAGE_LBM, concurrency, type TradeRow, textOf } from '@ob/trade';
import { Icon, toast } from '@ob/ui';
import { useMemo, useState } from 'react';
import { type Checked, nodesOf } from '../../forms/common/check-tree';
import { AntdMenuTree } from '../../forms/page/menu-tree';
import { type AdminDialogProps, Explained, Fault, useReading, useSaving } from '../../page/admin-dialog';
import { type Asked, askRows, change } from '../../page/requests';
import { type MenuChange, menuChanges, menuTreeOf, type RightStatus, withChanges } from '../common/menu-rights';
import '../rights.css';

const looks = { warning: 'role', danger: 'locked', success: 'free', waiting: 'waiting' } as const;
const signs = { role: 'user', locked: 'lock', free: 'success', waiting: 'clock' } as const;

const StatusIcon = ({ status }: { status: RightStatus | 'waiting' }) => (
  <span className={`right-status ${looks[status]}`}>
    <Icon name={signs[looks[status]]} size={13} />
  </span>
);

interface MenuRightProps extends AdminDialogProps {
  whom: string;
  ask(): Promise<Asked>;
  save(change: MenuChange): Promise<{ refusal: string }>;
}

const AT_ONCE = 10;

/** The menus that somebody may run. Only what was changed is told to the firm, each menu by itself. */
function MenuRights(props: MenuRightProps) {
  const { whom, ask, save, doAction } = props;
  const { rows, waiting, again } = useReading(ask);
  const tree = useMemo(() => menuTreeOf(rows ?? []), [rows]);
  const [wanted, setWanted] = useState<Checked>();
  const [refusedOnes, setRefusedOnes] = useState<readonly MenuChange[]>([]);
  const checked = wanted ?? withChanges(tree, refusedOnes);
  const changes = menuChanges(tree, checked);
  const changed = new Map(changes.map(({ menuid, action }) => [menuid, action === 'A' ? '新增' : '撤销']));
  const countOf = (action: string) => changes.filter((one) => one.action === action).length;
  const fault = useSaving(props, tree.length > 0 && changes.length > 0, async () => {
    const outcomes = await concurrency(
      changes.map((one) => async () => ({ ...one, ...(await save(one)) })),
      AT_ONCE,
    );
    const refused = outcomes.filter(({ refusal }) => refusal);
    if (!refused.length) {
      toast({ type: 'success', content: `菜单权限设置成功，共${outcomes.length}项` });
      await doAction();
      return '';
    }
    // what was done is no change any more; what wasn't stays wanted
    setRefusedOnes(refused);
    setWanted(undefined);
    again();
    const told = refused.slice(0, 3).map(({ title, refusal }) => `【${title}】${refusal}`);
    return `${outcomes.length - refused.length}项已设置，${refused.length}项未成功：${told.join('；')}`;
  });
  return (
    <>
      <Explained>
        说明：为{whom}分配操作权限，红色图标 (<StatusIcon status="danger" />) 表示没有 授权权限，黄色图标 (
        <StatusIcon status="waiting" />) 表示还未审批，橙色图标 (<StatusIcon status="warning" />) 表示角色权限，绿色图标
        (
        <StatusIcon status="success" />) 表示允许改变。
      </Explained>
      {waiting ??
        (tree.length ? (
          <AntdMenuTree
            title="系统功能菜单树"
            treeData={tree}
            height={360}
            openKeys={new Set(nodesOf(tree).flatMap(({ key, isGroup }) => (isGroup ? key : [])))}
            checked={checked}
            onChange={setWanted}
            useSearch
            searchTips="请输入菜单名称"
            iconOf={({ status }) => <StatusIcon status={status} />}
            noteOf={({ menuid }) => changed.get(menuid)}
          />
        ) : (
          <p className="admin-dialog-fault">没有可以设置的菜单</p>
        ))}
      <p className="right-counts">
        新增 <b>{countOf('A')}</b> 撤销 <b>{countOf('D')}</b>
      </p>
      <Fault>{fault}</Fault>
    </>
  );
}

export function UserMenuRightDialog({ userInfo, ...props }: { userInfo: TradeRow } & AdminDialogProps) {
  const { userid, username } = userInfo;
  return (
    <MenuRights
      {...props}
      whom={`用户【${textOf(userid)} - ${textOf(username)}】`}
      ask={() => askRows(ADMIN_PAGE_LBM.QUERY_USER_RIGHT, { userid, menupos: '', righttype: 0 })}
      save={({ menuid, action }) => change(ADMIN_PAGE_LBM.SET_USER_RIGHT, { userid, menuid, action })}
    />
  );
}

/** What a role gives to all who have it. */
export function RoleMenuRightDialog({ roleInfo, ...props }: { roleInfo: TradeRow } & AdminDialogProps) {
  const { roleid, rolename } = roleInfo;
  return (
    <MenuRights
      {...props}
      whom={`角色【${textOf(roleid)} - ${textOf(rolename)}】`}
      ask={() => askRows(ADMIN_PAGE_LBM.QUERY_ROLE_RIGHT, { roleid, menupos: '', righttype: 0 })}
      save={({ menuid, action }) => change(ADMIN_PAGE_LBM.SET_ROLE_RIGHT, { roleid, menuid, action })}
    />
  );
}
