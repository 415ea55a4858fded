/*
 * Checks how contract numbers are read from an instruction, as a plain list or as JSON, with an
 * empty list for broken or absent text, and how one contract becomes display texts.
 */
import { expect, test } from 'vitest';
import { designatedNumbers } from '../../rules/common/credit-calc';
import { contractTexts } from './designated-contracts';

test.each([
  ['a list', '11,12', ['11', '12']],
  ['a record', '{"Designated":[{"OpeningSerialNum":7}]}', ['7']],
  ['what can’t be read', '{"Designated', []],
  ['nothing', undefined, []],
])('an instruction names its contracts by %s', (_name, compact_id_str, numbers) => {
  expect(designatedNumbers({ compact_id_str })).toEqual(numbers);
});

test.each([
  ['1', '1', ['普通融券合约', 300, 0]],
  ['1', undefined, ['专项融券合约', 300, 0]],
  ['0', undefined, ['融资合约', 0, 5000]],
])('a contract tells what is still owed: type %s, cash %s', (contract_type, cash_type, [type, qty, amount]) => {
  // Both debts are filled in on purpose: a lending contract must show 300 and 0, the other kind 0
  // and 5000.
  const row = { contract_type, cash_type, unrepaid_contract_qty: 300, total_unrepaid_contract_amt: 5000 };
  const texts = contractTexts({ ...row, contract_status: '1' }, () => '');
  expect([texts[2], ...texts.slice(5)]).toEqual([type, qty, amount, '部分归还']);
});
