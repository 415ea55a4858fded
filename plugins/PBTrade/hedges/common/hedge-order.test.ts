/*
 * Drives a HedgeOrder through its form and checks what reaches the mocked send: refusals, tips,
 * the request for both legs, and the closing of an open scheme. A test opens a hedge over a fake
 * host, fills in the form, waits until the basket's members are loaded and then submits. Quotes,
 * holdings and schemes come from tables at module level that the tests share. Whatever a test
 * changes there has to be put back, by the reset before each test or by the test itself.
 */
import {
  hedgeMode,
  ManualClock,
  PriceMode,
  PriceType,
  type Security,
  storeEvent,
  type TradeRow,
  toDisposable,
} from '@ob/trade';
import { autorun } from 'mobx';
import { beforeEach, expect, test, vi } from 'vitest';
import { securityOf } from '../../../../base/core/common/trade/security.testing';
import { tracedRows } from '../../data/common/trace-marks';
import { TestAccount, testRules } from '../../rules/common/rules.testing';
import type { HedgeValues } from './hedge-form';
import { type HedgeHost, HedgeOrder } from './hedge-order';
import { createHedgeOrderDataMulti } from './hedge-request';

/**
 * What securityOf returns is spread last, so it wins over the three defaults. That is why the
 * contract sets its own priceunit and precision outside this call.
 */
const named = (over: Partial<Security>) => ({
  name: over.stkcode ?? '',
  precision: 2,
  priceunit: 0.01,
  ...securityOf(over),
});
const shares = ['600000', '600001'].map((stkcode) => named({ stkcode }));
const contract = { ...named({ market: 'F', stkcode: 'IF2601', stktype: 'F' }), priceunit: 0.2, precision: 1 };
const money = { t1insassetavl: 1_000_000, flowtype: '0' };
/**
 * Account 1 takes the shares and 2 the futures. The other two are wrong partners for 1: account 3
 * has flowtype 2 instead of 0, and account 4 is given another server group below.
 */
const accounts = [
  new TestAccount({ projectid: 1, projectname: '股', fundname: '甲' }, money),
  new TestAccount({ projectid: 2, projectname: '期', fundname: '甲', busiflag: '1' }, money),
  new TestAccount({ projectid: 3, busiflag: '1' }, { ...money, flowtype: '2' }),
  new TestAccount({ projectid: 4, busiflag: '1' }, money),
];
const basket = (righttype: string) => ({
  ...{ stkcode: '1001', market: '', name: '双雄', data: { indexid: '1001', righttype } },
});

/**
 * Both halves belong to scheme 9: 1000 shares bought, and two lots sold (direction S). Only sold
 * lots with a positive t0stkavl are offered for closing.
 */
const held = { schemeid: 9, schemename: '期现一号', t0stkavl: 1000, stkholdqty: 1000, direction: 'B' };
const holdings: TradeRow[] = [
  { ...held, projectid: '1', market: '1', stkcode: '600000', kid: 'a' },
  { ...held, projectid: '2', market: 'F', stkcode: 'IF2601', kid: 'b', t0stkavl: 2, stkholdqty: 2, direction: 'S' },
];
/**
 * A closing form names its accounts by these keys, s1 and s2, not by project ids. schemeDetail
 * holds the holdings from which the lots to close are counted.
 */
const schemes = new Map(
  holdings.map((row) => [
    `s${row['projectid']}`,
    { ...row, kid: `s${row['projectid']}`, schemeDetail: new Map([[1, row]]) },
  ]),
);

const send = vi.fn<HedgeHost['send']>();
const explain = vi.fn<HedgeHost['explain']>();
const halted = new Set<string>();
const unquoted = new Set<string>();
/**
 * The day's limits follow from the last price: 3600 to 4400 for futures, 9 to 11 for shares. The
 * halted set is read at each call, so a code must be in it before its quote is asked for.
 */
const quoteOf = (market: string, stkcode: string) => {
  const [last, range] = market === 'F' ? [4000, 400] : [10, 1];
  const stop = halted.has(stkcode);
  return {
    market,
    stkcode,
    stop,
    lastprice: last,
    closeprice: last,
    maxrisevalue: last + range,
    maxdownvalue: last - range,
  };
};
/**
 * Only speculation has a rate. A lot at 4000 with 300 units is worth 1,200,000 and takes 120,000
 * as margin, so 1,000,000 of money covers 8 lots.
 */
const margins = { specu_buy: 0.1, specu_sell: 0.1, hedge_buy: 0, hedge_sell: 0, arbi_buy: 0, arbi_sell: 0 };

/**
 * Registrations of every opened form gather here and are not removed, so running the listeners of
 * an event reaches the forms of earlier tests as well.
 */
const listeners: [event: string, run: () => void][] = [];
function open(mode: string = hedgeMode.LongShortOpen) {
  const clock = new ManualClock(1_000_000);
  const { rules, cache } = testRules({
    ...{ securities: [...shares, contract], accounts, holdings },
    cache: {
      quote: quoteOf,
      futures: () => ({ convertunit: 300, maxrisevalue: 4400 }),
      futuresMargin: () => margins,
      on(event: string, listener: () => void) {
        listeners.push([event, listener]);
        return toDisposable(() => {});
      },
    } as never,
  });
  // Answers at once and only once, while subscribing. A code that is in the unquoted set at that
  // moment gets no quote later either.
  const watchQuote: HedgeHost['stocks']['watchQuote'] = ({ market, stkcode }, onQuote) => {
    if (!unquoted.has(stkcode)) onQuote(quoteOf(market, stkcode));
    return toDisposable(() => {});
  };
  const hedge = new HedgeOrder(mode, {
    order: { clock, cache, rules, watchQuote, search: () => [], settings: { get: () => '', set: () => {} } } as never,
    stocks: {
      ...({
        clock,
        cache,
        rules: rules.minstr,
        watchQuote,
        loadQuotes: async () => {},
      } as never as HedgeHost['stocks']),
      // The members arrive asynchronously, so a basket that has just been chosen has no rows yet.
      membersOf: async () => shares.map(({ market, stkcode }) => ({ market, stkcode, qty: '100', rightrate: '0.5' })),
    },
    cache: { getSchemeGroup: () => schemes, asset: cache.asset as never },
    ...{ accounts: () => [], searchContracts: () => [contract], vaildNextFlow: async () => true },
    serverGroup: (projectid) => ({ 1: 1, 2: 1, 4: 2 })[Number(projectid)],
    ...{ send, explain },
  });
  hedge.watch();
  return { hedge, rules };
}

/** Two baskets against two lots. */
async function filled(change: Partial<HedgeValues> = {}, kind = '1') {
  const opened = open();
  const { hedge } = opened;
  // Comes before the numbers, because choosing a basket empties stkNum and names the scheme after
  // the basket.
  hedge.chooseCode(basket(kind));
  hedge.order.form.set({ stkAccount: '1', ftAccount: '2', stock: contract });
  // The change is spread last, so a test can override any of these numbers.
  hedge.order.form.set({ stkNum: '2', num: '2', stkQty: '25', ftQty: '1', ...change });
  await vi.waitFor(() => expect(hedge.stocks.rows).toHaveLength(2));
  return opened;
}

beforeEach(() => {
  explain.mockReset();
  halted.clear();
  unquoted.clear();
  // The reset also drops the prepared answer, so it is given anew for each test.
  send.mockReset().mockResolvedValue([{ row: {}, state: 'done', reason: '' }]);
});

// Each case spoils one thing in a form that could be sent. 4000.3 is no multiple of 0.2, an amount
// of 1,000,000 is less than one lot at 1,200,000, and a link of 3 lots exceeds the 2 that are
// ordered.
test.each<[string, Partial<HedgeValues>]>([
  ['请选择交易账户', { stkAccount: '' }],
  ['请输入正确代码', { code: '' }],
  ['篮子成分加载中，请稍候', { code: basket('1') }],
  ['请输入正确数量或金额', { stkNum: '0' }],
  ['请输入正确合约', { stock: '' }],
  ['请输入正确的价格（变动单位为0.2）', { price: '4000.3' }],
  ['未设置保证金率信息，请检查设置', { hedgeflag: '1' }],
  ['输入合约价值小于一手合约价值', { numType: '2', num: '1000000' }],
  ['请输入正确期现差值', { isBasis: true }],
  ['请输入正确的联动参数', { stkQty: '101' }],
  ['请输入正确的联动参数', { ftQty: '3' }],
  ['请输入正确的期现组合名称', { schemename: '' }],
  ['请选择相同产品工作流的账户进行下单', { ftAccount: '3' }],
  ['请选择具备相同服务组账户进行期现下单', { ftAccount: '4' }],
])('is not sent: %s', async (text, change) => {
  const { hedge } = await filled();
  // Set only after the first basket has loaded, and submitted without a pause: the case with a
  // fresh basket object relies on its members still being on their way.
  hedge.order.form.set(change);
  await hedge.order.form.submit();
  expect([hedge.order.form.errorMsg, send.mock.calls.length]).toEqual([text, 0]);
});

// These are allowed, some with a tip. Linking 2 of 2 lots is the upper bound, 4500 lies above the
// limit of 4400, and 20 lots shrink to the 8 that the margin covers.
test.each<[string, Partial<HedgeValues>, string]>([
  ['as many lots as the shares are linked to', { ftQty: '2' }, ''],
  ['both at once, without links', { priority: '2', stkQty: '', ftQty: '' }, ''],
  ['beyond the limits of the day, which is told', { price: '4500' }, '指令价格高于涨停价'],
  ['with as many lots as there is margin for, which is told', { num: '20' }, '期货手数超出可开数量，按8手下单'],
])('is sent: %s', async (_name, change, tips) => {
  const { hedge } = await filled(change);
  // A trial takes the same path as a real submission up to the last step, where explain is called
  // in place of send.
  await hedge.tryOut();
  expect([explain.mock.calls.length, send.mock.calls.length]).toEqual([1, 0]);
  await hedge.order.form.submit();
  expect(send.mock.calls.map(([, told]) => told)).toEqual([tips]);
});

test('futures at the market’s price wait for a quote: without one they would take no margin', async () => {
  unquoted.add(contract.stkcode);
  const { hedge } = await filled({ priceMode: PriceMode.MARKET_PRICE });
  await hedge.order.form.submit();
  expect([hedge.order.form.errorMsg, send.mock.calls.length]).toEqual([expect.stringContaining('没有行情'), 0]);
});

// 3,300,000 divided by 1,200,000 a lot gives 2.75, so 2 lots worth 2,400,000. Counted at the lower
// limit of 3600 a lot would be worth 1,080,000, and 3 lots would come out.
test.each<Partial<HedgeValues>>([
  { priceMode: PriceMode.MARKET_PRICE },
  { priceMode: PriceMode.FOLLOW_PRICE, priceType: PriceType.DOWN_LIMIT_PRICE },
])('an amount of futures is what they are worth now, however far their order may go: %o', async (price) => {
  const { hedge } = await filled({ ...price, numType: '2', num: '3300000' });
  expect(hedge.futuresSummary).toMatchObject({ num: 2, count: 2_400_000 });
});

test('what is suspended is left out, and told', async () => {
  halted.add('600001');
  const { hedge } = await filled();
  // Two baskets of 100 shares each make 200 of the one member that still trades.
  expect(hedge.stocks.summary).toMatchObject({ count: 1, qty: 200 });
  await hedge.order.form.submit();
  expect(send.mock.calls.map(([, told]) => told)).toEqual(['1只成分股停牌，不下单']);
});

test('both legs are one request, and carry the same terms', async () => {
  const { hedge, rules } = await filled({ stkPriceMode: '3', priceDiff: '0.5', priceDiffType: '1', mark: '-' });
  const rows = { stocks: hedge.stocks.rows, futures: hedge.futuresRows };
  const request = createHedgeOrderDataMulti(hedge, rules.minstr, rows, { now: new Date(2026, 0, 5, 9, 30, 1) });
  // The request was prepared from the earlier values, so neither edit may show up in it: stkQty
  // stays 0.25, from 25 percent, and the scheme keeps the basket's name.
  hedge.order.form.set({ stkQty: '50', schemename: '另一个' });
  const { hedgeparams, instrstk, ft_instrstk, ...told } = request('h1', '备注');
  expect(told).toMatchObject({
    ...{ ishedgestategy: '1', hedgeuuid: 'h1', newscheme: '1', schemename: '双雄', investstrategy: '备注' },
    ...{ queryparam: '4,1001', offsettype: '1', offset: -0.005 },
  });
  const rowsOf = (table: unknown) => (table as { rows: unknown[][] }).rows.length;
  expect([rowsOf(instrstk), rowsOf(ft_instrstk)]).toEqual([2, 1]);
  // by which the records of both are known when no answer comes
  const isTraced = (table: unknown) => JSON.stringify(tracedRows(table, 'm7')).includes('m7');
  expect([instrstk, ft_instrstk].map(isTraced)).toEqual([true, true]);
  expect(JSON.parse(String(hedgeparams))).toMatchObject({
    ...{ status: 0, stkQty: 0.25, stkOrderQty: '2', ftOrderQty: 2, basketDetailQty: 2, ftDetailQty: 1 },
    monitor: {
      ...{ H0: '09:30:01', H1: '0', stock: { H2: '1001', H4: '双雄', H7: '跟盘价 最新价 反方向偏移0.5%', H8: '2篮' } },
      futures: { H9: 'IF2601', H14: '限价', H15: '2手' },
    },
  });
});

test('what is typed for the shares is what their basket counts', async () => {
  const { hedge } = await filled({ priority: '1', stkUnit: '0' }, '2');
  expect(hedge.stockNumber).toEqual({ numTitle: '金额', numType: '2' });
  // The helper set unit 0 after its own choice of the basket, so it stood. Choosing again replaces
  // it, as this kind of basket doesn't offer it, and toggling then finds no other unit.
  hedge.chooseCode(basket('2'));
  expect(hedge.values).toMatchObject({ stkUnit: '1', stkNum: '', schemename: '双雄' });
  hedge.toggleUnit();
  expect(hedge.values.stkUnit).toBe('1');
});

test('an open hedge is closed with all that both halves have', async () => {
  const { hedge } = open(hedgeMode.LongShortClose);
  expect(hedge.schemeOptions).toEqual([{ value: '9', label: '9 - 期现一号 (甲)' }]);
  hedge.chooseScheme('9');
  await vi.waitFor(() => expect(hedge.stocks.summary).toMatchObject({ count: 1, qty: 1000 }));
  expect(hedge.values).toMatchObject({ stkNum: '100', num: '2', stock: { stkcode: 'IF2601' } });
  expect(hedge.futuresRows).toMatchObject([{ qty: 2, bsflag: '1X', schemeid: '9' }]);
  // Just above the whole holding of 100 percent. Priority 2 needs no links, so the missing stkQty
  // and ftQty can't be what is refused.
  hedge.order.form.set({ stkNum: '100.01', priority: '2' });
  await hedge.order.form.submit();
  expect(hedge.order.form.errorMsg).toBe('请输入正确比例');
});

test('what a hedge has on another shareholder card isn’t sold from the main one, and its user reads that it stays', async () => {
  holdings.push({ ...holdings[0], kid: 'c', secuid: 'A2' });
  const { hedge } = open(hedgeMode.LongShortClose);
  hedge.chooseScheme('9');
  await vi.waitFor(() => expect(hedge.stocks.rows.length).toBeGreaterThan(0));
  hedge.order.form.set({ stkQty: '25', ftQty: '1' });
  const { errMsg, shouldDoOrder } = hedge.rules.validate();
  // Removed before the assertions, so that a failing one doesn't leave the extra holding to later
  // tests.
  holdings.pop();
  expect(hedge.stocks.summary).toMatchObject({ count: 1, qty: 1000 });
  expect([errMsg, shouldDoOrder]).toEqual(['其他股东卡上的1只持仓不随本次平仓卖出，请另行处理', true]);
});

test('another contract of the scheme is closed wholly, too; a lot that was typed for it stays', () => {
  const { hedge } = open(hedgeMode.LongShortClose);
  hedge.chooseScheme('9');
  const later = { ...contract, stkcode: 'IF2602' };
  const detail = schemes.get('s2')!.schemeDetail;
  detail.set(2, { ...holdings[1], stkcode: 'IF2602', t0stkavl: 5 });
  hedge.chooseContract(later);
  expect(hedge.values.num).toBe('5');
  hedge.order.form.set({ num: '1' });
  // Clearing the field doesn't forget which contract was last filled in. Coming back to IF2602
  // therefore counts as the same one, and the typed 1 isn't replaced by 5.
  hedge.chooseContract(undefined);
  hedge.chooseContract(later);
  expect(hedge.values.num).toBe('1');
  detail.delete(2);
});

test('closes the hedge that is shown, whatever each leg had taken before', () => {
  const { hedge } = open(hedgeMode.LongShortClose);
  hedge.chooseScheme('9');
  hedge.checkScheme(false);
  // No scheme has the key s3. Ticking the box again chooses scheme 9 anew, which sets both legs
  // back to its own accounts.
  hedge.chooseStockAccount('s3');
  hedge.checkScheme(true);
  expect(hedge.values).toMatchObject({ schemeid: '9', stkAccount: 's1', ftAccount: 's2' });
});

test('a scheme that gets another name while the form is open is offered by that', () => {
  const { hedge } = open(hedgeMode.LongShortClose);
  const offered: string[] = [];
  const end = autorun(() =>
    offered.push(
      hedge
        .accountsOf('0')
        .map(({ label }) => label)
        .join(),
    ),
  );
  const scheme = schemes.get('s1')!;
  // The scheme is a plain object, so MobX doesn't notice the new name. Only the event run next
  // makes the autorun read the labels again, and restoring the name afterwards adds no third
  // entry.
  Object.assign(scheme, { schemename: '稳健一号' });
  for (const [event, run] of listeners) if (event === storeEvent.CalcStkholdChange) run();
  Object.assign(scheme, { schemename: '期现一号' });
  end();
  expect(offered).toEqual(['9 - 期现一号', '9 - 稳健一号']);
});

test('what is typed while the next one in line is looked up is no part of the hedge', async () => {
  const { hedge } = await filled();
  // Works after construction because the form looks this function up on the host at each
  // submission. The form's values are noted before the call and compared after it, so changing num
  // from 2 to 20 in between gets the hedge refused.
  hedge['host'].vaildNextFlow = async () => {
    hedge.order.form.set({ num: '20' });
    return true;
  };
  await hedge.order.form.submit();
  expect([send.mock.calls.length, hedge.order.form.errorMsg]).toEqual([0, expect.stringContaining('内容已修改')]);
});
