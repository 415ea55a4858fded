/*
 * The same application form is served in two places, as a standing panel and as a modal popup.
 * Both get it from openForm, which wires a LendingApplyForm to the desk's services and to
 * callbacks for confirming a repeat, following what was sent and reporting the outcome. The panel
 * is filled by hub events and submits through its own button. The popup starts from given values,
 * submits through its button handler and reads the form's outcomes to decide whether it may close.
 */
import { firmClock, useShortcuts } from '@ob/renderer';
import { Button, followOutcomes, Popup, SubmitButton, toast } from '@ob/ui';
import { observer } from 'mobx-react-lite';
import { useEffect, useState } from 'react';
import { flushSync } from 'react-dom';
import { onDay } from '../../data/page/day-lists';
import { CODE_KEY } from '../../order-entry/page/code-field';
import { type ApplyStart, LendingApplyForm } from '../common/apply-form';
import type { LendingOutcome } from '../common/connector';
import type { SupplyDay } from '../common/supply';
import { ApplyFields } from './apply-fields';
import { agrees, agreesAgain, count, days, hub, note, rules, searchBorrowed, service } from './lending-desk';
import { unfold } from './supply-desk';

// Applications for what is wanted, whether the lender has it or not: in the page, and in a popup of their own.

function told({ state, reason }: LendingOutcome, demand: string): void {
  // A refusal is shown as an error, and a state that is neither done nor refused as a warning,
  // since it is not known to have failed.
  if (state === 'done') toast({ type: 'success', content: '券源申请提交成功' });
  else
    toast({
      type: state === 'refused' ? 'error' : 'warning',
      content: `券源申请（${demand}）：${reason}`,
      duration: 0,
    });
  if (state !== 'done') note(`[applyForm]submit error ${JSON.stringify({ demand, state, reason })}`);
}

/** All that this form asks is whether the same may go out again. */
async function mayRepeat(title: string, text: string): Promise<boolean> {
  const isAgreed = await agreesAgain(title, text);
  note(`[券源申请][允许重复券源:${isAgreed}]`);
  return isAgreed;
}

function openForm(start?: ApplyStart): LendingApplyForm {
  // Gets the answers as a promise, so following starts before they have arrived.
  const sent = (number: number, answers: Promise<unknown>) => followOutcomes('券源申请', number, answers);
  const apply = new LendingApplyForm({ service, hub, rules, days, agrees: mayRepeat, sent, told }, start);
  apply.form.$('stock').describe({ props: searchBorrowed });
  return apply;
}

/** Beside the sources: a double click on one fills it in. */
export const ApplyPanel = observer(function ApplyPanel() {
  // The initialiser is a function, so a form is built once and not on each render. Clearing swaps
  // in a whole new form, and the effect below then subscribes again for it; otherwise events would
  // keep filling the old one.
  const [apply, setApply] = useState(() => openForm());
  useEffect(() => {
    const listening = hub.lendingStockCode.event((chosen) => {
      // the quantity has to stand there before it can be typed over
      flushSync(() => void apply.take(chosen));
      apply.form.focus('demandNum');
    });
    // A change of day is passed to the current form, since its dates depend on the day.
    const day = onDay(() => apply.beginDay());
    return () => {
      day.dispose();
      listening.dispose();
    };
  }, [apply]);
  useShortcuts({
    [CODE_KEY]() {
      // Unfolding comes first, because a field that is folded away could not take the focus.
      unfold();
      apply.form.focus('stock');
    },
  });
  return (
    <section className="lending-form tm-section" aria-label="券源申请">
      <header>
        <b>
          券源申请 <small className="hotkey">{CODE_KEY}</small>
        </b>
        <Button size="s" kind="link" onClick={() => setApply(openForm())}>
          清空
        </Button>
      </header>
      <ApplyFields apply={apply}>
        <SubmitButton form={apply.form}>
          提交申请 <small>Enter</small>
        </SubmitButton>
      </ApplyFields>
    </section>
  );
});

/** For what nobody offers, or to change what was asked for. It stays open when all of it was refused. */
export function handleSourceApply(tab: SupplyDay, start: ApplyStart = {}): void {
  const apply = openForm(start);
  const title = start.id ? '修改券源申请' : '券源申请';
  // Once true, the popup closes without asking. It is set by a submission that was not wholly
  // refused, or by the user's consent to leave.
  let isLeaving = false;
  note(`[${tab}][券源申请弹窗][open]`);
  count('securitySourceEmpty', 'showPopup');
  const popup = Popup.show({
    ...{ title, modal: true, className: 'lending-popup', style: { width: 560 }, buttons: ['提交', '取消'] },
    content: <ApplyFields apply={apply} />,
    async onBtnClick(press) {
      note(`[${tab}][券源申请][click]${apply.form.isSubmitting ? '重复提交' : ''}`);
      if (press === 1) return true;
      // A second press while the first is still under way must not send the application twice.
      if (apply.form.isSubmitting) return false;
      count('securitySourceEmpty', 'doOrder');
      const begun = firmClock.passed();
      if (!(await apply.form.submit())) note(`[${tab}][券源申请][表单校验不通过]`);
      // No outcomes means that nothing was sent, for example after failed validation, so the popup
      // stays for correction.
      if (!apply.outcomes.length) return false;
      count('securitySourceEmpty', 'result', { length: 1, begun });
      // One outcome that is not refused is enough to close: refused and done closes, refused twice
      // stays open. An unknown outcome closes too, as sending again might duplicate it.
      isLeaving = apply.outcomes.some(({ state }) => state !== 'refused');
      return isLeaving;
    },
    // True keeps the popup open. That holds during a submission, while an untouched form may go at
    // once.
    popupClosing() {
      if (apply.form.isSubmitting) return true;
      if (isLeaving || !apply.checkDataHasChanges()) return false;
      // The consent arrives later, so this attempt is held back. On a yes the flag is set before
      // close is called, and the second pass through popupClosing lets it go.
      void agrees(title, '确定退出券源？').then((isAgreed) => {
        isLeaving = isAgreed;
        if (isAgreed) popup.close();
      });
      return true;
    },
    popupWillClose() {
      note(`[${tab}][券源申请弹窗][close]`);
    },
  });
}
