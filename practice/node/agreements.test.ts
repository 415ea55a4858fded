/*
 * Tests of bond repos and bond loans agreed with a named trader, run against one practice firm
 * that the tests share and a clock that they move by hand. A declaration goes out through
 * trader.order, which answers with '' or the text of the refusal; the match, the cash and the
 * change to the contract come once the clock has moved on. Tests therefore note cash and free
 * bonds first, act, advance the clock and compare. State carries over from test to test, so
 * contracts to be ended or changed are taken through running, which does not hand out the same one
 * twice.
 */
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import type { TradeRow } from '../../base/core/common/trade/row';
import { PB_LBM } from '../../base/core/common/vocabulary/function-ids';
import { openFirm } from './test-trader';

// The day is a Friday, 5 January 2024.
const [OWN, OTHER] = [1002, 1014];
const TODAY = 20240105;
let firm: Awaited<ReturnType<typeof openFirm>>;
let trader: Awaited<ReturnType<typeof firm.logIn>>;

beforeAll(async () => {
  firm = await openFirm();
  trader = await firm.logIn('100001');
});
afterAll(() => firm.stop());
/** Contracts that one test has ended are no use to the next. */
const used = new Set<unknown>();
// A second passes between tests, so what the last one left waiting for that long is carried out
// before the next one notes its figures.
beforeEach(() => firm.clock.advance(1000));

const contracts = (projectid = OWN) => firm.rowsOf('bbcontract', projectid);
/**
 * Looked up anew by kid on each call, so a test can read the status before and after the clock
 * moves. An unknown kid gives undefined in spite of the type.
 */
const contract = (kid: unknown, projectid = OWN) => contracts(projectid).find((row) => row['kid'] === kid)!;
/** An unused contract that is in force: flag, days until it falls due, and the other trader. */
function running(market: string, bsflag: string, due: 'past' | 'today' | 'later', other = 'W001'): TradeRow {
  // Dates are numbers written yyyymmdd, so comparing them follows the calendar: 20240104 is past,
  // 20240105 is today and 20240112 is later.
  const isDue = (day: number) => (due === 'past' ? day < TODAY : due === 'today' ? day === TODAY : day > TODAY);
  const found = contracts().find(
    (row) =>
      row['market'] === market &&
      row['bsflag'] === bsflag &&
      row['brp_contract_status'] === '1' &&
      row['oppo_trader_id'] === other &&
      row['stkcode'] !== '888888' &&
      isDue(Number(row['bb_matchdate'])) &&
      !used.has(row['kid']),
  )!;
  // Marked when it is taken, not when it ends, so two calls in one test with the same arguments
  // give two contracts. If none is left, this line throws, because the "!" above hides the
  // undefined.
  used.add(found['kid']);
  return found;
}
const lastOrder = (projectid = OWN) => firm.rowsOf('order', projectid).at(-1)!;
const free = (stkcode: string, projectid = OWN) => Number(firm.holding(projectid, stkcode)!['t0stkavl']);

const repo = (over: TradeRow = {}, terms: TradeRow = {}) => {
  // Whatever a caller gives in over or terms replaces the default, and nothing is worked out again
  // from it. The defaults agree with each other: 1000 bonds of 100 at a ratio of 0.9 make 90,000,
  // and 8 days from 5 January lead to the 13th. Changing one value alone therefore makes a
  // contradiction, which the refusal cases use.
  const line = { projectid: OWN, market: '1', stkcode: '175301', bsflag: '0b', instrqty: 1000, price: 0.02, ...over };
  const told = {
    ...{ trader_id: 'T1002', agency_no: '0011', matchamt: 90_000, bb_days: 8, bb_matchdate: 20240113, ratio: 0.9 },
    ...{ trdrivaltrader: 'W001', trdrivalcompany: '9001', contract_type: 48, ...terms },
  };
  return [line, told] as const;
};
/**
 * Sends the pair that repo or act builds and resolves to the refusal text, or '' when the
 * declaration is accepted. Acceptance does not mean a contract yet.
 */
const declare = ([line, inssubparam_xygh]: readonly [TradeRow, TradeRow], entrust_prop = 'BPB') =>
  trader.order(line, { entrust_prop, inssubparam_xygh });

test('a repo that is due on a Saturday costs its interest until Monday, and its pledge can not be sold', async () => {
  const [cash, bonds] = [firm.cash(OWN), free('175301')];
  // Falling due on Saturday the 13th moves settlement to Monday the 15th, ten days after today.
  // Interest is 90,000 × 0.02 × 10 / 365 = 49.32; counting just the 8 agreed days would give
  // 39.45.
  const settled = {
    firstsettledate: TODAY,
    secondsettledate: 20240115,
    cashholdingdays: 10,
    bbmatchclearamt: 90_049.32,
  };
  expect(await declare(repo({}, settled))).toBe('');
  // The pledge leaves the free quantity as soon as the declaration is accepted, while the cash
  // arrives with the match. After the match the quantity must not fall a second time.
  expect(free('175301')).toBe(bonds - 1000);
  expect(firm.cash(OWN)).toBe(cash);
  firm.clock.advance(1000);
  expect(firm.cash(OWN) - cash).toBeCloseTo(90_000, 2);
  expect(free('175301')).toBe(bonds - 1000);
  expect(lastOrder()).toMatchObject({ orderstatus: '8', matchamt: 90_000 });
  expect(contracts().at(-1)).toMatchObject({
    ...{ bsflag: '0b', matchqty: 1000, matchamt: 90_000, matchprice: 0.02, exchrate: 0.9, total_ticketprice: 100_000 },
    ...{ trddate: TODAY, bb_matchdate: 20240113, bb_realsettdate: 20240115, bb_days: 8, cashholdingdays: 10 },
    ...{ bb_intr: 49.32, clearamt: 90_049.32, brp_contract_status: '1', oppo_trader_id: 'W001' },
  });
});

test.each([
  ['W002', { orderstatus: '9', remark: '对方已拒绝：远山资产' }],
  ['W003', { orderstatus: '2' }],
])('trader %s does with a declaration what his code says', async (trdrivaltrader, outcome) => {
  const [bonds, before] = [free('175301'), contracts().length];
  // A blank company code is accepted, whereas a wrong one is refused, as the '9002' case below
  // shows.
  expect(await declare(repo({}, { trdrivaltrader, trdrivalcompany: '' }))).toBe('');
  firm.clock.advance(1500);
  expect(lastOrder()).toMatchObject(outcome);
  // W003 gives no answer, so the order would stay open and hold its pledge. Cancelling it lets
  // both cases end alike: the bonds are free again and no contract has been added.
  if (outcome.orderstatus === '2') firm.practice.exchange.cancelOrder(Number(lastOrder()['ordersno']));
  firm.clock.advance(500);
  expect([free('175301'), contracts().length]).toEqual([bonds, before]);
});

// Each row holds the expected text, the changed declaration and, where it matters, the quote type.
// The wrong amount 94,931.51 is what a rate of 2 instead of 0.02 gives: 90,000 × 2 × 10 / 365 is
// 4,931.51 of interest.
test.each<[string, readonly [TradeRow, TradeRow], string?]>([
  ['利率须为小数：2.35，应为0.0235', repo({ price: 2.35 })],
  ['折算比例须为小数：90，应为0.9', repo({}, { ratio: 90 })],
  ['回购到期日不正确：20240112，应为20240113', repo({}, { bb_matchdate: 20240112 })],
  ['到期结算日不正确：20240113，应为20240115', repo({}, { secondsettledate: 20240113 })],
  ['到期结算金额不正确：94931.51，应为90049.32', repo({}, { bbmatchclearamt: 94_931.51 })],
  ['报价类型不正确：BPN', repo(), 'BPN'],
  ['回购方向与报价类型不符：0b、BPC', repo(), 'BPC'],
  ['对方交易员代码不存在：X', repo({}, { trdrivaltrader: 'X' })],
  ['对方交易员代码不能是本方的', repo({}, { trdrivaltrader: 'T1002', trdrivalcompany: '' })],
  ['对方交易商代码不正确：9002，应为9001', repo({}, { trdrivalcompany: '9002' })],
  ['本方交易员代码不正确：T1001，应为T1002', repo({}, { trader_id: 'T1001' })],
  ['质押数量须为10张的整数倍：175301', repo({ instrqty: 1005 })],
  ['质押券性质不正确：空', repo({ market: '0', stkcode: '148301' }, { trader_id: 'Z1002', agency_no: '' }), 'BPN'],
])('a declaration is refused: %s', async (errmsg, terms, kind) => {
  // The refusal is the answer to the request itself, so the clock need not move.
  expect(await declare(terms, kind)).toBe(errmsg);
});

/** What a terminal sends of a contract that it holds. */
const told = (row: TradeRow): TradeRow => ({
  ...{ trader_id: row['trader_id'], bb_contract_sno: row['contract_sno'], ori_matchdate: row['trddate'] },
  ori_matchsno: row['market'] === '1' ? row['trdmatchid'] : row['orig_report_id'],
  ...{ trdrivaltrader: row['oppo_trader_id'], trdrivalcompany: row['oppo_agency'], matchamt: row['matchamt'] },
  ...{ bb_matchdate: row['bb_matchdate'], bb_days: row['bb_days'], stock_property: row['stock_property'] },
  contract_type: 49,
});
/**
 * Declares something about an existing contract. Quantity and rate come from the contract, told
 * adds the numbers that identify it, and line and terms override either half, so a test spells out
 * just what differs.
 */
const act = (row: TradeRow, bsflag: string, kind: string, line: TradeRow = {}, terms: TradeRow = {}) => {
  const { projectid, market, stkcode, matchqty: instrqty, matchprice: price } = row;
  return declare(
    [
      { projectid, market, stkcode, instrqty, price, bsflag, ...line },
      { ...told(row), ...terms },
    ],
    kind,
  );
};

/**
 * Seven days from 5 January is the 12th, a Friday, so no weekend shifts the settlement.
 */
const anew = { bb_days: 7, bb_matchdate: 20240112, contract_type: 49 };
// The two markets use different quote types for the same steps, and a different bprsrc_status for
// a renewal: '0' in market 1 and '10' in market 0. The value '7' is refused in both.
test.each([
  ['1', { renew: 'BPC', stop: 'BPF', change: 'BPE', release: 'BPD' }, '0'],
  ['0', { renew: 'BPT', stop: 'BPU', change: 'BPV', release: 'BPW' }, '10'],
])('market %s: a repo is bought back, renewed, ended early, pledged anew and set free', async (market, kinds, old) => {
  const due = running(market, '0b', 'today');
  const code = String(due['stkcode']);
  const [cash, bonds] = [firm.cash(OWN), free(code)];
  expect(await act(due, '0i', 'BPG', {}, { bbmatchclearamt: due['clearamt'] })).toBe('');
  // While the first request is under way the contract takes no second one, so this has to come
  // before the clock moves.
  expect(await act(due, '0i', 'BPG')).toBe('合约已有申报在途');
  firm.clock.advance(1000);
  expect(contract(due['kid'])).toMatchObject({ brp_contract_status: '2', bb_realmatchdate: TODAY });
  expect(cash - firm.cash(OWN)).toBeCloseTo(Number(due['clearamt']), 2);
  expect(free(code)).toBe(bonds + 1000);

  const renewed = running(market, '0b', 'today');
  const again = { ...anew, bprsrc_status: old };
  expect(await act(renewed, '0g', kinds.renew, { price: 0.03 }, { ...again, bprsrc_status: '7' })).toBe(
    '到期续做类型不正确：7',
  );
  expect(await act(renewed, '0g', kinds.renew, { price: 0.03 }, again)).toBe('');
  // A renewal goes through two states: '4' while it is under way and '2' once the old contract has
  // ended. The new contract is then the last row and points back to the old one by
  // join_contract_id.
  expect(contract(renewed['kid'])).toMatchObject({ brp_contract_status: '4' });
  firm.clock.advance(1000);
  expect(contract(renewed['kid'])).toMatchObject({ brp_contract_status: '2' });
  expect(contracts().at(-1)).toMatchObject({
    ...{ matchprice: 0.03, bb_matchdate: 20240112, brp_contract_type: '2', brp_contract_status: '1' },
    join_contract_id: String(renewed['contract_sno']),
  });

  const early = running(market, '0b', 'later');
  // Both dates are read as UTC midnight, so the difference is a whole number of days of 864e5 ms.
  // The month 0 is January. A contract of 20240102 gives 3.
  const days =
    (Date.UTC(2024, 0, 5) - Date.parse(String(early['trddate']).replace(/(....)(..)(..)/, '$1-$2-$3'))) / 864e5;
  // To end a contract early, the due date sent must be today and the days those that have really
  // passed. Sending the contract's own due date is refused, which the next step checks.
  const today = { bb_matchdate: TODAY, bb_days: days };
  expect(await act(early, '0s', kinds.stop, { price: 0.01 }, { bb_matchdate: early['bb_matchdate'] })).toContain(
    '回购到期日不正确',
  );
  expect(await act(early, '0s', kinds.stop, { price: 0.01 }, today)).toBe('');
  firm.clock.advance(1000);
  // The rate agreed for ending early replaces the contract's rate for the whole time that has
  // passed. With 90,000 over 3 days at 0.01 the interest is 7.40, so 90,007.40 is paid back.
  const total = Number(early['matchamt']) * (1 + (0.01 * days) / 365);
  expect(contract(early['kid'])).toMatchObject({
    brp_contract_status: '2',
    bb_realdays: days,
    bb_matchclearamt: Number(total.toFixed(2)),
  });

  const swapped = running(market, '0b', 'later');
  const [from, to] = [String(swapped['stkcode']), market === '1' ? '175304' : '148304'];
  // Both quantities must be read before act is called below, because the call sends the
  // declaration at once and the await further down just waits for its answer.
  const [before, after] = [free(from), free(to)];
  // Market 1 names the new bond and its quantity in the order line. Market 0 leaves the order line
  // as the contract has it and names the bonds coming in and going out in the terms.
  const change =
    market === '1'
      ? act(swapped, '0d', kinds.change, { stkcode: to, instrqty: 1200 })
      : act(
          swapped,
          '0d',
          kinds.change,
          {},
          {
            ...{ trans_in_stkcode: to, trans_in_stkqty: 1200, trans_out_stkcode: from, trans_out_stkqty: 1000 },
            ...{ stock_property_in: '00', stock_property_out: '00' },
          },
        );
  expect(await change).toBe('');
  firm.clock.advance(1000);
  // The loan stays the same while the pledge grows, so the ratio falls: 90,000 against 1200 bonds
  // of 100 is 0.75, where 1000 bonds made it 0.9.
  expect(contract(swapped['kid'])).toMatchObject({
    stkcode: to,
    matchqty: 1200,
    exchrate: 0.75,
    brp_contract_status: '1',
  });
  expect([free(from), free(to)]).toEqual([before + 1000, after - 1200]);

  const past = running(market, '0b', 'past');
  const kept = free(String(past['stkcode']));
  // Once the due date has gone by, ending early is refused and setting the pledge free is still
  // possible. The contract then gets status '9', not the '2' of one that was paid back, and its
  // 1000 bonds become free.
  expect(await act(past, '0s', kinds.stop)).toBe('合约已到期：到期日为20240104');
  expect(await act(past, '0x', kinds.release)).toBe('');
  firm.clock.advance(1000);
  expect(contract(past['kid'])).toMatchObject({ brp_contract_status: '9' });
  expect(free(String(past['stkcode']))).toBe(kept + 1000);
});

const lend = (
  row: TradeRow,
  bsflag: string,
  kind: string,
  line: TradeRow = {},
  terms: TradeRow = {},
  impawn_list: TradeRow[] = [],
) => {
  // Like act, but for bond loans: the quantity is what is still to be given back, the rate is
  // orderprice, and hs_contract_id identifies the contract. The pledges travel in a list of their
  // own.
  const { projectid, market, stkcode, bbqtyrepay: instrqty, orderprice: price } = row;
  const inssubparam_zqjd = {
    ...{ trader_id: row['trader_id'], trdrivaltrader: row['oppo_trader_id'], cbpcontract_id: row['hs_contract_id'] },
    ...{ bb_matchdate: row['bb_matchdate'], bb_days: row['bb_days'], ...terms },
  };
  return trader.order(
    { projectid, market, stkcode, instrqty, price, bsflag, ...line },
    { entrust_prop: kind, inssubparam_zqjd, impawn_list },
  );
};

test('a bond is borrowed against a pledge, given back, and the loan of it renewed, ended, pledged anew and set free', async () => {
  const pledge = [{ stkid: '148301SZ', impawnqty: 900, stock_property: '00' }];
  const line = { projectid: OWN, market: '0', stkcode: '148401', bsflag: 'DA', instrqty: 500, price: 0.0235 };
  const inssubparam_zqjd = { trader_id: 'Z1002', trdrivaltrader: 'W001', bb_days: 7, bb_matchdate: 20240112 };
  const bonds = free('148301');
  expect(await trader.order(line, { entrust_prop: 'BLA', inssubparam_zqjd, impawn_list: pledge })).toBe('');
  firm.clock.advance(1000);
  // The fee is 500 × 100 × 0.0235 × 7 / 365 = 22.53. The clearing amount is the fee alone, since
  // bonds and not cash are given back at the end.
  expect(contracts().at(-1)).toMatchObject({
    ...{ bsflag: 'DA', stkcode: '148401', bbqtyrepay: 500, orderprice: 0.0235, total_ticketprice: 90_000 },
    ...{ bb_intr: 22.53, clearamt: 22.53, source_type: '1' },
  });
  // The borrowed bonds can be used the same day. The exact 500 also requires that the account held
  // none of this bond before.
  expect(firm.holding(OWN, '148401')).toMatchObject({ stkholdqty: 500, t0stkavl: 500 });
  expect(free('148301')).toBe(bonds - 900);

  const due = running('0', 'DA', 'today');
  const lent = String(due['stkcode']);
  const held = free(lent);
  // The loan is of 800 bonds, so 700 are too few. The refusal leaves the contract as it was, and
  // the same request with the full quantity goes through.
  expect(await lend(due, 'DD', 'BLD', { instrqty: 700 })).toBe('归还数量不足，请输入标的券补足金额');
  expect(await lend(due, 'DD', 'BLD')).toBe('');
  firm.clock.advance(1000);
  expect(contract(due['kid'])).toMatchObject({ brp_contract_status: '2', bbqtyrepay: 0 });
  expect(free(lent)).toBe(held - 800);

  const renewed = running('0', 'DA', 'today');
  expect(await lend(renewed, 'DE', 'BLE', { price: 0.0301 }, { bb_days: 7, bb_matchdate: 20240112 })).toBe('');
  firm.clock.advance(1000);
  expect(contracts().at(-1)).toMatchObject({ orderprice: 0.0301, brp_contract_type: '2', bbqtyrepay: 800 });

  const early = running('0', 'DA', 'later');
  // DG belongs to the other side of the loan. This account is the borrower and has to use DC.
  expect(await lend(early, 'DG', 'BLC')).toBe('方向与合约不符：本方为借入方');
  expect(await lend(early, 'DC', 'BLC', { price: 0.01 })).toBe('');
  firm.clock.advance(1000);
  expect(contract(early['kid'])).toMatchObject({ brp_contract_status: '2' });

  const swapped = running('0', 'DA', 'later');
  const info = { projectid: OWN, sno: swapped['hs_contract_id'], clear_date: swapped['trddate'] };
  const [first] = (await trader.ask(PB_LBM.QUERY_CONTRACT_PLEDGE_BOND_INFO, info)) as TradeRow[];
  // In impawn_bs, 49 adds a pledge and 50 takes one out. They are the character codes of '1' and
  // '2', which is how the query at the end of this step gives them back.
  const list = [
    { stkid: '148304SZ', impawnqty: 300, stock_property: '00', impawn_bs: 49 },
    { stkid: first!['stkid'], impawnqty: 400, stock_property: '00', impawn_bs: 50 },
  ];
  expect(await lend(swapped, 'DB', 'BLB', {}, {}, list)).toBe('');
  firm.clock.advance(1000);
  // Answers to the terminal carry quantities as text, unlike the firm's own rows, hence '300' and
  // '600'. Taking out 400 leaves 600 of the 1000 pledged at first.
  const rest = (await trader.ask(PB_LBM.QUERY_CONTRACT_PLEDGE_BOND_INFO, info)) as TradeRow[];
  expect(rest.map(({ stkid, impawnqty }) => [stkid, impawnqty])).toContainEqual(['148304SZ', '300']);
  expect(rest.find(({ stkid }) => stkid === first!['stkid'])).toMatchObject({ impawnqty: '600' });
  // The swap is the account's latest instruction, so the last row is its own.
  const { instrsno } = firm.rowsOf('instr', OWN).at(-1)!;
  const told = (await trader.ask(PB_LBM.QUERY_PLEDGED_BOND, { instrsno })) as TradeRow[];
  expect(told.map(({ impawn_bs }) => impawn_bs)).toEqual(['1', '2']);

  const past = running('0', 'DA', 'past');
  expect(await lend(past, 'DF', 'BLF')).toBe('');
  firm.clock.advance(1000);
  expect(contract(past['kid'])).toMatchObject({ brp_contract_status: '9' });
});

test('what a partner declares stands until it is answered, once', async () => {
  const ask = { quote_type: '1', oppo_trader_id: 'W001', stkcode: '175301', projectid: OWN };
  const quotes = async () => (await trader.ask(PB_LBM.QUERY_SHREPURCHASE_QUOTE, ask)) as TradeRow[];
  // Exactly one open quote must match, which the check of others at the end of the test confirms.
  const [taken, ...others] = (await quotes()).filter(
    ({ bsflag, entrust_prop }) => bsflag === '0b' && entrust_prop === 'BPB',
  );
  expect(taken).toMatchObject({
    expire_year_rate: '0.0215',
    impawn_amount: '50',
    impawn_balance: '47500',
    projectid: '1002',
  });
  // An answer names the quote by trade_id and repeats its terms from the opposite side. The quote
  // says 50 where the answer orders 500.
  const answer = (row: TradeRow, kind: string, line: TradeRow = {}) =>
    declare(
      repo(
        { bsflag: '0c', instrqty: 500, price: 0.0215, ...line },
        {
          ...{ cbpconfer_id: row['trade_id'], matchamt: 47_500, bb_days: 7, bb_matchdate: 20240112 },
        },
      ),
      kind,
    );
  // Neither a wrong direction nor a wrong rate uses up the quote: the correct answer after them is
  // still accepted. A second correct one is not.
  expect(await answer(taken!, 'BPH', { bsflag: '0b' })).toBe('回购方向与对方申报相同：应为逆回购方');
  expect(await answer(taken!, 'BPH', { price: 0.02 })).toBe('利率不正确：0.02，对方申报为0.0215');
  const cash = firm.cash(OWN);
  expect(await answer(taken!, 'BPH')).toBe('');
  firm.clock.advance(500);
  expect(cash - firm.cash(OWN)).toBeCloseTo(47_500, 2);
  expect(contracts().at(-1)).toMatchObject({ bsflag: '0c', matchamt: 47_500, source_type: '1' });
  expect(await answer(taken!, 'BPH')).toBe(`申报不存在、已应答或已撤销：${taken!['trade_id']}`);
  expect(others).toHaveLength(0);
});

test('two accounts of the firm agree with each other, and both see the contract', async () => {
  const [before, bonds] = [firm.cash(OTHER), free('175302')];
  const terms = repo({ stkcode: '175302' }, { trdrivaltrader: `T${OTHER}`, trdrivalcompany: '' });
  expect(await declare(terms)).toBe('');
  // Nobody answers for the firm's own second account, so after three seconds the quote is still
  // open and can be queried.
  firm.clock.advance(3000);
  const ask = { quote_type: '1', oppo_trader_id: 'T1002', stkcode: '175302' };
  const [quote] = (await trader.ask(PB_LBM.QUERY_SHREPURCHASE_QUOTE, ask)) as TradeRow[];
  const own = { projectid: OTHER, stkcode: '175302', bsflag: '0c' };
  const codes = {
    trader_id: `T${OTHER}`,
    trdrivaltrader: 'T1002',
    trdrivalcompany: '',
    cbpconfer_id: quote!['trade_id'],
  };
  expect(await declare(repo(own, codes), 'BPI')).toBe('');
  firm.clock.advance(500);
  expect(lastOrder()).toMatchObject({ orderstatus: '9' });
  expect(free('175302')).toBe(bonds);

  expect(await declare(terms)).toBe('');
  // The declaring order's number serves as the quote's number, so the other account can answer at
  // once without a query.
  const cbpconfer_id = String(lastOrder()['ordersno']);
  expect(await declare(repo(own, { ...codes, cbpconfer_id }), 'BPH')).toBe('');
  firm.clock.advance(500);
  const [one, two] = [contracts().at(-1)!, contracts(OTHER).at(-1)!];
  expect([one['bsflag'], two['bsflag'], one['trdmatchid'] === two['trdmatchid']]).toEqual(['0b', '0c', true]);
  // The cash was noted before the refused round too, so this also shows that the refusal moved
  // none.
  expect(before - firm.cash(OTHER)).toBeCloseTo(90_000, 2);
});

test('an account can have thousands of contracts, each tenth due today', () => {
  const due = () => contracts(OTHER).filter((row) => row['bb_matchdate'] === TODAY).length;
  // Counts are compared as differences because the account already has contracts. Of 5000 added,
  // 500 must be due today.
  const [all, before] = [contracts(OTHER).length, due()];
  firm.practice.exchange.agreements.fill(OTHER, 5000);
  expect([contracts(OTHER).length - all, due() - before]).toEqual([5000, 500]);
});
