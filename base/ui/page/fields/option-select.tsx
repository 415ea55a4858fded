import { type CSSProperties, type KeyboardEvent, type ReactNode, useEffect, useMemo, useState } from 'react';
import { type Choice, pickChoice, selectedChoices } from '../../common/form/choices';
import { searchByParts } from '../../common/form/token-search';
import { savedLooks } from '../../common/layout/saved-looks';
import type { FieldProps } from '../kit/list-field';
import { ToolTip } from '../kit/tooltip';
import { MultipleCombobox, SingleCombobox } from './comboboxes';

interface CommonProps<T extends Choice> extends Omit<FieldProps, 'style'> {
  options?: readonly T[];
  /** The chosen options. A single one may stand there by itself. */
  value?: readonly Choice[] | Choice;
  /** False: the option isn't picked. */
  onPreChange?(option: NoInfer<T>): boolean | undefined;
  /** The selection is also the field's hover title, unless this is false. */
  isShowTitle?: boolean;
  loading?: boolean;
  /** Below the list. */
  footer?: ReactNode;
  style?: CSSProperties;
}

interface SingleProps<T extends Choice> extends CommonProps<T> {
  isMulti?: false;
  onChange?(option: NoInfer<T>): void;
}

interface SeveralProps<T extends Choice> extends CommonProps<T> {
  isMulti: true;
  onChange?(options: readonly NoInfer<T>[]): void;
  /** Stands for all of them, in the list and, unless `isShowMulTitle` is false, in the field. */
  mulTitle?: string;
  isShowMulTitle?: boolean;
  /** Alt+A chooses all or none, unless this is false. */
  isAllSelectShortCut?: boolean;
}

export type OptionSelectProps<T extends Choice = Choice> = SingleProps<T> | SeveralProps<T>;

/**
 * One or several of a list, told as whole options, where `Select` goes by their values. Parts of a label find it in any
 * order.
 */
export function OptionSelect<T extends Choice>(props: OptionSelectProps<T>) {
  return props.isMulti ? <Several {...props} /> : <Single {...props} />;
}

function Single<T extends Choice>({ isMulti: _, onChange, onPreChange, style, ...rest }: SingleProps<T>) {
  const { field, selection } = fieldOf(rest);
  return (
    <SingleCombobox<T>
      {...field}
      rootStyle={style}
      value={selection[0]?.value}
      onSelect={(_value, option) => onPreChange?.(option) !== false && onChange?.(option)}
    />
  );
}

function Several<T extends Choice>({ isMulti: _, onChange, onPreChange, ...rest }: SeveralProps<T>) {
  const { mulTitle = '全部', isShowMulTitle = true, isAllSelectShortCut = true, onKeyDown, ...others } = rest;
  const { field, selection } = fieldOf(others);
  const { options } = field;
  const all = useMemo(() => ({ value: '-1', label: mulTitle }), [mulTitle]);
  const tip = useShortcutTip(isAllSelectShortCut);
  const isWhole = isShowMulTitle && options.length > 0 && selectedChoices(options, selection, all) === options;

  function change(next: readonly T[]): void {
    const before = new Set(selection.map((option) => option.value));
    const after = new Set(next.map((option) => option.value));
    const picked = options.filter((option) => before.has(option.value) !== after.has(option.value));
    if (picked.length === 1 && onPreChange?.(picked[0]!) === false) return;
    tip.count();
    onChange?.(next);
  }
  function press(event: KeyboardEvent<HTMLInputElement>): void {
    if (isAllSelectShortCut && event.altKey && event.code === 'KeyA' && !rest.disabled && !rest.readOnly) {
      event.preventDefault();
      if (!event.repeat) onChange?.(pickChoice(all, { options, shown: options, selection, all }));
    }
    onKeyDown?.(event);
  }
  return (
    <ToolTip trigger="event" open={tip.isShown} title="按 Alt+A 全选或全不选">
      <MultipleCombobox<T>
        {...field}
        value={selection}
        all={all}
        summary={isWhole ? mulTitle : undefined}
        onSelect={change}
        onKeyDown={press}
      />
    </ToolTip>
  );
}

/** What both make of what they are given. */
function fieldOf<T extends Choice>(props: Omit<CommonProps<T>, 'onPreChange'>) {
  const { options = [], value = [], loading, isShowTitle = true, placeholder = '请选择', ...rest } = props;
  const selection = Array.isArray(value) ? (value as readonly Choice[]) : [value as Choice];
  const shown: readonly T[] = loading ? [] : options;
  return {
    selection,
    field: {
      ...rest,
      placeholder,
      options: shown,
      search: searchByParts<T>,
      empty: loading ? '加载中…' : undefined,
      title: isShowTitle ? selection.map(({ label }) => label).join(',') : undefined,
    },
  };
}

const tipKey = 'Component_select:hadRead';

/** Told once, to who picks a third option one by one. */
function useShortcutTip(isWanted: boolean) {
  const [picks, setPicks] = useState(0);
  const [isShown, setShown] = useState(false);
  useEffect(() => {
    if (!isShown) return;
    const timer = setTimeout(() => setShown(false), 5000);
    return () => clearTimeout(timer);
  }, [isShown]);
  return {
    isShown,
    count() {
      setPicks(picks + 1);
      if (!isWanted || picks < 2 || savedLooks.get(tipKey)) return;
      savedLooks.set(tipKey, true);
      setShown(true);
    },
  };
}
