/*
 * Shows one value or several of a tree in a list field that can be searched by typing. The caller
 * keeps the values; only the search text is kept here, and while there is none the field says what
 * is chosen.
 */
import { useMemo, useState } from 'react';
import { pickBranch, type TreeOption, treeLines, withHeld } from '../../common/form/tree';
import { type FieldProps, ListField, type Option } from '../kit/list-field';

interface CommonProps<T> extends FieldProps {
  /** A tree, or a plain list. */
  options: readonly TreeOption<T>[];
}

export type TreeFieldProps<T> = CommonProps<T> &
  (
    | { several?: false; value: T | undefined; onChange(value: NoInfer<T>): void }
    // with a branch, all that is below it is chosen
    | { several: true; value: readonly T[]; onChange(values: NoInfer<T>[]): void }
  );

/**
 * One constant array, so that the memo below isn't renewed at each drawing for a single choice.
 */
const none: readonly never[] = [];

/** One or several of a tree, which is found like a list. */
export function TreeField<T extends string | number>(props: TreeFieldProps<T>) {
  const { options: offered, several: _, value: __, onChange: ___, ...field } = props;
  const own = props.several ? props.value : none;
  const options = useMemo(() => withHeld(offered, own), [offered, own]);
  const [text, setText] = useState<string>();
  const lines = useMemo(() => treeLines(options), [options]);
  // Only the list is narrowed by the text. What is chosen is read from `lines`, so a search
  // doesn't change it.
  const shown = useMemo(() => (text?.trim() ? treeLines(options, text) : lines), [options, lines, text]);
  const held = new Set<T>(props.several ? props.value : props.value === undefined ? [] : [props.value]);
  const chosen = lines.filter(({ value }) => held.has(value));
  const forget = () => setText(undefined);
  // With several the text stays, so that more can be picked from the same matches; a single pick
  // ends the search.
  const pick = ({ value }: Option<T>) => {
    if (props.several) return props.onChange(pickBranch(options, props.value, value));
    forget();
    props.onChange(value);
  };
  // Branches aren't counted: a branch held with its three leaves reads as 3, not 4.
  const ends = props.several ? chosen.filter(({ children }) => !children?.length) : chosen;
  return (
    <ListField<T>
      {...field}
      text={text ?? (ends.length > 1 ? `已选 ${ends.length} 项` : (ends[0]?.label ?? ''))}
      options={shown}
      chosen={props.several ? undefined : chosen[0]}
      several={props.several ? { isChosen: ({ value }) => held.has(value) } : undefined}
      takesFirst={Boolean(text?.trim())}
      empty={text?.trim() ? '没有匹配项' : '无可选项'}
      onText={setText}
      onPick={pick}
      onCancel={forget}
      onLeave={forget}
    />
  );
}
