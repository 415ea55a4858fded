import type { Form } from '../../ui/common/form/form';

// Lists of past days begin with the latest ones that are over. Their forms stay as long as the window, which may be for weeks.

type AskedForm = Pick<Form, 'fields'>;
/** By their fields. */
export type FormDays = Readonly<Record<string, unknown>>;

const fields = new Set(['date', 'dates', 'pickerDate', 'pickerMonth']);
export const daysIn = (form: AskedForm | undefined): FormDays =>
  Object.fromEntries(
    (form?.fields ?? []).filter(({ name }) => fields.has(name)).map(({ name, value }) => [name, value]),
  );

const isSame = (one: unknown, other: unknown) => JSON.stringify(one) === JSON.stringify(other);

/** Days with which the form has begun, and that nobody has changed, become those with which it would begin now. */
export function goOnWithDays(form: AskedForm | undefined, begun: FormDays, now: FormDays): void {
  for (const field of form?.fields ?? []) {
    if (field.name in now && isSame(field.value, begun[field.name])) field.value = now[field.name];
  }
}
