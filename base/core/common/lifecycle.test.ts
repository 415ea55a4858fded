import { expect, test } from 'vitest';
import { DisposableStore, Emitter, toDisposable } from './lifecycle';

test('listeners may come, leave and fail while one value is delivered', () => {
  const errors: unknown[] = [];
  const heard: string[] = [];
  const emitter = new Emitter<string>((error) => errors.push(error));
  emitter.event((value) => {
    heard.push(`first ${value}`);
    second.dispose();
    emitter.event((late) => heard.push(`late ${late}`));
    throw new Error('broken listener');
  });
  const second = emitter.event((value) => heard.push(`second ${value}`));
  emitter.event((value) => heard.push(`third ${value}`));
  emitter.fire('a');
  expect(heard).toEqual(['first a', 'third a']);
  expect(errors).toHaveLength(1);
});

test('a store releases the newest first, and at once what comes after its end', () => {
  const released: number[] = [];
  const store = new DisposableStore();
  for (const n of [1, 2]) store.add(toDisposable(() => released.push(n)));
  store.dispose();
  store.add(toDisposable(() => released.push(3)));
  store.dispose();
  expect(released).toEqual([2, 1, 3]);
});
