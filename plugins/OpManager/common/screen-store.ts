import {
  type AskPage,
  besideUntold,
  type Clock,
  type Doubt,
  Form,
  type FormSpec,
  numberOf,
  type SpecOf,
  type TradeRow,
  textOf,
} from '@ob/trade';
import type { OpAnswer } from './risk-base-store';

// What screens of records have in common: a list that the firm is asked for, and a form in which a record is made or changed.

export interface ScreenHost {
  readonly clock: Pick<Clock, 'now' | 'passed' | 'after'>;
  ask(funcid: number, params: TradeRow, isQuery?: boolean): Promise<OpAnswer>;
}

/** The tables of an answer. Throws what the firm says when it refuses. */
export async function tablesOf({ ask }: Pick<ScreenHost, 'ask'>, funcid: number, params: TradeRow) {
  const { errcode, errmsg, results } = await ask(funcid, params);
  if (errcode) throw new Error(errmsg);
  return results;
}

/** All rows at once, each with its key. */
export const wholeAnswer =
  (host: Pick<ScreenHost, 'ask'>, funcid: number, params: TradeRow, key: string): AskPage<never> =>
  async () => {
    const [rows = []] = await tablesOf(host, funcid, params);
    return { rows: rows.map((row) => ({ ...row, kid: textOf(row[key]) })), total: rows.length };
  };

/** How a field of a form becomes one of the record. */
export interface RecordField {
  /** In the record, where that differs. */
  readonly as?: string;
  /** What the form holds of it. */
  read?(value: unknown): unknown;
  write?(value: unknown): unknown;
}

/** The firm keeps 0 where the form has nothing. */
export const numberStored = {
  read: (value: unknown) => (numberOf(value) ? textOf(numberOf(value)) : ''),
  write: numberOf,
} as const;
/** The same, with the text as it came. */
export const exactStored = {
  read: (value: unknown) => (numberOf(value) ? textOf(value) : ''),
  write: numberOf,
} as const;

export interface RecordSpec<V extends object> {
  readonly fields: readonly SpecOf<V, Form<V>>[];
  readonly observers?: FormSpec<V>['observers'];
  /** How each field is stored. Those that aren't named here are for the form alone. */
  readonly record: Partial<Record<keyof V & string, RecordField>>;
  /** The record as the firm told it. Nothing for a new one. */
  readonly raw?: TradeRow | undefined;
  /** What is sent as it came, and isn't in the form. */
  readonly besides?: readonly string[];
  /** Sends it. `changes` has the fields of the record, those that nobody has touched as they came. */
  save(changes: TradeRow, values: V): Promise<OpAnswer>;
}

/** A record in a form. It is stored as it came, but for what the user has changed: what is shown may say less. */
export class RecordEdit<V extends object> {
  readonly form: Form<V>;
  /** Nobody knows whether the firm has a new record: sent again, it might be there twice. */
  isDoubtful = false;
  /** It has, as was heard late. */
  isMade = false;
  /** Asks for the record as the firm has it now. It is looked at before a change is sent. */
  latest: (() => Promise<TradeRow | undefined>) | undefined;
  private unanswered = '';
  private readonly begun: V;

  constructor(private readonly spec: RecordSpec<V>) {
    const { fields, observers, record, raw } = spec;
    const begin = (name: string, value: unknown) => {
      const field = record[name as keyof V & string];
      const stored = raw?.[field?.as ?? name];
      return raw && field ? (field.read ? field.read(stored) : textOf(stored)) : value;
    };
    this.form = new Form<V>({
      fields: fields.map((field) => {
        const value = begin(field.name, field.value);
        return { ...field, value, ...(raw && field.kind === 'select' && { props: withCode(field, value) }) };
      }) as typeof fields,
      ...(observers && { observers }),
      onSubmit: async (form) => {
        // what is typed while the record is looked at may be half a number
        const { changes } = this;
        const { values } = form;
        const fault = raw && (await this.changeOf(raw));
        if (fault) return form.invalidate(fault);
        const { errcode, errmsg, isUnknown, later } = await spec.save(changes, values);
        this.isDoubtful ||= isUnknown && !raw;
        if (isUnknown) {
          const sent = JSON.stringify(values);
          this.unanswered = sent;
          // the last one is asked about, whatever became of those before it
          this.isMade = false;
          void later?.then((told) => {
            this.isMade ||= !raw && !told.errcode && this.unanswered === sent;
          });
        }
        if (errcode) form.invalidate(errmsg);
      },
    });
    this.begun = this.form.values;
  }

  /** Why a record can't be saved any more: all of it is sent, and would undo what was changed since it was opened. */
  private async changeOf(raw: TradeRow): Promise<string> {
    if (!this.latest) return '';
    const now = await this.latest();
    if (!now) return '未保存：未能取得最新记录';
    const fields = Object.entries<RecordField | undefined>(this.spec.record as Record<string, RecordField>);
    const names = [...fields.map(([name, field]) => field?.as ?? name), ...subject, ...(this.spec.besides ?? [])];
    // what the record was opened without doesn't go back as it was
    const isSame = names.every((name) => raw[name] === undefined || textOf(raw[name]) === textOf(now[name]));
    return isSame ? '' : '未保存：该记录在打开之后已被修改，请取消后核对，再重新修改';
  }

  /** A record like one in doubt may come to stand beside that. Who sends the very same again is asked by the way out. */
  get isBesideDoubtful(): boolean {
    return this.isDoubtful && JSON.stringify(this.form.values) !== this.unanswered;
  }

  /** For who sends it. */
  get doubt(): Doubt<unknown> {
    const doubt = besideUntold(this);
    return this.isBesideDoubtful ? doubt : { ...doubt, text: '' };
  }

  /** What is sent. */
  get changes(): TradeRow {
    const { record, raw } = this.spec;
    const { values } = this.form;
    const entries = Object.entries<RecordField | undefined>(record as Record<string, RecordField>);
    return Object.fromEntries(
      entries.map(([name, field]) => {
        const as = field?.as ?? name;
        const value = values[name as keyof V];
        const isUntouched = raw?.[as] !== undefined && isSame(value, this.begun[name as keyof V]);
        return [as, isUntouched ? raw[as] : field?.write ? field.write(value) : value];
      }),
    );
  }
}

/** A code that isn't offered is there to be seen while it is chosen: an empty field would say that the record has none. */
const withCode =
  <V extends object>({ name, props }: SpecOf<V, Form<V>>, code: unknown) =>
  (form: Form<V>): object => {
    const own: { options?: readonly { value: string; label: string }[] } =
      typeof props === 'function' ? props(form) : (props ?? {});
    const { options = [] } = own;
    const isMissing = code && form.$(name).value === code && options.every(({ value }) => value !== code);
    return isMissing ? { ...own, options: [...options, { value: code, label: code }] } : own;
  };

/** What a record is about is sent with it, too. Forms have it in fields of their own. */
const subject = ['market', 'stkcode', 'projectid'];

const isSame = (one: unknown, other: unknown) => one === other || JSON.stringify(one) === JSON.stringify(other);
