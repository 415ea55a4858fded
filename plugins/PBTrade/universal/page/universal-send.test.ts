/*
 * Checks with a mocked `sendOrderBy` that the password service hands over an entry that still
 * asks, even where the saved config wants no reminders.
 */
import { expect, test, vi } from 'vitest';
import { isSilenced } from '../../confirm-popups/common/send-order';
import { sendPasswordService } from './universal-send';

const sendOrderBy = vi.hoisted(() => vi.fn((_changes: { entry: never }) => async () => []));

// The flow has to say yes, or the rows would be kept before `sendOrderBy` is called.
vi.mock('@ob/renderer', () => ({ vaildNextFlow: async () => true }));
vi.mock('@ob/ui', () => ({ tellOutcomes() {} }));
vi.mock('../../confirm-popups/page/send-order', () => ({ sendOrderBy, askedIn() {}, withoutCompliance: {} }));
vi.mock('../../rules/page/order-rules', () => ({ orderRulesRegistry: {} }));
// Each saved value says that no reminder is wanted, which is the case that must not silence the
// password question.
vi.mock('../../confirm-popups/page/config', async () => {
  const { createConfig } = await import('../../confirm-popups/common/popup-config');
  return { Config: createConfig({ getVal: () => ({ noLongerRemind: true }), save() {} }) };
});

test('who wants no question for described businesses is asked before a password becomes valid, or void', async () => {
  await sendPasswordService([{ projectid: 1001 }], {}, []);
  expect(isSilenced(sendOrderBy.mock.calls[0]![0].entry)).toBe(false);
});
