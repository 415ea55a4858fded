/*
 * Runs the fund holdings list against a practice firm and compares its rows with that firm's own
 * books. The firm is opened once for the file and stopped at the end. A logged-in user's questions
 * feed the list, whose source hands its rows to a small target.
 */
import { add, PBDicts as F, type TradeRow } from '@ob/trade';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { openFirm } from '../../../../practice/node/test-trader';
import { fundHoldings } from '../common/fund-holdings';

let firm: Awaited<ReturnType<typeof openFirm>>;
beforeAll(async () => {
  firm = await openFirm();
});
afterAll(() => firm.stop());

test('funds that an account holds are listed with what they are worth, as the books have them', async () => {
  const user = await firm.logIn('100001');
  // the second holds shares, and the third isn't activated
  const accounts = [1011, 1001, 1023].map((projectid, at) => ({ projectid, fundacctstatus: at < 2 ? '0' : '1' }));
  const list = fundHoldings({
    ...{ account: () => undefined, accounts: () => [], dict: () => '', fundAccounts: () => accounts },
    // A string in place of rows is an error text, so it is thrown and the list sees a failed
    // query.
    async ask(funcid, params) {
      const rows = await user.ask(funcid, params);
      if (typeof rows === 'string') throw new Error(rows);
      return rows;
    },
  });
  const rows: TradeRow[] = [];
  // Rows are appended here, so a second delivery would show up as surplus rows in the comparison.
  const target = {
    rows: { replaceAll: (told: readonly TradeRow[]) => void rows.push(...told) },
    accepts: () => true,
    tell() {},
  };
  const open = list.source.open(target as never);
  open.ask!({ condition: { text: '', params: [] }, sort: [] });
  await vi.waitFor(() => expect(rows.length).toBeGreaterThan(1));
  open.dispose();
  const held = [...firm.practice.exchange.accounts.get(1011)!.holdings.values()];
  expect(rows.map((row) => [row[F.FN_STKCODE], row[F.FN_STKHOLDQTY]])).toEqual(
    held.map(({ stkcode, stkholdqty }) => [stkcode, stkholdqty]),
  );
  // The values of the rows must add up to the stkasset that the exchange keeps for account 1011.
  const { stkasset } = firm.practice.exchange.accounts.get(1011)!.assetRow();
  expect(add(0, ...rows.map((row) => Number(list.sums!['value']!(row))))).toBe(stkasset);
  expect(rows.every((row) => row[F.FN_T0STKAVL] === row[F.FN_STKHOLDQTY] && row[F.FN_COSTPRICE_S])).toBe(true);
});
