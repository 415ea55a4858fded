/*
 * Lets a user choose from lists in three ways: boxes to tick, a search among users, and a combobox
 * for several codes of a dictionary. What is chosen is handed in by the caller, and the two for
 * several values report each change as the whole new list, not as a difference.
 */
import { Checkbox, MultipleCombobox, SearchField, type SearchFieldProps } from '@ob/ui';
import type { Ref } from 'react';
import { dictionaries } from '../../page/admin-host';
import type { SelectOption } from '../common/definitions';

export interface CheckBoxGroupProps {
  label?: string;
  options: readonly (SelectOption | string)[];
  value: readonly string[];
  onChange(values: string[]): void;
  disabled?: boolean;
  direction?: 'horizontal' | 'vertical';
}

/** Boxes of which any may be ticked, in the order in which they were. */
export function CheckBoxGroup(props: CheckBoxGroupProps) {
  const { label, options, value, onChange, disabled = false, direction = 'horizontal' } = props;
  return (
    <fieldset className={`check-box-group wrapper-${direction}`} aria-label={label}>
      {options.map((option) => {
        // A bare text serves as value and label alike. An option's own disabled, even false, goes
        // before that of the group.
        const one = typeof option === 'string' ? { value: option, label: option } : option;
        return (
          <Checkbox
            key={one.value}
            checked={value.includes(one.value)}
            disabled={one.disabled ?? disabled}
            onChange={(isOn) => onChange(isOn ? [...value, one.value] : value.filter((held) => held !== one.value))}
          >
            {one.label}
          </Checkbox>
        );
      })}
    </fieldset>
  );
}

export interface UserOption {
  readonly value: string;
  readonly label: string;
}

/** Users whose number or name contains a keyword, by their numbers. */
export function findUsers(users: readonly UserOption[], keyword: string, most = 8): UserOption[] {
  // An empty keyword is part of every text, so it finds the first users of the list. Numbers are
  // compared as text, "10" before "9", and sorting comes before cutting, so those that remain are
  // the lowest in that order.
  const wanted = keyword.toLowerCase();
  return users
    .filter(({ value, label }) => value.toLowerCase().includes(wanted) || label.toLowerCase().includes(wanted))
    .toSorted((one, other) => (one.value < other.value ? -1 : 1))
    .slice(0, most);
}

export interface UserSearchSelectProps extends Partial<Omit<SearchFieldProps<UserOption>, 'value'>> {
  value?: UserOption | undefined;
  /** Instead of all users. */
  optionArr?: readonly UserOption[];
  /**
   * Left out, it falls back to the 8 of findUsers.
   */
  showOptionLength?: number;
  /**
   * Taken out of the props below, so that it isn't passed on to SearchField with the rest.
   */
  ref?: Ref<never>;
}

/** One of the firm's users. */
export function UserSearchSelect({ optionArr, showOptionLength, value, ref: _, ...field }: UserSearchSelectProps) {
  // A function, so that the dictionary is read at each search and not when the field is drawn. An
  // optionArr that is given counts even when it is empty.
  const all = () =>
    optionArr ??
    dictionaries.getDict('@user').map(({ subitem, subitemname, raw }) => ({
      value: subitem,
      label: subitemname,
      detail: String(raw?.['usercode'] ?? subitem),
    }));
  return (
    <SearchField<UserOption>
      placeholder="请输入用户代码/名称搜索"
      missing="没有匹配的用户"
      {...(value && { value })}
      filterByValue={async (keyword) => findUsers(all(), keyword, showOptionLength)}
      {...field}
    />
  );
}

/**
 * Its value is the same "@" that CodesSelect looks for in its text; the two have to change
 * together.
 */
const everything = { value: '@', label: '全部' };

export interface CodesSelectProps {
  label: string;
  options: readonly SelectOption[];
  /** Codes with commas, or "@" for all. */
  value: string;
  /**
   * Codes go out as a list but come in as one text, so the caller joins them with commas before
   * handing them back. A code that isn't among the options isn't shown as chosen.
   */
  onChange(codes: readonly string[]): void;
  disabled?: boolean;
}

/** Several codes of a dictionary. */
export const CodesSelect = ({ label, options, value, onChange, disabled }: CodesSelectProps) => (
  <MultipleCombobox
    aria-label={label}
    options={options}
    all={everything}
    value={value === '@' ? [everything] : options.filter((option) => value.split(',').includes(option.value))}
    onSelect={(chosen) => onChange(chosen.map((option) => option.value))}
    {...(disabled !== undefined && { disabled })}
  />
);
