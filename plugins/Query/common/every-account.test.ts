/*
 * Tests two ways of asking many accounts: `everyAccount` joins the answers of all, and
 * `accountAfterAccount` fills pages from one account after another. The fake counters answer late,
 * break off or throw. Their rows carry the account's name and a running number, so that a lost,
 * doubled or misplaced row shows.
 */
import { allPages, type RowAccount, type TradeRow } from '@ob/trade';
import { expect, test } from 'vitest';
import { type AskAccount, accountAfterAccount, everyAccount } from './every-account';

const accounts: RowAccount[] = ['甲', '乙', '丙', '丁', '戊'].map((projectname, at) => ({
  ...{ fundname: '稳健', projectname, exfundacct: `88${at}` },
}));
const rowsOf = (name: unknown, count: number): TradeRow[] => Array.from({ length: count }, (_, at) => ({ name, at }));

test('rows stand in the order of the accounts, and who failed in the middle is named above them', async () => {
  const ask = everyAccount(accounts, async ({ projectname }) => {
    // the first ones answer last
    await new Promise((resolve) => setTimeout(resolve, projectname === '甲' ? 5 : 0));
    // Two kinds of failure: a throw leaves no rows of 丙, while `missing` beside a row makes 丁 an
    // account told in part. The note words them differently.
    if (projectname === '丙') throw new Error('柜台忙');
    return { rows: rowsOf(projectname, 1), missing: projectname === '丁' ? '超时' : '' };
  });
  const { rows, note } = await ask(undefined);
  expect(rows.map(({ name }) => name)).toEqual(['甲', '乙', '丁', '戊']);
  expect(note).toBe(
    '稳健/丙 882 查询失败：柜台忙，以下记录和合计不含该账户；稳健/丁 883 查询失败：超时，以下只有该账户的部分记录',
  );
});

test('where nobody answers the question has failed, and no file lacks an account', async () => {
  const refuse = async () => ({ rows: [], missing: '未连接' });
  // All fail for the same reason, so the error is that reason without names.
  await expect(everyAccount(accounts, refuse)(undefined)).rejects.toThrow(/^未连接$/);
  const some = async ({ projectname }: RowAccount) => ({ rows: [{}], missing: projectname === '乙' ? '柜台忙' : '' });
  // With `true`, meant for a file, one failed account rejects everything, though all have given a
  // row.
  await expect(everyAccount(accounts, some, true)(undefined)).rejects.toThrow(/^稳健\/乙 881 柜台忙$/);
});

/** Answers at most three rows at a time, however many are wanted. */
const capped =
  (counts: Readonly<Record<string, number>>, failing = ''): AskAccount<RowAccount, number> =>
  async ({ projectname }, from = 0, wanted) => {
    if (projectname === failing && from >= 3) throw new Error('柜台忙');
    const rows = rowsOf(projectname, counts[String(projectname)] ?? 0).slice(from, from + Math.min(3, wanted));
    // It names a next place until it is asked past its end, so each account with rows ends with an
    // empty answer.
    return { rows, next: rows.length ? from + rows.length : undefined };
  };

test.each([5, 7, 300])('pages of %i go on in the middle of an account, past empty ones, and end', async (size) => {
  const counts = { 甲: 4, 丙: 11, 戊: 5 };
  const { rows, missing, notes } = await allPages(accountAfterAccount(accounts, capped(counts), size));
  const all = Object.entries(counts).flatMap(([name, count]) => rowsOf(name, count));
  expect([rows, missing, notes]).toEqual([all, '', []]);
});

test('an account that breaks off leaves what it has told, and the next ones follow', async () => {
  const counts = { 甲: 4, 乙: 9, 丙: 2 };
  const { rows, notes } = await allPages(accountAfterAccount(accounts, capped(counts, '乙'), 6));
  // The first page of 6 takes four rows of 甲 and two of 乙. The second goes on at 2 and gets three
  // more; at 5 the counter throws. Those five rows stay, and 丙 follows.
  expect(rows.map(({ name }) => name).join('')).toBe('甲甲甲甲乙乙乙乙乙丙丙');
  expect(notes).toEqual(['稳健/乙 881 查询失败：柜台忙，以下只有该账户的部分记录']);
});
