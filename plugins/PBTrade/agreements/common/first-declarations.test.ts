import { createRepoCalc, type Form, ManualClock, OriParamValue, type TradeRow, toDisposable } from '@ob/trade';
import { expect, test, vi } from 'vitest';
import { securityOf } from '../../../../base/core/common/trade/security.testing';
import { type DeclaredBusiness, DeclaredOrder, type DeclaredQuestion } from '../../order-entry/common/declared-order';
import { testBonds } from '../../rules/common/bond.testing';
import { TestAccount } from '../../rules/common/rules.testing';
import { type AgreementDesk, repoForms } from './first-declarations';
import { firstLoan } from './first-loan';
import { loanPledges, type PledgeHost, turnPledgeMode } from './pledged-list';

// Wednesday, the last day of 2025; the calendar knows weekends only
const today = '20251231';
class Trading extends TestAccount {
  getTraderInfo(): TradeRow {
    return { trader_id: 'T1', agency_no: 'A1', trader_id_sz: 'T2', agency_no_sz: 'A2', investor_id_sz: 'I2' };
  }
}
const bondOf = (market: string, stkcode: string) => ({
  ...{ name: '国债', precision: 3 },
  ...securityOf({
    market,
    stkcode,
    stkid: `${stkcode}${market === '1' ? 'SS' : 'SZ'}`,
    stktype: '1',
    ticketprice: 100,
  }),
});
const [first, second] = [bondOf('1', '019501'), bondOf('1', '019502')];
const [borrowed, pledged] = [bondOf('0', '101501'), bondOf('0', '101502')];

async function declare(
  describe: (desk: AgreementDesk) => DeclaredBusiness,
  fill: (order: DeclaredOrder) => void,
  tradeDay: AgreementDesk['tradeDay'] = async (day) => day,
) {
  const { bond, sent, cache } = testBonds({
    accounts: [
      new Trading({ projectid: 1, busiflag: '0', fundacctfullname: '东岭一号' }, { t1insassetavl: 5_000_000 }),
    ],
    securities: [first, second, borrowed, pledged],
    holdings: [first, second, borrowed, pledged].map(({ market, stkcode }) => ({
      ...{ projectid: 1, market, stkcode, t0stkavl: 50_000 },
    })),
    cache: { bond: () => ({ leftterm: '900', dirtyprice: 100 }) },
  });
  const calc = createRepoCalc({ cache, calendar: () => ({ min: 0, max: 0 }), today: () => today });
  const own = { cache, calc, tradeDay } as unknown as AgreementDesk;
  const desk = {
    ...own,
    today: () => today,
    hasNumbers: () => false,
    closingPrice: async () => 1,
    acceptsTerms: async () => true,
    investorType: async (_market: string, investor: string) => (investor === 'WI021' ? '03' : '01'),
  };
  const ask = vi.fn(async ({ input, send }: DeclaredQuestion) => {
    await send(input);
    return { row: {}, state: 'done' as const, reason: '' };
  });
  const order = new DeclaredOrder(describe(desk), {
    ...{ clock: new ManualClock(), ask, search: () => [], isTrader: () => false, vaildNextFlow: async () => true },
    ...{ cache: { ...cache, on: () => toDisposable(() => {}) } as never, rules: { bond: bond as never } },
    watchQuote: () => toDisposable(() => {}),
  });
  fill(order);
  await order.form.submit();
  return { order, tips: ask.mock.calls[0]?.[0].tips, sent };
}

/** As the user types it: what follows from it is filled in by the form. */
function type(order: DeclaredOrder, values: Readonly<Record<string, unknown>>): void {
  for (const [name, value] of Object.entries(values)) {
    const { props } = order.form.$(name) as unknown as { props: { onChange?(value: unknown): void } };
    if (props.onChange) props.onChange(value);
    else order.form.$(name).edit(value as never);
  }
}

const partner = { trdrivaltrader: 'W001', trdrivalcompany: '9001', trdrivaltradername: '外部一号' };
const shanghai = (desk: AgreementDesk) => repoForms('sh_repurchase', desk)[0]!;

test('what is typed in percent goes out as fractions, with the interest of the days of use', async () => {
  const { order, tips, sent } = await declare(shanghai, (order) =>
    type(order, {
      stock: first,
      num: '60000',
      ratio: '95',
      price: '2.35',
      buybackDays: '10',
      projectid: 1,
      ...partner,
    }),
  );
  // the tenth day is a Saturday
  expect(order.form.values).toMatchObject({ matchamt: '5700000.00', buybackMatchdate: '20260110' });
  expect(tips).toEqual(['质押数量超过最大可质押数量50000张，请确认核实']);
  expect(sent).toMatchObject([
    {
      instrstk: { rows: [expect.arrayContaining(['019501', '0b', 60_000, 0.0235])] },
      inssubparam_xygh: { cashholdingdays: 12, secondsettledate: 20260112, ratio: 0.95, bbmatchclearamt: 5_704_403.84 },
    },
  ]);
});

test('an amount that is typed before the quantity has its ratio, too', async () => {
  const terms = { price: '2.35', buybackDays: '10', projectid: 1, ...partner };
  const { sent } = await declare(shanghai, (order) =>
    type(order, { stock: first, matchamt: '4500000', num: '50000', ...terms }),
  );
  expect(sent).toMatchObject([{ inssubparam_xygh: { matchamt: 4_500_000, ratio: 0.9 } }]);
});

test('who means to lend money gets the pledge, and is told nothing of what he could pledge', async () => {
  const intended = (desk: AgreementDesk) => repoForms('sh_repurchase', desk)[1]!;
  const terms = { stock: first, num: '60000', ratio: '95', price: '2.35', buybackDays: '10', projectid: 1 };
  const { order, tips, sent } = await declare(intended, (order) => type(order, { opType: 'BondAntiRepo', ...terms }));
  expect([tips, order.available.placeholder]).toEqual([[], '']);
  expect(sent).toMatchObject([{ instrstk: { rows: [expect.arrayContaining(['0c', 60_000])] } }]);
});

test('several bonds are declared together, and one bond in a list as a single one', async () => {
  const entry = (bond: typeof first, impawnqty: number) => ({
    ...{ stkid: bond.stkid, impawnqty, impawnamt: impawnqty * 90, exchrate: 90 },
  });
  let named: unknown;
  const listed = async (...impawn_list: object[]) => {
    const { sent, order } = await declare(shanghai, (order) => {
      order.form.set({ pledgedMode: '1', impawn_list });
      type(order, { price: '2', buybackDays: '7', projectid: 1, ...partner });
    });
    named = order.value['stkname'];
    return sent;
  };
  expect(await listed(entry(first, 1000), entry(second, 500))).toMatchObject([
    {
      instrstk: { rows: [expect.arrayContaining(['888888', 1500, 135_000])] },
      impawn_list: [{ stkid: first.stkid, exchrate: 0.9 }, { impawnqty: 500 }],
      inssubparam_xygh: { matchamt: 135_000, ratio: 0.9 },
    },
  ]);
  expect(await listed(entry(second, 500))).toMatchObject([
    { instrstk: { rows: [expect.arrayContaining(['019502', 500, 45_000])] }, impawn_list: [] },
  ]);
  expect(named).toBe('国债');
});

test('who only means to borrow names all bonds of his list, too', async () => {
  const { sent } = await declare(
    (desk) => repoForms('sh_repurchase', desk)[1]!,
    (order) => {
      const impawn_list = [first, second].map(({ stkid }) => ({
        stkid,
        impawnqty: 100,
        impawnamt: 9000,
        exchrate: 90,
      }));
      order.form.set({ pledgedMode: '1', impawn_list });
      type(order, { price: '2', buybackDays: '7', projectid: 1 });
    },
  );
  expect(sent).toMatchObject([{ impawn_list: [{ stkid: first.stkid }, { stkid: second.stkid }] }]);
});

test('whether a pledge in Shenzhen is freely traded is stored under the name that is read', async () => {
  const { sent } = await declare(
    (desk) => repoForms('sz_repurchase', desk)[0]!,
    (order) => {
      type(order, { stock: pledged, num: '1000', ratio: '95', price: '2', buybackDays: '7', projectid: 1 });
      type(order, { stock_property: '01', trdrivaltrader: 'W1', trdrivalinvestor: 'I1', trdrivalcompany: '9001' });
    },
  );
  const { keys, rows } = sent[0]!['instrstk'] as { keys: string[]; rows: string[][] };
  const stored = OriParamValue.getVal(rows[0]![keys.indexOf('ori_paramvalue')], OriParamValue.Module.Repurchase);
  expect(stored).toMatchObject({ stockProperty: '01', trdrivalinvestor: 'I1' });
});

test('what would end on a holiday is not sent: the form shows the day that was chosen instead', async () => {
  const fill = (order: DeclaredOrder) =>
    type(order, { stock: first, num: '1000', ratio: '95', price: '2', buybackDays: '10', projectid: 1, ...partner });
  const { order, sent } = await declare(shanghai, fill, async () => '20260112');
  expect([order.form.values, sent]).toMatchObject([{ buybackMatchdate: '20260112', buybackDays: '12' }, []]);
});

test('what was filled in the day before is not sent with days that lead to another last day', async () => {
  const { order, sent } = await declare(shanghai, (order) => {
    type(order, { stock: first, num: '1000', ratio: '95', price: '2', buybackDays: '7', projectid: 1, ...partner });
    // seven days from yesterday
    order.form.set({ buybackMatchdate: '20260106' });
  });
  expect([order.form.values, sent]).toMatchObject([{ buybackMatchdate: '20260106', buybackDays: '6' }, []]);
  expect(order.form.errorMsg).toContain('改为6天');
  await order.form.submit();
  expect(sent).toMatchObject([{ inssubparam_xygh: { bb_days: 6, bb_matchdate: 20260106 } }]);
});

test('a loan names its pledge with the face value, and too small a pledge is refused', async () => {
  const other = { trdrivaltrader: 'Z9', trdrivalinvestor: 'WI001', trdrivalcompany: '9001' };
  const borrow = (instrqty: string) =>
    declare(firstLoan, (order) => {
      type(order, { stock: borrowed, num: '300', price: '1.5', buybackDays: '30', pledged, projectid: 1, ...other });
      order.form.set({ instrqty });
    });
  expect((await borrow('500')).sent).toMatchObject([
    {
      instrstk: { rows: [expect.arrayContaining(['101501', 'DA', 300, 0.015])] },
      impawn_list: [{ stkid: pledged.stkid, impawnqty: 500, stock_property: '00' }],
      inssubparam_zqjd: { total_ticketprice: 50_000, bb_days: 30 },
    },
  ]);
  const { order, sent } = await borrow('99');
  expect([order.form.errorMsg, sent]).toEqual(['您的质押债券面值总额为9900元，小于最小申报数量1万元，请确认核实', []]);
});

test('a loan tells what kind of entity the other side is, and names the contract where a broker stands between', async () => {
  const borrow = (trdrivalinvestor: string, cbpconfer_id = '') =>
    declare(firstLoan, (order) => {
      const other = { trdrivaltrader: 'Z9', trdrivalinvestor, trdrivalcompany: '9001', cbpconfer_id };
      type(order, { stock: borrowed, num: '300', price: '1.5', buybackDays: '30', pledged, projectid: 1, ...other });
      order.form.set({ instrqty: '50001' });
    });
  const { order, sent } = await borrow('WI021');
  expect([order.form.errors, sent]).toEqual([{ cbpconfer_id: expect.stringContaining('“机构经纪”') }, []]);
  expect((await borrow('WI021', '7')).sent).toMatchObject([{ inssubparam_zqjd: { bond_investor_type: '03' } }]);
  const { tips, sent: plain } = await borrow('WI001');
  expect(plain).toMatchObject([{ inssubparam_zqjd: { bond_investor_type: '01' } }]);
  expect(tips).toEqual(['质押数量超过最大可质押数量50000张，请确认核实']);
});

test('who pledges in another way loses what he has typed of the pledge, once he has agreed, and nothing else', async () => {
  const { order } = await declare(firstLoan, (order) => type(order, { stock: borrowed, num: '300', pledged }));
  const form = order.form as object as Form;
  const turn = (mode: string, isSure: boolean) => {
    const ask = vi.fn(async () => isSure);
    return turnPledgeMode(form, loanPledges({} as PledgeHost), mode, ask).then(() => ask.mock.calls.length);
  };
  expect([await turn('1', false), form.values['pledged']]).toEqual([1, pledged]);
  expect([await turn('1', true), form.values]).toEqual([
    1,
    expect.objectContaining({ pledgedMode: '1', pledged: '', stock: borrowed, num: '300' }),
  ]);
  // nothing is lost
  expect([await turn('0', false), form.values['pledgedMode']]).toEqual([0, '0']);
});
