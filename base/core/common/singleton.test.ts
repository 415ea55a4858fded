/*
 * Tries both ways to keep a class to one object: the guard that a constructor calls, and the
 * wrapper that hands the same object out again.
 */
import { expect, it } from 'vitest';
import { isSingleInstance, singletonify } from './singleton';

it('refuses a second object of a guarded class', () => {
  class OrderRecord {
    constructor(throws = true) {
      isSingleInstance(OrderRecord, this, 'OrderRecord', throws);
    }
  }
  new OrderRecord();
  expect(() => new OrderRecord()).toThrow('[OrderRecord]仅允许创建单例');
  expect(() => new OrderRecord(false)).not.toThrow();
});

it('yields one object for every new, and one for getInstance', () => {
  const Store = singletonify(
    class {
      constructor(readonly name: string) {}
    },
  );
  // `new` and `getInstance` each keep their own first object, so 'second' and 'fourth' construct
  // nothing.
  expect(new Store('first')).toBe(new Store('second'));
  expect(Store.getInstance('third')).toBe(Store.getInstance('fourth'));
  expect([new Store('').name, Store.getInstance('').name]).toEqual(['first', 'third']);
});
