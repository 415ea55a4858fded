/*
 * Checks that a page whose tabs have no forms still opens its first allowed tab, yet gives no
 * form, and that a page without allowed tabs gives none either.
 */
import { expect, test } from 'vitest';
import { type OrderTab, OrderTabStore } from './order-tabs';

/**
 * Throws, so a test fails as soon as the store builds a model.
 */
const host = () => {
  throw new Error('no form is wanted');
};
const toCome = (type: OrderTab['type'], menuid: number): OrderTab => ({ type, menuid, forms: [] });

test('a page stands whose tabs have no forms, or whose user may open none of them', () => {
  const tabs = [toCome('bond_trade', 1), toCome('block_trade', 2)];
  const page = new OrderTabStore(tabs, host, (menuid) => menuid === 2);
  expect([page.tabIndex, page.order, page.getStore('bond_trade')]).toEqual(['block_trade', undefined, undefined]);
  expect(new OrderTabStore(tabs, host, () => false).order).toBeUndefined();
});
