import { User } from '@ob/renderer';
import { ADMIN_PAGE_LBM, type TradeRow } from '@ob/trade';
import { Empty, Icon, ResizePanel } from '@ob/ui';
import { useMemo, useRef, useState } from 'react';
import { AdminTree } from '../../forms/page/admin-tree';
import { PagedGrid } from '../../forms/page/paged-grid';
import { useReading } from '../../page/admin-dialog';
import { dictionaries } from '../../page/admin-host';
import { askRows } from '../../page/requests';
import { menuTreeOf } from '../common/menu-rights';
import '../rights.css';

const headers = [
  { title: 'userid', label: '用户标识', width: 110 },
  { title: 'usercode', label: '用户代码', width: 120 },
  { title: 'username', label: '用户名称', width: 130 },
  // codes, for whoever wants them: their names stand beside them
  { title: 'checkstatus', label: '用户类型', width: 100, hide: true },
  { title: 'rightstatus', label: '状态', width: 80, hide: true },
  { title: 'rightstatus_s', label: '用户状态', width: 120 },
  { title: 'checkstatus_s', label: '用户类型', width: 120 },
];

/** Who has a menu. */
export default function MenuAuthority() {
  const [users, setUsers] = useState<readonly TradeRow[]>([]);
  const [menu, setMenu] = useState<string>();
  const [fault, setFault] = useState('');
  const [isLoading, setLoading] = useState(false);
  const asked = useRef('');
  async function pick(menuid: string): Promise<void> {
    asked.current = menuid;
    setMenu(menuid);
    setLoading(true);
    const { rows, fault } = await askRows(ADMIN_PAGE_LBM.QUERY_MENU_USER, { righttype: 0, menuid });
    // the menu that was chosen last counts
    if (asked.current !== menuid) return;
    setLoading(false);
    setFault(fault);
    // users of the menu before are none of this one
    setUsers(
      rows.map((row) => ({
        ...row,
        rightstatus_s: dictionaries.getDictSubItemName('15000', row['rightstatus']),
        checkstatus_s: dictionaries.getDictSubItemName('12002', row['checkstatus']),
      })),
    );
  }
  const { rows, waiting } = useReading(async () => {
    const params = { roleid: User.PB_USERINFO.uid, menupos: '', righttype: 0, exten_marks: '@' };
    const answer = await askRows(ADMIN_PAGE_LBM.QUERY_ROLE_RIGHT, params);
    const [first] = menuTreeOf(answer.rows);
    if (first) void pick(first.key);
    return answer;
  });
  const tree = useMemo(() => menuTreeOf(rows ?? []), [rows]);
  if (waiting) return waiting;
  if (!tree.length) return <Empty title="没有菜单" />;
  return (
    <div className="universal-query MenuAuthority">
      <ResizePanel width={260} minWidth={160} maxWidth={520} className="universal-tree titled">
        <h3>菜单</h3>
        <AdminTree
          label="菜单"
          treeData={tree}
          selectedKey={menu ?? ''}
          onSelect={({ key }) => void pick(key)}
          iconOf={({ isGroup }) => <Icon name={isGroup ? 'columns' : 'page'} size={12} />}
        />
      </ResizePanel>
      <div className="universal-page">
        <PagedGrid
          keyId="MenuAuthority"
          headers={headers}
          data={users}
          autoHidePagination
          isLoading={isLoading}
          stale={fault}
        />
      </div>
    </div>
  );
}
