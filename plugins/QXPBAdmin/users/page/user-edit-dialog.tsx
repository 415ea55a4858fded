/*
 * Holds the form that adds a user or changes one. For a new user it fills in defaults, fetches the
 * next number of the organisation and makes the password; for a known one it reads his data first.
 * The form is reached through the box ref, and answers that arrive late are compared with what it
 * holds by then. Saving verifies, checks the password, encrypts it, sends the whole form and then
 * tells the page through doAction, after which an added user may be followed by another.
 */
import { CacheStore, protectSecrets } from '@ob/renderer';
import { ADMIN_PAGE_LBM, SYS_PARAMS, TIMED_OUT, type TradeRow, textOf } from '@ob/trade';
import { Checkbox, Loader, ShowMessageBox, toast } from '@ob/ui';
import { useRef, useState } from 'react';
import type { SelectOption } from '../../forms/common/definitions';
import type { FormBox } from '../../forms/common/form-box';
import { refusalOf } from '../../forms/common/universal-query';
import { ConfigableFormBox } from '../../forms/page/configable-form-box';
import { type AdminDialogProps, Fault, useReading, useSaving } from '../../page/admin-dialog';
import { formDefinitionApi, PBACacheStore } from '../../page/admin-host';
import { askRows, change } from '../../page/requests';
import { passwordFault, randomPassword } from '../common/passwords';
import { passwordKinds, userFields } from '../common/user-fields';
import { operationFault } from '../common/user-operations';
import { CopiedPassword } from './copied-password';

export interface UserEditProps {
  action: 'add' | 'modify';
  /** The user who is changed; of a new one's neighbour only the organisation counts. */
  row: TradeRow;
  /** Organisations that the page asks for, by commas. */
  orgList: string;
  grades: readonly SelectOption[];
}

/**
 * Typed passwords begin empty. An empty default password isn't refused here but by passwordFault
 * when the user is saved.
 */
const newPassword = (kind: string): string => {
  if (kind === passwordKinds.random)
    return randomPassword((bytes) => crypto.getRandomValues(bytes as Uint8Array<ArrayBuffer>));
  if (kind === passwordKinds.standard)
    return textOf(PBACacheStore.getSysParam(SYS_PARAMS.QXPBADMIN_DEFAULT_PWD)?.['paramvalue']);
  return '';
};

/** It may have been changed since the login. */
const readDefaultPassword = async (): Promise<string> =>
  (await CacheStore.querySecretParams()) ? '' : '默认密码加载失败';

/**
 * What stands is asked to check before a change is saved. The password fields aren't among them.
 */
const keptFields = [
  ...['usercode', 'username', 'phone', 'usertype', 'user_gradeid', 'pwdvaliddays', 'user_validdate', 'email'],
  ...['orgid', 'deptid', 'remark'],
];
const MOST_DAYS = 730;
const begins = { userpwdtype: passwordKinds.random, pwdvaliddays: 90, user_validdate: '20991231' } as const;

/** Adds a user, or changes one. */
export function UserEditDialog(props: UserEditProps & AdminDialogProps) {
  const { action, row, orgList, grades, doAction } = props;
  const isAdding = action === 'add';
  // For a new user there is nothing to read, but the one empty row makes isThere true, without
  // which saving would stay off.
  const { rows, waiting, stands } = useReading(async () =>
    isAdding
      ? { rows: [{}], fault: await readDefaultPassword() }
      : askRows(ADMIN_PAGE_LBM.QUERY_USER_INFO, { userid: row['userid'] }),
  );
  const [user] = rows ?? [];
  const box = useRef<FormBox>(null);
  // Next user number by organisation, so that switching back to one doesn't ask again.
  const nextIds = useRef(new Map<string, string>());
  const [isKeepOn, setKeepOn] = useState(false);
  const [isAsking, setAsking] = useState(false);

  async function nextUserId(orgid: string): Promise<void> {
    if (!isAdding || !orgid) return;
    if (!nextIds.current.has(orgid)) {
      setAsking(true);
      const { rows, fault } = await askRows(ADMIN_PAGE_LBM.GET_UESRID, { orgid });
      setAsking(false);
      // A failure isn't remembered, so choosing the organisation again repeats the question.
      if (fault) return void ShowMessageBox('提示', fault);
      nextIds.current.set(orgid, textOf(rows[0]?.['userid']));
    }
    // another organisation may have been chosen meanwhile
    if (textOf(box.current?.valueOf('orgid')) === orgid)
      box.current?.updateFormData({ userid: nextIds.current.get(orgid) });
  }

  // Writes the same value into both fields, so a password that is made here also passes the
  // comparison. The fields can be edited only for the typed kind.
  function givePassword(kind: string): void {
    if (!isAdding || !box.current) return;
    const password = newPassword(kind);
    for (const name of ['userpwd', 'confirmpwd'])
      box.current.setStyles(name, { enabled: kind === passwordKinds.typed });
    box.current.updateFormData({ userpwd: password, confirmpwd: password });
  }

  // Fields and callbacks are those of the first render. That works because the callbacks reach the
  // form and the numbers through refs; a callback that read changing state would see its first
  // value.
  const [fields] = useState(() =>
    userFields({
      ...{ isAdding, grades, hasPassword: isAdding || !operationFault('pwd', row) },
      onOrganisation: (orgid) => void nextUserId(orgid),
      onPasswordKind: givePassword,
    }),
  );

  /** The form as a new user begins. */
  function begin(filled: TradeRow): void {
    // Must come before givePassword, which reads the password kind back from the form.
    box.current?.initData({ ...begins, ...filled });
    givePassword(textOf(box.current?.valueOf('userpwdtype')));
    void nextUserId(textOf(filled['orgid']));
  }
  const isThere = Boolean(user);
  const isBegun = useRef(false);
  // This function is new on every render, so React hands it null and then the form again each
  // time. Without isBegun every render would start the form anew and wipe what was typed.
  const hold = (next: FormBox | null) => {
    box.current = next;
    if (!next || !isAdding || isBegun.current) return;
    isBegun.current = true;
    // The neighbour's organisation wins; otherwise the first that the page asks for, so "12,15"
    // gives "12".
    begin({ orgid: textOf(row['orgid']) || orgList.split(',')[0] });
  };

  async function checkCode(): Promise<void> {
    const usercode = textOf(box.current?.valueOf('usercode')).trim();
    if (!usercode || usercode === user?.['usercode']) return;
    const params = { usercode, userid: '' };
    const options = { alertErr: false, isQuery: true };
    const answer = await formDefinitionApi.callLBMAsync(ADMIN_PAGE_LBM.CHECK_USER_CODE, params, options);
    // A check that timed out doesn't count as a refusal, and the code stays in the form.
    const refusal = answer.errcode === TIMED_OUT ? '' : refusalOf(answer);
    // The code may have been changed during the request; the answer then belongs to an older one
    // and must not clear the new one.
    if (!refusal || textOf(box.current?.valueOf('usercode')).trim() !== usercode) return;
    box.current?.updateFormData({ usercode: '' });
    toast({ type: 'warning', content: refusal });
  }

  const fault = useSaving(props, isThere && !isAsking, async (add) => {
    if (!box.current?.formVerify()) return undefined;
    // The confirmation is taken out here and isn't sent.
    const { confirmpwd, ...filled } = box.current.getFormParams();
    const days = Number(filled['pwdvaliddays']);
    // Both ends are allowed: 0 and 730 pass, 731 and -1 don't.
    if (days > MOST_DAYS || days < 0) return `请输入正确的最大密码有效天数（0~${MOST_DAYS}）`;
    const [kind, password] = [textOf(filled['userpwdtype']), textOf(filled['userpwd'])];
    const wrong = passwordFault(kind, password, textOf(confirmpwd), isAdding);
    if (wrong) return wrong;
    const other = isAdding ? '' : await stands(keptFields);
    if (other) return other;
    // An empty password goes out as an empty string without encryption. One that was given but
    // yields no cipher ends the saving on the next line.
    const [userpwd = ''] = password ? await protectSecrets(['password'], password) : [];
    if (password && !userpwd) return '密码加密失败，未保存，请重试';
    // The order of the spreads matters: userpwd comes after filled and so replaces the plain text
    // with the cipher.
    const params = {
      ...{ ...filled, userpwd, action: isAdding ? 'A' : 'U' },
      user_validdate: Number(filled['user_validdate']),
    };
    const { refusal, errmsg } = await change(ADMIN_PAGE_LBM.ADD_MODIFY_USER, params, isAdding ? add : undefined);
    if (refusal) return refusal;
    if (isAdding && kind !== passwordKinds.typed) {
      // The user is already saved by now, so a clipboard that refuses only becomes false and
      // changes the message, not the outcome.
      const isCopied = await navigator.clipboard.writeText(password).then(
        () => true,
        () => false,
      );
      ShowMessageBox('提示', <CopiedPassword {...{ errmsg, password, isCopied }} />);
    } else toast({ type: 'success', content: errmsg });
    const orgid = textOf(filled['orgid']);
    // The number has just been used, so begin below has to fetch a new one for the same
    // organisation.
    nextIds.current.delete(orgid);
    // The code is how the page finds the new user in its list; undefined tells it that nobody was
    // added.
    await doAction(isAdding ? textOf(filled['usercode']).trim() : undefined);
    if (!isAdding || !isKeepOn) return '';
    const { usertype, pwdvaliddays } = filled;
    // The next user takes over organisation, type, days and password kind; all else starts from
    // begins.
    begin({ orgid, usertype, pwdvaliddays, userpwdtype: kind });
    return undefined;
  });

  if (waiting) return waiting;
  return (
    <div
      className="user-edit"
      onBlur={({ target }) => {
        // Blur events bubble in React, so one handler around the form is enough and picks the
        // field by its name.
        if (target.getAttribute('name') === 'usercode') void checkCode();
      }}
    >
      <ConfigableFormBox
        ref={hold}
        lbmin={fields}
        actiontype={isAdding ? '3' : '4'}
        initFormData={isAdding ? begins : { ...user, userpwdtype: passwordKinds.typed }}
        className="popup-box col-2"
      />
      {isAsking && <Loader tip="加载中..." />}
      {isAdding && (
        <Checkbox checked={isKeepOn} onChange={setKeepOn}>
          连续操作
        </Checkbox>
      )}
      <Fault>{fault}</Fault>
    </div>
  );
}
