import { type FormLine, FormView, Popup, toast } from '@ob/ui';
import type { RecordEdit } from '../common/screen-store';

interface RecordPopup<V extends object> {
  readonly title: string;
  readonly edit: RecordEdit<V>;
  /** Lines of the form, as `FormView` has them: all fields unless given. */
  readonly rows?: readonly FormLine<V>[];
  readonly columns?: number;
  readonly width?: number;
  /** What the user is told then. */
  readonly done?: string;
  /** The firm has it. */
  saved(): void;
}

/** Asks for a record. What the firm refuses stands below the fields, which stay as they were filled in. */
export function openRecord<V extends object>(popup: RecordPopup<V>): void {
  const { title, edit, rows, columns, width = 448, done = `${title}成功`, saved } = popup;
  const { form } = edit;
  Popup.show({
    ...{ title, className: 'Standard record-popup', style: { width }, buttons: ['确定', '取消'], force: true },
    content: <FormView form={form} {...(rows && { rows })} {...(columns && { columns })} />,
    async onBtnClick(press) {
      if (press === 1) return true;
      if (!(await form.submit())) return false;
      toast({ type: 'success', content: done });
      saved();
      return true;
    },
    // who leaves while it is on its way would take it for given up
    popupClosing: () => form.isSubmitting,
  });
}
