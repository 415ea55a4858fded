/*
 * Shows a list of pledged bonds with their totals and lets the user add, edit, remove or clear
 * them. `PledgedBonds` never changes the list it gets: it hands a new one to `onChange`. Adding
 * and editing go through `editEntry`, which opens a dialog with a form of its own and calls
 * `onMade` once the book has made an entry from the values. The `PledgeBook` decides on columns,
 * fields, totals and the limit, so the same components serve different kinds of pledge.
 */
import { Form } from '@ob/trade';
import { Button, type ControlProps, confirm, FormView, Icon, Popup, RadioGroup } from '@ob/ui';
import { observer } from 'mobx-react-lite';
import { useEffect } from 'react';
import type { DeclaredOrder } from '../../order-entry/common/declared-order';
import {
  type EntryValues,
  type PledgeBook,
  type PledgedEntry,
  pledgeModes,
  turnPledgeMode,
} from '../common/pledged-list';
import './pledged-list.css';

interface PledgedBondsProps {
  book: PledgeBook;
  /** Which can be pledged. */
  order: Pick<DeclaredOrder, 'search'>;
  /**
   * An empty string is how a form field says that it has no value yet; it is read as an empty
   * list.
   */
  value: readonly PledgedEntry[] | '';
  onChange(list: readonly PledgedEntry[]): void;
  /** To be read only. */
  readOnly?: boolean;
}

/** The bonds that one side pledges, as rows: each is typed in a dialog of its own. */
export const PledgedBonds = observer(function PledgedBonds({
  book,
  order,
  value,
  onChange,
  readOnly,
}: PledgedBondsProps) {
  const list = value || [];
  const add = () => {
    // The limit is checked before the dialog opens, so that nobody types an entry in vain. With a
    // limit of 5, the fifth still gets its dialog and the sixth only the message.
    if (list.length < book.most) return editEntry({ book, order, list, onMade: (entry) => onChange([...list, entry]) });
    void confirm({
      message: `入质债券数量不能超过${book.most}只，请确认核实。无法继续录入质押券信息。`,
      cancelText: '',
    });
  };
  const edit = (at: number) => {
    const onMade = (entry: PledgedEntry) => onChange(list.with(at, entry));
    // The dialog gets the list without this entry, or the entry would be checked against itself.
    // Editing B in [A, B, C] checks against [A, C] and gives [A, B', C], in the old order.
    editEntry({ book, order, list: list.toSpliced(at, 1), entry: list[at]!, onMade });
  };
  const remove = async (at: number) => {
    const isMeant = await confirm({ title: '删除质押券', message: '确定删除该质押券？' });
    if (isMeant) onChange(list.toSpliced(at, 1));
  };
  const clear = async () => {
    if (await confirm({ title: '清空质押券', message: '确定清空质押券？' })) onChange([]);
  };
  // Without entries there is no table and no totals, just the button, or a word that there is
  // nothing if it is read only.
  if (!list.length) return readOnly ? <span className="faint">暂无数据</span> : <AddButton onClick={add} />;
  return (
    <div className="pledged-list">
      <table>
        <thead>
          <tr>
            {book.columns.map(({ title }) => (
              <th key={title}>{title}</th>
            ))}
            {!readOnly && <th aria-label="操作" />}
          </tr>
        </thead>
        <tbody>
          {list.map((entry, at) => (
            <tr key={`${entry.stkid}:${entry.stock_property ?? at}`}>
              {book.columns.map(({ title, value: text }) => (
                <td key={title}>{text(entry)}</td>
              ))}
              {!readOnly && (
                <td>
                  <Button kind="link" onClick={() => edit(at)}>
                    编辑
                  </Button>
                  <Button kind="link" onClick={() => void remove(at)}>
                    删除
                  </Button>
                </td>
              )}
            </tr>
          ))}
        </tbody>
      </table>
      <p>
        汇总信息
        {book.totals(list).map(([caption, total]) => (
          <span key={caption}>
            {caption}
            <b>{total}</b>
          </span>
        ))}
      </p>
      {!readOnly && (
        <p>
          <AddButton onClick={add} />
          <Button kind="link" onClick={() => void clear()}>
            清空
          </Button>
        </p>
      )}
    </div>
  );
});

const AddButton = ({ onClick }: { onClick(): void }) => (
  <Button size="s" onClick={onClick}>
    <Icon name="plus" size={14} /> 添加质押券
  </Button>
);

interface EditOptions extends Pick<PledgedBondsProps, 'book' | 'order'> {
  /** The others. */
  list: readonly PledgedEntry[];
  entry?: PledgedEntry;
  onMade(entry: PledgedEntry): void;
}

function editEntry({ book, order, list, entry, onMade }: EditOptions): void {
  // Carries the entry from `onSubmit` to the button's handler. As long as it is undefined, nothing
  // was accepted and the dialog stays.
  let made: PledgedEntry | undefined;
  const form: Form<EntryValues> = new Form<EntryValues>({
    fields: book.fields(() => form, order.search) as never,
    async onSubmit({ values }) {
      // The book answers an entry, or a text that says why there is none; the text goes to the
      // form as its error.
      const found = await book.entryOf(values, list);
      if (typeof found === 'string') form.invalidate(found);
      else made = found;
    },
  });
  // Filled in before the dialog opens, so that editing starts with the old values.
  if (entry) form.set(book.valuesOf(entry));
  Popup.show({
    ...{ title: entry ? '编辑质押券信息' : '添加质押券信息', modal: true, className: 'pledged-entry' },
    buttons: ['确认', '取消'],
    content: <EntryForm form={form} />,
    async onBtnClick(press) {
      if (press === 1) return true;
      await form.submit();
      // `made` is set only after the submit was awaited. The list changes before the dialog
      // closes, and cancelling never gets here.
      if (made) onMade(made);
      return made !== undefined;
    },
  });
}

function EntryForm({ form }: { form: Form<EntryValues> }) {
  // the hands begin at the code
  useEffect(() => form.focus('stock'), [form]);
  return <FormView form={form} oneMessage />;
}

type PledgeModeProps = ControlProps<string> & { order: DeclaredOrder; book: PledgeBook };

export const PledgeMode = observer(function PledgeMode({ order, book, 'aria-label': label, value }: PledgeModeProps) {
  const ask = (message: string) => confirm({ title: '提示', message });
  // The choice isn't written to the field here: `turnPledgeMode` gets the form, the book and a way
  // to ask the user. Until the form changes, the group goes on showing the old `value`.
  const turn = (mode: string) => void turnPledgeMode(order.form as object as Form, book, mode, ask);
  return <RadioGroup joined label={label} options={pledgeModes} value={value} onChange={turn} />;
});
