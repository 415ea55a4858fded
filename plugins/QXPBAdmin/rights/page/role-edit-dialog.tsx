/*
 * One form adds, changes or deletes a role. The action decides which fields can be edited, whether
 * the role is first compared with a fresh reading, and which code the request carries. Whether the
 * role is a common one decides its organisation and role type. On saving, the form is verified,
 * then an existing role is checked for changes, and only then is the request sent.
 */
import { ADMIN_PAGE_LBM, type TradeRow, textOf } from '@ob/trade';
import { useRef, useState } from 'react';
import type { FormBox } from '../../forms/common/form-box';
import { styledField } from '../../forms/common/own-fields';
import { ConfigableFormBox } from '../../forms/page/configable-form-box';
import { type AdminDialogProps, Fault, saved, useSaving } from '../../page/admin-dialog';
import { askRows, change } from '../../page/requests';
import { COMMON_ROLES, isCommonRole, parentOptions } from '../common/roles';

export type RecordAction = 'add' | 'modify' | 'delete';
export const actionCodes = { add: 'A', modify: 'U', delete: 'D' } as const;

export interface RoleEditProps extends AdminDialogProps {
  action: RecordAction;
  /**
   * Needed for 'modify' and 'delete'; saving those reads it without a check for undefined.
   */
  roleInfo?: TradeRow | undefined;
  /** The organisation whose roles are shown, or "_". */
  currentKey: string;
  roleLists: readonly TradeRow[];
}

/**
 * The fields compared before a save. A field missing from this list could be changed by a
 * colleague without being noticed.
 */
const told = ['orgid', 'rolename', 'parentroleid', 'roledesc', 'userroletype', 'spright'];

/** A role is saved whole: a right that a colleague has taken away since would be back for all who have the role. */
async function changedMeanwhile(shown: TradeRow): Promise<string> {
  const { rows, fault } = await askRows(ADMIN_PAGE_LBM.QUERY_ROLES, { roleid: 0, userid: 0 });
  if (fault) return `${fault}，未保存`;
  // A role that is no longer in the list gives undefined here, so it counts as changed and the
  // save is refused.
  const now = rows.find(({ roleid }) => textOf(roleid) === textOf(shown['roleid']));
  const isSame = now && told.every((name) => textOf(now[name]) === textOf(shown[name]));
  return isSame ? '' : '此角色在打开之后已被修改，本次未保存：请取消后重新打开';
}

/** Of the special rights only these are given by roles. */
const GIVEN_BY_ROLES = ['09', '26'];

export function RoleEditDialog(props: RoleEditProps) {
  const { action, roleInfo, currentKey, roleLists, doAction } = props;
  const isCommon = isCommonRole(roleInfo, currentKey);
  const isAdding = action === 'add';
  const isOpen = action !== 'delete';
  // A common role has no organisation. Otherwise the role's own comes first, then the one picked
  // in the page's tree, but the key for common roles must not end up as an organisation id.
  const ownOrg = isCommon ? '' : textOf(roleInfo?.['orgid']) || (currentKey === COMMON_ROLES ? '' : currentKey);
  const known = (name: string) => (isAdding ? '' : textOf(roleInfo?.[name]));
  const parent = known('parentroleid');
  // A parent of '0' means none and is shown as an empty choice. When adding, `known` gives '' for
  // each field, so that the form starts blank apart from the organisation.
  const initial = {
    ...{ orgid: ownOrg, parentroleid: parent === '0' ? '' : parent },
    ...Object.fromEntries(
      ['roleid', 'rolename', 'roledesc', 'userroletype', 'spright'].map((name) => [name, known(name)]),
    ),
  };
  const box = useRef<FormBox>(null);
  // The initialiser runs once, so the field definitions stay the same objects across renders.
  // Their callbacks keep the values of the first render; what changes later has to be read through
  // the `box` ref.
  const [fields] = useState(() => {
    const off = { enabled: false };
    const open = isOpen ? {} : off;
    const needed = { allownull: '0' };
    // Until the form is mounted, or while its organisation is empty, the initial one stands in.
    const orgNow = () => textOf(box.current?.valueOf('orgid')) || ownOrg;
    return [
      styledField(
        {
          ...{ paramname: 'orgid', caption: '所属机构', ctrltype: '3', dictitem: isCommon ? '' : '@org' },
          ...(!isCommon && needed),
          // The choice of parents depends on the organisation, so one picked for the former
          // organisation is dropped.
          onChange: () => box.current?.updateFormData({ parentroleid: '' }),
        },
        isAdding && !isCommon ? {} : off,
      ),
      styledField({ paramname: 'roleid', caption: '角色代码', ...(!isAdding && needed) }, off),
      styledField({ paramname: 'rolename', caption: '角色名称', datalen: 64, ...needed }, open),
      styledField(
        {
          ...{ paramname: 'parentroleid', caption: '上级角色', ctrltype: '3' },
          getSelectOptions: () => parentOptions(roleLists, orgNow(), initial['roleid' as keyof typeof initial]),
        },
        isOpen && !isCommon ? {} : off,
      ),
      styledField({ paramname: 'roledesc', caption: '角色描述' }, open),
      styledField({ paramname: 'userroletype', caption: '其他属性', ctrltype: '5', dictitem: '11014' }, open),
      styledField(
        {
          ...{ paramname: 'spright', caption: '特殊权限', ctrltype: '5', dictitem: '50078' },
          getSelectOptions: (options) => options.filter(({ value }) => GIVEN_BY_ROLES.includes(value)),
        },
        open,
      ),
    ];
  });
  // Returning undefined when verification fails ends the save without a fault text from here and
  // before any request.
  const fault = useSaving(props, true, async (add) => {
    if (!box.current?.formVerify()) return undefined;
    const filled = box.current.getFormParams();
    const other = isAdding ? '' : await changedMeanwhile(roleInfo!);
    if (other) {
      // The caller gets to read its list again, so that reopening the dialog starts from the
      // current role.
      await doAction();
      return other;
    }
    // Later entries win over the form's values. A new common role is sent with action 'A',
    // roletype '1' and roleid '0'; changing an organisation's role sends 'U' and '0' as roletype,
    // and sets no roleid here.
    const params = {
      ...{ ...filled, action: actionCodes[action], roletype: isCommon ? '1' : '0', rolestatus: '', sysid: 0 },
      ...(isCommon && isAdding && { roleid: '0' }),
    };
    return saved(change(ADMIN_PAGE_LBM.SET_ROLES, params, isAdding ? add : undefined), doAction);
  });
  return (
    <>
      <ConfigableFormBox
        ref={box}
        lbmin={fields}
        actiontype={isAdding ? '3' : '4'}
        initFormData={initial}
        className="popup-box col-2"
      />
      <Fault>{fault}</Fault>
    </>
  );
}
