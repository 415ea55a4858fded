import { ADMIN_PAGE_LBM, type TradeRow, textOf } from '@ob/trade';
import { RadioGroup } from '@ob/ui';
import { useState } from 'react';
import { type AdminDialogProps, Explained, Fault, saved, useSaving } from '../../page/admin-dialog';
import { change } from '../../page/requests';
import { USER_STATES } from '../common/user-fields';

export function UserStatusDialog(props: { userInfo: TradeRow } & AdminDialogProps) {
  const { userInfo, doAction } = props;
  const { userid, username } = userInfo;
  const [status, setStatus] = useState(textOf(userInfo['status']));
  const fault = useSaving(props, status !== textOf(userInfo['status']), () =>
    saved(change(ADMIN_PAGE_LBM.SET_USER_STATUS, { userid, status }), doAction),
  );
  return (
    <>
      <Explained>
        设置用户【{textOf(userid)} - {textOf(username)}】的状态。冻结或注销后用户不能登录，已登录的终端立即退出
      </Explained>
      <div className="admin-asked">
        <RadioGroup label="用户状态" options={USER_STATES} value={status} onChange={setStatus} />
      </div>
      <Fault>{fault}</Fault>
    </>
  );
}
