import { type CSSProperties, type ReactNode, useEffect, useMemo, useState } from 'react';
import { measureTextWidth } from '../../../core/page/text-width';
import {
  type AllChoice,
  type Choice,
  type ChoiceFilter,
  filterChoices,
  menuWidth,
  multipleChoices,
  pickChoice,
  searchAll,
  selectedChoices,
  tagText,
} from '../../common/form/choices';
import { classes } from '../kit/classes';
import { type FieldProps, ListField, type Option } from '../kit/list-field';
import { useMissed } from '../kit/use-missed';

interface ComboboxProps<T extends Choice> extends Omit<FieldProps, 'style'> {
  options: readonly T[];
  filterOption?: ChoiceFilter<T>['filterOption'];
  search?: ChoiceFilter<T>['search'];
  /** Instead of the list, while there is nothing to choose. */
  empty?: string | undefined;
  /** Below the list. */
  footer?: ReactNode;
  /** Labels are found by the first letters of their sounds, too. */
  filterByFirstletter?: boolean;
  /** The list is as wide as its widest option. */
  virtual?: boolean;
}

export interface SingleComboboxProps<T extends Choice> extends ComboboxProps<T> {
  value: T['value'] | null | undefined;
  onSelect(value: T['value'], option: T): void;
  rootClassName?: string;
  rootStyle?: CSSProperties;
}

/** One of a list, which may be long. */
export function SingleCombobox<T extends Choice>(props: SingleComboboxProps<T>) {
  const { options, value, onSelect, filterOption, search, filterByFirstletter, virtual, ...others } = props;
  const { rootClassName, rootStyle, className, empty = '无可选项', ...field } = others;
  const [text, setText] = useState<string>();
  const initials = useInitials(options, filterByFirstletter);
  const [isOpen, setOpen] = useState(false);
  // a closed list needs nothing of what may be thousands of options
  const shown = useMemo(
    () => (isOpen ? filterChoices(options, text ?? '', { filterOption, search, initials }) : []),
    [isOpen, options, text, filterOption, search, initials],
  );
  const rows = useMemo(() => shown.map(rowOf), [shown]);
  const chosen = options.find((option) => option.value === value);
  const { fault, setMissed } = useMissed(chosen);

  /** As in any list: what was typed and not taken counts when it can mean one option only. */
  function leave(): void {
    setText(undefined);
    const typed = text?.trim() ?? '';
    if (!typed || typed === String(chosen?.label)) return;
    const found = filterChoices(options, typed, { filterOption, search, initials });
    const exact = found.filter(({ label }) => String(label) === typed);
    const [meant, ...others] = exact.length ? exact : found;
    if (!meant || others.length || meant.disabled) setMissed(typed);
    else if (meant !== chosen) onSelect(meant.value, meant);
  }

  return (
    <span className="tm-combobox" style={rootStyle}>
      <ListField
        {...field}
        className={classes(className, rootClassName)}
        text={text ?? (chosen ? String(chosen.label) : '')}
        options={rows}
        chosen={chosen && rowOf(chosen)}
        takesFirst={Boolean(text)}
        empty={text ? '没有匹配项' : empty}
        listWidth={useMenuWidth(options, virtual && isOpen)}
        onOpenChange={setOpen}
        fault={fault}
        onText={(typed) => {
          setMissed('');
          setText(typed);
        }}
        onPick={({ value: picked }) => {
          setMissed('');
          setText(undefined);
          const option = options.find((one) => one.value === picked);
          if (option) onSelect(option.value, option);
        }}
        onCancel={() => setText(undefined)}
        onLeave={leave}
      />
    </span>
  );
}

export interface MultipleComboboxProps<T extends Choice> extends ComboboxProps<T> {
  /** The chosen options, or the `all` option for all of them. */
  value: readonly Choice[];
  /** `isAll` where `all` is a value of its own, and was picked: no option is chosen then. */
  onSelect(options: readonly T[], isAll: boolean): void;
  all?: AllChoice;
  onOpenChange?(isOpen: boolean): void;
  clearable?: boolean;
  /** What the field says of the selection, in other words than its own. */
  summary?: string | undefined;
  style?: CSSProperties;
}

/** Several of a list, which may be long. It stays open until the field is left. */
export function MultipleCombobox<T extends Choice>(props: MultipleComboboxProps<T>) {
  const { options, value, onSelect, all, filterOption, search, filterByFirstletter, virtual, ...others } = props;
  const { style, placeholder, onOpenChange, clearable, summary: given, empty = '无可选项', ...field } = others;
  const [text, setText] = useState<string>();
  const initials = useInitials(options, filterByFirstletter);
  const [isOpen, setOpen] = useState(false);
  const shown = useMemo(
    () => (isOpen ? multipleChoices(options, text ?? '', { filterOption, search, initials, all }) : []),
    [isOpen, options, text, filterOption, search, initials, all],
  );
  const rows = useMemo(() => shown.map(rowOf), [shown]);
  const selected = useMemo(() => selectedChoices(options, value, all), [options, value, all]);
  const held = useMemo(() => new Set(selected.map((option) => option.value)), [selected]);
  const isWhole = all?.isOwn
    ? value.some((one) => one.value === all.value)
    : selected.length > 0 && selected.length === options.length;
  const isChosen = (option: Option<Choice['value']>) =>
    option.value === searchAll.value
      ? shown.every((one) => one === searchAll || one.disabled || held.has(one.value))
      : option.value === all?.value
        ? isWhole
        : held.has(option.value);
  const counted = isWhole && all ? String(all.label) : selected.length > 1 ? `已选 ${selected.length} 项` : '';
  const clear = clearable && selected.length > 0 && !field.disabled && !field.readOnly && (
    <button type="button" className="clear" tabIndex={-1} aria-label="清空" onClick={() => onSelect([], false)}>
      ×
    </button>
  );
  return (
    <span className="tm-combobox" style={style}>
      <ListField
        {...field}
        placeholder={placeholder}
        text={text ?? given ?? (counted || String(selected[0]?.label ?? ''))}
        options={rows}
        chosen={undefined}
        several={{ isChosen }}
        takesFirst={Boolean(text)}
        empty={text ? '没有匹配项' : empty}
        listWidth={useMenuWidth(options, virtual && isOpen, true)}
        onOpenChange={(open) => {
          setOpen(open);
          onOpenChange?.(open);
        }}
        onText={setText}
        onPick={({ value: picked }) => {
          const choice = shown.find((one) => one.value === picked);
          if (!choice) return;
          const isAll = all?.isOwn === true && picked === all.value && !isWhole;
          onSelect(pickChoice(choice, { options, shown, selection: value, all }), isAll);
        }}
        onCancel={() => setText(undefined)}
        onLeave={() => setText(undefined)}
        suffix={clear || undefined}
      />
    </span>
  );
}

/** The lower-case initials of a label, once they are known. Their dictionary is large and comes when it is needed. */
function useInitials(options: readonly Choice[], isWanted = false): ((label: string) => string) | undefined {
  const [known, setKnown] = useState<ReadonlyMap<string, string>>();
  useEffect(() => {
    if (!isWanted) return;
    let isLeft = false;
    void import('pinyin-pro').then(({ pinyin }) => {
      const labels = options.map(({ label }) => String(label)).filter((label) => /[\u4e00-\u9fa5]/.test(label));
      const letters = (label: string) => pinyin(label, { pattern: 'first', toneType: 'none', type: 'array' }).join('');
      if (!isLeft) setKnown(new Map(labels.map((label) => [label, letters(label).toLowerCase()])));
    });
    return () => {
      isLeft = true;
    };
  }, [options, isWanted]);
  return useMemo(() => known && ((label: string) => known.get(label) ?? ''), [known]);
}

function useMenuWidth(options: readonly Choice[], isWanted = false, isMultiple = false): number | undefined {
  return useMemo(
    () => (isWanted ? menuWidth(options, measureTextWidth, isMultiple) : undefined),
    [options, isWanted, isMultiple],
  );
}

/** Drawn when it comes into sight: to draw the tags of a hundred thousand options would take seconds. */
class ChoiceRow implements Option<Choice['value']> {
  readonly value: Choice['value'];
  readonly label: string;
  readonly disabled: boolean | undefined;

  constructor(private readonly choice: Choice) {
    this.value = choice.value;
    this.label = String(choice.label);
    this.disabled = choice.disabled;
  }

  get detail(): ReactNode {
    const { tags } = this.choice;
    return tags?.length ? <Tags tags={tags} /> : undefined;
  }
}

function rowOf(choice: Choice): ChoiceRow {
  return new ChoiceRow(choice);
}

function Tags({ tags }: { tags: NonNullable<Choice['tags']> }): ReactNode {
  return tags.map((tag) => (
    <span key={tagText(tag)} className={classes('tm-tag', typeof tag !== 'string' && tag.type)}>
      {tagText(tag)}
    </span>
  ));
}
