/*
 * Tests the store behind the order split settings against a fake firm and a clock moved by hand.
 * opened() builds a store whose form is already loaded, and each test changes a board, submits,
 * and looks at the message and at what was sent. Covered are the faults of single fields, the
 * table that is saved, a refusal, and a save whose result can't be read back.
 */
import { ManualClock, PB_LBM, SplitMode, type Told, type TradeRow } from '@ob/trade';
import { expect, test, vi } from 'vitest';
import { OrderSplitSettingsStore } from './order-split-settings';

/**
 * Without arguments this is a success that brings no data.
 */
const told = (errcode = 0, errmsg = '', data: TradeRow[] = []): Told => ({ errcode, errmsg, data, more: [] });

/**
 * Loading is awaited because submit() does nothing while the store is loading. The user id 7
 * passes the login check, and without other answers the form holds the default rule of each board.
 */
async function opened(answers: { saved?: Told; asked?: () => Told } = {}) {
  const clock = new ManualClock(0);
  const save = vi.fn(async (_funcid: number, _params?: object) => answers.saved ?? told());
  const store = new OrderSplitSettingsStore({
    ...{ clock, save, ask: async () => answers.asked?.() ?? told(), userId: () => 7 },
  });
  await store.initFormData();
  return { store, save, clock };
}

const { fixed, random } = SplitMode;
const range = '随机数量需为100的整数倍，且拆单的有效区间范围为【200，10万】';
// The values are laid over an open board in fixed mode. A base of 10000 passes the minimum but not
// parts of 20000, and the last row leaves fixqty empty to show that random mode doesn't ask for
// it.
test.each([
  ['nothing, where nothing is split', { isopen: false, baseqty: '' }, undefined],
  ['no base', { baseqty: '' }, '请输入基量'],
  ['a low base', { baseqty: '9999' }, '基量最小需为10000'],
  ['a base below the parts', { baseqty: '10000', fixqty: '20000' }, '基量需大于等于固定数量模式的拆单数量20000'],
  ['no parts', { fixqty: '' }, '请输入固定数量'],
  ['odd parts', { fixqty: '250' }, '固定数量需为100的整数倍，且数值范围为【200，10万】范围内'],
  ['a range upside down', { splitmode: random, minqty: '900', maxqty: '300' }, '拆单最小值要小于等于最大值'],
  ['a low range', { splitmode: random, minqty: '100', maxqty: '300' }, range],
  ['a range without an end', { splitmode: random, minqty: '200', maxqty: '' }, '请输入随机数量的最大值'],
  ['a range', { splitmode: random, minqty: '200', maxqty: '300', fixqty: '' }, undefined],
])('a board is split by %s', async (_what, values, fault) => {
  const { store, save } = await opened();
  store.change('StockKCB', { isopen: true, splitmode: fixed, ...values });
  await store.submit();
  expect(store.submitMsg.msg).toBe(fault ? `【股票科创板】${fault}` : '保存成功');
  // A fault has to stop the submit before anything is sent to the firm.
  expect(save).toHaveBeenCalledTimes(fault ? 0 : 1);
});

test('all boards are saved as one table, and what the firm refuses is told', async () => {
  const { store, save, clock } = await opened();
  store.change('Fund', { isopen: true, fixqty: '500' });
  await store.submit();
  const [funcid, params] = save.mock.calls[0]!;
  const { keys, rows } = (params as { parampk: { keys: string[]; rows: unknown[][] } }).parampk;
  expect([funcid, keys.join(), rows.length]).toEqual([
    PB_LBM.ORDER_SPLIT_PARAMS_SAVE,
    'sno,isopen,subfuncname,baseqty,splitmode,fixqty,minqty,maxqty',
    7,
  ]);
  // Cells follow the order of the keys above: sno 0 for a rule that has none yet, isopen as '1',
  // then the board. Only fixqty was changed; the rest are defaults.
  expect(rows[3]).toEqual([0, '1', 'Fund', '1000000', '1', '500', '200', '1000000']);
  // Exactly the time for which the success message stays.
  clock.advance(3000);
  expect(store.submitMsg.msg).toBe('');

  // The reload after the save succeeds here, and the refusal must still be what is shown.
  const refused = await opened({ saved: told(-1, '无权限') });
  await refused.store.submit();
  expect(refused.store.submitMsg).toEqual({ type: 'error', msg: '无权限' });
});

test('what the firm holds and doesn’t tell isn’t replaced by what it would begin with', async () => {
  let isDown = false;
  const { store } = await opened({ asked: () => (isDown ? told(-1, '超时') : told()) });
  store.change('Fund', { isopen: true, fixqty: '700' });
  // From now on queries fail while saving still works, so the save goes through and only the
  // reading back fails.
  isDown = true;
  await store.submit();
  expect(store.form.find(({ subfuncname }) => subfuncname === 'Fund')?.fixqty).toBe('700');
  expect(store.submitMsg.type).toBe('error');
  // the firm has it all the same
  expect(store.isChanged).toBe(false);
});
