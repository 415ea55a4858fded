import { Form } from '@ob/trade';
import { expect, test } from 'vitest';
import { takeOver } from './take-over';

function list() {
  const sent: object[] = [];
  const form = new Form({
    fields: [{ name: 'date', value: '' }],
    onSubmit: ({ values }) => void sent.push({ ...values }),
  });
  return {
    ...{ form: form as unknown as Form, sent },
    get asked() {
      return sent.at(-1);
    },
  };
}

test('another tab asks what the first was asked, once, and nothing where nothing was asked', async () => {
  const [first, other] = [list(), list()];
  first.form.set({ date: '20260105' });
  takeOver(first, other);
  expect([other.form.values, other.sent]).toEqual([{ date: '20260105' }, []]);
  await first.form.submit();
  takeOver(first, other);
  takeOver(other, first);
  takeOver(first, other);
  expect([first.sent, other.sent]).toEqual([[{ date: '20260105' }], [{ date: '20260105' }]]);
});
