// @vitest-environment happy-dom
import { instrSource, systemClock } from '@ob/trade';
import { act, createElement } from 'react';
import { createRoot } from 'react-dom/client';
import { expect, test, vi } from 'vitest';
import { ChosenWords } from './chosen-words';

/**
 * Vitest lifts `vi.mock` above the imports, so what its factories use has to be hoisted as well.
 */
const motion = vi.hoisted(() => ({ ask: vi.fn() }));
vi.mock('../../data/page/trade-requests', () => ({ tradeRequestService: { queryUniversalConfig: motion.ask } }));
// Creates once and gives the same object to whoever asks, so words loaded by one `show` are still
// there at the next.
vi.mock('../../data/page/user', () => ({
  perUser(create: () => unknown) {
    const own = create();
    return () => own;
  },
}));

/**
 * The price is a choice with one option: an instruction with `instrprice` 1 is told by the label
 * of option '1'. The form itself travels as JSON text.
 */
const formWith = (label: string) => {
  const field = { component: 'select', name: 'price', label: '议案', option: [{ value: '1', label }] };
  return [{ bsflag: '00', markets: '1', config_info: JSON.stringify({ children: [field] }) }];
};

test('a vote is told by the motions that the firm has now, and by its figures where nobody knows these', async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
  const place = document.createElement('div');
  const root = createRoot(place);
  // Two are rendered together, so each text appears twice, and a new `kid` makes both ask again.
  const show = async (kid: string) => {
    const instr = { kid, instrsource: instrSource.universal, bsflag: '00', instrprice: 1, instrqty: 0 };
    const props = { instr, of: ['price'] as const, children: '1' };
    const words = (key: number) => createElement(ChosenWords, { key, ...props });
    await act(async () => root.render([words(0), words(1)]));
    return place.textContent;
  };
  motion.ask.mockResolvedValueOnce(formWith('年报'));
  expect(await show('a')).toBe('年报年报');
  motion.ask.mockResolvedValueOnce(formWith('分红'));
  expect(await show('b')).toBe('分红分红');
  motion.ask.mockRejectedValueOnce(new Error('没有应答'));
  expect(await show('c')).toBe('11');
  // Three shows of two components made three requests, not six: while one is asking, the other
  // does not.
  expect(motion.ask).toHaveBeenCalledTimes(3);
  motion.ask.mockResolvedValueOnce(formWith('分红'));
  expect(await show('d')).toBe('分红分红');
  // the next morning the firm takes its time
  let answer = (_forms: unknown) => {};
  // A day is far beyond the minute for which old words may stand, so they are dropped before the
  // firm answers and the figures show meanwhile.
  const tomorrow = systemClock.passed() + 86_400_000;
  vi.spyOn(systemClock, 'passed').mockReturnValue(tomorrow);
  motion.ask.mockReturnValueOnce(new Promise((resolve) => (answer = resolve)));
  expect(await show('e')).toBe('11');
  await act(async () => answer(formWith('增发')));
  expect(place.textContent).toBe('增发增发');
  await act(async () => root.unmount());
});
