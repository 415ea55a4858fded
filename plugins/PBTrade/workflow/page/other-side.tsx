/*
 * Asks for the other side of a trade in a popup and draws the fields for it. The check picks the
 * rows that lack it, asks about them one after the other and gathers the answers by kid. Each
 * popup has a form of its own, which its fields write to and which its button handler reads back.
 * OtherSide is also drawn by itself, with a form that the caller owns and has already pointed at
 * the row.
 */
import { PBDicts as F, isLastFlow, type TradeRow, textOf } from '@ob/trade';
import { type OpenPopup, Popup, TextField } from '@ob/ui';
import { observer } from 'mobx-react-lite';
import { useEffect, useRef } from 'react';
import { PartnerInput } from '../../platforms/page/address-book';
import { counterparty } from '../../platforms/page/counterparty';
import { InstrExecForm } from '../common/exec-form';
import { otherSideOf, otherSideValue, untoldOf } from '../common/other-side';
import type { PassCheck } from '../common/pass-checks';
import { askedText } from '../common/what-is-asked';
import './exec-form.css';

/** Whoever gives a trade to the exchange says with whom it was agreed on, where its manager has left that open. */
export const otherSides: PassCheck = {
  needed: (rows) => rows.filter((row) => isLastFlow(row) && untoldOf(row)),
  // A row whose popup is cancelled gets no entry in the map, and the next row is asked about all
  // the same.
  async run(rows) {
    const told = new Map<unknown, TradeRow>();
    for (const row of rows) {
      const other = await askOtherSide(row);
      if (other) told.set(row[F.FN_KID], other);
    }
    return told;
  },
};

function askOtherSide(row: TradeRow): Promise<TradeRow | undefined> {
  const form = new InstrExecForm();
  form.look(row);
  // A promise settles once: the first resolve counts and later ones do nothing. That is why the
  // terms are given before the popup is let go, whose closing resolves with undefined.
  return new Promise((resolve) => {
    const popup: OpenPopup = Popup.show({
      ...{ title: '补充对方信息', modal: true, style: { width: 420 }, buttons: ['继续', '取消'] },
      content: <Untold {...{ form, row }} />,
      async onBtnClick(press) {
        // 0 is the first button, 继续. Returning true lets the popup close, false keeps it open for
        // correction.
        if (press !== 0 && press !== 'enter') return true;
        const { other = {} } = form.termsOf(row);
        // Puts the first thing still untold on the form as its finding, or clears the finding when
        // nothing is left.
        const isTold = (type: string) => {
          const untold = untoldOf(row, other, type);
          form.tell(untold && { field: untold.names[0], text: `请输入${untold.label}` });
          return !untold;
        };
        // What is needed can depend on the investor type, which comes with the counterparty's
        // record. So the fields are checked without a type first, then the record is asked for,
        // then they are checked again with its type.
        const known = isTold('') && (await counterparty({ ...other, market: row[F.FN_MARKET] }));
        if (!known || !isTold(textOf(known['trdrivalinvestorType']))) return false;
        resolve(other);
        return true;
      },
      popupWillClose: () => resolve(undefined),
    });
    // A popup that is closed already would leave this promise open, and run would wait for it
    // without end.
    if (popup.isClosed) resolve(undefined);
  });
}

const Untold = observer(function Untold({ form, row }: Omit<OtherSideProps, 'isOpen'>) {
  const box = useRef<HTMLElement>(null);
  useEffect(() => box.current?.querySelector('input')?.focus(), []);
  return (
    <section ref={box} className="exec-form">
      <p>
        {askedText(row)} {textOf(row[F.FN_STKNAME])} {textOf(row[F.FN_STKCODE])} 将申报至交易所，指令中没有对方信息。
      </p>
      <OtherSide {...{ form, row }} isOpen />
      <p className="error" role="status">
        {form.finding?.text}
      </p>
    </section>
  );
});

interface OtherSideProps {
  form: InstrExecForm;
  row: TradeRow;
  isOpen: boolean;
}

/** With whom it was agreed on, where the manager has left that open. */
export const OtherSide = observer(function OtherSide({ form, row, isOpen }: OtherSideProps) {
  const fields = otherSideOf(row);
  // Pairs of a field's first name and its key in the address book; fields without such a key are
  // left out.
  const known = fields.flatMap(({ names: [name], ofBook }) => (ofBook ? [[name, ofBook] as const] : []));
  const company = fields.find(({ ofBook }) => ofBook === 'agency_no');
  const side = {
    ordered: company ? otherSideValue(row, company) : '',
    ...{ known: Object.fromEntries(known), market: textOf(row[F.FN_MARKET]) },
    take(values: Readonly<Record<string, string>>) {
      for (const [one, value] of Object.entries(values)) form.setInstrValue(one, value);
    },
  };
  // The first field can search for partners, and only while the form is open; the others are plain
  // text.
  return fields.map((field, at) => {
    const { label } = field;
    const [name] = field.names;
    const given = {
      ...{ 'aria-label': label, value: form.otherSide(row, field), disabled: !isOpen },
      invalid: form.finding?.field === name,
    };
    const change = (value: string) => form.setInstrValue(name, value);
    return (
      <label key={name}>
        <span>{label}</span>
        {at === 0 && isOpen ? (
          <PartnerInput {...given} {...{ name, side }} id={`other-${name}`} readOnly={false} onChange={change} />
        ) : (
          <TextField {...given} onChange={({ target }) => change(target.value)} />
        )}
      </label>
    );
  });
});
