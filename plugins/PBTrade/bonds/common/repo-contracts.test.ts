/*
 * Checks how the contract list shows rates, money and times of both sorts of repo, and which rows
 * it accepts.
 */
import type { RowHost, TradeRow } from '@ob/trade';
import { expect, test } from 'vitest';
import { isRepoContract, repoContracts } from './repo-contracts';

const host = { account: () => undefined, accounts: () => [] } as unknown as RowHost;
/**
 * The source never delivers anything; the display functions are called directly with rows.
 */
const { values = {} } = repoContracts({ ...host, source: { open: () => ({ dispose() {} }) } });
const shown = (row: TradeRow) => ['matchprice', 'D_s', 'matchtime'].map((field) => values[field]!(row));

test('agreed repos tell their rate as a fraction and their money, those of the market a rate in percent', () => {
  // The 90,000 told wins over the quantity times the face value.
  expect(shown({ bsflag: '0b', matchprice: 0.025, matchqty: 1000, matchamt: 90_000, matchtime: 93015 })).toEqual([
    ...['2.500%', '90,000.00', '09:30:15'],
  ]);
  // An amount of 0 counts as not told, so 1000 times the face of 100 is shown; 2.5 is already
  // percent.
  expect(shown({ bsflag: '0Q', matchprice: '2.5', matchqty: 1000, matchamt: 0, matchtime: '143015123' })).toEqual([
    ...['2.500%', '100,000.00', '14:30:15.123'],
  ]);
});

test('loans of bonds are no repos', () => {
  const flags = ['0b', '0Q', 'DA'].filter((bsflag) => isRepoContract({ bsflag, market: '0' }));
  expect(flags).toEqual(['0b', '0Q']);
});
