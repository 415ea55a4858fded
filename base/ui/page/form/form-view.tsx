import { observer } from 'mobx-react-lite';
import {
  type ComponentType,
  type CSSProperties,
  type MouseEvent,
  type ReactNode,
  useEffect,
  useId,
  useRef,
} from 'react';
import { flushSync } from 'react-dom';
import { systemClock } from '../../../core/common/clock';
import type { Form } from '../../common/form/form';
import { Button, type ButtonProps } from '../kit/button';
import { classes } from '../kit/classes';
import { enterField } from '../kit/text-field';
import { type ControlProps, type FormControls, formControls } from './controls';

/** A line of a form: one field, several beside each other under one caption, or something else that belongs there. */
export type FormLine<V extends object, O = V> =
  | (keyof V & string)
  | {
      fields: readonly (keyof V & string)[];
      /** Instead of the first field's. */
      label?: string;
      /** Below the fields, while nothing is wrong there. */
      note?(form: Form<V, O>): ReactNode;
      /** Over so many columns. */
      span?: number;
      /** Where it stands, when somebody else has laid the form out: lines of the grid, as CSS has them. */
      place?: Pick<CSSProperties, 'gridColumn' | 'gridRow'>;
    }
  | { content(form: Form<V, O>): ReactNode; span?: number };

export interface FormViewProps<V extends object, O = V> {
  form: Form<V, O>;
  /** By which others know the form while it is filled in. */
  name?: string;
  /** All fields, each on a line of its own, unless given. */
  rows?: readonly FormLine<V, O>[];
  columns?: number;
  /** For orders: the colour of what is chosen and pressed. */
  side?: 'buy' | 'sell' | 'transfer';
  /** One message at the end instead of one below each line, so that a dense form keeps its height. */
  oneMessage?: boolean;
  controls?: FormControls;
  /** In a dialog that is there for it: its first field has the focus to begin with, also where it comes later than the dialog. */
  takesFocus?: boolean;
  /** Enter goes on from one of these fields to the next, and sends the form from the last. */
  steps?: readonly string[];
  className?: string;
  children?: ReactNode;
}

/** A form as it was described. Enter sends it; what is wrong gets the focus. */
export const FormView = observer(function FormView<V extends object, O>(props: FormViewProps<V, O>) {
  const { form, name, columns = 1, side, oneMessage, takesFocus, steps, className, children } = props;
  const rows = props.rows ?? form.fields.map(({ name }) => name as keyof V & string);
  const controls = props.controls ? { ...formControls, ...props.controls } : formControls;
  const anyForm = form as unknown as Form;
  const root = useRef<HTMLFormElement>(null);
  useEffect(() => {
    const cells = () => [...(root.current?.querySelectorAll<HTMLElement>('[data-field]') ?? [])];
    const fieldOf = ({ dataset }: HTMLElement) => anyForm.$(dataset['field']!);
    let sentFrom: Element | null = null;
    const focusing = form.onFocus(({ name, isAnswer }) => {
      const { activeElement, body } = document;
      if (isAnswer && activeElement !== body && activeElement !== sentFrom) return;
      focusIn(cells().find((cell) => (name ? fieldOf(cell).name === name : fieldOf(cell).error)));
    });
    const settling = form.onSettle((unfinished) => {
      sentFrom = document.activeElement;
      flushSync(() => leaveList(root.current));
      for (const cell of cells()) {
        const field = fieldOf(cell);
        if (field.error || field.disabled || !cell.querySelector('[aria-invalid="true"]')) continue;
        const isBeyond = !cell.querySelector('[aria-invalid="true"]:not([data-beyond])');
        unfinished(field.name, isBeyond ? systemClock.counted() : undefined);
      }
    });
    // whoever went elsewhere meanwhile and came back, or clicked there anew, types on there. A question takes the focus by itself
    const layer = root.current?.closest('dialog');
    const goAway = ({ target, relatedTarget }: FocusEvent) => {
      if (target === sentFrom && relatedTarget instanceof Element && relatedTarget.closest('dialog') === layer)
        sentFrom = null;
    };
    const clickAnew = ({ target }: Event) => {
      if (target === sentFrom && target instanceof HTMLInputElement) sentFrom = null;
    };
    const listening = new AbortController();
    root.current?.addEventListener('focusout', goAway, listening);
    root.current?.addEventListener('mousedown', clickAnew, listening);
    return () => {
      listening.abort();
      focusing.dispose();
      settling.dispose();
    };
  }, [form, anyForm]);
  useEffect(() => {
    const dialog = takesFocus && root.current?.closest('dialog');
    if (dialog && document.activeElement === dialog) enterField(root.current?.querySelector<HTMLElement>(FILLED_IN));
  }, [takesFocus]);
  const said = useRef<HTMLParagraphElement>(null);
  useEffect(() => {
    if (!oneMessage) return;
    // its buttons may stay in sight above it, however much it says
    const sizes = new ResizeObserver(([entry]) =>
      root.current?.style.setProperty('--said', `${entry!.contentRect.height}px`),
    );
    sizes.observe(said.current!);
    return () => sizes.disconnect();
  }, [oneMessage]);
  return (
    <form
      ref={root}
      name={name}
      noValidate
      data-steps={steps?.length}
      className={classes('tm-form', side, className)}
      style={{ '--columns': columns } as CSSProperties}
      onSubmit={(event) => {
        event.preventDefault();
        void form.submit();
      }}
      onKeyDown={(event) => {
        // a key that is held down sends nothing again
        const isText = event.target instanceof HTMLTextAreaElement;
        if (event.key !== 'Enter' || event.defaultPrevented || event.nativeEvent.isComposing || isText) return;
        if (event.repeat) return event.preventDefault();
        const field = event.target instanceof HTMLInputElement ? event.target : undefined;
        const next = steps && field && stepAfter(field, steps);
        // its button takes no press now, and the form says what became of the key
        if (field && !next && form.isSubmitting) void form.submit();
        if (!next) return;
        event.preventDefault();
        focusIn(next);
      }}
    >
      {rows.map((row, at) => {
        const line = typeof row === 'string' ? { fields: [row] } : row;
        const key = 'fields' in line ? line.fields.join() : `content ${at}`;
        return <Line key={key} form={anyForm} line={line as LineProps['line']} {...{ controls, oneMessage }} />;
      })}
      {children && <div className="actions">{children}</div>}
      <p ref={said} className="tm-form-message" role="alert">
        {oneMessage ? form.errorMsg : form.said}
        {form.news && <span className="news">{form.news}</span>}
      </p>
    </form>
  );
}) as <V extends object, O>(props: FormViewProps<V, O>) => ReactNode;

interface LineProps {
  form: Form;
  line: Exclude<FormLine<Record<string, unknown>>, string>;
  controls: FormControls;
  oneMessage?: boolean;
}

const Line = observer(function Line({ form, line, controls, oneMessage }: LineProps) {
  const id = useId();
  const style = 'place' in line ? line.place : line.span ? { gridColumn: `span ${line.span}` } : undefined;
  if ('content' in line) return <div style={style}>{line.content(form)}</div>;
  const fields = line.fields.filter((name) => form.has(name)).map((name) => form.$(name));
  const shown = fields.filter((field) => !field.hidden);
  const [first] = shown;
  if (!first) return null;
  const error = !oneMessage && shown.find((field) => field.error)?.error;
  const note = error || line.note?.(form);
  /** What was filled in from the note is typed over or sent next: its button has no use for keys, and may be gone. */
  const goOn = ({ target }: MouseEvent) => {
    if ((target as Element).closest('button')) form.focus(first.name);
  };
  return (
    <div className="tm-row" style={style}>
      <label
        className={classes('caption', !oneMessage && shown.some((field) => field.required) && 'required')}
        htmlFor={id + first.name}
      >
        {line.label ?? first.label}
      </label>
      <span className="control">
        {shown.map(({ name }) => (
          <Cell key={name} id={id + name} {...{ form, name, controls }} />
        ))}
      </span>
      {note && (
        <span className={classes('note', error && 'error')} role={error ? 'alert' : undefined} onClick={goOn}>
          {note}
        </span>
      )}
    </div>
  );
});

type CellProps = Pick<LineProps, 'form' | 'controls'> & { id: string; name: string };

const Cell = observer(function Cell({ form, name, id, controls }: CellProps) {
  const field = form.$(name);
  const Control = controls[field.kind] as ComponentType<ControlProps> | undefined;
  if (!Control) throw new Error(`no control for the field "${name}" of kind "${field.kind}"`);
  return (
    <span
      className="tm-cell"
      data-field={name}
      onBlur={(event) => event.currentTarget.contains(event.relatedTarget) || field.leave()}
    >
      <Control
        {...{ id, name }}
        aria-label={field.label}
        value={field.value}
        onChange={(value) => field.edit(value)}
        invalid={field.error !== undefined}
        disabled={field.disabled}
        readOnly={field.readOnly}
        {...field.props}
      />
    </span>
  );
});

/** Sends the form, and shows that it is on its way. */
export const SubmitButton = observer(function SubmitButton({
  form,
  ...rest
}: Omit<ButtonProps, 'form'> & { form: { isSubmitting: boolean } }) {
  return (
    <Button
      kind="main"
      {...rest}
      type="submit"
      busy={form.isSubmitting}
      onClick={(event) => {
        // the second click of a double click, after a quick answer to the first
        if (event.detail > 1) event.preventDefault();
      }}
    />
  );
});

/** What a user can type into. */
const FILLED_IN = ':is(input, textarea):enabled:not(:read-only)';

/** The next of these fields that can be filled in, in the order of the lines. */
function stepAfter(field: HTMLElement, steps: readonly string[]): HTMLElement | undefined {
  const cells = [...(field.closest('form')?.querySelectorAll<HTMLElement>('[data-field]') ?? [])];
  const later = cells.slice(cells.findIndex((cell) => cell.contains(field)) + 1);
  return later.find(
    (cell) => steps.includes(cell.dataset['field']!) && cell.querySelector('input:enabled:not(:read-only)'),
  );
}

/** A key that sends the form leaves the focus in the field: what was typed there is to count, or to be refused, first. */
function leaveList(form: HTMLElement | null): void {
  const { activeElement: input } = document;
  if (!(input instanceof HTMLInputElement) || input.role !== 'combobox' || !form?.contains(input)) return;
  input.blur();
  input.focus();
}

function focusIn(cell: HTMLElement | undefined): void {
  const usable = 'input:not(:disabled), textarea:not(:disabled), button:not(:disabled), [tabindex="0"]';
  // of several controls in one cell the one that is wrong
  const control = ['[aria-invalid="true"]:not(:disabled)', 'input:checked:not(:disabled)', usable]
    .map((wanted) => cell?.querySelector<HTMLElement>(wanted))
    .find(Boolean);
  enterField(control);
  if (!(control instanceof HTMLInputElement)) return;
  // a number that was filled in just now is drawn first: the next key replaces it, and isn't added to it
  queueMicrotask(() => document.activeElement === control && control.select());
}
