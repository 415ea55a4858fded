/*
 * Opens a dialog that asks the firm to work something out about one security, and shows the answer
 * as lines of text. The chosen record's security is asked about as soon as the dialog is there,
 * and the form's button asks again with what is filled in. Both ways go through calculate, whose
 * counter lets only the answer to the latest question in.
 */
import { api } from '@ob/renderer';
import { type TradeRow, textOf } from '@ob/trade';
import { Popup, Veil } from '@ob/ui';
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { calculationLines } from '../common/calculation';
import type { FormAction } from '../common/definitions';
import { placed, styledField } from '../common/own-fields';
import { ConfigableFormBox } from './configable-form-box';
import './forms.css';

/** Milliseconds. The firm may work on it for minutes. */
const LIMIT = 180_000;

const fields = [
  styledField({ paramname: 'stkcode', caption: '证券代码', allownull: '0' }),
  styledField({ paramname: 'market', caption: '市场', ctrltype: '7', dictitem: '920114', allownull: '0' }),
].map(placed(2));

/** What the firm works out about the security that is chosen, or another one. */
export function showCalculation(formaction: FormAction, row: TradeRow | undefined): void {
  Popup.show({
    ...{ title: formaction.actionnameShow, className: 'Standard', style: { width: 640 }, buttons: ['关闭'] },
    content: <AOACalculationResult {...{ formaction, row }} />,
  });
}

function AOACalculationResult({ formaction, row }: { formaction: FormAction; row: TradeRow | undefined }) {
  const [lines, setLines] = useState<readonly string[]>([]);
  const [isLoading, setLoading] = useState(false);
  const asked = useRef(0);
  const calculate = useEffectEvent((body: TradeRow) => {
    // Code and market are both needed before anything is sent, so a dialog opened without a record
    // just waits for its form to be filled in.
    if (!textOf(body['stkcode']) || !textOf(body['market'])) return;
    // If question 1 is answered after question 2 was asked, its turn is 1 and the counter 2: the
    // answer is dropped, and the loading sign stays until the second comes.
    const turn = ++asked.current;
    // For this action the field holds the number of the interface to call, whereas writtenPage
    // puts the id of a following action there.
    const interface_id = textOf(formaction['afterexecactid']);
    setLoading(true);
    const answered = (_request: unknown, answer: unknown) => {
      // another security was asked about since
      if (turn !== asked.current) return;
      setLoading(false);
      setLines(calculationLines(answer));
    };
    // The system is the first four digits of the interface number: 12345678 would belong to system
    // 1234.
    const system_id = Number(interface_id.slice(0, 4));
    api.callObop({ system_id, interface_id: Number(interface_id), method: 'POST', body }, answered, LIMIT, true);
  });
  const first = { stkcode: textOf(row?.['stkcode']), market: textOf(row?.['market']) };
  // biome-ignore lint/correctness/useExhaustiveDependencies: the chosen one is asked about at once
  useEffect(() => calculate(first), []);
  return (
    <>
      <ConfigableFormBox
        className="popup-box col-2"
        lbmin={fields}
        actiontype="1"
        initFormData={first}
        isShowBtn
        btnText="计算"
        isLoading={isLoading}
        onBtnClick={(params) => calculate(params)}
      />
      <Veil className="calculation-result" loading={isLoading} tip="正在计算...">
        {lines.map((line, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: they come whole
          <p key={index}>{line}</p>
        ))}
      </Veil>
    </>
  );
}
