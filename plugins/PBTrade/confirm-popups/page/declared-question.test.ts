/*
 * Checks that `askToDeclare` refuses a question whose day is no longer the host's: the question
 * says 20270108, the stubbed `orderHost` 20270111. Compliance lets it pass, so the refusal can
 * come only from the day.
 */
import { expect, test, vi } from 'vitest';
import type { DeclaredQuestion } from '../../order-entry/common/declared-order';
import { NEXT_DAY } from '../common/send-order';
import { askToDeclare } from './declared-question';

vi.mock('@ob/renderer', () => ({}));
vi.mock('@ob/ui', () => ({}));
vi.mock('../../data/page/trade-data', () => ({}));
vi.mock('./confirm-content', () => ({}));
vi.mock('./confirm-grid', () => ({}));
vi.mock('./risk-setting', () => ({}));
vi.mock('./send-order', () => ({
  orderHost: { day: () => '20270111', checkCompliance: async () => ({ isCancelOrder: false, riskData: [] }) },
}));

test('a declaration that was signed for on the next morning isn’t asked about with the day before’s terms', async () => {
  const question = { business: {}, input: { projectid: 1 }, tips: [], day: '20270108' } as unknown as DeclaredQuestion;
  expect(await askToDeclare(question)).toMatchObject({ state: 'refused', reason: NEXT_DAY });
});
