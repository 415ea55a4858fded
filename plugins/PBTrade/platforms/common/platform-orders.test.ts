/*
 * Checks two rules of the bond forms on stub desks: which accounts they serve, and which
 * settlement goes out when neither the user nor the bond names one.
 */
import { Asset, accountBusiFlag } from '@ob/trade';
import { expect, test } from 'vitest';
import { repoForms } from '../../agreements/common/first-declarations';
import { firstLoan } from '../../agreements/common/first-loan';
import { platformForms } from './platform-orders';

test('bonds are declared for accounts that can hold them, and not on credit', () => {
  const desk = { hasMinimumDeals: () => true, choosesSettlement: () => true } as never;
  const forms = [
    ...(['sh_fixedincome', 'sz_fixedincome', 'bj_fixedincome'] as const).flatMap((type) => platformForms(type, desk)),
    ...(['sh_repurchase', 'sz_repurchase'] as const).flatMap((type) => repoForms(type, desk)),
    firstLoan(desk),
  ];
  // One account for each known flag, so that a form serving one kind too many shows up below.
  const accounts = Object.values(accountBusiFlag).map((busiflag) => new Asset({ projectid: busiflag, busiflag }));
  const served = forms.map(({ serves }) => accounts.filter((account) => serves(account, {} as never)));
  expect(served.map((ones) => ones.map(({ busiflag }) => busiflag))).toEqual(forms.map(() => [accountBusiFlag.stock]));
});

test('a bond of which nobody says how it settles does so as is usual on its platform', () => {
  const desk = { choosesSettlement: () => true, hasMinimumDeals: () => false, cache: { bond: () => ({}) } } as never;
  const order = { stock: { market: '1', stkcode: '019501' }, form: { values: {} } } as never;
  const settled = (['sh_fixedincome', 'bj_fixedincome'] as const).map(
    (type) => platformForms(type, desk)[0]!.input!(order)['settle_type'],
  );
  // The empty bond record leaves no settlement to choose from, so `settleOf` falls back to
  // `usualSettlement`: '104' for Shanghai, and an empty text for Beijing, which declares none.
  expect(settled).toEqual(['104', '']);
});
