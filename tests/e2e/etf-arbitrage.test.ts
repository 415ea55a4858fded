import type { Frame } from 'playwright-core';
import { expect, it } from 'vitest';
import { add, mul, round, sub } from '../../base/core/common/decimal';
import type { TradeRow } from '../../base/core/common/trade/row';
import { constituentsOf, unitsOf, WIDE_FUND } from '../../practice/common/funds';
import type { Securities } from '../../practice/common/securities';
import { logInFirst, main, practice } from './logged-in';
import { press, until } from './terminal';

// What the pages of ETF arbitrage wish for, from their line to the firm's books.

logInFirst(100001, { projects: 12, quotesEvery: 200 });

/** A page of ETF arbitrage as this window sees one: a view that speaks to it. */
async function openPage(): Promise<Frame> {
  await main.evaluate(`import('@ob/renderer').then(async ({ host }) => {
    await host.pluginStore.loadPlugin('PBTrade');
    await host.menuViews.createView({ url: 'placeholder', bizId: 'wishes', menuId: 99000030, active: false });
  })`);
  const view = await until('the view', () => main.frames().find((frame) => frame.url().includes('placeholder')));
  await view.waitForFunction("'OB' in window");
  await view.evaluate(`import('@ob/renderer').then(async ({ openViewPage }) => {
    window.heard = [];
    const { viewApi } = openViewPage();
    window.viewApi = viewApi;
    await viewApi.ready();
    for (const topic of ['ETFDoOrderCallBack', 'ETFDoOrderError', 'ETFArbitrageProfitChange', 'ETFArbitrage_onNoLongerRemindChange'])
      viewApi.line.onTopic(topic, ({ payload }) => heard.push({ topic, payload }));
  })`);
  return view;
}

const ask = (view: Frame, topic: string, payload: object) =>
  view.evaluate(`viewApi.request(${JSON.stringify(topic)}, ${JSON.stringify(payload)}).then(({ payload }) => payload)`);
const heard = (view: Frame, topic: string) =>
  until(topic, () => view.evaluate(`heard.find((one) => one.topic === ${JSON.stringify(topic)})?.payload`)) as Promise<
    TradeRow[]
  >;

const account = () => practice.exchange.accounts.get(1001)!;
const held = (stkcode: string) =>
  [...account().holdings.values()].find((row) => row.stkcode === stkcode && !row.schemeid)?.stkholdqty ?? 0;
const cash = () => Number(account().assetRow()['ext_fund_balance']);

/** The question about it is answered with the key that says yes. */
async function agree(view: Frame, kind: string): Promise<void> {
  const question = main.getByRole('dialog', { name: '下单确认' });
  await until('the trial', () => question.getByRole('button', { name: '确定' }).isEnabled());
  await press(main, 'Enter');
  expect(await heard(view, 'ETFDoOrderCallBack')).toBe(kind);
  await view.evaluate('heard.length = 0');
}

it('a basket is bought, made into its ETF and sold: each goes out once, and the books have it to the cent', async () => {
  const view = await openPage();
  const orgid = '1001';
  await view.evaluate(`import('@ob/renderer').then(({ api }) =>
    api.callLBMAsync(90230, { action: 'A', orgid: '1001', menuid: 99000030 }))`);
  expect(await ask(view, 'subscribeMenu', { subtopic: `etf.gid.${orgid}` })).toEqual({ errcode: 0 });
  const profits = await heard(view, 'ETFArbitrageProfitChange');
  const profit = profits.find((row) => row['ofcode'] === WIDE_FUND)!;
  const { securities, prices, exchange } = practice;
  const fund = securities.get('1', WIDE_FUND)!;
  const units = unitsOf(fund);
  const basket = constituentsOf(securities as Securities, fund);
  const rows = basket.map(({ security, amount }) => ({
    ...{ market: security.market, stkcode: security.code, stkname: security.name, qty: amount },
    price: round(mul(prices.quote(security).ask, 1.02), 2),
  }));
  const about = { projectid: 1001, market: '1', ofcode: WIDE_FUND, etfcode: WIDE_FUND, profit_sno: profit['sno'] };
  const wish = { ...about, side: 'buy', kind: 'basket', count: '1', chaneltype: '0', rows };
  // it comes twice
  for (let time = 0; time < 2; time++) await ask(view, 'makeUpToTargetqty', wish);
  const before = { cash: cash(), etf: held(WIDE_FUND) };
  const { bid } = prices.quote(fund);
  await agree(view, 'basket');
  const matches = () => [...exchange.matches.values()].filter(({ projectid }) => projectid === 1001);
  const bought = () => add(0, ...matches().map(({ matchqty }) => Number(matchqty)));
  const wanted = add(0, ...rows.map(({ qty }) => qty));
  await until('all shares', () => bought() >= wanted, 30_000);
  expect([exchange.instrs.size, bought()]).toEqual([300, wanted]);
  expect([...exchange.instrs.values()].map((row) => JSON.parse(String(row.ori_param_value_instr_stk)).ETF)).toEqual(
    Array(300).fill({ etfcode: WIDE_FUND, profit_sno: profit['sno'] }),
  );

  await ask(view, 'makeUpToTargetqty', { ...wish, kind: 'etf', rows: [] });
  await agree(view, 'etf');
  await until('the ETF', () => held(WIDE_FUND) === before.etf + units);
  const sale = { market: '1', stkcode: WIDE_FUND, bsflag: '0S', opType: 'Sale', stkType: fund.stktype };
  const typed = { price: String(round(mul(bid, 0.97), 3)), num: String(units), noLongerRemind: true };
  await ask(view, 'doTrade', { ...about, ...sale, ...typed });
  expect(await heard(view, 'ETFDoOrderCallBack')).toBe('stock');
  await until('the sale', () => held(WIDE_FUND) === before.etf, 30_000);

  // the profit is the same sum at the prices of its moment, before fees
  const worth = (bsflag: string) =>
    add(0, ...matches().flatMap((row) => (row['bsflag'] === bsflag ? Number(row['matchamt']) : [])));
  const fees = add(0, ...matches().map(({ fee }) => Number(fee)));
  const beside = sub(mul(fund.close, units), ...basket.map(({ security, amount }) => mul(security.close, amount)));
  expect(round(sub(cash(), before.cash), 2)).toBe(round(sub(worth('0S'), worth('0B'), beside, fees), 2));
}, 120_000);

it('what a page says of instructions is done with those of the books, and its settings are kept', async () => {
  const view = await openPage();
  const order = { projectid: 1001, market: '1', stkcode: '600001', bsflag: '0B', opType: 'Buy', num: '100' };
  const { lowest } = practice.prices.quote(practice.securities.get('1', '600001')!);
  const wish = { ...order, price: String(lowest), etfcode: WIDE_FUND, profit_sno: '', noLongerRemind: true };
  const last = () => [...practice.exchange.instrs.values()].at(-1)!;
  for (const noLongerRemind of [true, false]) {
    await ask(view, 'doTrade', { ...wish, num: noLongerRemind ? '100' : '200' });
    await heard(view, 'ETFDoOrderCallBack');
    const instr = last();
    await until('the push', () =>
      main.evaluate(`import('@ob/renderer').then(({ host }) =>
        host.pluginStore.getImpl('PBTrade:PBCacheStore').getInstr().has(${JSON.stringify(instr.kid)}))`),
    );
    await ask(view, 'operateInstr', { operation: 'cancelInstr', dataList: [{ kid: instr.kid }], noLongerRemind });
    if (!noLongerRemind) {
      await main.getByRole('dialog', { name: '撤单确认' }).getByText('600001').waitFor();
      await press(main, 'Enter');
    }
    await until('the cancel', () => last().matchqty === 0 && last().orderqty === 0);
    await view.evaluate('heard.length = 0');
  }
  await ask(view, 'doTrade', { ...wish, num: '300', noLongerRemind: false });
  const question = main.getByRole('dialog', { name: '下单确认' });
  await question.getByText('不再提醒').click();
  expect(await heard(view, 'ETFArbitrage_onNoLongerRemindChange')).toEqual({ opType: 'Buy', noLongerRemind: true });
  await press(main, 'Escape');
  await question.waitFor({ state: 'detached' });
  await ask(view, 'doTrade', { ...wish, num: '150' });
  expect(await heard(view, 'ETFDoOrderError')).toEqual({ errmsg: '交易数量非最小数量变动单位' });

  const config_list = [{ paramname: 'etfArbitrageTradeSetting', paramvalue: '{"range_default":"3"}' }];
  expect(await ask(view, 'queryOrSaveClientSetting', { type: 1, config_list })).toMatchObject({ errcode: 0 });
  expect(await ask(view, 'queryOrSaveClientSetting', { type: 2, key: 'etfArbitrageTradeSetting' })).toMatchObject({
    data: config_list,
  });
  expect(await ask(view, 'callPBCacheEvent', { func: 'clearRecords' })).toBeUndefined();
  expect(Object.keys((await ask(view, 'callPBCacheEvent', { func: 'getNotice' })) as object).length).toBeGreaterThan(0);
});
