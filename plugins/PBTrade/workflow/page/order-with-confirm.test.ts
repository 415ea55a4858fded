import { expect, test, vi } from 'vitest';
import type { ConfirmationRequest } from '../../confirm-popups/page/open-confirmation';
import { orderWithConfirm } from './order-with-confirm';

const there = vi.hoisted(() => new Set<unknown>());

vi.mock('@ob/ui', () => ({ followOutcomes() {}, tellOutcomes: () => [], toast() {} }));
vi.mock('../../disclosures/page/disclosures', () => ({ signedForReits: async () => true }));
vi.mock('../../data/page/trade-data', () => ({ tradeCacheStore: {} }));
vi.mock('./exchange-host', () => ({ exchangeHost: { clock: { after() {} }, onInstrs: () => ({ dispose() {} }) } }));
vi.mock('../../confirm-popups/page/send-order', () => ({
  orderHost: { day: () => '20270108' },
  doubtAbout: () => ({
    text: '可能重复',
    cameSince: (rows: readonly { kid?: unknown }[]) => rows.filter(({ kid }) => there.has(kid)),
  }),
}));
vi.mock('../../confirm-popups/page/open-confirmation', () => ({
  openConfirmation({ rows, confirmed }: ConfirmationRequest) {
    there.add('1');
    return confirmed(rows, '');
  },
}));

test('a row of a list that turns out to be ordered while its user reads that it might isn’t ordered again', async () => {
  const send = vi.fn(async () => [{ errcode: -1, errmsg: '' }]);
  await orderWithConfirm({
    ...{ caption: '平仓', config: {} as ConfirmationRequest['config'], title: '', send },
    rows: [{ kid: '1' }, { kid: '2' }],
    requestOf: (row) => ({ datas: [row] }),
  });
  expect(send.mock.calls).toEqual([[{ datas: [{ kid: '2' }] }]]);
});
