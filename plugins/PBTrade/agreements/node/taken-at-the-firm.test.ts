/*
 * Takes existing contracts and instructions into the declaration form and checks that what is
 * declared from it matches its model. `formOfContract` and `formOfInstruction` turn a row into
 * form values, asking `source` for the bonds in pledge, and `fillIn` puts these into an order made
 * by `formFor`. The first test goes the whole way round: contract to form, form to a new contract,
 * and for repos the new instruction back to an equal form. The others look at the values alone:
 * what is left empty, carried along, cleared or split.
 */
import { add, PB_LBM, sub, type TradeRow, textOf, toDisposable } from '@ob/trade';
import { expect, test, vi } from 'vitest';
import { interestOf } from '../../../../practice/common/agreements/interest';
import { DeclaredOrder, type DeclaredQuestion } from '../../order-entry/common/declared-order';
import { type AgreementType, isContractOf } from '../common/contracts';
import { type AgreementDesk, repoForms } from '../common/first-declarations';
import { firstLoan } from '../common/first-loan';
import type { PledgedEntry } from '../common/pledged-list';
import { fillIn, formOfContract, formOfInstruction, type PledgeSource } from '../common/taken-terms';
import { clock, contracts, repoCalc, startAgreementFirm, today, told, window } from './agreements.testing';

// A contract that is taken into the form becomes another one like it, by the firm's books.

startAgreementFirm();

/**
 * Puts both questions to the running firm. A contract is found by its date, its number and its
 * project, which the request knows by other names than the row does.
 */
const source: PledgeSource = {
  ofContract: ({ trddate: clear_date, hs_contract_id: sno, projectid }) =>
    told(PB_LBM.QUERY_CONTRACT_PLEDGE_BOND_INFO, { clear_date, sno, projectid }),
  ofInstruction: ({ instrsno }) => told(PB_LBM.QUERY_PLEDGED_BOND, { instrsno }),
};
/**
 * Made anew on each call, with fixed answers in place of a user and a quote service. `tradeDay`
 * gives back the day unchanged, so no choice of another day comes up.
 */
const desk = (): AgreementDesk => ({
  ...{ today, cache: window.cache as never, calc: repoCalc() },
  ...{
    hasNumbers: () => true,
    tradeDay: async (day) => day,
    acceptsTerms: async () => true,
    investorType: async () => '01',
    closingPrice: async () => 1,
  },
});

/**
 * Builds the first form of the business. The returned `ask` is a mock that lets a test see whether
 * anything got as far as being asked.
 */
function formFor(type: AgreementType) {
  const description = type === 'sz_bond_lending' ? firstLoan(desk()) : repoForms(type, desk())[0]!;
  // Sends at once instead of showing a question, and turns the first answer into an outcome: an
  // `errcode` means refused, anything else done.
  const ask = vi.fn(async ({ input, send }: DeclaredQuestion) => {
    const [answer] = await send(input);
    return {
      row: {},
      state: answer?.errcode ? ('refused' as const) : ('done' as const),
      reason: textOf(answer?.errmsg),
    };
  });
  // The cache is inherited from the window's own, with `on` replaced by one that never calls back.
  // The form reads live data but does not hear of changes while a test compares its values.
  const order = new DeclaredOrder(description, {
    ...{ clock, ask, search: () => [], isTrader: () => true, vaildNextFlow: async () => true },
    ...{
      cache: Object.assign(Object.create(window.cache), { on: () => toDisposable(() => {}) }) as never,
      rules: { bond: window.bond as never },
    },
    watchQuote: () => toDisposable(() => {}),
  });
  return { order, ask };
}

const money = ['stkcode', 'matchqty', 'matchprice', 'matchamt', 'bb_days', 'total_ticketprice', 'clearamt'];
/** `days`: how long its money would be used from another day on, which a weekend at either end makes longer or shorter. */
function figures(row: TradeRow | undefined, days = row?.['cashholdingdays']) {
  // Lets the caller poll for a row that has not arrived: undefined differs from any figures, so
  // the wait goes on.
  if (!row) return;
  const [amount, rate] = [Number(row['matchamt']), Number(row['matchprice'])];
  // The difference in interest between `days` and the days the row really has. With the row's own
  // days both terms are equal, the difference is zero and `clearamt` stays as it is.
  const other = sub(interestOf(amount, rate, Number(days)), interestOf(amount, rate, Number(row['cashholdingdays'])));
  return {
    ...Object.fromEntries(money.map((name) => [name, row[name]])),
    clearamt: add(row['clearamt'] as number, other),
  };
}

/**
 * The number of pledged bonds is not read from the row, so the firm is asked about one candidate
 * after the other until the count fits. It throws when none does, which names the missing test
 * data instead of failing later on an undefined row.
 */
async function running(type: AgreementType, bonds: number): Promise<TradeRow> {
  for (const row of contracts()) {
    const isMeant = isContractOf(type, row) && !['0c', 'DH'].includes(textOf(row['bsflag']));
    if (!isMeant || row['oppo_trader_id'] !== 'W001') continue;
    if ((await source.ofContract(row)).length === bonds) return row;
  }
  throw new Error(`no contract of ${type} has ${bonds} bonds in pledge`);
}

test.each<readonly [AgreementType, bonds: number]>([
  ['sh_repurchase', 1],
  ['sh_repurchase', 3],
  ['sz_repurchase', 1],
  ['sz_bond_lending', 1],
  ['sz_bond_lending', 3],
])(
  'of %s with %i in pledge another one is made that is alike',
  async (type, bonds) => {
    const contract = await running(type, bonds);
    const { order } = formFor(type);
    fillIn(order, await formOfContract(type, contract, desk(), source));
    // Noted before the submit: the new contract is recognised as the one whose `kid` was not there
    // yet.
    const known = new Set(contracts().map(({ kid }) => kid));
    await order.form.submit();
    expect(order.form.errorMsg).toBe('');
    const made = () => contracts().find(({ kid }) => !known.has(kid));
    // The old contract is converted to the holding days of the new one before comparing. The same
    // term begun on another day can span other weekends, and `clearamt` would differ by that
    // interest.
    await vi.waitFor(() => expect(figures(made())).toEqual(figures(contract, made()?.['cashholdingdays'])), 8000);
    // The way back from the instruction is checked for repos alone.
    if (type === 'sz_bond_lending') return;
    const instr = [...window.cache.getInstr().values()].at(-1)!;
    const again = formFor(type).order;
    fillIn(again, await formOfInstruction(instr, desk(), source));
    // Compares all values of the form, so a field that is lost or changed between declaring and
    // taking in again shows up here.
    expect(again.form.values).toEqual(order.form.values);
  },
  30_000,
);

test('Shenzhen declares one bond alone: of several the user says which', async () => {
  const { order, ask } = formFor('sz_repurchase');
  fillIn(order, await formOfContract('sz_repurchase', await running('sz_repurchase', 3), desk(), source));
  // With three bonds in pledge none is chosen for the user: bond and amount stay empty, while
  // terms that don't depend on the bond, such as the price, are filled in.
  expect(order.value).toMatchObject({ market: '', stkcode: '', matchamt: '', price: 0.023, pledgedMode: 0 });
  await order.form.submit();
  // The form stops at the missing bond code, and `ask` was never called, so nothing was sent.
  expect([order.form.errorMsg, ask.mock.calls]).toEqual(['请填写【质押券代码】', []]);
});

test('what Shenzhen agrees on besides comes along', async () => {
  const { order } = formFor('sz_repurchase');
  const agreed = { stock_property: '01', grace_days: 3, disposal_flag: 1 };
  const contract = { ...(await running('sz_repurchase', 1)), ...agreed };
  fillIn(order, await formOfContract('sz_repurchase', contract, desk(), source));
  // The row holds the days and the flag as numbers, the form as text: 3 becomes '3'.
  expect(order.value).toMatchObject({ stock_property: '01', grace_days: '3', disposal_flag: '1' });
  // An instruction keeps this property inside a JSON text, nested and under another name than in a
  // contract.
  const stored = JSON.stringify({ Repurchase: { stockProperty: '01' } });
  const instr = { projectid: 1002, market: '0', stkcode: '148301', ori_param_value_instr_stk: stored };
  expect((await formOfInstruction(instr, desk(), source))['stock_property']).toBe('01');
});

test('nothing of what stood in the form before goes to the other side of the next one', async () => {
  const { order } = formFor('sz_repurchase');
  // Leftovers in fields the next instruction says nothing about. They must be reset, or the former
  // partner and remark would go out with the new declaration.
  order.form.set({ trdrivaltrader: 'W002', cbpconfer_id: '77', grace_days: '3', buybackRemark: '旧' } as never);
  const instr = { projectid: 1002, market: '0', stkcode: '148301', instrqty: 1000 };
  fillIn(order, await formOfInstruction(instr, desk(), source));
  expect(order.form.values).toMatchObject({ trdrivaltrader: '', cbpconfer_id: '', grace_days: '0', buybackRemark: '' });
});

test.each([true, false])('a number comes along only where users agree on numbers: %s', async (hasNumbers) => {
  const instr = { projectid: 1002, market: '0', stkcode: '148301', instrqty: 1000, cbpconfer_id: '77' };
  // Overrides the one answer of the desk that this test varies; the rest stays as in the other
  // tests.
  const taken = await formOfInstruction(instr, { ...desk(), hasNumbers: () => hasNumbers }, source);
  expect(taken['cbpconfer_id']).toBe(hasNumbers ? '77' : undefined);
});

test('the money of a contract is shared among its bonds to the last cent, or not at all', async () => {
  const contract = { market: '1', stkcode: '888888', matchamt: 100_000, exchrate: 0.3333, projectid: 1002 };
  // Replaces the firm's answer by bonds of equal quantity, so that the money should fall into
  // equal shares.
  const bonds = (...codes: string[]) => ({
    ...source,
    ofContract: async () => codes.map((code) => ({ stkid: `${code}SS`, impawnqty: 1000 })),
  });
  const taken = (...codes: string[]) => formOfContract('sh_repurchase', contract, desk(), bonds(...codes));
  const { impawn_list } = await taken('175301', '175302', '175303');
  // 100,000 divided by three leaves one cent over, which goes to the first bond: 33,333.34 +
  // 33,333.33 + 33,333.33 = 100,000.00.
  expect((impawn_list as PledgedEntry[]).map(({ impawnamt }) => impawnamt)).toEqual([33_333.34, 33_333.33, 33_333.33]);
  // One bond without a known face value rejects the whole contract, rather than leaving a list
  // with part of the money.
  await expect(taken('175301', '999999')).rejects.toThrow('面值未知');
});
