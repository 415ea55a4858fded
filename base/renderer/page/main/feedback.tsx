/*
 * Offers a button that opens a dialog for feedback and sends the text to the firm's service. Text,
 * fault and busy state live in the button and not in the dialog, so closing the dialog neither
 * stops a sending nor loses what was typed. The outcome is told in the dialog, by a toast, or
 * both.
 */
import { useRef, useState } from 'react';
import { PB_LBM } from '../../../core/common/vocabulary/function-ids';
import { askExports } from '../../../exports/page/firm-exports';
import { TextAreaField } from '../../../ui/page/fields/text-area';
import { Dialog } from '../../../ui/page/kit/dialog';
import { FormRow } from '../../../ui/page/kit/form-row';
import { Icon } from '../../../ui/page/kit/icons';
import { toast } from '../../../ui/page/kit/toast';

const LONGEST = 500;

/** What users have to say to those who make the terminal. */
export function FeedbackButton() {
  const [isOpen, setOpen] = useState(false);
  // A ref because send() goes on after waiting: it would still see isOpen as it was when sending
  // began, whereas the ref tells whether the dialog is open now.
  const isSeen = useRef(false);
  // what was typed stays until it has arrived
  const [text, setText] = useState('');
  const [fault, setFault] = useState('');
  const [isBusy, setBusy] = useState(false);
  function show(isOn: boolean): void {
    isSeen.current = isOn;
    setOpen(isOn);
  }
  async function send(): Promise<void> {
    setBusy(true);
    const { errorCode, errorMsg } = await askExports(PB_LBM.MANAGE_FEEDBACK, { content: text.trim() });
    setBusy(false);
    // Only the string '0' is success. A failure without a message is told as no answer.
    if (errorCode !== '0') {
      const told = `未能提交：${errorMsg || '没有应答'}`;
      // nobody has to wait in front of the dialog
      if (!isSeen.current) toast({ type: 'error', content: told });
      return setFault(told);
    }
    show(false);
    // Cleared only here, after success, so a failed text can be sent again.
    setText('');
    toast({ type: 'success', content: '意见已提交，谢谢' });
  }
  return (
    <>
      <button
        type="button"
        className="bare feedback"
        title="意见反馈"
        onClick={() => {
          // An old fault goes on opening, while the unsent text stays.
          setFault('');
          show(true);
        }}
      >
        <Icon name="edit" size={13} />
        <span>意见反馈</span>
      </button>
      {isOpen && (
        <Dialog
          title="意见反馈"
          confirmText="提交"
          canConfirm={text.trim() !== ''}
          busy={isBusy}
          onConfirm={() => void send()}
          onClose={() => show(false)}
        >
          <FormRow label="您的意见" error={fault}>
            <TextAreaField
              rows={6}
              maxLength={LONGEST}
              showCount
              placeholder="哪里不方便，或者希望终端做到什么"
              value={text}
              onChange={(typed) => {
                setText(typed);
                setFault('');
              }}
            />
          </FormRow>
        </Dialog>
      )}
    </>
  );
}
