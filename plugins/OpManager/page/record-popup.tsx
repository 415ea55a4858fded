import { askAgain, MADE_BEFORE, systemClock, type TradeRow } from '@ob/trade';
import { confirm, type FormLine, FormView, Popup, toast } from '@ob/ui';
import type { RecordEdit } from '../common/screen-store';
import './records.css';

interface RecordPopup<V extends object> {
  readonly title: string;
  readonly edit: RecordEdit<V>;
  /** Lines of the form, as `FormView` has them: all fields unless given. */
  readonly rows?: readonly FormLine<V>[];
  readonly columns?: number;
  readonly width?: number;
  /** Of all captions, where they are long: fields stand below each other then. */
  readonly caption?: number;
  /** What saves it, and what leaves it. */
  readonly buttons?: readonly [string, string];
  /** What the user is told then. */
  readonly done?: string;
  /** The record as the firm has it now. */
  readonly latest?: () => Promise<TradeRow | undefined>;
  /** The firm has it. */
  saved(): void;
}

/**
 * Sends a record; one that may be there already only when the user wants it again. `changed`: the list may have another row.
 * Answers whether the firm has it.
 */
export async function sendRecord<V extends object>(
  edit: RecordEdit<V>,
  title: string,
  changed: () => void,
): Promise<boolean> {
  const ask = (message: string) => confirm({ title, message, confirmText: '再次提交' });
  const cameSince = await askAgain(edit.doubt, [edit], ask, systemClock);
  if (!cameSince) return false;
  if (cameSince([edit]).length) {
    edit.form.invalidate(MADE_BEFORE);
    changed();
    return false;
  }
  const isDone = await edit.form.submit();
  // the list tells whether it is there
  if (isDone || edit.isDoubtful) changed();
  return isDone;
}

/** Asks for a record. What the firm refuses stands below the fields, which stay as they were filled in. */
export function openRecord<V extends object>(popup: RecordPopup<V>): void {
  const {
    title,
    edit,
    rows,
    columns,
    width = 448,
    caption,
    buttons = ['确定', '取消'],
    done = `${title}成功`,
    latest,
    saved,
  } = popup;
  const { form } = edit;
  edit.latest = latest;
  const style = { width, ...(caption && { '--caption': `${caption}px` }) };
  Popup.show({
    ...{ title, className: 'Standard record-popup', style, buttons: [...buttons], force: true },
    content: <FormView form={form} takesFocus {...(rows && { rows })} {...(columns && { columns })} />,
    async onBtnClick(press) {
      if (press === 1) return true;
      const isDone = await sendRecord(edit, title, saved);
      if (isDone) toast({ type: 'success', content: done });
      return isDone;
    },
    // who leaves while it is on its way would take it for given up
    popupClosing: () => form.isSubmitting,
  });
}
