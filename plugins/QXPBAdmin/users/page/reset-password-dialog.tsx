/*
 * Sets a new password for a user without asking for the old one. The form collects it twice, and
 * saving compares the two, encrypts one and sends only the cipher with the user number.
 */
import { protectSecrets } from '@ob/renderer';
import { ADMIN_PAGE_LBM, type TradeRow, textOf } from '@ob/trade';
import { useRef, useState } from 'react';
import type { FormBox } from '../../forms/common/form-box';
import { placed, styledField } from '../../forms/common/own-fields';
import { ConfigableFormBox } from '../../forms/page/configable-form-box';
import { type AdminDialogProps, Explained, Fault, saved, useSaving } from '../../page/admin-dialog';
import { change } from '../../page/requests';

const secret = { ctrltype: '1', paramtype: 'S', allownull: '0' };

export function ResetPasswordDialog(props: { userInfo: TradeRow } & AdminDialogProps) {
  const { userInfo, doAction } = props;
  const { userid, username } = userInfo;
  const box = useRef<FormBox>(null);
  // Kept in state so that the form gets the same field definitions on every render.
  const [fields] = useState(() =>
    [
      styledField({ paramname: 'userpwd', caption: '新密码', ...secret }),
      styledField({ paramname: 'comfirmpwd', caption: '确认密码', ...secret }),
    ].map(placed(1)),
  );
  const fault = useSaving(props, true, async () => {
    // An incomplete form ends here without a fault text and without a request.
    if (!box.current?.formVerify()) return undefined;
    const { userpwd, comfirmpwd } = box.current.getFormParams();
    if (userpwd !== comfirmpwd) return '两次密码输入不一致！';
    // The result is a list with one cipher for each name asked for, here just one. Without a
    // cipher the saving stops, so the plain text isn't sent in its place.
    const [cipher] = await protectSecrets(['password'], textOf(userpwd));
    if (!cipher) return '密码加密失败，未保存，请重试';
    return saved(change(ADMIN_PAGE_LBM.SET_USERPWD, { userid, userpwd: cipher }), doAction);
  });
  return (
    <>
      <Explained>不校验用户旧密码，为用户重新设置一个新密码，重置后用户的旧密码将失效</Explained>
      <p className="admin-asked">
        请为用户【{textOf(userid)} - {textOf(username)}】输入新密码
      </p>
      <ConfigableFormBox ref={box} lbmin={fields} actiontype="4" className="popup-box narrow" />
      <Fault>{fault}</Fault>
    </>
  );
}
