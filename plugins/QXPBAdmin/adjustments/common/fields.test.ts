/*
 * Checks the rules for the adjustment forms: which quantities are shown for a card, and what the
 * money form offers and accepts. The second test drives a real FormBox over a small set of
 * dictionaries.
 */
import { expect, test } from 'vitest';
import { Dictionaries } from '../../common/dictionaries';
import { FormBox } from '../../forms/common/form-box';
import { financeFields, financeValues, quantitiesFor } from './fields';

/**
 * The same product with one plain account and one on credit, told apart by creditflag.
 */
const assets = [
  { projectid: 1, fundid: 7, creditflag: '0', projectname: '普通' },
  { projectid: 2, fundid: 7, creditflag: '1', projectname: '信用' },
];
const types = ['zjtz', 'zjtj', 'qhzjtz', 'qhzjtj', 'xyzjtz'];
const dicts = new Dictionaries({
  items: (name) => (name === '80030' ? types : ['0']).map((subitem) => ({ subitem, subitemname: subitem })),
  rows: (name) => (name === '@asset' ? assets : [{ fundid: 7, fundname: '七号' }]),
  stock: () => undefined,
});

test('quantities are those of the card that is chosen, and unknown while it could be one of two', () => {
  const stock = { market: '1', stkcode: '600000' };
  // Card A1 holds 1 and A2 holds 2. A3 matches no row, which gives '0'; without a card both rows
  // match, which gives an empty text for unknown.
  const rows = ['A1', 'A2'].map((secuid, at) => ({ ...stock, secuid, stkholdqty: at + 1 }));
  const held = (secuid: string) => quantitiesFor(rows, stock, secuid)['stkholdqty'];
  expect([held('A1'), held('A2'), held('A3'), held('')]).toEqual([1, 2, '0', '']);
});

test('what can be done to money depends on the account, and nothing is sent without an amount', () => {
  const lbmin = financeFields(1, (id) => assets.find(({ projectid }) => projectid === id));
  const box = new FormBox({ lbmin, dicts, actiontype: '3', initFormData: financeValues(assets[0]!, '20260612') });
  const offered = () => box.optionsOf(box.fieldOf('actiontype')!).map(({ value }) => value);
  expect(offered()).toEqual(types.slice(0, 4));
  // The edit runs the account field's onChange, which lets the fifth type, xyzjtz, be offered as
  // well.
  box.form.$('projectid').edit('2');
  expect(offered()).toEqual(types);
  box.form.$('actiontype').edit('zjtz');
  // The amount still is the '0' that financeValues began with, and that doesn't pass as one.
  expect(box.formVerify()).toBe(false);
  box.form.$('effectbal').edit('1200.5');
  expect([box.formVerify(), box.inWords(box.fieldOf('effectbal')!)]).toEqual([true, '壹仟贰佰元伍角']);
  expect(box.getFormParams()).toMatchObject({
    projectid: '2',
    actiontype: 'zjtz',
    effectbal: '1200.5',
    effectdate: '20260612',
    moneytype: '0',
  });
  expect(financeValues({ moneytype: '1' }, '')['moneytype']).toBe('1');
});
