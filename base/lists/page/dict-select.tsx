/*
 * Draws a combobox over the codes of a dictionary, for one choice or for several, and hands what
 * is chosen to `onSelect` as a list in both cases. The options are those given, or else the
 * dictionary's rows, in either case narrowed by `filterOption`. No choice is kept here, so the
 * owner has to pass it back as `value`.
 */
import { useEffect, useEffectEvent, useMemo } from 'react';
import { systemDict } from '../../renderer/page/market';
import { MultipleCombobox, type MultipleComboboxProps, SingleCombobox } from '../../ui/page/fields/comboboxes';
import { classes } from '../../ui/page/kit/classes';
import { ALL, type FilterOption } from '../common/list-filter';

export interface DictSelectProps
  extends Omit<MultipleComboboxProps<FilterOption>, 'options' | 'value' | 'onSelect' | 'all' | 'filterOption'> {
  dictId: string;
  isMulti?: boolean;
  /** Until something is chosen, everything is. */
  isMultiDefaultAll?: boolean;
  mulTitle?: string;
  value?: readonly FilterOption[];
  /** Instead of the dictionary's. */
  options?: readonly FilterOption[];
  onSelect(options: readonly FilterOption[]): void;
  onInit?(options: readonly FilterOption[]): void;
  filterOption?(option: FilterOption): boolean;
}

/** Codes of one of the firm's dictionaries. */
export function DictSelect(props: DictSelectProps) {
  const { dictId, isMulti = true, isMultiDefaultAll, mulTitle = '全部', placeholder = '请选择', ...others } = props;
  const { value, options: given, onSelect, onInit, filterOption, className, ...field } = others;
  const rows = systemDict.dictMap[dictId];
  const options = useMemo(() => {
    const all = given ?? (rows ?? []).map((row) => ({ value: row.subitem, label: row.subitemname }));
    return filterOption ? all.filter(filterOption) : all;
  }, [given, rows, filterOption]);
  // Sees the latest options and `onInit` without being run again for them. An empty list is not
  // told.
  const tell = useEffectEvent(() => options.length && onInit?.(options));
  // A dictionary that is filled later changes this from 0, and `onInit` is told then.
  const count = options.length;
  // biome-ignore lint/correctness/useExhaustiveDependencies: told when there are others
  useEffect(() => void tell(), [count]);
  // Only a missing `value` stands for everything; an empty list stays empty.
  const chosen = value ?? (isMulti && isMultiDefaultAll ? options : []);
  const shared = { ...field, options, placeholder, className: classes('DictSelect', className) };
  if (isMulti) {
    return <MultipleCombobox {...shared} value={chosen} all={{ value: ALL, label: mulTitle }} onSelect={onSelect} />;
  }
  // Takes out three props before the rest goes to the single combobox.
  const { style: _, clearable: __, onOpenChange: ___, ...single } = shared;
  return <SingleCombobox {...single} value={chosen[0]?.value} onSelect={(_value, option) => onSelect([option])} />;
}
