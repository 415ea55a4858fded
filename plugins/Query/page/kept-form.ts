import { host } from '@ob/renderer';
import { isRecord, type ListPage, noAccounts } from '@ob/trade';
import { reaction } from 'mobx';

const KEY = 'queryData';
const known = new WeakSet<object>();

/** A form is filled in as its user has left it, also after another start. Customers are chosen anew. */
export function keepForm({ form }: ListPage, group: string): void {
  if (!form || known.has(form)) return;
  known.add(form);
  const stored = host.prefs.getPref(group)[KEY];
  if (isRecord(stored)) {
    for (const field of form.fields) {
      const value = stored[field.name];
      if (typeof value === typeof field.value && value !== null) field.value = value;
    }
  }
  const values = () =>
    Object.fromEntries(
      form.fields.map(({ name, value }) => [
        name,
        name === 'funds' && isRecord(value) ? { ...noAccounts, projectids: value['projectids'] } : value,
      ]),
    );
  reaction(values, (now) => host.prefs.savePref(group, KEY, now));
}
