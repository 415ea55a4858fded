/*
 * Puts questions of an import to the user through dialogs: a message, a yes or no, and the mending
 * of a row. The mending wraps a popup in a promise: the fields inside hand each edited row out
 * through onChange, a closure variable keeps the latest, and closing the popup settles the promise
 * with it or with undefined.
 */
import { useState } from 'react';
import { type TradeRow, textOf } from '../../core/common/trade/row';
import { confirm } from '../../ui/page/kit/confirm';
import { FormRow } from '../../ui/page/kit/form-row';
import { TextField } from '../../ui/page/kit/text-field';
import { ShowMessageBox } from '../../ui/page/popup/message-box';
import { Popup } from '../../ui/page/popup/popup';
import type { ImportDesk } from '../common/import-list';
import { headerOf, type ImportColumn } from '../common/import-rows';

/** Asks the users of this window. */
export const importDesk: ImportDesk = {
  tell: (text) => ShowMessageBox('提示', text),
  agrees: (title, message) => confirm({ title, message }),
  mend(columns, texts, fault) {
    let typed = texts;
    return new Promise((resolve) => {
      let isTaken = false;
      Popup.show({
        ...{ title: '修改', modal: true, className: 'import-mending', buttons: ['确定', '取消'] },
        content: <Fields {...{ columns, texts, fault }} onChange={(next) => (typed = next)} />,
        onBtnClick(press) {
          // 取消 stands at index 1 of the buttons, so any other press takes the edits.
          isTaken = press !== 1;
          return true;
        },
        // Settling at the close rather than at the press also covers a popup closed without a
        // button: isTaken is still false then, and the caller gets undefined.
        popupWillClose: () => resolve(isTaken ? typed : undefined),
      });
    });
  },
};

interface FieldsProps {
  columns: readonly ImportColumn[];
  texts: TradeRow;
  fault: string;
  onChange(texts: TradeRow): void;
}

/** A row as its file says it. */
function Fields({ columns, texts, fault, onChange }: FieldsProps) {
  const [typed, setTyped] = useState(texts);
  return (
    <>
      {fault && <p className="fault">{fault}</p>}
      {columns.map((column) => (
        <FormRow key={column.title} label={headerOf(column)}>
          <TextField
            value={textOf(typed[column.title])}
            onChange={({ target }) => {
              // Built once for both calls, since typed keeps its old value until the next render.
              const next = { ...typed, [column.title]: target.value.trim() };
              setTyped(next);
              onChange(next);
            }}
          />
        </FormRow>
      ))}
    </>
  );
}
