/*
 * Edits a user's business rights as a tick list. The stored rights are read when the dialog opens,
 * edits are kept apart from them until saving, and then the complete list replaces the stored one.
 * If the dialog shows the current user's own rights, the entries are locked and saving is off. An
 * empty dictionary is reported as a fault instead of asking for the user.
 */
import { User, useShortcuts } from '@ob/renderer';
import { ADMIN_PAGE_LBM, splitList, type TradeRow, textOf } from '@ob/trade';
import { useEffect, useState } from 'react';
import { type Checked, tick, toggleAll } from '../../forms/common/check-tree';
import { AdminTree } from '../../forms/page/admin-tree';
import { type AdminDialogProps, Explained, Fault, saved, useReading, useSaving } from '../../page/admin-dialog';
import { dictionaries } from '../../page/admin-host';
import { type Asked, askRows, change } from '../../page/requests';

/** What else a request has, and this one doesn't change. */
const others = ['noticeinfo', 'fundright', 'projectright', 'combright', 'comblinkprojectright', 'assetright'];
const unchanged = Object.fromEntries(others.map((name) => [name, '']));

/** A user's business rights. Nobody changes his own. */
export function SpecialRightDialog(props: { userInfo: TradeRow } & AdminDialogProps) {
  const { userInfo, doAction } = props;
  const { userid, username } = userInfo;
  // Compared as numbers, so that '42' and 42 are the same user.
  const isOwn = Number(userid) === Number(User.PB_USERINFO.uid);
  // Sorts by number, so 9 stands before 10; toSorted leaves the dictionary's own array in its
  // order.
  const items = dictionaries.getDict('50078').toSorted((one, other) => Number(one.subitem) - Number(other.subitem));
  const tree = items.map(({ subitem, subitemname }) => ({
    ...{ key: subitem, title: `${subitem} - ${subitemname}`, isLocked: isOwn },
  }));
  // the whole list is saved: that of the page may be one from before
  const { rows, waiting, stands } = useReading(
    (): Promise<Asked> =>
      items.length
        ? askRows(ADMIN_PAGE_LBM.QUERY_USER_INFO, { userid })
        : Promise.resolve({ rows: [], fault: '业务权限字典加载失败' }),
  );
  // Undefined means nothing was edited and the stored rights count. An empty set is different: all
  // were unticked, and that is what gets saved.
  const [wanted, setWanted] = useState<Checked>();
  // biome-ignore lint/correctness/useExhaustiveDependencies: ticks are changes of what was read
  useEffect(() => setWanted(undefined), [rows]);
  // codes that the dictionary doesn't know stay as well
  const held = new Set(splitList(rows?.[0]?.['spright']));
  const checked = wanted ?? held;
  // Does nothing before the rights are read; otherwise an edit could start from an empty list.
  useShortcuts({ 'ctrl+a': () => rows && setWanted(toggleAll(tree, checked)) }, true);
  const fault = useSaving(props, Boolean(rows?.length) && !isOwn, async () => {
    const refusal = await stands(['spright']);
    if (refusal) return refusal;
    // Sorted as texts: 77, 09 and 26 are sent as '09,26,77'. The fields of `unchanged` go along
    // empty.
    const params = { action: '', userid, spright: [...checked].sort().join(), ...unchanged };
    return saved(change(ADMIN_PAGE_LBM.SET_SPRIGHT, params), doAction);
  });
  return (
    <>
      <Explained>
        用户【{textOf(userid)} - {textOf(username)}】：设置用户业务权限，在选中列表中按 Ctrl + A
        实现全选和全撤的选择功能。
      </Explained>
      {waiting ?? (
        <AdminTree
          label="业务权限"
          treeData={tree}
          height={360}
          checkedKeys={checked}
          onCheck={({ key }) => setWanted(tick(tree, checked, key, false))}
        />
      )}
      <Fault>{isOwn ? '不能修改自己的业务权限' : fault}</Fault>
    </>
  );
}
