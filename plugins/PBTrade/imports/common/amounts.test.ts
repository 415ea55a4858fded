import { expect, it } from 'vitest';
import { accountsByNumber } from './amounts';

it('finds no account by a number that two of them have', () => {
  const accounts = ['8801', '8802', '8801'].map((exfundacct, projectid) => ({ exfundacct, projectid }));
  expect([...accountsByNumber(accounts)]).toEqual([['8802', accounts[1]]]);
});
