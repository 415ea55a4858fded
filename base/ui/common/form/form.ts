import { action, compareShallow, computed, makeObservable, observableRef, reaction, runInAction } from 'mobx';
import { Emitter } from '../../../core/common/lifecycle';
import { READING } from '../../../core/common/presses';
import { Field, type SpecOf } from './field';

// The machine under every form: named values with their checks, and what follows from a change. What can be worked out
// (faults, labels, what is hidden) is worked out when it is read, and again only when something that it read has changed.
// So a keystroke costs what hangs on that one field, whatever else the form holds.
//
// It is our own because the npm library for MobX forms that is still looked after lost by measure. A form of 30 fields
// with cross checks and 300 accounts, in Chromium, this one against that one: made in 12 ms against 280; 2.1 ms of script
// a keystroke against 3.5; 26 KB less to load. Its checks answer later, too, and an order must not wait for them.

export interface FormSpec<V extends object, O = V> {
  fields: readonly SpecOf<V, Form<V, O>>[];
  /** What happens when one of these has changed: once for changes that were made together. */
  observers?: readonly FormObserver<V, O>[];
  /** Shows from the beginning what is wrong. Else a fault is shown when its field is left or the form is sent. */
  validateOnInit?: boolean;
  /** Does what the form is for, when nothing is wrong. What is refused then is told with `invalidate`. */
  onSubmit?(form: Form<V, O>): unknown;
  /** By what one press is told from another, where some values move by themselves. Without: all values. */
  meant?(form: Form<V, O>): object;
  /** Something is wrong. The user sees what, and stands in the first wrong field. */
  onError?(form: Form<V, O>): void;
  onReset?(form: Form<V, O>): void;
}

export interface FocusWish {
  /** Nothing: the first wrong one. */
  readonly name: string | undefined;
  /** To what the form was sent for. */
  readonly isAnswer: boolean;
}

/** Names a field that holds something else than what was typed into it, or a number that is beyond its limits at this time. */
export type Unfinished = (name: string, beyondAt?: number) => void;

export interface FormObserver<V extends object, O = V> {
  of: readonly (keyof V & string)[];
  run(form: Form<V, O>): void;
}

/** `V` holds the fields' values by name, `O` what `values` makes of them. */
export class Form<V extends object = Record<string, unknown>, O = V> {
  /** Whether it was sent since it began, well or not. */
  hasSubmited = false;
  /** Until that is done nothing else is sent. */
  isSubmitting = false;
  private members: ReadonlyMap<string, Field<unknown, Form<V, O>>> = new Map();
  /** What was said of the whole form. */
  message = '';
  /** How far that is which is being sent. */
  progress = '';
  /** A key came meanwhile that meant something else, and sent nothing. */
  private isMissed = false;
  /** The user has changed something since it was sent. */
  private isTypedOn = false;
  /** He had when its answer came: what was said isn't said of what stands there now, and stays while he types. */
  private isOfLast = false;
  /** Fields that kept it from being sent the last time, with what they held, and since when that is beyond its limits. */
  private unfinished: ReadonlyMap<string, { readonly value: unknown; readonly at: number | undefined }> = new Map();
  private begunWith: object = {};
  private readonly focusing = new Emitter<FocusWish>();
  private readonly settling = new Emitter<Unfinished>();

  constructor(private readonly spec: FormSpec<V, O>) {
    makeObservable<this, 'members' | 'isMissed' | 'isOfLast'>(this, {
      members: observableRef,
      message: observableRef,
      progress: observableRef,
      isMissed: observableRef,
      isOfLast: observableRef,
      hasSubmited: observableRef,
      isSubmitting: observableRef,
      values: computed,
      errors: computed,
      errorMsg: computed,
      isValid: computed,
      add: action,
      remove: action,
      set: action,
      init: action,
      reset: action,
      invalidate: action,
      retell: action,
      report: action,
      miss: action,
      hush: action,
    });
    this.add(...spec.fields);
    for (const { of, run } of spec.observers ?? []) {
      const read = () => of.map((name) => this.members.get(name)?.value);
      reaction(read, () => run(this), { equals: compareShallow });
    }
  }

  get fields(): readonly Field<unknown, Form<V, O>>[] {
    return [...this.members.values()];
  }

  has(name: string): boolean {
    return this.members.has(name);
  }

  $<N extends keyof V & string>(name: N): Field<V[N], Form<V, O>> {
    const field = this.members.get(name);
    if (!field) throw new Error(`the form has no field "${name}"`);
    return field as Field<unknown, Form<V, O>> as Field<V[N], Form<V, O>>;
  }

  /** All values by name, as they are sent. */
  get values(): O {
    return Object.fromEntries(this.fields.map((field) => [field.name, field.output])) as O;
  }

  /** What the user sees to be wrong, by field. */
  get errors(): Partial<Record<keyof V & string, string>> {
    const wrong = this.fields.flatMap(({ name, error }) => (error ? [[name, error]] : []));
    return Object.fromEntries(wrong);
  }

  /** The one message to show: what was said of the whole form, else of the first wrong field. */
  get errorMsg(): string {
    return this.said || (Object.values<string | undefined>(this.errors)[0] ?? '');
  }

  /** What was said of the whole form. Who has gone on to the next one hears that it is about the last. */
  get said(): string {
    return this.message && this.isOfLast ? `上一笔：${this.message}` : this.message;
  }

  /** Nothing is wrong, but the user has to know it. */
  get news(): string {
    return [this.progress, this.isMissed && MISSED].filter(Boolean).join('；');
  }

  /** Whether it could be sent as it is, whatever is shown. */
  get isValid(): boolean {
    return this.fields.every((field) => !field.fault);
  }

  /** Fields that come at run time, behind the others. One of the same name takes the place and the value of the old. */
  add(...specs: readonly SpecOf<V, Form<V, O>>[]): void {
    const members = new Map(this.members);
    const options = { validateOnInit: this.spec.validateOnInit ?? false, onEdit: () => this.typed() };
    for (const spec of specs) {
      const known = members.get(spec.name);
      const field = new Field(this as Form<V, O>, spec as never, options);
      if (known) field.value = known.value;
      members.set(spec.name, field);
    }
    this.members = members;
  }

  remove(...names: readonly (keyof V & string)[]): void {
    this.members = new Map([...this.members].filter(([name]) => !names.includes(name as keyof V & string)));
  }

  /** Several values at once. */
  set(values: Partial<V>): void {
    for (const name of Object.keys(values) as (keyof V & string)[]) this.$(name).value = values[name]!;
  }

  /** Begins anew with these values; the others with those that they began with. */
  init(values: Partial<V> = {}): void {
    for (const field of this.fields) field.reset(values[field.name as keyof V]);
    this.hasSubmited = this.isOfLast = false;
    this.forgive();
  }

  reset(): void {
    this.init();
    this.spec.onReset?.(this);
  }

  /** What was said of the values, which stay, isn't shown any more. */
  hush(): void {
    this.isOfLast = false;
    this.message = '';
    for (const field of this.fields) field.hush();
  }

  /** Shows what somebody else found wrong, until the user changes something. */
  invalidate(message: string, name?: keyof V & string): void {
    // at the field, the next key of who has typed on would wipe it away
    const isTypedOver = this.isSubmitting && this.isTypedOn;
    if (name !== undefined && this.has(name) && !isTypedOver) this.$(name).invalidate(message);
    else Object.assign(this, { message, isOfLast: false });
  }

  /** What was said of the whole form turned out otherwise. Nothing is said where it no longer stands there. */
  retell(before: string, message: string): boolean {
    if (this.message !== before) return false;
    this.message = message;
    return true;
  }

  /**
   * Answers whether it went through. What is wrong stops it and is shown; while it runs, a second one does nothing.
   */
  async submit(): Promise<boolean> {
    if (this.isSubmitting) {
      // the same again is a key that bounced, unless it was typed again
      if (this.isTypedOn || !compareShallow(this.meant, this.begunWith)) this.miss();
      return false;
    }
    const unfinished = new Map<string, { value: unknown; at: number | undefined }>();
    const { unfinished: before } = this;
    // what was said of them the last time isn't what is wrong with them now
    runInAction(() => {
      for (const name of before.keys()) this.members.get(name)?.invalidate(undefined);
    });
    this.settling.fire((name, beyondAt) => {
      const value = this.members.get(name)?.value;
      const told = before.get(name);
      const at = (told && told.value === value ? told.at : undefined) ?? beyondAt;
      // who sends a number beyond its limits again has read that it is: the rules have the last word
      if (beyondAt === undefined || beyondAt - at! < READING) unfinished.set(name, { value, at });
    });
    this.unfinished = unfinished;
    this.begin();
    for (const name of unfinished.keys()) {
      const field = this.members.get(name);
      // a check says it better
      if (!field?.fault) field?.invalidate(`${field.label}有误或超出范围，请更正`);
    }
    try {
      if (this.isValid && !unfinished.size) await this.spec.onSubmit?.(this);
    } catch (error) {
      this.invalidate('操作中断，结果未知，请先核对再重试');
      throw error;
    } finally {
      runInAction(() => {
        Object.assign(this, { isSubmitting: false, progress: '', isOfLast: this.isTypedOn && this.message !== '' });
      });
    }
    // who has typed on may have left half of the next one: that is no refusal of this one
    const isRefused = this.isTypedOn ? this.message || this.fields.some((field) => field.isRefused) : this.errorMsg;
    if (!isRefused) return true;
    this.goOn();
    this.spec.onError?.(this);
    return false;
  }

  /** Tells how far it is while it is being sent. */
  report(progress: string): void {
    if (this.isSubmitting) this.progress = progress;
  }

  /** Somebody wanted to send while something else was on its way. */
  miss(): void {
    this.isMissed = true;
  }

  /** Takes the user to a field, or to the first wrong one. */
  focus(name?: keyof V & string): void {
    this.focusing.fire({ name, isAnswer: false });
  }

  /**
   * The same when an answer has come: who works somewhere else by then stays there, and types on. Answers whether nothing
   * else has been typed since it was sent.
   */
  goOn(name?: keyof V & string): boolean {
    if (this.isMissed || this.isTypedOn) return false;
    this.focusing.fire({ name, isAnswer: true });
    return true;
  }

  // for the form on the screen

  readonly onFocus = this.focusing.event;
  /** The form is about to be sent. Names the fields that hold something else than what was typed into them. */
  readonly onSettle = this.settling.event;

  private get meant(): object {
    return this.spec.meant?.(this) ?? (this.values as object);
  }

  private begin(): void {
    runInAction(() => {
      this.isSubmitting = true;
      this.hasSubmited = true;
      this.message = '';
      this.isMissed = this.isTypedOn = this.isOfLast = false;
      for (const field of this.fields) {
        field.invalidate(undefined);
        field.settle();
      }
      this.begunWith = this.meant;
    });
  }

  private typed(): void {
    if (this.isSubmitting) this.isTypedOn = true;
    this.forgive();
  }

  /** What was said of the whole form was said of other values. A key that sent nothing is told when the answer is there. */
  private forgive(): void {
    if (!this.isOfLast) this.message = '';
    if (!this.isSubmitting) this.isMissed = false;
  }
}

const MISSED = '上一笔处理期间再按的键未另外提交，请先核对上一笔';
