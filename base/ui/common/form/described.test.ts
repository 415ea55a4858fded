/*
 * Puts one description after another into a real `Form` and looks at what is left of the values,
 * then at whether the form counts as valid. Both tests begin with a form without fields, so that
 * whatever it holds came from `describeForm`.
 */
import { expect, test } from 'vitest';
import { type DescribedField, describeForm } from './described';
import { Form } from './form';

const votes = (yes: string): DescribedField => ({
  ...{ name: 'vote', label: '意见', kind: 'select' },
  options: [
    { value: '1', label: yes },
    { value: '2', label: '弃权' },
  ],
});
const qty: DescribedField = { name: 'qty', label: '数量', kind: 'quantity' };

// A value stays only if name, kind and label are the same and it reads the same to the user: '1'
// goes when its label changes, while '2' is still 弃权 and stays.
test.each<[string, DescribedField, DescribedField, string, string]>([
  ['the same choice', votes('同意'), votes('同意'), '1', '1'],
  ['a choice that means something else now', votes('同意'), votes('反对'), '1', ''],
  ['a choice beside it', votes('同意'), votes('反对'), '2', '2'],
  ['a figure', qty, qty, '300', '300'],
  ['a figure of something else', qty, { ...qty, label: '金额' }, '300', ''],
  ['a figure in another kind of field', qty, { ...qty, kind: 'price' }, '300', ''],
])(
  'of what was filled in a new description leaves what still says the same: %s',
  (_what, before, next, value, left) => {
    const form = new Form({ fields: [] });
    describeForm(form, [before]);
    form.set({ [before.name]: value });
    // The old description has to be passed along: it names the fields to read and remove before
    // the new ones are added.
    describeForm(form, [next], [before]);
    expect(form.values).toEqual({ [next.name]: left });
  },
);

test('a described field is to be filled in, unless its description lets it be empty', () => {
  const form = new Form({ fields: [] });
  describeForm(form, [qty, { ...qty, name: 'least', required: false }]);
  expect(form.isValid).toBe(false);
  form.set({ qty: '100' });
  expect(form.isValid).toBe(true);
  // An optional field may be empty, but what is filled in is still checked: a quantity must be a
  // whole number above 0.
  form.set({ least: '1.5' });
  expect(form.isValid).toBe(false);
});
