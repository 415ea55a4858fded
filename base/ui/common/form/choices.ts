// What the comboboxes offer, find and pick.

export interface Choice {
  label: string | number;
  value: string | number;
  tags?: readonly (string | { type: string; text: string })[];
  disabled?: boolean;
}

/** Stands for every option. */
export interface AllChoice extends Choice {
  /** A value of its own: it means those, too, who aren't offered, and excludes the options as they exclude it. */
  isOwn?: boolean;
}

/** First while something is searched for: picks all that was found. */
export const searchAll: Choice = { label: '全部搜索结果', value: Number.NEGATIVE_INFINITY };

export interface ChoiceFilter<T extends Choice> {
  /** False shows everything whatever is typed; a function decides itself. */
  filterOption?: false | ((text: string, option: T) => boolean);
  /** Finds them in another way. */
  search?: ((options: readonly T[], text: string) => readonly T[]) | undefined;
  /** Lower-case initials of a label, when they count. */
  initials?: (label: string) => string;
}

export function filterChoices<T extends Choice>(
  options: readonly T[],
  text: string,
  { filterOption, search, initials }: ChoiceFilter<T> = {},
): readonly T[] {
  if (filterOption === false) return options;
  if (filterOption) return options.filter((option) => filterOption(text, option));
  if (!text) return options;
  if (search) return search(options, text);
  const number = Number(text);
  const lower = text.toLowerCase();
  const isFound = (part: string | number) => (typeof part === 'string' ? part.includes(text) : part === number);
  return options.filter(
    ({ label, value }) =>
      isFound(label) || isFound(value) || String(label).includes(text) || initials?.(String(label)).includes(lower),
  );
}

/** What a combobox for several shows first, before the options that match. */
export function multipleChoices<T extends Choice>(
  options: readonly T[],
  text: string,
  { all, ...filter }: ChoiceFilter<T> & { all?: Choice },
): readonly Choice[] {
  const found = filterChoices(options, text, filter);
  if (!options.length) return [];
  if (text && filter.filterOption === undefined) return found.length ? [searchAll, ...found] : [];
  return all ? [all, ...found] : found;
}

/** The options that a selection stands for, in their order. What is offered no longer is not selected either. */
export function selectedChoices<T extends Choice>(
  options: readonly T[],
  selection: readonly Choice[],
  all?: AllChoice,
): readonly T[] {
  const values = new Set(selection.map(({ value }) => value));
  return all && !all.isOwn && values.has(all.value) ? options : options.filter(({ value }) => values.has(value));
}

/**
 * The selection after a pick. "All" and "all that was found" take what is missing, and when nothing is missing they take
 * it all away. What is disabled is left as it is.
 */
export function pickChoice<T extends Choice>(
  picked: Choice,
  { options, shown, selection, all }: PickState<T>,
): readonly T[] {
  if (all?.isOwn && picked.value === all.value) return [];
  const selected = selectedChoices(options, selection, all);
  const held = new Set(selected.map(({ value }) => value));
  const isGroup = picked.value === searchAll.value || picked.value === all?.value;
  const searched = new Set(shown.map(({ value }) => value));
  const group = options.filter(
    ({ value, disabled }) =>
      !disabled && (picked.value === searchAll.value ? searched.has(value) : isGroup || value === picked.value),
  );
  const missing = group.filter(({ value }) => !held.has(value));
  if (missing.length) return [...selected, ...missing];
  const gone = new Set(group.map(({ value }) => value));
  return selected.filter(({ value }) => !gone.has(value));
}

export interface PickState<T extends Choice> {
  options: readonly T[];
  /** What matches the search. */
  shown: readonly Choice[];
  selection: readonly Choice[];
  all?: AllChoice;
}

/** What a tag says. */
export function tagText(tag: string | { text: string }): string {
  return typeof tag === 'string' ? tag : tag.text;
}

/** In pixels. `check` is what a box in front of the label takes, with the wider space around it. */
const width = { character: 12, left: 8, check: 28, tag: 10, right: 8, scrollbar: 12 };

/**
 * How wide the list must be for its widest option. Of many only the one that seems widest is measured, by what it says.
 */
export function menuWidth(
  options: readonly Choice[],
  measure: (text: string) => number,
  isMultiple = false,
): number | undefined {
  const widthOf = ({ label, tags = [] }: Choice, textWidth: (text: string) => number) =>
    width.left +
    (isMultiple ? width.check : 0) +
    textWidth(String(label)) +
    tags.length * width.tag +
    textWidth(tags.map(tagText).join('')) +
    width.right +
    width.scrollbar;
  let [widest, most]: [Choice | undefined, number] = [undefined, 0];
  for (const option of options) {
    const estimate = widthOf(option, (text) => text.length * width.character);
    if (estimate > most) [widest, most] = [option, estimate];
  }
  return widest && Math.ceil(widthOf(widest, measure));
}
