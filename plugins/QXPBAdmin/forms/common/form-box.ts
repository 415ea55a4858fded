import {
  type DescribedField,
  type DescribedKind,
  describedFault,
  describedProps,
  div,
  Form,
  mul,
  processLog,
  type SpecOf,
  type TradeRow,
  textOf,
  toFixed,
} from '@ob/trade';
import { compareStructural, computed, type IObservableValue, makeObservable, observable, runInAction } from 'mobx';
import type { Dictionaries } from '../../common/dictionaries';
import { convertNumMoneyToChinese } from '../../common/money-in-words';
import { type CtrlStyles, formatLbminCtrlStyles } from './ctrl-styles';
import type { LbminField, SelectOption } from './definitions';
import { chosenValues, formatLbminValuelist, getLinkCtrlsByLbminValueList, type LinkChange } from './value-list';

// A form as the firm describes it, or a page in the same words: its values, what a choice means for other fields, what is wrong,
// and what is sent.

export interface FormBoxOptions {
  readonly lbmin: readonly LbminField[];
  readonly initFormData?: TradeRow | undefined;
  /** Of the action that the form serves: "1" asks, "3" adds. */
  readonly actiontype?: string | undefined;
  readonly dicts: Dictionaries;
  /** Of fields whose choices only a function of the firm knows. */
  readonly asked?: ReadonlyMap<string, readonly SelectOption[]> | undefined;
  /** The day on which people work now. It becomes another one while a form is open. */
  today?(): string;
  /** What fields begin with that nobody has filled in, as it is called now. */
  defaults?(): TradeRow;
  onFormChange?(changed: TradeRow, all: TradeRow): void;
  /** The form was sent by its own button, or by Enter, and nothing is wrong. Popups send theirs themselves. */
  onSubmit?(params: TradeRow): unknown;
}

/** What is filled in for each kind of control. */
const kinds: Readonly<Record<string, DescribedKind>> = {
  ...{ '0': 'text', '1': 'text', '2': 'number', '3': 'select', '4': 'select', '5': 'choices', '6': 'check' },
  ...{ '7': 'select', '9': 'select', b: 'date', m: 'textarea', o: 'security', p: 'select' },
};
/** Records that are about all have that in place of a code. */
const ALL = '@';
const EVERYTHING = '全部';
const numeric = ['I', 'F', 'C', 'L'];
export const isNumeric = ({ paramtype = '' }: Pick<LbminField, 'paramtype'>) => numeric.includes(paramtype);
const isTicked = (value: unknown) => value === true || textOf(value) === '1';
const isSaid = (value: unknown) => value !== undefined && value !== null && value !== '';
const limitOf = (value: unknown) => (isSaid(value) && Number.isFinite(Number(value)) ? Number(value) : undefined);

/** As the firm counts them: what isn't plain takes two. */
export const getByteLength = (text: string): number =>
  [...text].reduce((length, character) => length + (character.charCodeAt(0) > 0x7f ? 2 : 1), 0);

export class FormBox {
  readonly form: Form;
  /** What pages have set themselves, by field. */
  private readonly set = observable.map<string, CtrlStyles>({}, { deep: false });
  /** What only functions of the firm know. Tables that were loaded anew have other rows, too. */
  private readonly asked: IObservableValue<FormBoxOptions['asked']>;
  /** Values that a page has put in, until what follows from them was seen: they are no choice of the user's. */
  private readonly told = new Map<string, unknown>();
  /** Choices that records came with. A list that no longer has them doesn't take them away. */
  private readonly held = new Map<string, readonly string[]>();
  /** Fields that have begun anew, and because of which choices: two may exclude each other, and the one that was made stays. */
  private readonly because = new Map<string, readonly string[]>();

  private isMade = false;
  private firstLinks: ReadonlyMap<string, LinkChange> | undefined;
  /** What today was when it was chosen; '' for other days. */
  private seenToday = '';
  /** What the defaults were then. */
  private begun: TradeRow = {};

  constructor(readonly options: FormBoxOptions) {
    this.asked = observable.box(options.asked, { deep: false });
    makeObservable<this, 'linksNow'>(this, { linksNow: computed({ equals: compareStructural }) });
    this.form = new Form({
      fields: this.fields.map((field) => this.specOf(field)),
      observers: this.fields.map(({ paramname }) => ({ of: [paramname], run: () => this.changed(paramname) })),
      onSubmit: () => {
        this.followToday();
        return options.onSubmit?.(this.getFormParams());
      },
    });
    this.isMade = true;
    const unknown = this.fields.filter((field) => this.isUnknown(field));
    if (unknown.length) processLog.warn('未定义该 lbmin 组件类型：', unknown.map(({ paramname }) => paramname).join());
    this.seenToday = this.todayChosen;
    this.begun = { ...options.defaults?.() };
    if (options.actiontype === '3') this.beginLinked();
  }

  /** What is added begins with what its first choices mean for others, unless these say something themselves. */
  private beginLinked(): void {
    const given = [...this.links].flatMap(([name, { value, ctrlstyles }]) => {
      const { checked, text } = ctrlstyles;
      const said = value ?? (checked === true ? '1' : checked) ?? text;
      const isOpen = [this.valueOf(name)].flat().every((one) => !one);
      return said === undefined || !isOpen ? [] : [[name, said] as const];
    });
    if (given.length) this.updateFormData(Object.fromEntries(given));
  }

  get fields(): readonly LbminField[] {
    return this.options.lbmin;
  }

  fieldOf(name: string): LbminField | undefined {
    return this.fields.find(({ paramname }) => paramname === name);
  }

  /** Nobody has programmed a control for it. */
  isUnknown({ ctrltype = '0' }: LbminField): boolean {
    return !(ctrltype in kinds);
  }

  /** What holds for a field now: its own styles, what the page has set, and what choices elsewhere mean for it. */
  stylesOf(field: LbminField): CtrlStyles {
    const own = field.ctrlstyles ?? formatLbminCtrlStyles(field);
    return { ...own, ...this.set.get(field.paramname), ...this.links.get(field.paramname)?.ctrlstyles };
  }

  /** Hides, disables or limits fields from now on. */
  setStyles(name: string, styles: CtrlStyles): void {
    runInAction(() => this.set.set(name, { ...this.set.get(name), ...styles }));
  }

  /** What can be chosen was loaded anew. */
  renewChoices(asked: FormBoxOptions['asked']): void {
    runInAction(() => this.asked.set(asked));
  }

  optionsOf(field: LbminField): readonly SelectOption[] {
    const { dicts } = this.options;
    const asked = this.asked.get();
    const styles = this.stylesOf(field);
    const link = this.links.get(field.paramname);
    const dictitem = link?.dictitem ?? field['dictitem'];
    const known =
      asked?.get(textOf(dictitem)) ??
      dicts.getSelectOptions(dictitem, {
        keyfield: textOf(link?.keyfield ?? styles['keyfield']),
        valuefield: textOf(link?.valuefield ?? styles['valuefield']),
        topitem: styles.topitem,
        onlyNames: styles['fe_onlyShowName'] === true,
      });
    const offered = field.getSelectOptions?.(known) ?? known;
    return filtered(offered, textOf(styles['filtertext']), textOf(styles['filterdisabletext']));
  }

  /** The days from which and up to which something is asked for: by their names, or one behind the other. */
  get datePair(): readonly [begin: string, end: string] | undefined {
    const days = this.fields.filter(({ ctrltype }) => ctrltype === 'b').map(({ paramname }) => paramname);
    const end = days.findLast((name) => /end/i.test(name));
    const begin = end?.replace('end', 'start').replace('End', 'Start');
    if (end && begin && begin !== end && days.includes(begin)) return [begin, end];
    const [first, second] = days;
    return first && second ? [first, second] : undefined;
  }

  private get todayChosen(): string {
    const today = this.options.today?.() ?? '';
    return this.datePair?.every((name) => this.valueOf(name) === today) ? today : '';
  }

  /** Who has asked for today asks for today, though a new one has begun since. */
  private followToday(): void {
    const now = { ...this.options.defaults?.() };
    const today = this.options.today?.() ?? '';
    const isOver = this.seenToday !== '' && this.seenToday !== today;
    const days = isOver ? this.datePair!.map((name) => [name, today]) : [];
    // in the morning people still work on the day before: who asks for that means it
    const chosen: readonly string[] = (this.seenToday && this.datePair) || [];
    const defaults = this.fields.flatMap(({ paramname, ctrltype }) => {
      const isOld = ctrltype === 'b' && !chosen.includes(paramname) && now[paramname] !== this.begun[paramname];
      return isOld && this.valueOf(paramname) === this.begun[paramname] ? [[paramname, now[paramname]]] : [];
    });
    this.begun = now;
    this.updateFormData(Object.fromEntries([...defaults, ...days]));
  }

  /** What the user has in front of him, of one field. */
  valueOf(name: string): unknown {
    return this.form.has(name) ? this.form.$(name).value : undefined;
  }

  /** Values as the firm has them. They are no choices of the user's: nothing else changes with them. */
  updateFormData(values: TradeRow): void {
    const known = Object.entries(values).flatMap(([name, value]) => {
      const field = this.fieldOf(name);
      return field ? [{ field, value }] : [];
    });
    const shown = () => known.map(({ field, value }) => [field.paramname, this.taken(field, value)] as const);
    this.tell(shown, (given) => this.form.set(given));
  }

  /** Begins anew, with these values or with those that it began with. */
  initData(values: TradeRow = this.options.initFormData ?? {}): void {
    const shown = () => this.fields.map((field) => [field.paramname, this.initial(field, values)] as const);
    this.tell(shown, (all) => this.form.init(all));
  }

  /** What follows from a change may be seen later: when a page does this because of another one. */
  private tell(shown: () => (readonly [name: string, value: unknown])[], put: (values: TradeRow) => void): void {
    runInAction(() => {
      const before = new Map(this.fields.map(({ paramname }) => [paramname, this.valueOf(paramname)]));
      put(Object.fromEntries(shown()));
      // whether a number is a percentage may hang on a choice that came with it
      const values = shown();
      put(Object.fromEntries(values));
      for (const [name, value] of values) if (value !== before.get(name)) this.told.set(name, value);
    });
  }

  /** What is sent. But for questions, numbers that are missing go out as 0, and a letter as a blank. */
  getFormParams(withUnsent = false, isFilled = true): TradeRow {
    const params: TradeRow = {};
    for (const field of this.fields) {
      if (field.paramtype === 'U' && !withUnsent) continue;
      const value = this.paramOf(field);
      params[field.paramname] = value === '' && isFilled && this.options.actiontype !== '1' ? missing(field) : value;
    }
    return params;
  }

  /** Whether it can be sent. What is wrong is said at its field, and the first of them has the focus. */
  formVerify({ checkValLen = true } = {}): boolean {
    const faults = this.fields.map((field) => {
      const shown = this.form.$(field.paramname);
      const isChecked =
        field.paramtype !== 'U' && Number(field['status'] || 0) <= 1 && !shown.hidden && !shown.disabled;
      const fault = isChecked ? this.faultOf(field, { checkValLen }) || shown.fault : undefined;
      shown.invalidate(fault || undefined);
      return fault;
    });
    const isRight = !faults.some(Boolean);
    if (!isRight) this.form.focus();
    return isRight;
  }

  /** A number of money in the words of banking, where the field asks for them. */
  inWords(field: LbminField): string {
    const value = this.valueOf(field.paramname);
    return this.stylesOf(field)['fe_isMoneyToChinese'] === true ? convertNumMoneyToChinese(value) : '';
  }

  /** What choices mean for the fields that hang on them. */
  private get links(): ReadonlyMap<string, LinkChange> {
    // forms are made while they are drawn: what is kept then, before there is a value to follow, would hold for good
    if (this.isMade) return this.linksNow;
    this.firstLinks ??= this.allLinks();
    return this.firstLinks;
  }

  private get linksNow(): ReadonlyMap<string, LinkChange> {
    return this.allLinks();
  }

  private allLinks(): ReadonlyMap<string, LinkChange> {
    const names = new Set(this.fields.map(({ paramname }) => paramname));
    const all = new Map<string, LinkChange>();
    for (const source of this.fields) {
      for (const [name, change] of this.linksOf(source, names)) {
        const ctrlstyles = { ...all.get(name)?.ctrlstyles, ...change.ctrlstyles };
        all.set(name, { ...all.get(name), ...change, ctrlstyles });
      }
    }
    return all;
  }

  private linksOf(source: LbminField, names: ReadonlySet<string>): Map<string, LinkChange> {
    const text = textOf(source['valuelist']);
    if (!text) return new Map();
    const chosen = this.chosenIn(source);
    const changes = getLinkCtrlsByLbminValueList(formatLbminValuelist(text), chosen, names);
    const filled = (value: unknown) => (typeof value === 'string' ? this.filledIn(value, source, chosen) : value);
    for (const [name, change] of changes) {
      const ctrlstyles = Object.fromEntries(
        Object.entries(change.ctrlstyles).map(([key, value]) => [key, filled(value)]),
      );
      changes.set(name, { ...change, ctrlstyles });
    }
    return changes;
  }

  /** What rules go by. While the form is being made that is what it begins with. */
  private chosenIn(source: LbminField): unknown {
    const { paramname } = source;
    const begun = () => this.options.initFormData?.[paramname] ?? plainDefault(source);
    const value = this.isMade ? this.valueOf(paramname) : begun();
    return kindOf(source) === 'check' ? (isTicked(value) ? '1' : '0') : value;
  }

  /** "{*fundid}" stands for what was chosen, by that column of its table. */
  private filledIn(text: string, source: LbminField, chosen: unknown): string {
    return text.replace(/\{\*(\w+)\}/g, (_, name: string) => {
      const values = chosenValues(chosen);
      if (name === source.paramname) return values.join(',');
      const entries = this.options.dicts.getDict(source['dictitem']).filter(({ subitem }) => values.includes(subitem));
      return entries.map(({ subitem, raw }) => (raw ? textOf(raw[name]) : subitem)).join(',');
    });
  }

  /** The user chose or typed something: what hangs on it begins anew. */
  private changed(name: string): void {
    const field = this.fieldOf(name)!;
    const isTold = this.told.has(name) && this.told.get(name) === this.valueOf(name);
    this.told.delete(name);
    const causes = [name, ...(this.because.get(name) ?? [])];
    this.because.delete(name);
    const { topitem, mutextopitem } = this.stylesOf(field);
    const chosen = this.valueOf(name);
    if (topitem && mutextopitem === true && Array.isArray(chosen) && chosen.length > 1) {
      // "all" stands alone; what follows from that comes with it
      if (chosen.includes(topitem.value)) return runInAction(() => this.form.set({ [name]: [topitem.value] }));
    }
    if (!isTold && Array.isArray(chosen) && chosen.length > 1 && chosen.includes(ALL) && !this.isOffered(field, ALL)) {
      // a record was about all, and is to be about these
      return runInAction(() => this.form.set({ [name]: chosen.filter((one) => one !== ALL) }));
    }
    if (!isTold) {
      const names = new Set(this.fields.map(({ paramname }) => paramname));
      const changes = this.linksOf(field, names);
      runInAction(() => {
        for (const [linked, change] of changes) {
          if (causes.includes(linked)) continue;
          const before = this.valueOf(linked);
          this.beginAnew(this.fieldOf(linked)!, change);
          if (this.valueOf(linked) !== before) this.because.set(linked, causes);
        }
      });
    }
    if (field.ctrltype === 'b') this.seenToday = this.todayChosen;
    const all = this.getFormParams(true, false);
    field.onChange?.(all[name], name);
    this.options.onFormChange?.({ [name]: all[name] }, all);
  }

  private isOffered(field: LbminField, code: string): boolean {
    return this.optionsOf(field).some(({ value }) => value === code);
  }

  private beginAnew(field: LbminField, { value, ctrlstyles }: LinkChange): void {
    const shown = this.form.$(field.paramname);
    const { checked, itemindex, text } = ctrlstyles;
    const isAdding = this.options.actiontype === '3';
    if (value !== undefined) shown.value = this.shown(field, value);
    else if (checked !== undefined && isAdding) shown.value = this.shown(field, checked === true ? '1' : checked);
    else if (itemindex !== undefined) {
      shown.value = this.shown(field, this.optionsOf(field)[Number(itemindex)]?.value ?? '');
    } else if (this.stylesOf(field)['fe_persistValue'] !== true) shown.value = this.shown(field, text ?? '');
  }

  private specOf(field: LbminField): SpecOf<Record<string, unknown>, Form> {
    const name = field.paramname;
    const styles = () => this.stylesOf(field);
    return {
      ...{ name, label: textOf(field.caption), kind: field.control ?? kindOf(field) },
      value: this.initial(field, this.options.initFormData ?? {}),
      // what nobody can fill in is for the firm to judge
      hidden: () => styles().visible === false || this.isUnknown(field),
      disabled: () => styles().enabled === false,
      required: () => styles().nullable === false && `【${textOf(field.caption)}】不能为空`,
      props: () => describedProps(this.described(field)),
      validators: [
        () => this.faultOf(field, { checkValLen: true }),
        (value) => (isNothing(field, value) ? '' : describedFault(value, this.described(field))),
      ],
    };
  }

  private described(field: LbminField): DescribedField {
    const kind = kindOf(field);
    const isList = kind === 'select' || kind === 'choices';
    const placeholder = textOf(field['placeholder']);
    return {
      ...{ name: field.paramname, label: textOf(field.caption), kind, props: this.propsOf(field, kind) },
      ...(isList && { options: this.optionsShown(field, kind) }),
      ...(placeholder && { placeholder }),
    };
  }

  /** A question that was narrowed to one of a list can be asked without it again. */
  private optionsShown(field: LbminField, kind: DescribedKind): readonly SelectOption[] {
    const options = this.optionsWithHeld(field);
    const isNarrowed = kind === 'select' && this.options.actiontype === '1' && this.valueOf(field.paramname);
    const { nullable, topitem } = this.stylesOf(field);
    const hasAll = options.some(({ value, label }) => value === '' || label.endsWith(EVERYTHING));
    const isFixed = !isNarrowed || nullable === false || topitem || hasAll;
    return isFixed ? options : [{ value: '', label: EVERYTHING }, ...options];
  }

  /** Who changes something else of a record leaves a choice as it is, and sees what it is. */
  private optionsWithHeld(field: LbminField): readonly SelectOption[] {
    const options = this.optionsOf(field);
    const chosen = [this.valueOf(field.paramname)].flat();
    const missing = (this.held.get(field.paramname) ?? []).filter(
      (value) =>
        value &&
        chosen.includes(value) &&
        !isNothing(field, value) &&
        !options.some((option) => option.value === value),
    );
    const { dicts } = this.options;
    const gone = missing.map((value) => {
      if (value === ALL) return { value, label: EVERYTHING };
      const name = dicts.getDictSubItemName(field['dictitem'], value);
      return { value, label: `${value}${name && ` - ${name}`}（已不可选）` };
    });
    return gone.length ? [...options, ...gone] : options;
  }

  private propsOf(field: LbminField, kind: DescribedKind): object {
    const styles = this.stylesOf(field);
    const unit = styles['showsuffix'] === false ? '' : textOf(styles['suffixmsg'] ?? field['suffixmsg']);
    if (kind === 'number') {
      const minus = styles['minus'] === true || Number(styles['min']) < 0;
      return { decimals: decimalsShown(field, styles), unit, minus };
    }
    if (kind === 'select') return styles.nullable !== false && this.canBeNothing(field) ? { emptiedAs: '' } : {};
    const isSecret = field.ctrltype === '1' || styles['passwordchar'] !== undefined;
    return {
      ...(isSecret && { type: 'password', autoComplete: 'new-password' }),
      ...(unit && kind === 'text' && { suffix: unit }),
      ...(kind === 'check' && { text: this.valueOf(field.paramname) ? '是' : '否' }),
    };
  }

  /** What is left out of a record goes out as 0: where that is one of the list, the firm would take it for the choice. */
  private canBeNothing(field: LbminField): boolean {
    return this.options.actiontype === '1' || !isNumeric(field) || !this.isOffered(field, '0');
  }

  /** What the firm would refuse, in its order. */
  private faultOf(field: LbminField, { checkValLen }: { checkValLen: boolean }): string {
    const styles = this.stylesOf(field);
    const name = textOf(field.caption);
    const value = this.paramOf(field);
    if (styles.nullable === false) {
      if (!isSaid(value)) return `【${name}】不能为空`;
      if (isNumeric(field) && Number(value) === 0 && styles['fe_allow_zero'] !== true) return `【${name}】不能为零`;
    }
    if (!isSaid(value)) return '';
    if (isNothing(field, value)) return '';
    const shown = this.valueOf(field.paramname);
    if (kindOf(field) === 'number') {
      const [least, most] = [limitOf(styles['min']), limitOf(styles['max'])];
      if (least !== undefined && Number(shown) < least) return `【${name}】不能小于${least}`;
      if (most && Number(shown) > most) return `【${name}】不能大于${most}`;
      if (tooManyDigits(field, styles, textOf(shown)))
        return `【${name}】超过限制长度(最大为${Number(field['datalen'])}位)`;
      if (field.paramtype === 'F') return '';
    }
    const limit = Number(styles['maxlength'] || field['datalen']);
    const length = getByteLength(textOf(value));
    if (!checkValLen || !limit || length <= limit || kindOf(field) === 'choices') return '';
    return `[${name}]长度${length}超过限制长度(最大为${limit})`;
  }

  /** One value as the firm is sent it. */
  private paramOf(field: LbminField): unknown {
    const value = this.valueOf(field.paramname);
    const kind = kindOf(field);
    if (kind === 'check') {
      // without a tick a question isn't about those that have none, unless it began as one
      const isOpen = this.options.actiontype === '1' && !textOf(plainDefault(field));
      return value ? '1' : isOpen ? '' : '0';
    }
    if (kind === 'security')
      return value ? textOf((value as TradeRow)[field.paramname] ?? (value as TradeRow)['stkcode']) : '';
    if (kind === 'choices') {
      const chosen = [value].flat().map(textOf).filter(Boolean);
      const options = this.optionsOf(field);
      const isAll = options.length > 0 && options.every((option) => chosen.includes(option.value));
      // a question without a limit asks for all
      return isAll && this.options.actiontype === '1' ? '' : chosen.toSorted((a, b) => a.localeCompare(b)).join(',');
    }
    const scale = Number(this.stylesOf(field)['scale']);
    if (scale && isSaid(value) && Number(value)) return plain(div(value as string, 10 ** scale));
    return value ?? '';
  }

  private initial(field: LbminField, values: TradeRow): unknown {
    const value = values[field.paramname];
    return value === undefined || value === null
      ? this.shown(field, isSaid(field['defaultvalue']) ? plainDefault(field) : '')
      : this.taken(field, value);
  }

  /** One value of a record. What is added has none yet. */
  private taken(field: LbminField, value: unknown): unknown {
    const isChosen = ['select', 'choices'].includes(kindOf(field));
    if (isChosen && this.options.actiontype !== '3') {
      this.held.set(field.paramname, kindOf(field) === 'choices' ? chosenValues(value) : [textOf([value].flat()[0])]);
    }
    return this.shown(field, value);
  }

  /** One value as its user sees it: the way there is the way back. */
  private shown(field: LbminField, value: unknown): unknown {
    const kind = kindOf(field);
    if (kind === 'check') return isTicked(value);
    if (kind === 'choices') return chosenValues(value);
    if (kind === 'security') {
      if (value && typeof value === 'object') return value;
      const code = textOf(value).trim();
      return code ? { [field.paramname]: code, stkcode: code, market: '', name: '' } : undefined;
    }
    const text = Array.isArray(value) ? textOf(value[0]) : textOf(value);
    // the firm has no day as 0
    if (kind === 'date' && Number(text) === 0) return '';
    if (!isNumeric(field) || text.trim() === '' || !Number.isFinite(Number(text)))
      return text.trim() === '' ? '' : text;
    const scale = Number(this.stylesOf(field)['scale']);
    return plain(scale ? mul(text, 10 ** scale) : text);
  }
}

function kindOf(field: LbminField): DescribedKind {
  const kind = kinds[field.ctrltype ?? '0'] ?? 'text';
  return kind === 'text' && isNumeric(field) && field.ctrltype !== '1' ? 'number' : kind;
}

/** A number that was left out went out as 0: where something is chosen, that is no choice unless the list has it. */
const isNothing = (field: LbminField, value: unknown): boolean =>
  isNumeric(field) && kindOf(field) === 'select' && textOf(value) === '0';

/** A default for each action isn't the field's. */
const plainDefault = (field: LbminField): unknown => {
  const text = textOf(field['defaultvalue']);
  return text.includes('=') || text.startsWith('{@') ? '' : text;
};

/** Without an exponent, and without zeros that say nothing. */
const plain = (value: string | number): string => {
  const text = String(value);
  return /e/i.test(text) ? toFixed(value, 12).replace(/\.?0+$/, '') : text;
};
export const toNonExponential = plain;

/** How the firm wants what was left out. */
export const missing = ({ paramtype = '', ctrlstyles, ...field }: LbminField): string => {
  if ([...numeric, 'D', 'T'].includes(paramtype)) return '0';
  return paramtype === 'S' && Number(field['datalen'] || ctrlstyles?.['maxlength']) === 1 ? ' ' : '';
};

const decimalsStored = (field: LbminField, styles: CtrlStyles) =>
  field.paramtype === 'I'
    ? 0
    : Number(field['declen'] || styles['declen'] || styles['decimals'] || (field.paramtype === 'C' ? 2 : 0));

/** A fraction of four decimals is a percentage of two. */
const decimalsShown = (field: LbminField, styles: CtrlStyles): number =>
  Math.max(0, decimalsStored(field, styles) - Number(styles['scale'] || 0));

/** Only fractions have their digits counted as a whole. */
function tooManyDigits(field: LbminField, styles: CtrlStyles, text: string): boolean {
  const most = Number(field['datalen']) - decimalsShown(field, styles);
  const [whole = ''] = text.replace('-', '').split('.');
  return field.paramtype === 'F' && Number(field['datalen']) > 0 && most > 0 && whole.length > most;
}

/** "fundid=1,2" leaves the options of these products; the others can't be chosen, or not now. */
function filtered(options: readonly SelectOption[], filter: string, disabled: string): readonly SelectOption[] {
  const at = filter.indexOf('=');
  const column = filter.slice(0, Math.max(0, at)).trim();
  const allowed = at < 0 ? [] : chosenValues(filter.slice(at + 1));
  const left = allowed.length
    ? options.filter(({ value, raw }) => allowed.includes(raw && column in raw ? textOf(raw[column]) : value))
    : options;
  const off = chosenValues(disabled);
  return off.length
    ? left.map((option) => (off.includes(option.value) ? { ...option, disabled: true } : option))
    : left;
}
