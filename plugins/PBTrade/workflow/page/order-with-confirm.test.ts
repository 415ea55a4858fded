import { bsFlagConst, type TradeRow } from '@ob/trade';
import { beforeEach, expect, test, vi } from 'vitest';
import type { ConfirmationRequest } from '../../confirm-popups/page/open-confirmation';
import { orderWithConfirm } from './order-with-confirm';

const there = vi.hoisted(() => new Set<unknown>());
const compliance = vi.hoisted(() => ({ check: vi.fn(), trace: vi.fn() }));

vi.mock('@ob/ui', () => ({ followOutcomes() {}, tellOutcomes: () => [], toast() {} }));
vi.mock('../../disclosures/page/disclosures', () => ({ signedForReits: async () => true }));
vi.mock('../../data/page/trade-data', () => ({ tradeCacheStore: { stock() {}, getStockOption() {} } }));
vi.mock('./exchange-host', () => ({ exchangeHost: { clock: { after() {} }, onInstrs: () => ({ dispose() {} }) } }));
vi.mock('../../confirm-popups/page/send-order', () => ({
  orderHost: { day: () => '20270108', checkCompliance: compliance.check, trace: compliance.trace },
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

beforeEach(() => {
  there.clear();
  compliance.check.mockReset();
  compliance.check.mockResolvedValue({ isCancelOrder: false, riskData: [] });
});

test('a row of a list that turns out to be ordered while its user reads that it might isn’t ordered again', async () => {
  const send = vi.fn(async () => [{ errcode: -1, errmsg: '' }]);
  await orderWithConfirm({
    ...{ caption: '平仓', config: {} as ConfirmationRequest['config'], title: '', send },
    rows: [{ kid: '1' }, { kid: '2' }],
    requestOf: (row) => ({ datas: [row] }),
  });
  expect(send.mock.calls).toEqual([[{ datas: [{ kid: '2' }] }]]);
});

test('what a list sells is held against compliance first, with what it comes to, and goes out with the answer', async () => {
  const rows = ['2', '3'].map((kid) => ({
    ...{ kid, projectid: 1, market: '1', stkcode: '600000', bsflag: bsFlagConst.ZQMC, qty: 100, price: 10 },
  }));
  const send = vi.fn(async () => [{ errcode: 0, errmsg: '' }]);
  const sell = () =>
    orderWithConfirm({
      ...{ caption: '减仓', config: {} as ConfirmationRequest['config'], title: '', send, rows },
      requestOf: ({ kid, serialNum }) => ({ datas: [{ kid, serialNum }] }),
    });
  compliance.check.mockImplementation(async (orders: readonly TradeRow[]) => ({
    isCancelOrder: false,
    riskData: orders.map((order) => ({ ...order, order, serialNum: `S${order['kid']}${order['money']}` })),
  }));
  await sell();
  const sent = ['2', '3'].map((kid) => [{ datas: [{ kid, serialNum: `S${kid}1000` }] }]);
  expect(send.mock.calls).toEqual(sent);
  expect(compliance.trace.mock.lastCall?.[0]).toMatchObject([{ serialNum: 'S21000' }, { serialNum: 'S31000' }]);

  compliance.check.mockResolvedValue({ isCancelOrder: true, riskData: [] });
  await sell();
  expect(send).toHaveBeenCalledTimes(2);
});

test('who presses again while compliance is still asked about a sale sells once', async () => {
  const send = vi.fn(async () => [{ errcode: 0, errmsg: '' }]);
  const sell = () =>
    orderWithConfirm({
      ...{ caption: '减仓', config: {} as ConfirmationRequest['config'], title: '', send },
      rows: [{ kid: '4', projectid: 1, market: '1', stkcode: '600000', bsflag: bsFlagConst.ZQMC, qty: 100, price: 10 }],
      requestOf: (row) => ({ datas: [row] }),
    });
  let answer = (_result: object) => {};
  compliance.check.mockReturnValueOnce(new Promise<object>((resolve) => (answer = resolve)));
  const first = sell();
  await vi.waitFor(() => expect(compliance.check).toHaveBeenCalledOnce());
  await sell();
  answer({ isCancelOrder: false, riskData: [] });
  await first;
  expect(send).toHaveBeenCalledOnce();
  await sell();
  expect(send).toHaveBeenCalledTimes(2);
});
