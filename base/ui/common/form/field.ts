import { action, computed, makeObservable, observableRef } from 'mobx';

/** A constant, or what is worked out from the form: it follows every value that it read. */
export type Given<T, F> = T | ((form: F) => T);

/** What is wrong with a value, in words for the user; anything else is fine. */
export type Validator<T, F> = (value: T, form: F) => string | false | undefined;

/** The description of a field. A value of several parts (a security, a range) is one record, so that it changes whole. */
export interface FieldSpec<T, F, N extends string = string> {
  name: N;
  label?: Given<string, F>;
  /** What the form begins with and goes back to. An empty text unless given. */
  value?: T;
  /** The value as `values` gives it, where that isn't what the field holds. */
  output?(value: T): unknown;
  /** In order: the first that finds something is the one that is shown. */
  validators?: readonly Validator<T, F>[];
  /** An empty value is refused, with the text if there is one. */
  required?: Given<boolean | string, F>;
  /** Can't be used now. Like a hidden field it keeps its value and isn't checked. */
  disabled?: Given<boolean, F>;
  /** To be read, not to be changed. */
  readOnly?: Given<boolean, F>;
  hidden?: Given<boolean, F>;
  /** The control that it is filled in with, and what that control is told. */
  kind?: string;
  props?: Given<object, F>;
}

/** The description of any field of these values. */
export type SpecOf<V extends object, F> = { [N in keyof V & string]: FieldSpec<V[N], F, N> }[keyof V & string];

export type FieldChanges<T, F> = Partial<Omit<FieldSpec<T, F>, 'name' | 'value'>>;

/** One value of a form, with what is known of it. */
export class Field<T = unknown, F = never> {
  readonly name: string;
  private spec: FieldSpec<T, F>;
  private current: T;
  private initial: T;
  /** What is wrong may be shown. Not yet while somebody types: the "1" of a 100 is no fault. */
  private isSettled: boolean;
  private isEdited = false;
  /** What somebody else found wrong with this value. */
  private told: string | undefined;
  private readonly onEdit: () => void;

  constructor(
    private readonly form: F,
    spec: FieldSpec<T, F>,
    { validateOnInit, onEdit }: { validateOnInit: boolean; onEdit(): void },
  ) {
    this.spec = spec;
    this.name = spec.name;
    this.current = this.initial = spec.value ?? ('' as T);
    this.isSettled = validateOnInit;
    this.onEdit = onEdit;
    makeObservable<this, 'spec' | 'current' | 'isSettled' | 'told'>(this, {
      spec: observableRef,
      current: observableRef,
      isSettled: observableRef,
      told: observableRef,
      value: computed,
      label: computed,
      disabled: computed,
      readOnly: computed,
      hidden: computed,
      props: computed,
      fault: computed,
      edit: action,
      settle: action,
      reset: action,
      hush: action,
      describe: action,
      invalidate: action,
    });
  }

  get value(): T {
    return this.current;
  }

  /** Sets it for the user, who is not told at once that it is wrong. */
  set value(value: T) {
    if (value === this.current) return;
    this.current = value;
    this.told = undefined;
    this.isSettled = false;
  }

  /** What the user makes of it. A fault that is shown already goes as soon as it is mended. */
  edit(value: T): void {
    const isShown = this.error !== undefined;
    this.value = value;
    this.isSettled = isShown;
    this.isEdited = true;
    this.onEdit();
  }

  /** The user went on to something else. */
  leave(): void {
    if (this.isEdited) this.settle();
  }

  /** Shows what is wrong, from now on. */
  settle(): void {
    this.isSettled = true;
    this.isEdited = false;
  }

  /** Begins anew with this value, or with the one that it began with. */
  reset(value: T = this.initial): void {
    this.initial = this.current = value;
    this.hush();
  }

  /** Says no more what is wrong, until the user comes back to it. */
  hush(): void {
    this.told = undefined;
    this.isSettled = this.isEdited = false;
  }

  /** Another label, other limits, hidden from now on. */
  describe(changes: FieldChanges<T, F>): void {
    this.spec = { ...this.spec, ...changes };
  }

  invalidate(message: string | undefined): void {
    this.told = message;
  }

  /** Somebody else found something wrong with it, whatever its own checks say. */
  get isRefused(): boolean {
    return Boolean(this.told);
  }

  get output(): unknown {
    return this.spec.output ? this.spec.output(this.current) : this.current;
  }

  get kind(): string {
    return this.spec.kind ?? 'text';
  }

  get label(): string {
    return this.work(this.spec.label) ?? '';
  }

  get disabled(): boolean {
    return this.work(this.spec.disabled) ?? false;
  }

  get readOnly(): boolean {
    return this.work(this.spec.readOnly) ?? false;
  }

  get hidden(): boolean {
    return this.work(this.spec.hidden) ?? false;
  }

  get props(): object {
    return this.work(this.spec.props) ?? {};
  }

  get required(): boolean {
    return Boolean(this.work(this.spec.required));
  }

  /** What is wrong with the value, shown or not. */
  get fault(): string | undefined {
    if (this.hidden || this.disabled) return undefined;
    const required = this.work(this.spec.required);
    if (required && isEmpty(this.current)) return typeof required === 'string' ? required : `请填写${this.label}`;
    for (const validate of this.spec.validators ?? []) {
      const fault = validate(this.current, this.form);
      if (fault) return fault;
    }
    return undefined;
  }

  /** What the user is to see. */
  get error(): string | undefined {
    return this.told ?? (this.isSettled ? this.fault : undefined);
  }

  private work<R extends string | boolean | object>(given: Given<R, F> | undefined): R | undefined {
    return typeof given === 'function' ? (given as (form: F) => R)(this.form) : given;
  }
}

function isEmpty(value: unknown): boolean {
  if (typeof value === 'string') return !value.trim();
  return value === undefined || value === null || (Array.isArray(value) && value.length === 0);
}
