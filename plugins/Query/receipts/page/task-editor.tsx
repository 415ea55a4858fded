/*
 * Shows a popup in which a task's accounts, voucher types and mail addresses are edited, and ties
 * its buttons to the outcome of saving. editTask gives the popup its buttons and a TaskForm, which
 * holds the fields as state and offers save() through its ref. The button handler calls that
 * save(), which checks the fields, passes them to the caller's function and answers true or false.
 */
import { splitList, type TradeRow, textOf } from '@ob/trade';
import { FormRow, MessageFC, Popup } from '@ob/ui';
import { type Ref, useImperativeHandle, useState } from 'react';
import { type ReceiptSettings, settingsFault } from '../common/receipt-tasks';
import { DynamicInputGroup } from './dynamic-input-group';
import { ReceiptAccounts, toldTypes, VoucherTypes, voucherTypes } from './receipt-fields';

const MOST_ADDRESSES = 5;

interface EditorHandle {
  /** True when the firm has taken it. */
  save(): Promise<boolean>;
}

type Save = (settings: ReceiptSettings) => Promise<string>;

/** A task's settings, or those of a new one. */
export function editTask(save: Save, row?: TradeRow): void {
  Popup.show<EditorHandle>({
    ...{ title: row ? '编辑任务流' : '新增任务流', style: { width: 480 } },
    buttons: ['保存', '取消'],
    content: <TaskForm save={save} row={row} />,
    // Press 1 is the second button, 取消, and answers true without touching the form; any other
    // press goes through form.save().
    onBtnClick: (press, form) => press === 1 || form.save(),
  });
}

function TaskForm({ save, row, ref }: { save: Save; row: TradeRow | undefined; ref?: Ref<EditorHandle> }) {
  const [projectids, setAccounts] = useState(textOf(row?.['projectids']));
  // A new task, or one whose types are empty, starts with every voucher type chosen.
  const [types, setTypes] = useState(
    () =>
      textOf(row?.['voucher_type']) ||
      voucherTypes()
        .map(({ value }) => value)
        .join(),
  );
  const [emails, setEmails] = useState<readonly string[]>(() => splitList(row?.['emails']));
  const [fault, setFault] = useState('');
  // Without a dependency list the handle is made anew on each render, so save() sees the fields as
  // they stand.
  useImperativeHandle(ref, () => ({
    async save() {
      // Inputs left blank are dropped: ['a', '', 'b'] is sent as 'a,b'.
      const settings = { projectids, voucher_type: toldTypes(types), emails: emails.filter(Boolean).join() };
      // The types are checked as chosen, not as toldTypes words them, and a missing choice is told
      // before whatever settingsFault finds.
      const wrong = (types ? '' : '请选择凭证类型') || settingsFault(settings);
      setFault(wrong);
      if (wrong) return false;
      const refusal = await save(settings);
      // An empty refusal means success: it leaves no message, and save() answers true.
      setFault(refusal && `保存失败：${refusal}`);
      return !refusal;
    },
  }));
  return (
    <div className="receipt-editor">
      {fault && <MessageFC type="error" content={fault} autoClose={false} />}
      <FormRow label="产品账户" group>
        <ReceiptAccounts label="产品账户" value={projectids} onChange={setAccounts} autoFocus />
      </FormRow>
      <FormRow label="凭证类型" group>
        <VoucherTypes label="凭证类型" value={types} onChange={setTypes} />
      </FormRow>
      <FormRow label="接收邮箱" group>
        <DynamicInputGroup
          {...{ maxNum: MOST_ADDRESSES, defaultValue: emails, placeholder: '请输入邮箱', className: 'addresses' }}
          onChange={setEmails}
        />
      </FormRow>
    </div>
  );
}
