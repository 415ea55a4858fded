import { opTypeConst } from '@ob/trade';
import { expect, test, vi } from 'vitest';
import type { SendOrderHost } from '../../confirm-popups/common/send-order';

const silenced = vi.hoisted(() => new Set<string>());
const asked = vi.hoisted(() => [] as string[]);
const sent = vi.hoisted(() => vi.fn(async () => [{ errcode: 0, errmsg: '' }]));

vi.mock('@ob/renderer', () => ({ sensorsStat: {} }));
vi.mock('../../data/page/trade-data', () => ({ tradeCacheStore: {} }));
vi.mock('../../rules/page/order-rules', () => ({
  orderRulesRegistry: { bond: { trade: {}, pledge: { instrOrderMulti: sent } } },
}));
vi.mock('../../confirm-popups/page/config', async () => {
  const { createConfig } = await import('../../confirm-popups/common/popup-config');
  return { Config: createConfig({ getVal: (key) => ({ noLongerRemind: silenced.has(key) }), save() {} }) };
});
vi.mock('../../confirm-popups/page/send-order', async () => {
  const { orderConfirm } = await import('../../confirm-popups/common/send-order');
  return {
    withoutCompliance: { sent() {}, trace() {}, checkCompliance: async () => ({ isCancelOrder: false, riskData: [] }) },
    askedIn:
      ({ popupKey }: { popupKey: string }) =>
      async () =>
        void asked.push(popupKey),
    sendOrderBy:
      (host: SendOrderHost) =>
      (...order: [never, never]) =>
        orderConfirm(host, ...order),
  };
});

test('who wants no question about orders in bonds isn’t asked about their pledge', async () => {
  const { bondHost } = await import('./bond-desk');
  const order = (opType: string) =>
    bondHost('bond_pledge').send!({ datas: [{ opType, qty: 10, market: '1', stkcode: '175302' }] }, {} as never);
  await order(opTypeConst.BondPledgeIn);
  await order(opTypeConst.BondPledgeOut);
  expect([asked, sent.mock.calls.length]).toEqual([['pledgeDoOrder', 'PledgeOut'], 0]);
  silenced.add('bondDoOrder');
  await order(opTypeConst.BondPledgeIn);
  await order(opTypeConst.BondPledgeOut);
  expect([asked.length, sent.mock.calls.length]).toEqual([2, 2]);
});
