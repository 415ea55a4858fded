/*
 * Exercises CreditTransfer on plain arrays of accounts and holdings. open builds the host around
 * them, held gives the rows of each account by its id, and the tests type quantities under keyOf,
 * then read offered, wanted and refusal.
 */
import { Asset, PBDicts as F, type TradeRow } from '@ob/trade';
import { expect, test } from 'vitest';
import { CreditTransfer, keyOf, NO_PAIR, type TransferHost, transferRequest } from './credit-transfer';

class Account extends Asset {
  /**
   * An empty object is enough for 600000, as offered only looks at whether the result is truthy.
   */
  getCollateral = (_market: string, stkcode: string) => (stkcode === '600000' ? {} : undefined);
}
const account = (projectid: number, busiflag: string, custid: string) =>
  new Account({ projectid, busiflag, custid, fundname: '产品', projectname: `单元${projectid}` });
const holding = (stkcode: string, more: TradeRow = {}): TradeRow => ({
  ...{
    [F.FN_PROJECTID]: 1,
    [F.FN_MARKET]: '1',
    [F.FN_STKCODE]: stkcode,
    [F.FN_STKNAME]: stkcode,
    [F.FN_STKHOLDQTY]: 500,
  },
  ...{ [F.FN_T0STKAVL]: 300, ...more },
});
/**
 * Account 1 has a row for each reason to be left out of offered, so that just its first one
 * survives: 600001 is no collateral, the third belongs to a scheme, A2 is another card, and 600002
 * holds nothing.
 */
const held: Readonly<Record<string, TradeRow[]>> = {
  1: [
    holding('600000'),
    holding('600001'),
    holding('600000', { [F.FN_SCHEMEID]: 11 }),
    // on another shareholder card, from which no transfer takes
    holding('600000', { [F.FN_SECUID]: 'A2', [F.FN_T0STKAVL]: 900 }),
    holding('600002', { [F.FN_STKHOLDQTY]: 0 }),
  ],
  2: [holding('600003', { [F.FN_PROJECTID]: 2 })],
  4: [holding('600000', { [F.FN_PROJECTID]: 4 })],
};

function open(accounts: Account[]): CreditTransfer {
  const cache = {
    asset: (id: unknown) => accounts.find(({ projectid }) => projectid === id),
    getAsset: () => accounts,
    holdingsIn: (id: unknown) => held[String(id)] ?? [],
    // Gives the very object from held, because offered compares rows by identity; a copy would
    // leave nothing to move.
    holding: (id: unknown, _market: string, code: string) =>
      held[String(id)]?.find((row) => row[F.FN_STKCODE] === code && !row[F.FN_SECUID]),
  };
  return new CreditTransfer({ accounts: () => accounts, cache: cache as unknown as TransferHost['cache'] });
}

test('what is collateral goes to the account on credit of the same client, and anything comes back', () => {
  const transfer = open([account(1, '0', 'A'), account(2, '3', 'A'), account(3, '3', 'B')]);
  expect(transfer.offered.map((row) => row[F.FN_STKCODE])).toEqual(['600000']);
  expect(transfer.refusal).toBe('请填写划转数量');
  transfer.typed.set(keyOf(transfer.offered[0]!), '400');
  expect(transfer.refusal).toBe('600000可划转300股');
  transfer.typed.set(keyOf(transfer.offered[0]!), '300');
  expect([transfer.refusal, transfer.wanted.map(transferRequest)]).toMatchObject([
    '',
    [{ datas: [{ projectid: 1, targetprojectid: 2, stkcode: '600000', qty: 300, bsflag: 'RB' }] }],
  ]);
  transfer.turn();
  // a quantity was meant for the other way
  expect([transfer.offered.map((row) => row[F.FN_STKCODE]), transfer.wanted]).toEqual([['600003'], []]);
});

test('what is typed for one client moves nothing of another, who comes or is left in his place', () => {
  const accounts = [account(1, '0', 'A'), account(2, '3', 'A')];
  const transfer = open(accounts);
  transfer.typed.set(keyOf(transfer.offered[0]!), '300');
  // The new pair now stands first, yet the project id remembered since the constructor still finds
  // account 1.
  accounts.unshift(account(4, '0', 'B'), account(5, '3', 'B'));
  transfer.recheck();
  expect(transfer.wanted).toMatchObject([{ projectid: 1, targetprojectid: 2, qty: 300 }]);
  // Accounts 4 and 5 are left, so pair falls back to them. Their 600000 has the key 4:1:600000,
  // while the 300 was typed under 1:1:600000.
  accounts.splice(2);
  transfer.recheck();
  expect([transfer.pair?.general.projectid, transfer.wanted]).toEqual([4, []]);
});

test('a client without an account of each kind is told so', () => {
  expect(open([account(2, '3', 'A')]).refusal).toBe(NO_PAIR);
});
