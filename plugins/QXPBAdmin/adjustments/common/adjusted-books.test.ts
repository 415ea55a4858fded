/*
 * Checks AdjustedBooks against a host made up here, once with answers that come in the wrong order
 * and once with two rows for one account.
 */
import type { LbmResult } from '@ob/trade';
import { expect, test } from 'vitest';
import { AdjustedBooks } from './adjusted-books';

test('money from before an adjustment never stands for that after it, whichever answer comes last', async () => {
  // Keeps the resolver of each call, so that the test decides which question is answered when.
  const answers: ((fundbal: number) => void)[] = [];
  const books = new AdjustedBooks({
    call: (funcid) =>
      new Promise<LbmResult>((resolve) => {
        const rest = { req: null, jdata: null, funcid, errcode: 0, errmsg: '' };
        answers.push((fundbal) => resolve({ ...rest, data: [{ projectid: 1001, fundbal }] }));
      }),
  });
  const asked = [books.query(), books.query()];
  // The later question is answered first. The 100 that follows belongs to an outdated turn and
  // must not replace the 200.
  answers[1]!(200);
  await asked[1];
  answers[0]!(100);
  await asked[0];
  expect([books.assets.map(({ fundbal }) => fundbal), books.isLoading]).toEqual([[200], false]);
});

test('of an account with two currencies the one that is chosen is adjusted', async () => {
  const data = ['0', '1'].map((moneytype) => ({ projectid: 1001, moneytype }));
  const books = new AdjustedBooks({
    call: async (funcid) => ({ req: null, jdata: null, funcid, errcode: 0, errmsg: '', data }),
  });
  await books.query();
  // Both rows have projectid 1001; their kids, 1001_0 and 1001_1, tell them apart.
  await books.choose(books.assets[1]);
  expect(books.asset?.['moneytype']).toBe('1');
});
