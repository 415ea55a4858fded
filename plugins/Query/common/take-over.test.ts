/*
 * Checks how one list takes over another's question, using real forms whose submissions are only
 * recorded. Each test asks in one list, calls `takeOver` and compares what the other has sent with
 * what its form shows.
 */
import { Form } from '@ob/trade';
import { expect, test } from 'vitest';
import { takeOver } from './take-over';

function list() {
  const sent: { date: string }[] = [];
  const form = new Form({
    fields: [{ name: 'date', value: '', validators: [(date) => date === '?' && '日期有误'] }],
    onSubmit: ({ values }) => void sent.push({ ...values }),
  });
  return {
    ...{ form: form as unknown as Form, sent },
    // Each submission pushes a new object, so the same date asked twice is still two questions to
    // `takeOver`, which compares by identity.
    get asked() {
      return sent.at(-1);
    },
    ask(date: string) {
      form.set({ date });
      return form.submit();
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
  // Going back sends nothing: the question in `other` has its origin in `first`.
  takeOver(other, first);
  takeOver(first, other);
  expect([first.sent, other.sent]).toEqual([[{ date: '20260105' }], [{ date: '20260105' }]]);
  // whoever has asked again wants newer figures, here too
  await first.ask('20260105');
  takeOver(first, other);
  expect(other.sent).toHaveLength(2);
});

test.each(['20260106', '?'])(
  'what was filled in since then (%s) goes over, but answers are those of what was asked',
  async (typed) => {
    const [first, other] = [list(), list()];
    await other.ask('20260101');
    await first.ask('20260105');
    first.form.set({ date: typed });
    // '?' fails the validator, so nothing is sent and `asked` stays at 20260105.
    if (typed === '?') expect(await first.form.submit()).toBe(false);
    takeOver(first, other);
    expect([other.asked, other.form.values]).toEqual([{ date: '20260105' }, { date: typed }]);
  },
);
