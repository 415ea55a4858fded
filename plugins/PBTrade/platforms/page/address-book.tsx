/*
 * Fills the other side's codes into a form from the address book, and lets the user edit that book
 * in a popup. The input asks for the book anew at each press of its search button, shows the
 * partners in a menu and hands the picked codes to the form through `side.take`. The popup works
 * on an `AddressBook` of its own, whose entries the table cells change directly; nothing is saved
 * until the popup's button handler calls `saveAddressList`.
 */
import { PB_LBM, type TradeRow, textOf } from '@ob/trade';
import {
  Button,
  type ControlProps,
  Empty,
  Icon,
  Loader,
  MenuList,
  type MenuOption,
  Popup,
  TextField,
  toast,
} from '@ob/ui';
import { runInAction } from 'mobx';
import { observer } from 'mobx-react-lite';
import { useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import { ask } from '../../data/page/trade-data';
import { AddressBook, partnerFields } from '../common/address-book';
import { isParticipantKind } from '../common/participants';
import { change } from './change';
import { ParticipantField } from './participant-field';
import './address-book.css';

/**
 * Carries the whole row with the menu line, so a pick needs no lookup by title, which two partners
 * may share.
 */
interface PartnerOption extends MenuOption {
  readonly partner: TradeRow;
}

/** The codes of the other side, as a form has them. */
export interface OtherSide {
  /** Its fields, with what the book calls them. */
  readonly known: Readonly<Record<string, string>>;
  /**
   * While this is undefined, `ParticipantField` looks nobody up.
   */
  readonly market: string | undefined;
  /** The code of the dealer that somebody else has named: who is picked brings no other one. */
  readonly ordered?: string;
  /**
   * Gets values under the form's field names, not the book's, and perhaps for one field of `known`
   * only.
   */
  take(values: Readonly<Record<string, string>>): void;
}

type PartnerInputProps = ControlProps<string> & { side: OtherSide };

/** Who the other side is: typed, found among the exchange's participants, or taken from the address book with all its codes. */
export function PartnerInput({ side, ...field }: PartnerInputProps) {
  const { known } = side;
  // The book's name for this field chooses the control: a participant kind gets suggestions,
  // anything else a plain text field.
  const column = known[field.name];
  const box = useRef<HTMLSpanElement>(null);
  // Undefined means that the menu is closed.
  const [partners, setPartners] = useState<readonly TradeRow[]>();
  const open = async () => {
    // the list gives the keys back to the field, not to its button
    box.current?.querySelector('input')?.focus();
    // An error or an empty book ends in a toast and leaves `partners` alone, so no menu opens.
    const { errcode, errmsg, data } = await ask(PB_LBM.QUERY_TRADE_PARTNER);
    if (errcode) toast({ type: 'error', content: `通讯录读取失败：${errmsg}` });
    else if (!data.length) toast({ type: 'warning', content: '通讯录中还没有交易对手，请在通讯录设置中添加' });
    else setPartners(data);
  };
  const take = (partner: TradeRow) => {
    const { ordered = '' } = side;
    // With `ordered` "A1", a partner whose `agency_no` is "A1" fills all known fields, while one
    // with "B2" fills just the field the menu belongs to. An absent `ordered` becomes the empty
    // text, which is in the list too, so then everything is taken.
    const isMeant = ['', textOf(partner['agency_no'])].includes(ordered);
    const taken = Object.entries(known).filter(([name]) => isMeant || name === field.name);
    // Draws the new values and removes the menu before going on. In an ordinary batched update the
    // `select()` below would run while the input still shows the old text.
    flushSync(() => {
      side.take(Object.fromEntries(taken.map(([name, of]) => [name, textOf(partner[of])])));
      setPartners(undefined);
    });
    box.current?.querySelector('input')?.select();
  };
  // The first key of `known` gets the button, so a form with several codes shows it once; the
  // order of the keys therefore matters, here and for the detail in the menu.
  const book = field.name === Object.keys(known)[0] && (
    <button type="button" tabIndex={-1} title="从通讯录选择" onClick={() => void open()}>
      <Icon name="search" size={14} />
    </button>
  );
  return (
    <span ref={box} className="trade-partner">
      {isParticipantKind(column) ? (
        <ParticipantField {...field} kind={column} side={side} suffix={book} />
      ) : (
        <TextField {...field} onChange={({ target }) => field.onChange(target.value)} suffix={book} />
      )}
      {partners && box.current && (
        <MenuList<PartnerOption>
          anchor={box.current}
          label="通讯录"
          options={partners.map((partner) => ({
            title: textOf(partner['partyName']),
            detail: textOf(partner[Object.values(known)[0] ?? '']),
            partner,
          }))}
          onPick={({ partner }) => take(partner)}
          onClose={() => setPartners(undefined)}
        />
      )}
    </span>
  );
}

/** Behind the tabs of the forms. */
export const AddressBookSettingsButton = () => (
  <Button kind="link" className="address-list-setting" onClick={openAddressBook}>
    通讯录
  </Button>
);

function openAddressBook(): void {
  // Each opening makes a new book, so edits that were cancelled don't come back. `load` isn't
  // awaited: the popup shows at once and the list follows the book's state.
  const book = new AddressBook(ask, change);
  void book.load();
  Popup.show({
    ...{ title: '通讯录设置', className: 'address-list-setting-popup', modal: true, buttons: ['保存', '取消'] },
    content: <AddressList book={book} />,
    // Press 1 is 取消 and skips saving; for any other value the popup gets what `saveAddressList`
    // returns.
    onBtnClick: (press) => press === 1 || book.saveAddressList(),
  });
}

const AddressList = observer(function AddressList({ book }: { book: AddressBook }) {
  // Read inside the observer, so the table replaces the loader by itself. A removed entry keeps
  // its row, disabled, until the book is saved.
  const { entries, state, fault } = book;
  if (state === 'loading') return <Loader tip="通讯录读取中" />;
  if (fault) return <Empty title={fault} />;
  return (
    <>
      <table>
        <thead>
          <tr>
            {partnerFields.map(([name, label]) => (
              <th key={name}>{label}</th>
            ))}
            <th />
          </tr>
        </thead>
        <tbody>
          {entries.map((entry, index) => (
            <tr key={entry.id ?? `new ${index}`} className={entry.isRemoved ? 'removed' : undefined}>
              {partnerFields.map(([name, label]) => (
                <td key={name}>
                  <TextField
                    aria-label={label}
                    autoFocus={!entry.id && name === partnerFields[0][0]}
                    value={entry.values[name]}
                    disabled={entry.isRemoved}
                    onChange={({ target }) => runInAction(() => (entry.values[name] = target.value.trim()))}
                  />
                </td>
              ))}
              <td>
                {entry.isRemoved ? (
                  '保存后删除'
                ) : (
                  <Button kind="link" onClick={() => book.remove(entry)}>
                    删除
                  </Button>
                )}
                {entry.fault && <em role="alert">{entry.fault}</em>}
              </td>
            </tr>
          ))}
        </tbody>
      </table>
      <Button kind="link" onClick={() => book.add()}>
        添加交易对手
      </Button>
    </>
  );
});
