/*
 * Lets an administrator pick a template user and copies that user's rights onto the chosen one.
 * The pick is held in state, and useSaving gets the request that sends both user numbers.
 */
import { ADMIN_PAGE_LBM, type TradeRow, textOf } from '@ob/trade';
import { SingleCombobox } from '@ob/ui';
import { useState } from 'react';
import { type AdminDialogProps, Explained, Fault, saved, useSaving } from '../../page/admin-dialog';
import { change } from '../../page/requests';

export interface CopyPermissionsProps extends AdminDialogProps {
  userInfo: TradeRow;
  /** All users that the page has found. */
  tableData: readonly TradeRow[];
}

/** Gives a user what another one has. */
export function CopyPermissionsDialog(props: CopyPermissionsProps) {
  const { userInfo, tableData, doAction } = props;
  const { userid, username } = userInfo;
  const [templatUser, setTemplatUser] = useState<string>();
  // The user himself is left out, so he can't be his own template. With only his row in tableData
  // the list is empty and nothing can be picked.
  const options = tableData.flatMap((row) =>
    row['userid'] === userid
      ? []
      : { value: textOf(row['userid']), label: `${textOf(row['userid'])} - ${textOf(row['username'])}` },
  );
  // The condition is false until a template is picked, so templateuserid is set whenever this
  // request is made.
  const fault = useSaving(props, templatUser !== undefined, () =>
    saved(change(ADMIN_PAGE_LBM.COPY_USER_RIGHT, { userid, templateuserid: templatUser }), doAction),
  );
  return (
    <>
      <Explained>
        用户【{textOf(userid)} - {textOf(username)}
        】的菜单、角色、机构、业务和产品权限将与模板用户一致，原有的权限不再保留
      </Explained>
      <div className="admin-asked">
        <span>模板用户</span>
        <SingleCombobox
          aria-label="模板用户"
          placeholder="请选择"
          options={options}
          value={templatUser}
          onSelect={(value) => setTemplatUser(String(value))}
        />
      </div>
      <Fault>{fault}</Fault>
    </>
  );
}
