const fields =
  'input:not([type=hidden], [type=checkbox], [type=radio], [type=button]), textarea, select, [role=combobox]';

/** For Tab in forms that keep the focus to themselves: on to the next field that can be filled in, from the last to the
 * first. A select opens at once. */
export function focusNextField(form: ParentNode, current: Element | null = document.activeElement): void {
  const usable = [...form.querySelectorAll<HTMLElement>(fields)].filter(
    (field) => !field.matches(':disabled, [readonly]'),
  );
  const next = usable[(usable.indexOf(current as HTMLElement) + 1) % usable.length];
  next?.focus();
  if (next instanceof HTMLSelectElement) next.showPicker();
  else if (next?.role === 'combobox' && next.ariaExpanded !== 'true') next.click();
}

/** Leaves what is typed there as it is, for who goes on with it. */
export function focusToEnd(field: HTMLInputElement | HTMLTextAreaElement | null | undefined): void {
  // what has the focus now may be about to take it back
  setTimeout(() => {
    field?.focus();
    field?.setSelectionRange(field.value.length, field.value.length);
  });
}
