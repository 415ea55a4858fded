/*
 * Tests that a form left open into a new day moves its days on to the new defaults, except those
 * that its user has changed. Forms are built for a given `today`, and the days of an older and a
 * newer one are handed to `goOnWithDays`.
 */
import { daysIn, goOnWithDays } from '@ob/trade';
import { expect, test } from 'vitest';
import { type StatementAccountsHost, statementAccounts } from '../statements/common/statement-accounts';
import { askedQuery, type QueryFormHost } from './query-form';

const formOn = (today: string) => {
  const host = {
    businessDate: () => today,
    isTradeDay: () => true,
    clock: { now: () => 0 },
  } as unknown as QueryFormHost;
  const question = () => async () => ({ rows: [] });
  return askedQuery<never>(host, { fields: ['date', 'dates'], rules: [], question }).query(() => {});
};

test('a form that stays overnight begins with the new last day, but for days that its user has chosen', () => {
  const form = formOn('20260106');
  // Taken before the user's change: `date` then differs from it and stays, while `dates` still
  // equals it and moves on.
  const begun = daysIn(form);
  form.$('date').value = '20251231';
  goOnWithDays(form, begun, daysIn(formOn('20260107')));
  expect(form.values).toEqual({ date: '20251231', dates: { begin: '20260106', end: '20260106' } });
});

test('statements are asked for of the latest day and month, too', () => {
  const formOn = (today: string) => {
    const host = { businessDate: () => today, isTradeDay: () => true } as unknown as StatementAccountsHost;
    return statementAccounts(host, []).query!(() => {});
  };
  const form = formOn('20260131');
  goOnWithDays(form, daysIn(form), daysIn(formOn('20260201')));
  // For 20260201 the defaults are the day before and the month before.
  expect(form.values).toMatchObject({ pickerDate: '20260131', pickerMonth: '202601' });
});
