/*
 * Tests the operations on bond agreements: Shanghai and Shenzhen repos and Shenzhen bond lending.
 * A made-up world of one account, four bonds and two holdings stands behind them, and contractOf
 * yields a contract for a business and a due day. Most tests put it through open, which builds the
 * form model and records what it sends, then type, submit and compare the request, the message and
 * the outcome. Others call the rules for units, pledges and contract lists directly.
 */
import { createRepoCalc, type LbmAnswer, ManualClock, TIMED_OUT, type TradeRow } from '@ob/trade';
import { expect, test } from 'vitest';
import { securityOf } from '../../../../base/core/common/trade/security.testing';
import { testBonds } from '../../rules/common/bond.testing';
import { TestAccount } from '../../rules/common/rules.testing';
import { agreementBusinesses, inquiryRules } from './businesses';
import { type AgreementType, type BusinessDays, contractKinds, isContractOf, isOfKind } from './contracts';
import { type OperationName, refusalOf } from './operation';
import { OperationForm, type OperationHost } from './operation-form';
import { type PledgeChange, pledgeFault } from './pledge';
import { formatRepoOpValue, roads } from './units';

// Wednesday, the last day of 2025
const today = '20251231';
const calendar = { min: 0, max: 0 };
/**
 * The two markets have trader numbers of their own: the Shenzhen repurchase below expects 'T2' as
 * its trader_id.
 */
class Trading extends TestAccount {
  getTraderInfo(): TradeRow {
    return { trader_id: 'T1', agency_no: 'A1', trader_id_sz: 'T2', agency_no_sz: 'A2' };
  }
}
/**
 * The stkid is the code with the suffix of its market, as in 019501SS or 101501SZ.
 */
const bondOf = (market: string, stkcode: string) =>
  securityOf({ market, stkcode, stkid: `${stkcode}${market === '1' ? 'SS' : 'SZ'}`, stktype: '1', ticketprice: 100 });
/**
 * The limits that the warnings are tested against: 5,000,000 of available money, and 50,000 of one
 * bond in each market.
 */
const world = {
  accounts: [new Trading({ projectid: 1 }, { t1insassetavl: 5_000_000 })],
  securities: [bondOf('1', '019501'), bondOf('1', '019502'), bondOf('0', '101501'), bondOf('0', '101502')],
  holdings: [
    { projectid: 1, market: '1', stkcode: '019502', t0stkavl: 50_000 },
    { projectid: 1, market: '0', stkcode: '101502', t0stkavl: 50_000 },
  ],
  cache: { bond: () => ({ leftterm: '900', dirtyprice: 100 }) },
};

/**
 * The figures fit together: 10,000 bonds at 100 are 1,000,000, and 0.9 of that is the 900,000
 * lent. At 0.0235 over 7 of 365 days this earns 405.62, which makes a clearamt of 900,405.62.
 * Change one and the expected terms no longer match.
 */
const contractOf = (type: AgreementType, bb_matchdate: number, bsflag?: string): TradeRow => {
  const isShanghai = type === 'sh_repurchase';
  const isLoan = type === 'sz_bond_lending';
  return {
    ...{ kid: 'k1', contract_sno: 7, projectid: 1, bsflag: bsflag ?? (isLoan ? 'DA' : '0b'), trddate: 20251224 },
    ...{ market: isShanghai ? '1' : '0', stkcode: isShanghai ? '019501' : '101501', stkname: '国债' },
    ...{ matchqty: 10_000, matchprice: 0.0235, orderprice: 0.0235, matchamt: 900_000, bb_intr: 405.62 },
    ...{ clearamt: 900_405.62, total_ticketprice: 1_000_000, exchrate: 0.9, cashholdingdays: 7, bb_days: 7 },
    ...{ bb_matchdate, hs_contract_id: 'JD7', trdmatchid: 'M7', orig_report_id: 'R7', brp_contract_status: '1' },
    ...{ oppo_trader_id: 'X', oppo_agency: 'Y', oppo_agency_name: 'Z', oppo_bond_investor_id: 'W', bbqtyrepay: 10_000 },
    ...{ stock_property: '00', trader_id: 'T', bond_investor_id: 'I', agency_no: 'A', fruits: 90, exch_out_fruits: 40 },
  };
};

type Ask = OperationHost['ask'];
/**
 * By default questions are answered with yes, nothing speaks against sending, and the answer is a
 * success. A test replaces just the parts it is about; passing undefined keeps a default.
 */
function open(
  type: AgreementType,
  name: OperationName,
  contract: TradeRow,
  ask: Ask = async () => true,
  answer: LbmAnswer = { errcode: 0 },
  whyNot = async () => '',
  now = () => today,
) {
  const { bond, sent, cache } = testBonds({ ...world, answer: () => answer });
  const business = agreementBusinesses[type];
  const operation = business.operations.find((one) => one.name === name)!;
  const calc = createRepoCalc({ cache, calendar: () => calendar, today: () => today });
  // The day goes in twice: as the fixed day on which the form was opened, and as a function that a
  // test can let move on.
  const model = new OperationForm(
    business,
    operation,
    { contract, calc, calendar, today, unit: '张' },
    {
      ...{
        clock: new ManualClock(),
        today: now,
        rules: inquiryRules(business.rules(bond), name),
        ask,
        whyNot,
        vaildNextFlow: async () => true,
      },
      bond: (market, stkcode) => cache.bond(market, stkcode) as TradeRow | undefined,
    },
  );
  return { model, sent, operation };
}

/**
 * Today, a week ahead and a week back, so each contract falls due, runs on or is overdue.
 */
const [due, later, past] = [20251231, 20260107, 20251224];
const inShanghai = { market: '1', stkcode: '019502', name: '国债二', stktype: '1' };
const inShenzhen = { ...inShanghai, market: '0', stkcode: '101502' };
const back = { repayQty: '9000', targetFullAmount: '100', targetPayAmount: '100', loanPayAmount: '400' };
const pledged = { stkid: '101502SZ', stkcode: '101502', name: '国债二', qty: '5000', property: '00' };
/**
 * What goes out has to be in pledge already; the test of all operations provides 10,000 of it
 * before this is typed.
 */
const change: PledgeChange = { in: [pledged], out: [{ ...pledged, stkid: '101501SZ' }] };

/**
 * One case: the day the contract falls due, the fields typed, and the parts expected in the
 * instruction row and in the terms beside it.
 */
interface Sent {
  day: number;
  typed?: TradeRow;
  row: TradeRow;
  terms: TradeRow;
}
/**
 * The amounts follow from the contract. Renewed at 2% for 7 days, 900,000 earns 345.21, and
 * stopped early at 1.5% it earns 258.90. In Shanghai 20,000 bonds at 100 replace the whole pledge,
 * so the ratio is 900,000 / 2,000,000 = 0.45. In Shenzhen 5,000 come in and 4,000 go out, so it is
 * 900,000 / 1,100,000 = 0.8182. The Shenzhen renewal to Saturday 20260110 has 10 days of term but
 * settles on Monday the 12th, hence 12 days of holding the cash.
 */
const cases: Record<AgreementType, Record<OperationName, Sent>> = {
  sh_repurchase: {
    expiredPurchase: {
      ...{ day: due, row: { bsflag: '0i', price: 0.0235, instrqty: 10_000 } },
      terms: { bb_contract_sno: 7, ori_matchsno: 'M7', bbmatchclearamt: 900_405.62, ratio: 0.9, bb_matchdate: due },
    },
    expiredContinue: {
      ...{ day: due, typed: { price: '2', buybackDays: '7' }, row: { bsflag: '0g', price: 0.02 } },
      terms: { bb_days: 7, bb_matchdate: later, cashholdingdays: 7, bbmatchclearamt: 900_345.21, contract_type: '1' },
    },
    earlyStop: {
      ...{ day: later, typed: { price: '1.5' }, row: { bsflag: '0s', price: 0.015 } },
      terms: { bb_days: 7, bb_matchdate: due, bbmatchclearamt: 900_258.9 },
    },
    pledgeChange: {
      ...{ day: later, typed: { stkcode: inShanghai, instrqty: '20000' } },
      row: { bsflag: '0d', stkcode: '019502', price: 0.0235, instrqty: 20_000 },
      terms: { trans_in_stkcode: '019502', trans_in_stkqty: 20_000, trans_out_stkcode: '019501', ratio: 0.45 },
    },
    releasePledge: { day: past, row: { bsflag: '0x', price: 0.0235 }, terms: { bb_matchdate: past } },
  },
  sz_repurchase: {
    expiredPurchase: {
      ...{ day: due, row: { bsflag: '0i', price: 0.0235 } },
      terms: { ori_matchsno: 'R7', trdrivalinvestor: 'W', trader_id: 'T2' },
    },
    expiredContinue: {
      // it ends on a Saturday
      ...{ day: due, typed: { price: '2.345', buybackMatchdate: '20260110', grace_days: '3' } },
      row: { bsflag: '0g', price: 0.02345 },
      terms: { bb_days: 10, secondsettledate: 20260112, cashholdingdays: 12, grace_days: 3, bprsrc_status: '10' },
    },
    earlyStop: {
      ...{ day: later, typed: { price: '1.5' }, row: { bsflag: '0s', price: 0.015 }, terms: { bb_matchdate: due } },
    },
    pledgeChange: {
      ...{ day: later, typed: { stkcode: inShenzhen, instrqty: '5000', oriInstrqty: '4000' } },
      row: { bsflag: '0d', stkcode: '101501', price: 0.0235 },
      terms: { trans_in_stkcode: '101502', trans_in_stkqty: 5000, trans_out_stkqty: 4000, ratio: 0.8182 },
    },
    releasePledge: { day: past, row: { bsflag: '0x', price: 0.0235 }, terms: { bb_matchdate: past } },
  },
  sz_bond_lending: {
    expiredPurchase: {
      ...{ day: due, typed: back, row: { bsflag: 'DD', price: 0.0235, instrqty: 9000 } },
      terms: { cbpcontract_id: 'JD7', underly_short_balance: 100, settl_curr_amt: 400, bb_matchdate: due },
    },
    expiredContinue: {
      ...{
        day: due,
        typed: { price: '2.35', buybackDays: '7' },
        row: { bsflag: 'DE', price: 0.0235, instrqty: 10_000 },
      },
      terms: { bb_days: 7, bb_matchdate: later, settl_curr_amt: 405.62 },
    },
    earlyStop: {
      ...{ day: later, typed: { ...back, price: '1.23' }, row: { bsflag: 'DC', price: 0.0123, instrqty: 9000 } },
      terms: { bb_days: 7, bb_matchdate: later },
    },
    pledgeChange: {
      ...{ day: later, typed: { yieldAmount: '5', impawn_list: change }, row: { bsflag: 'DB', price: 0.0235 } },
      terms: { out_balance: 5 },
    },
    releasePledge: {
      ...{ day: past, typed: { clearamt: '400' }, row: { bsflag: 'DF', price: 0.0235 }, terms: { back_balance: 400 } },
    },
  },
};
/**
 * Three businesses with five operations each make 15 cases. Object.entries widens the keys to
 * string, so they are cast back for the typed calls.
 */
const all = Object.entries(cases).flatMap(([type, operations]) =>
  Object.entries(operations).map(([name, sent]) => [type as AgreementType, name as OperationName, sent] as const),
);

test.each(all)(
  '%s %s tells the firm what was typed, in its units',
  async (type, name, { day, typed = {}, row, terms }) => {
    const { model, sent } = open(type, name, contractOf(type, day));
    // Needed by the pledge change of bond lending, which takes 5,000 of this bond out.
    model.pledged = [{ stkid: '101501SZ', impawnqty: 10_000 }];
    for (const [field, value] of Object.entries(typed)) {
      // A field that others follow goes through model.type, so that they are worked out as they
      // would be for a user; the rest are edited directly.
      if (model.operation.follow?.[field]) model.type(field, value);
      else model.form.$(field).edit(value);
    }
    await model.form.submit();
    // The message is compared together with the state, so a failing case shows why the form
    // refused.
    expect([model.form.errorMsg, model.outcome?.state]).toEqual(['', 'done']);
    const request = sent.at(-1)!;
    expect(rowOf(request)).toMatchObject(row);
    // Repos and lending put their terms under different names, and a request is read by whichever
    // it has. Fields not named in the case aren't compared.
    expect(request['inssubparam_xygh'] ?? request['inssubparam_zqjd']).toMatchObject(terms);
  },
);

/**
 * The instruction travels as column names and rows of values. Pairing the names with the first row
 * makes it readable: keys ['price'] with [[0.02]] become { price: 0.02 }.
 */
function rowOf({ instrstk }: TradeRow): TradeRow {
  const { keys, rows } = instrstk as { keys: string[]; rows: unknown[][] };
  return Object.fromEntries(keys.map((key, at) => [key, rows[0]![at]]));
}

test('what is known to have been done before, when it is filled in, isn’t sent', async () => {
  // The reason comes from whyNot, which is asked during submission; a text from it has to stop the
  // request and become the form's message.
  const contract = contractOf('sh_repurchase', due);
  const { model, sent } = open(
    'sh_repurchase',
    'expiredPurchase',
    contract,
    undefined,
    undefined,
    async () => '已成功',
  );
  await model.form.submit();
  expect([model.form.errorMsg, model.outcome, sent]).toEqual(['已成功', undefined, []]);
});

test('what was opened yesterday isn’t sent with yesterday’s interest, nor is what a question has kept overnight', async () => {
  let day = today;
  const contract = contractOf('sh_repurchase', due);
  // The day changes while the question is still open, so the day has to be checked after the
  // answer and not just at the start.
  const overnight = async () => {
    day = String(later);
    return '';
  };
  const { model, sent } = open('sh_repurchase', 'earlyStop', contract, ...[undefined, undefined, overnight], () => day);
  // The first press begins on the old day and is overtaken by midnight; the second begins when the
  // new day is already there. Both must be refused with nothing sent.
  for (const _press of ['asked', 'pressed again']) {
    await model.form.submit();
    expect([model.form.errorMsg, sent]).toEqual([expect.stringContaining('重新打开'), []]);
  }
});

test('of a bond that is in pledge with two properties no more goes out than there is of each', () => {
  // 500 are held under each property, 1,000 altogether. The outgoing entry has property '00', so
  // 500 pass and 501 don't, although the sum would cover them.
  const held = ['00', '01'].map((stock_property) => ({ stkid: pledged.stkid, impawnqty: 500, stock_property }));
  const fault = (qty: string) => pledgeFault({ in: [], out: [{ ...pledged, qty }] }, held);
  expect([fault('500'), fault('501')]).toEqual(['', '101502出质数量超过已质押数量500张']);
});

test('a rate survives the road to the form and back, to its last digit', () => {
  // Some of these don't survive plain multiplication: 0.07 * 100 is 7.000000000000001 in floating
  // point. toBe allows no such difference on the way back.
  for (const rate of [0, 0.07, 0.0235, 0.02345, 0.029, 1.1]) {
    expect(roads.repoRate.toWire(roads.repoRate.toForm(rate))).toBe(rate);
  }
  // A lending rate has two decimals as a percentage, so 2.345 is rounded to 2.35 and sent as
  // 0.0235. Nothing typed stays '' and doesn't turn into a rate of 0.
  expect(['2.345', '', undefined].map((typed) => roads.loanRate.toWire(typed))).toEqual([0.0235, '', '']);
  // One number through five fields shows the rounding of each: the rate in Shanghai keeps three
  // decimals as a percentage, the ratio two, an amount two, a quantity none, and a field without a
  // format stays as it is.
  const shown = (['price', 'ratio', 'matchamt', 'instrqty', 'oppo'] as const).map((field) =>
    formatRepoOpValue(field, 0.98765, '1'),
  );
  expect(shown).toEqual(['98.765', '98.77', '0.99', '1', '0.98765']);
  expect(formatRepoOpValue('interest', undefined)).toBe('-');
  // three can be typed in Shenzhen, too
  expect([0.02345, 0.0235, 0.02].map((rate) => formatRepoOpValue('price', rate, '0'))).toEqual([
    '2.345',
    '2.35',
    '2.00',
  ]);
});

test.each<readonly [AgreementType, OperationName, number]>([
  ['sh_repurchase', 'expiredContinue', due],
  ['sh_repurchase', 'earlyStop', later],
  ['sz_repurchase', 'expiredContinue', due],
  ['sz_repurchase', 'earlyStop', later],
  ['sz_bond_lending', 'earlyStop', later],
])('%s %s: the rate that nobody has touched goes back as it came', async (type, name, day) => {
  // Lending is spared the last two rates, as its two decimals as a percentage can't hold 2.345 or
  // 1.999.
  for (const rate of [0.0235, 0.029, 0.0007, ...(type === 'sz_bond_lending' ? [] : [0.02345, 0.01999])]) {
    // Both prices are set, so the result doesn't depend on which of them an operation fills its
    // field from.
    const { model, sent } = open(type, name, { ...contractOf(type, day), matchprice: rate, orderprice: rate });
    if (name === 'expiredContinue') model.type('buybackDays', '7');
    if (type === 'sz_bond_lending') model.form.set(back);
    await model.form.submit();
    expect([model.form.errorMsg, rowOf(sent.at(-1)!)['price']]).toEqual(['', rate]);
  }
});

const days: BusinessDays = {
  today: () => today,
  // the 27th was a Saturday, and the first day to settle on after it is today
  settledOn: (day) => (day >= '20251227' && day < today ? today : day),
};

test('operations take contracts by their day, their side and their state', () => {
  // refusalOf gives a reason or nothing, so the captions that remain are those of the operations
  // that would take the contract.
  const names = (type: AgreementType, day: number, bsflag?: string, status = '1') =>
    agreementBusinesses[type].operations
      .filter((one) => !refusalOf(one, { ...contractOf(type, day, bsflag), brp_contract_status: status }, days))
      .map(({ caption }) => caption);
  // A contract due on Saturday the 27th counts as due today, because that is when it settles. One
  // that still runs can be stopped or have its pledge changed, and an overdue one can just be
  // released.
  expect([due, 20251227, later, past].map((day) => names('sh_repurchase', day))).toEqual([
    ['到期购回', '到期续做'],
    ['到期购回', '到期续做'],
    ['提前终止', '质押券变更'],
    ['解除质押'],
  ]);
  // The same days seen from the other side of the deal: it has nothing to do on the due day, and
  // in Shenzhen repos nothing on any of the three days.
  expect([due, later, past].map((day) => names('sh_repurchase', day, '0c'))).toEqual([[], ['提前终止'], ['解除质押']]);
  expect([due, later, past].map((day) => names('sz_repurchase', day, '0c'))).toEqual([[], [], []]);
  expect([due, later, past].map((day) => names('sz_bond_lending', day, 'DH'))).toEqual([[], ['提前终止'], []]);
  expect(names('sh_repurchase', due, '0b', '4')).toEqual([]);
  expect(refusalOf(agreementBusinesses.sh_repurchase.operations[0]!, undefined, days)).toBe('请选中合约明细进行操作');
});

test('lists have the contracts of their business by when they fall due, and none of pledge repos', () => {
  const kindsOf = (row: TradeRow) => contractKinds.filter((kind) => isOfKind(kind, row, days)).map(({ id }) => id);
  const loan = contractOf('sz_bond_lending', due);
  expect(kindsOf(loan)).toEqual(['all', 'mature']);
  // With status '2' the contract stays among all but leaves those falling due; with '3' it is in
  // no list.
  expect(kindsOf({ ...loan, brp_contract_status: '2' })).toEqual(['all']);
  expect(kindsOf({ ...loan, brp_contract_status: '3' })).toEqual([]);
  expect(kindsOf(contractOf('sh_repurchase', past))).toEqual(['all', 'overdue']);
  // The market alone doesn't decide: a Shanghai row with bsflag '3' is turned down, and below a
  // Shenzhen loan is kept apart from the Shenzhen repos.
  expect(isContractOf('sh_repurchase', { ...loan, market: '1', bsflag: '3' })).toBe(false);
  expect([isContractOf('sz_repurchase', loan), isContractOf('sz_bond_lending', loan)]).toEqual([false, true]);
});

test('who gives money back reads in time when it doesn’t suffice with its interest, and who gets it reads nothing', () => {
  // The principal lies just under the 5,000,000 available and the amount with interest just over
  // it, so a check that left the interest out would stay silent.
  const contract = { matchamt: 4_999_900, clearamt: 5_000_100 };
  const warned = (type: AgreementType, name: OperationName, day: number, bsflag?: string) =>
    open(type, name, { ...contractOf(type, day, bsflag), ...contract }).model.warning;
  const text = '到期结算金额超过账户资金可用5000000.00元，请确认核实';
  for (const type of ['sh_repurchase', 'sz_repurchase'] as const) {
    expect([warned(type, 'expiredPurchase', due), warned(type, 'earlyStop', later)]).toEqual([text, text]);
  }
  expect(warned('sh_repurchase', 'earlyStop', later, '0c')).toBe('');
});

test('a rate far from the market is asked about as a percentage, and who says no keeps his form', async () => {
  const asked: string[] = [];
  // The bounds of the question: 5 goes out without being asked about, 5.01 is asked about, and the
  // refusal leaves the form without an outcome and nothing sent.
  for (const price of ['5', '5.01']) {
    const { model, sent } = open('sh_repurchase', 'earlyStop', contractOf('sh_repurchase', later), async (_, text) => {
      asked.push(text);
      return false;
    });
    model.form.$('price').edit(price);
    await model.form.submit();
    expect([model.outcome?.state, sent.length]).toEqual(price === '5' ? ['done', 1] : [undefined, 0]);
  }
  // Exactly one entry proves that the rate of 5 raised no question.
  expect(asked).toEqual([expect.stringContaining('5%以上')]);
});

test('what only goes out of a pledge says nothing of its ratio', async () => {
  const asked: string[] = [];
  // push returns the new length, so this notes the question and agrees to it in one step. The
  // empty list at the end then shows that none was asked.
  const ask: Ask = async (_, text) => asked.push(text) > 0;
  const { model, sent } = open('sz_repurchase', 'pledgeChange', contractOf('sz_repurchase', later), ask);
  model.type('changeType', '02');
  model.form.$('oriInstrqty').edit('10');
  await model.form.submit();
  expect([model.form.errorMsg, model.outcome?.state, sent.length, asked]).toEqual(['', 'done', 1, []]);
});

test('what is wrong with a bond is told while it is typed, whatever else is missing', async () => {
  const { model, sent } = open('sz_repurchase', 'pledgeChange', contractOf('sz_repurchase', later));
  // Emptied on purpose: the warning below has to appear although the form couldn't be submitted
  // like this.
  model.form.$('oriInstrqty').edit('');
  model.form.$('instrqty').edit('60000');
  // Without a bond there is no holding to measure 60,000 against. Once it is chosen, the 50,000
  // held are exceeded and the warning comes before any submission.
  expect(model.warning).toBe('');
  model.form.$('stkcode').edit(inShenzhen);
  expect(model.warning).toBe('换入质押数量超过最大可质押数量50000张，请确认核实');
  // another code is typed, and no bond has it
  model.form.$('stkcode').edit(undefined);
  await model.form.submit();
  expect([model.form.errorMsg, sent]).toEqual(['您所输入的换入质押券代码无法识别，请确认核实', []]);
});

test('a refusal, a lost answer and a ban of the risk rules are told, and nothing goes out twice', async () => {
  const tried = async (answer: LbmAnswer) => {
    const { model, sent } = open(
      'sh_repurchase',
      'expiredContinue',
      contractOf('sh_repurchase', due),
      undefined,
      answer,
    );
    model.type('buybackDays', '7');
    return { model, sent };
  };
  const refused = await tried({ errcode: 5, errmsg: '可用不足' });
  await refused.model.form.submit();
  // A refusal is a definite answer, so the form may be sent again.
  expect([refused.model.form.errorMsg, refused.model.canSend]).toEqual(['未提交：可用不足', true]);
  const lost = await tried({ errcode: TIMED_OUT });
  await lost.model.form.submit();
  // After a timeout nobody knows whether the deal was taken, so the second press must send
  // nothing: the count stays at 1 and the outcome is unknown.
  await lost.model.form.submit();
  expect([lost.model.outcome?.state, lost.sent.length]).toEqual(['unknown', 1]);
  const banned = await tried({
    errcode: 0,
    data: [{ keys: ['result'], rows: [['2']], rownum: 1, colnum: 1 }],
  } as LbmAnswer);
  await banned.model.tryRisk();
  await banned.model.form.submit();
  // The one request is the trial itself, marked by risk_precalc; the submission after the ban
  // added none.
  expect([banned.sent.length, banned.sent[0]!['risk_precalc']]).toEqual([1, 1]);
  // a note is no other deal
  for (const note of ['buybackRemark', 'investstrategy']) banned.model.form.$(note).edit('已沟通');
  expect(banned.model.canSend).toBe(false);
  // another rate hasn't been tried
  banned.model.form.$('price').edit('3');
  // The ban holds for what was tried. A changed price clears the verdict and opens the way for
  // sending again, which the notes above must not do.
  expect([banned.model.verdict, banned.model.canSend]).toEqual([undefined, true]);
});

test('who goes on with somebody else can try it in Shenzhen too, and names no lender of before in Shanghai', async () => {
  const renewed = async (type: AgreementType, bprsrcStatus: string) => {
    const contract = { ...contractOf(type, due), pledgee_name: '旧质权人' };
    const { model, sent } = open(type, 'expiredContinue', contract);
    model.type('buybackDays', '7');
    const other = { trdrivaltrader: 'N', trdrivalcompany: 'O', trdrivaltradername: 'P', trdrivalinvestor: 'Q' };
    model.choose({ bprsrcStatus, ...other });
    // Read before submitting, so that it tells of the filled form and not of one that has already
    // been sent.
    const { canTry } = model;
    await model.form.submit();
    return { canTry, name: (sent[0]!['inssubparam_xygh'] as TradeRow)['pledgee_name'] };
  };
  expect(await renewed('sz_repurchase', '11')).toMatchObject({ canTry: true });
  // With '0' the former pledgee_name goes along, while with '1' it has to be empty, or the new
  // deal would carry the name of the previous lender.
  expect(await renewed('sh_repurchase', '0')).toEqual({ canTry: true, name: '旧质权人' });
  expect(await renewed('sh_repurchase', '1')).toEqual({ canTry: true, name: '' });
});
