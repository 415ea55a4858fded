import type { ListPage } from '@ob/trade';

/** Another list of the same screen takes over what was chosen, and asks for it where the one before has. */
export function takeOver(from: Pick<ListPage, 'form' | 'asked'>, to: Pick<ListPage, 'form' | 'asked'>): void {
  if (!from.form || !to.form) return;
  for (const { name, value } of from.form.fields) if (to.form.has(name)) to.form.$(name).value = value;
  const isNew = JSON.stringify(from.asked) !== JSON.stringify(to.asked);
  if (from.asked && isNew) void to.form.submit();
}
