/*
 * Changes the status of one user: it reads the row afresh by userid, shows that status as chosen
 * until another is picked, and sends userid and status when it is saved.
 */
import { ADMIN_PAGE_LBM, type TradeRow, textOf } from '@ob/trade';
import { RadioGroup } from '@ob/ui';
import { useState } from 'react';
import { type AdminDialogProps, Explained, Fault, saved, useReading, useSaving } from '../../page/admin-dialog';
import { askRows, change } from '../../page/requests';
import { USER_STATES } from '../common/user-fields';

export function UserStatusDialog(props: { userInfo: TradeRow } & AdminDialogProps) {
  const { userInfo, doAction } = props;
  const { userid, username } = userInfo;
  // the page's list may be one from before
  const { rows, waiting } = useReading(() => askRows(ADMIN_PAGE_LBM.QUERY_USER_INFO, { userid }));
  const now = textOf(rows?.[0]?.['status']);
  const [wanted, setWanted] = useState<string>();
  // wanted stays undefined until a pick, so the choice follows the answer once it arrives. Picking
  // the status that was read makes the two equal again, which turns the condition below false.
  const status = wanted ?? now;
  const fault = useSaving(props, rows !== undefined && status !== now, () =>
    saved(change(ADMIN_PAGE_LBM.SET_USER_STATUS, { userid, status }), doAction),
  );
  return (
    <>
      <Explained>
        设置用户【{textOf(userid)} - {textOf(username)}】的状态。冻结或注销后用户不能登录，已登录的终端立即退出
      </Explained>
      {waiting ?? (
        <div className="admin-asked">
          <RadioGroup label="用户状态" options={USER_STATES} value={status} onChange={setWanted} />
        </div>
      )}
      <Fault>{fault}</Fault>
    </>
  );
}
