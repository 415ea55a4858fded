import { additionsOfForm, type sendChange } from '@ob/renderer';
import type { TradeRow } from '@ob/trade';
import { confirm, Popup } from '@ob/ui';
import { type ReactNode, useState } from 'react';
import type { FormAction, LbminField } from '../common/definitions';
import type { FormBox } from '../common/form-box';
import { type ActionAnswer, refusalOf } from '../common/universal-query';
import { ConfigableFormBox } from './configable-form-box';

export interface AskedAction {
  readonly action: FormAction;
  readonly fields: readonly LbminField[];
  /** What it is sent with, unless the user says otherwise. */
  readonly params: TradeRow;
  /** The record that it is about. */
  readonly row: TradeRow | undefined;
  /** What the list calls it. */
  readonly subject: string;
  /** What he should know before he fills it in. */
  readonly hint?: string;
  /** `add`: the way out for what isn't there yet. */
  send(params: TradeRow, add: typeof sendChange): Promise<ActionAnswer>;
}

/** Fields that a user sees and can fill in. */
const isFilledIn = ({ paramtype, ctrlstyles }: LbminField) => paramtype !== 'U' && ctrlstyles?.visible !== false;

/**
 * Lets the user fill in what an action needs, or asks whether he means it, and sends it. A refusal leaves everything as it was
 * typed. Answers what was sent, or nothing.
 */
export function askForAction({
  action,
  fields,
  params,
  row,
  subject,
  hint,
  send,
}: AskedAction): Promise<TradeRow | undefined> {
  const title = action.actionnameShow;
  if (!fields.some(isFilledIn)) {
    const prepared = action.prepare?.(params, row) ?? params;
    return typeof prepared === 'string'
      ? confirm({ title, message: prepared, cancelText: '' }).then(() => undefined)
      : askWhether(title, subject, prepared, send);
  }
  let sent: TradeRow | undefined;
  let isSending = false;
  const add = additionsOfForm();
  return new Promise((resolve) => {
    let tell = (_fault: string) => {};
    Popup.show<FormBox>({
      title,
      className: 'Standard admin-form-popup',
      style: { width: 640 },
      buttons: ['确定', '取消'],
      content: (
        <ActionForm
          {...{ action, fields, hint }}
          initial={{ ...params, ...(action.actiontype === '4' ? row : {}) }}
          onTell={(told) => {
            tell = told;
          }}
        />
      ),
      async onBtnClick(press, box) {
        if (press === 1) return true;
        // what can be chosen is still on its way
        if (!(box && 'formVerify' in box)) return false;
        tell('');
        if (!box.formVerify()) return false;
        const typed = { ...params, ...box.getFormParams() };
        const filled = action.prepare?.(typed, row) ?? typed;
        if (typeof filled === 'string') {
          tell(filled);
          return false;
        }
        isSending = true;
        const refusal = refusalOf(await send(filled, add));
        isSending = false;
        tell(refusal);
        if (refusal) return false;
        sent = filled;
        return true;
      },
      // who leaves while it is on its way would take it for given up
      popupClosing: () => isSending,
      popupWillClose: () => resolve(sent),
    });
  });
}

/** What is in such a popup says itself what is wrong. */
export interface SendingContent {
  /** Whether the firm has taken it. */
  send(add: typeof sendChange): Promise<boolean>;
}

/** For content of a page's own: stays open until the firm has taken what it sends. Answers whether it has. */
export function askUntilTaken(title: string, content: ReactNode): Promise<boolean> {
  return new Promise((resolve) => {
    let [isSending, isTaken] = [false, false];
    const add = additionsOfForm();
    Popup.show<SendingContent>({
      ...{ title, content, className: 'Standard admin-form-popup', buttons: ['确定', '取消'] },
      async onBtnClick(press, shown) {
        if (press === 1) return true;
        if (!(shown && 'send' in shown)) return false;
        isSending = true;
        try {
          isTaken = await shown.send(add);
        } finally {
          isSending = false;
        }
        return isTaken;
      },
      popupClosing: () => isSending,
      popupWillClose: () => resolve(isTaken),
    });
  });
}

async function askWhether(
  title: string,
  subject: string,
  params: TradeRow,
  send: AskedAction['send'],
): Promise<TradeRow | undefined> {
  if (!(await confirm({ title, message: `确定${title}${subject && `“${subject}”`}？` }))) return undefined;
  const refusal = refusalOf(await send(params, additionsOfForm()));
  if (!refusal) return params;
  await confirm({ title, message: refusal, cancelText: '' });
  return undefined;
}

interface ActionFormProps extends Pick<AskedAction, 'action' | 'fields'> {
  hint: string | undefined;
  initial: TradeRow;
  onTell(tell: (fault: string) => void): void;
  ref?: React.Ref<FormBox>;
}

function ActionForm({ action, fields, hint, initial, onTell, ref }: ActionFormProps) {
  const [fault, setFault] = useState('');
  onTell(setFault);
  return (
    <>
      {hint && <p className="form-box-hint">{hint}</p>}
      <ConfigableFormBox
        ref={ref}
        lbmin={fields}
        actiontype={action.actiontype}
        initFormData={initial}
        className="popup-box col-2"
      />
      <p className="form-box-fault" role="alert">
        {fault}
      </p>
    </>
  );
}
