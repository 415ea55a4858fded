/*
 * Opens a popup with two forms for one order: its data above, the fields to fill in below.
 * `askByHand` wraps HandForms in askUntilTaken, and HandForms offers its `send` through the ref.
 * That verifies the lower form, sends the values of both as one record and shows a refusal beneath
 * them.
 */
import { type Ref, useImperativeHandle, useRef, useState } from 'react';
import type { FormBox } from '../../forms/common/form-box';
import { refusalOf } from '../../forms/common/universal-query';
import { type AskedAction, askUntilTaken, type SendingContent } from '../../forms/page/action-popup';
import { ConfigableFormBox } from '../../forms/page/configable-form-box';
import type { HandForm } from '../common/manual-deals';

interface HandFormsProps {
  form: HandForm;
  /** What is filled in. */
  caption: string;
  send: AskedAction['send'];
  ref?: Ref<SendingContent>;
}

/** The order above, and below what is to be said of it. */
function HandForms({ form, caption, send, ref }: HandFormsProps) {
  const [order, filled] = [useRef<FormBox>(null), useRef<FormBox>(null)];
  const [fault, setFault] = useState('');
  useImperativeHandle(ref, () => ({
    async send(add) {
      // Clears the last refusal, so it doesn't stand there during a new attempt.
      setFault('');
      // False means not taken; nothing has been sent then.
      if (!order.current || !filled.current?.formVerify()) return false;
      // The lower form is spread last, so what was filled in wins over a field of the same name
      // above.
      const refusal = refusalOf(
        await send({ ...order.current.getFormParams(), ...filled.current.getFormParams() }, add),
      );
      setFault(refusal);
      // An empty refusal is the sign of success.
      return !refusal;
    },
  }));
  return (
    <>
      <h3 className="form-title">委托信息</h3>
      <ConfigableFormBox
        ref={order}
        className="popup-box col-2"
        {...{ keyId: 'handOrder', lbmin: form.order, initFormData: form.initial }}
      />
      <h3 className="form-title">{caption}</h3>
      <ConfigableFormBox
        ref={filled}
        className="popup-box col-2"
        {...{ keyId: 'handFilled', lbmin: form.filled, initFormData: form.initial }}
      />
      <p className="form-box-fault" role="alert">
        {fault}
      </p>
    </>
  );
}

/** Answers whether the firm has taken it. */
export const askByHand = ({ title, ...asked }: Omit<HandFormsProps, 'ref'> & { title: string }): Promise<boolean> =>
  askUntilTaken(title, <HandForms {...asked} />);
