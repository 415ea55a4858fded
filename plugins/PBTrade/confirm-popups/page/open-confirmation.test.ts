/*
 * Checks that a confirmation sends nothing when the chosen terms change between a press of its
 * button and the answer of `allows`. The mocked `Popup.show` opens no window but hands its
 * `onBtnClick` to the test, which then presses the button itself. The caches, the rules and the
 * contents are stubs, while the confirmation's own logic runs as it is.
 */
import type { TradeRow } from '@ob/trade';
import { expect, test, vi } from 'vitest';
import { type ConfirmationRequest, openConfirmation } from './open-confirmation';

const popup = vi.hoisted(() => ({ press: async (_button: number): Promise<unknown> => undefined }));

vi.mock('@ob/ui', () => ({
  ...{ isTickUnseen: () => false, toast() {} },
  Popup: {
    show({ onBtnClick }: { onBtnClick: typeof popup.press }) {
      popup.press = onBtnClick;
      return { isClosed: false, setOkBtnDisabled() {} };
    },
  },
}));
vi.mock('../../data/page/trade-data', () => {
  const on = () => ({ dispose() {} });
  const securities = { stock() {}, quote() {}, getStockOption() {} };
  return { tradeCacheStore: { ...securities, on, untold: { onDoubt: on } }, hkPriceSteps: {} };
});
vi.mock('../../rules/page/order-rules', () => ({ orderRulesRegistry: {} }));
vi.mock('./confirm-content', () => ({ ConfirmContent: () => null, ConfirmFooter: () => null }));
vi.mock('./risk-setting', () => ({ canTryRisk: () => false }));

test('terms that are changed while a press is still looked into don’t go out with it', async () => {
  const terms = { applied: (row: TradeRow) => row, refusal: '', tips: '', choice: '限价', agreed() {} };
  const confirmed = vi.fn(async () => []);
  let allow = (_isAllowed: boolean) => {};
  void openConfirmation({
    ...{ config: { dataForRow: () => ({}) } as unknown as ConfirmationRequest['config'], title: '', terms, confirmed },
    rows: [{ kid: '1', projectid: 1, market: '1', stkcode: '600000', qty: 100, price: 10 }],
    remarkOf: () => '',
    allows: () => new Promise((resolve) => (allow = resolve)),
  });
  // The press runs synchronously as far as `allows`, so it has noted 限价 and set `allow` before the
  // next line changes the choice. Awaiting it before `allow(true)` would hang. The second press
  // asks anew and needs its own `allow(true)`.
  const first = popup.press(0);
  terms.choice = '市价';
  allow(true);
  expect([await first, confirmed.mock.calls.length]).toEqual([false, 0]);
  const second = popup.press(0);
  allow(true);
  expect([await second, confirmed.mock.calls.length]).toEqual([true, 1]);
});
