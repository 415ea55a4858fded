import { ADMIN_PAGE_LBM, type TradeRow } from '@ob/trade';
import { useRef, useState } from 'react';
import type { FormBox } from '../../forms/common/form-box';
import { placed, styledField } from '../../forms/common/own-fields';
import { ConfigableFormBox } from '../../forms/page/configable-form-box';
import { type AdminDialogProps, Fault, saved, useSaving } from '../../page/admin-dialog';
import { change } from '../../page/requests';
import { actionCodes, type RecordAction } from './role-edit-dialog';

export interface MenuTemplateProps extends AdminDialogProps {
  action: RecordAction;
  menuInfo?: TradeRow | undefined;
}

/** Of a template only its name changes later. */
export function MenuTemplateEditDialog(props: MenuTemplateProps) {
  const { action, menuInfo = {}, doAction } = props;
  const isAdding = action === 'add';
  const box = useRef<FormBox>(null);
  const [fields] = useState(() => {
    const needed = { allownull: '0', displaywidth: 200 };
    return [
      styledField(
        { paramname: 'orgid', caption: '所属机构', ctrltype: '3', dictitem: '@org', ...needed },
        { enabled: isAdding },
      ),
      styledField(
        { paramname: 'menumodelname', caption: '模板名称', datalen: 64, ...needed },
        { enabled: action !== 'delete' },
      ),
      styledField(
        { paramname: 'modeltype', caption: '模板类型', ctrltype: '3', dictitem: '11011', ...needed },
        { enabled: isAdding },
      ),
    ].map(placed(1));
  });
  const fault = useSaving(props, true, async (add) => {
    if (!box.current?.formVerify()) return undefined;
    const params = { ...menuInfo, ...box.current.getFormParams(), action: actionCodes[action] };
    return saved(change(ADMIN_PAGE_LBM.SET_MENU_INFO, params, isAdding ? add : undefined), doAction);
  });
  return (
    <>
      <ConfigableFormBox
        ref={box}
        lbmin={fields}
        actiontype={isAdding ? '3' : '4'}
        initFormData={menuInfo}
        className="popup-box narrow"
      />
      <Fault>{fault}</Fault>
    </>
  );
}
