/*
 * Opens a dialog that creates an account from a form the platform defines. The dialog first loads
 * the field list; until it is there a loader stands in its place, and a failed load offers another
 * attempt. Saving then runs in a fixed order: verify the form, encrypt the password, send, run the
 * caller's action, and say that it worked. The sending step turns the reply into a text, where an
 * empty one means the account was opened.
 */
import { additionsOfFormTo, type sendChangeTo } from '@ob/renderer';
import { ADMIN_PAGE, NOT_SENT, PB_LBM, TIMED_OUT, type TradeRow, textOf, unsentReason } from '@ob/trade';
import { Button, confirm, Loader } from '@ob/ui';
import { useEffect, useRef, useState } from 'react';
import type { LbminField } from '../../forms/common/definitions';
import type { FormBox } from '../../forms/common/form-box';
import { ConfigableFormBox } from '../../forms/page/configable-form-box';
import { type AdminDialogProps, Fault, openAdminDialog, useSaving } from '../../page/admin-dialog';
import { formDefinitionApi } from '../../page/admin-host';
import { cipherOf } from './open-account';

/** Opens an account with what the service platform wants to know, and no more. */
export function openFast(doAction: () => Promise<void>): void {
  openAdminDialog({ title: '快速开户', Dialog: FastOpenAccount, props: {}, doAction, width: 640 });
}

function FastOpenAccount(dialog: AdminDialogProps) {
  // Undefined while the definition is being loaded, 'failed' when there is none to show, otherwise
  // the fields. Only the list makes `isReady` true.
  const [fields, setFields] = useState<readonly LbminField[] | 'failed'>();
  const [attempt, setAttempt] = useState(0);
  // React calls the function once, at the first drawing, so a repeated save goes through the same
  // `add` as the one before.
  const [add] = useState(additionsOfFormTo);
  const box = useRef<FormBox>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: asked once more
  useEffect(() => {
    // Set when the dialog closes or another attempt starts, so that a late answer can't overwrite
    // the newer state.
    let isLeft = false;
    void formDefinitionApi.getFormActionInfo(ADMIN_PAGE.OPEN_ACCOUNT).then((info) => {
      // Only the first list in `lbmin` is used. No answer, no list and an empty list all end as
      // 'failed'.
      const [first] = Object.values(info?.lbmin ?? {});
      if (!isLeft) setFields(first?.length ? first : 'failed');
    });
    return () => {
      isLeft = true;
    };
  }, [attempt]);

  const isReady = Array.isArray(fields);
  const fault = useSaving(dialog, isReady, async () => {
    if (!box.current?.formVerify()) return undefined;
    const typed = box.current.getFormParams();
    const trdpwd = await cipherOf(typed['trdpwd']);
    if (!trdpwd) return '密码加密失败，未开户，请重试';
    // `trdpwd` stands after the spread, so the ciphertext replaces what was typed.
    const refusal = await send({ ...typed, trdpwd }, add);
    if (refusal) return refusal;
    await dialog.doAction();
    void confirm({ title: '提示', message: '开户成功', cancelText: '' });
    return '';
  });
  if (!fields) return <Loader tip="加载中..." />;
  if (fields === 'failed') {
    return (
      <p className="form-box-fault" role="alert">
        开户信息的定义加载失败，暂不能开户
        <Button
          size="s"
          onClick={() => {
            // Back to undefined brings the loader; the raised attempt is what makes the effect ask
            // again.
            setFields(undefined);
            setAttempt(attempt + 1);
          }}
        >
          重试
        </Button>
      </p>
    );
  }
  return (
    <>
      <ConfigableFormBox ref={box} keyId="fastOpenAccount" className="popup-box col-2" lbmin={fields} actiontype="3" />
      {fault && <Fault>{fault}</Fault>}
    </>
  );
}

/** Answers why it wasn't done. An answer that never came may still have opened it. */
async function send(params: TradeRow, add: typeof sendChangeTo): Promise<string> {
  const request = {
    system_id: PB_LBM.FAST_OPEN_ACCOUNT_SYSTEM,
    interface_id: PB_LBM.FAST_OPEN_ACCOUNT_INTERFACE,
    ...{ method: 'POST', params },
  };
  const read = (told: unknown) => {
    const answer = told as TradeRow | undefined;
    if (answer?.['isUnsent'])
      return { errcode: NOT_SENT, reason: unsentReason(textOf(answer['errmsg'])) || '请求未发送' };
    const code = textOf(answer?.['errorCode']);
    // A code of '0' gives 0, any other such as '17' gives 1, and a reply without a code counts as
    // timed out, because it doesn't tell whether the account exists.
    return { errcode: code ? Number(code !== '0') : TIMED_OUT, reason: textOf(answer?.['errorMsg']) || '开户失败' };
  };
  const { errcode, reason } = await add(request, read);
  if (errcode === TIMED_OUT) return '没有收到明确的应答，开户结果未知：请先查询账号，再决定是否重试';
  return errcode ? reason : '';
}
