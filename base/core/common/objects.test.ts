/*
 * Checks how the object helpers copy and merge: what becomes a new object, what stays the same
 * reference, and which side wins when both have a key.
 */
import { expect, it } from 'vitest';
import { assign, assignExceptNil, deepClone, mixin } from './objects';

const date = new Date(0);

it('clones lists and objects all the way down and nothing else', () => {
  const source = { list: [{ a: 1 }], date, none: null };
  const copy = deepClone(source);
  expect(copy).toEqual(source);
  expect(copy.list[0]).not.toBe(source.list[0]);
  expect(copy.date).toBe(date);
});

it('merges what both have, and leaves it alone when told to', () => {
  const source = { a: { y: 2 }, b: 2, c: 3 };
  expect(mixin({ a: { x: 1 }, b: 1 }, source)).toEqual({ a: { x: 1, y: 2 }, b: 2, c: 3 });
  // Without `overwrite` even nested objects are not merged, so `a` gets no `y`; only the absent
  // `c` is added.
  expect(mixin({ a: { x: 1 }, b: 1 }, source, false)).toEqual({ a: { x: 1 }, b: 1, c: 3 });
  expect(mixin(undefined, source)).toBe(source);
});

it('assigns deeply, with copied lists, an end to cycles, and no missing values when told so', () => {
  const source: Record<string, unknown> = { deep: { list: [1], date }, none: null, zero: 0 };
  source['self'] = source;
  const target = assign({ deep: { kept: true } }, source, { deep: { more: 1 } });
  expect(target).toEqual({ deep: { kept: true, list: [1], date, more: 1 }, none: null, zero: 0, self: source });
  // `deep` was merged into the target's own object, so the later source's `more` must not show up
  // in the first source.
  expect((source['deep'] as Record<string, unknown>)['more']).toBeUndefined();
  expect(assignExceptNil({ none: 1, zero: 1 }, { none: null, zero: 0 })).toEqual({ none: 1, zero: 0 });
  expect(assignExceptNil({ zero: 1 }, { zero: 0 }, false)).toEqual({ zero: 1 });
});

const merges: ((target: object, source: object) => unknown)[] = [mixin, assign];

// `JSON.parse` makes "__proto__" an ordinary own key, which an object literal would not.
// "constructor" is inherited by the target, so it must be replaced by an own member and never
// merged into.
it.each(merges)('never writes into the prototype of all objects', (merge) => {
  merge({}, JSON.parse('{"__proto__":{"polluted":1},"constructor":{"prototype":{"polluted":1}}}'));
  expect(({} as { polluted?: number }).polluted).toBeUndefined();
});
