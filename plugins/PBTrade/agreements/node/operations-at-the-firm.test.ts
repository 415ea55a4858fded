/*
 * Operates on contracts through the same form model that users fill in, then checks that the
 * contract cache shows what the form promised. `open` picks a fitting contract from the running
 * firm and builds an `OperationForm` on it; `operate` enters the values, submits, and polls until
 * the expectation of the case holds. The cases are tables of typed values paired with a function
 * that says which row to look at and what it must contain. All tests share one firm, its cache and
 * its clock, so a contract changed by one test stays changed for the next. The last tests cover
 * repeated requests, the view of a pledge change and two users acting at once.
 */
import { MULTI_PLEDGED_BOND_CODE, PB_LBM, type TradeRow, textOf } from '@ob/trade';
import { expect, test, vi } from 'vitest';
import { SentAnswers } from '../../rules/common/sent-answers';
import { exchangesBonds, pledgedBondsOf } from '../../workflow/common/pledged-bonds';
import { agreementBusinesses, inquiryRules } from '../common/businesses';
import { type AgreementType, contractSno, isContractOf } from '../common/contracts';
import { doubtOfOperation, type OperationName, refusalOf } from '../common/operation';
import { OperationForm } from '../common/operation-form';
import type { PledgeChange } from '../common/pledge';
import {
  calendar,
  clock,
  contracts,
  firm,
  repoCalc,
  startAgreementFirm,
  today,
  told,
  window,
} from './agreements.testing';

// What the form said is what the firm's contract says afterwards.

/** Takes whatever is declared to him. */
const PARTNER = 'W001';
startAgreementFirm();

/**
 * Reads the row anew by `kid`, because the copy that `open` hands out keeps the values from before
 * the operation.
 */
const again = ({ kid }: TradeRow) => contracts().find((row) => row['kid'] === kid)!;

/** The pledge of several has a code of its own. */
const hasSeveral = (row: TradeRow) =>
  row['stkcode'] === MULTI_PLEDGED_BOND_CODE || Number(row['total_ticketprice']) > 200_000;
const hasLent = ({ bsflag }: TradeRow) => bsflag === '0c' || bsflag === 'DH';

/**
 * Takes the first contract that fits the type, the partner and `isMeant`, and that the operation
 * itself would not refuse today. Contracts already used up by earlier tests are passed over
 * through `refusalOf`. Since the search goes by cache order, two calls with equal arguments and
 * nothing operated between them give the same contract.
 */
function open(type: AgreementType, name: OperationName, isMeant: (row: TradeRow) => boolean, partner = PARTNER) {
  const business = agreementBusinesses[type];
  const operation = business.operations.find((one) => one.name === name)!;
  const calc = repoCalc();
  const days = { today, settledOn: (day: string) => calc.getSettleDate(day) };
  const contract = contracts().find(
    (row) =>
      isContractOf(type, row) &&
      textOf(row['oppo_trader_id']) === partner &&
      isMeant(row) &&
      !refusalOf(operation, row, days),
  )!;
  // The contract is copied so that expectations can still read its earlier figures after the firm
  // has changed the row.
  const desk = { contract: { ...contract }, calc, calendar, today: today(), unit: '张' };
  // The rules of the business are narrowed to this operation. Both `ask` and `vaildNextFlow` agree
  // at once, so no question to the user holds up a submit.
  const model = new OperationForm(business, operation, desk, {
    ...{ clock, rules: inquiryRules(business.rules(window.bond), name), bond: () => undefined },
    ...{ ask: async () => true, vaildNextFlow: async () => true },
  });
  return { model, contract: desk.contract };
}

const bond = (market: string, stkcode: string) => ({ market, stkcode, name: '', stktype: '' });
const back = { repayQty: '800', targetFullAmount: '0', targetPayAmount: '0' };
/**
 * Brings in 500 of one bond and takes nothing out. The loan's `pledgeChange` case expects
 * `total_ticketprice` to rise by 50,000 for it, which is 100 for each of the 500.
 */
const change: PledgeChange = {
  in: [{ stkid: '148302SZ', stkcode: '148302', name: '', qty: '500', property: '00' }],
  out: [],
};
/**
 * The amount is compared only when the terms of the form carry a `settleAmt`; otherwise the status
 * alone decides.
 */
const ended = (contract: TradeRow, { settleAmt }: TradeRow) => [
  { ...again(contract) },
  { brp_contract_status: '2', ...(settleAmt !== undefined && { bb_matchclearamt: settleAmt }) },
];
/**
 * A continued contract is a new row that names the old one in `join_contract_id`. Until it arrives
 * the row is undefined, the match fails and `operate` tries again. The 8 days are the
 * `buybackDays` typed in the `expiredContinue` cases.
 */
const wentOn = (contract: TradeRow, { settleAmt, buybackMatchdate }: TradeRow) => [
  contracts().find((row) => row['join_contract_id'] === textOf(contract['contract_sno'])),
  { bb_days: 8, ...(settleAmt !== undefined && { clearamt: settleAmt, bb_matchdate: Number(buybackMatchdate) }) },
];
const released = (contract: TradeRow) => [again(contract), { brp_contract_status: '9' }];

type After = (contract: TradeRow, terms: TradeRow) => unknown[];
/**
 * Shared by both exchanges' repos, which differ here in the market and code of the bond that
 * replaces the pledged one. The expected `exchrate` is the `newRatio` worked out by the form, so
 * the test compares form and firm rather than a fixed figure.
 */
const repos = (market: string, code: string): Record<OperationName, readonly [typed: TradeRow, after: After]> => ({
  expiredPurchase: [{}, ended],
  expiredContinue: [{ price: '1.875', buybackDays: '8' }, wentOn],
  earlyStop: [{ price: '1.5' }, ended],
  pledgeChange: [
    { stkcode: bond(market, code), instrqty: '2000' },
    (contract, { newRatio }) => [again(contract), { stkcode: code, matchqty: 2000, exchrate: newRatio }],
  ],
  releasePledge: [{}, released],
});
const cases: Record<AgreementType, ReturnType<typeof repos>> = {
  sh_repurchase: repos('1', '175304'),
  sz_repurchase: repos('0', '148304'),
  sz_bond_lending: {
    expiredPurchase: [back, ended],
    expiredContinue: [{ price: '1.25', buybackDays: '8' }, wentOn],
    earlyStop: [{ ...back, price: '1.5' }, ended],
    pledgeChange: [
      { impawn_list: change },
      (contract) => [again(contract), { total_ticketprice: Number(contract['total_ticketprice']) + 50_000 }],
    ],
    releasePledge: [{}, released],
  },
};
/**
 * Flattens the table to one row per type and operation: three types with five operations each give
 * 15 tests.
 */
const named = Object.entries(cases).flatMap(([type, operations]) =>
  Object.entries(operations).map(([name, one]) => [type as AgreementType, name as OperationName, ...one] as const),
);

// `open` runs inside the test, not while the table is built, so the search sees the contracts as
// earlier tests have left them.
test.each(named)('%s %s', (type, name, typed, after) =>
  operate(
    open(type, name, (row) => !hasSeveral(row) && !hasLent(row)),
    typed,
    after,
  ),
);

const stopped = { price: '1.5' };
/**
 * A swap: 2000 of one bond come in and 1000 of another go out, so the pledge grows by 1000 in all.
 */
const swapped = {
  ...{ stkcode: bond('0', '148304'), instrqty: '2000' },
  ...{ oriStkcode: bond('0', '148301'), oriInstrqty: '1000' },
};
// The order of the `pledgeChange` rows matters, since their quantities build on one another. The
// swap must leave 4000, adding 500 makes 4500, taking out 500 makes 4000 again, and the change
// that enters just a `yieldAmount` leaves the 4000 alone. Moving or dropping a row shifts the
// figures of those after it.
test.each<readonly [AgreementType, OperationName, side: 'several bonds' | 'the lender', typed: TradeRow, after: After]>(
  [
    ['sh_repurchase', 'earlyStop', 'several bonds', stopped, ended],
    ['sz_repurchase', 'earlyStop', 'several bonds', stopped, ended],
    ['sz_bond_lending', 'earlyStop', 'several bonds', { ...back, ...stopped }, ended],
    [
      ...(['sz_repurchase', 'pledgeChange', 'several bonds', swapped] as const),
      (contract, { newRatio, newDenomination }) => [
        again(contract),
        { matchqty: 4000, exchrate: newRatio, total_ticketprice: newDenomination },
      ],
    ],
    [
      ...(['sz_repurchase', 'pledgeChange', 'several bonds'] as const),
      { changeType: '01', stkcode: bond('0', '148304'), instrqty: '500' },
      (contract, { newDenomination }) => [again(contract), { matchqty: 4500, total_ticketprice: newDenomination }],
    ],
    [
      ...(['sz_repurchase', 'pledgeChange', 'several bonds'] as const),
      { changeType: '02', oriStkcode: bond('0', '148304'), oriInstrqty: '500' },
      (contract, { newDenomination }) => [again(contract), { matchqty: 4000, total_ticketprice: newDenomination }],
    ],
    [
      ...(['sz_repurchase', 'pledgeChange', 'several bonds'] as const),
      { changeType: '03', yieldAmount: '60' },
      (contract) => [again(contract), { matchqty: 4000, exch_out_fruits: 60 }],
    ],
    ['sh_repurchase', 'earlyStop', 'the lender', stopped, ended],
    ['sh_repurchase', 'releasePledge', 'the lender', {}, released],
    ['sz_bond_lending', 'earlyStop', 'the lender', { ...back, ...stopped }, ended],
  ],
)('%s %s of %s', (type, name, side, typed, after) => {
  // Lent contracts are kept out of the cases of several bonds, while the lender's cases accept a
  // pledge of any size.
  const isMeant = side === 'the lender' ? hasLent : (row: TradeRow) => hasSeveral(row) && !hasLent(row);
  return operate(open(type, name, isMeant), typed, after);
});

/**
 * Fields are entered in the order in which the case lists them, as a user would do one after the
 * other.
 */
async function operate({ model, contract }: ReturnType<typeof open>, typed: TradeRow, after: After) {
  for (const [field, value] of Object.entries(typed)) {
    // A field with an entry in `follow` must go through `model.type`, where the model can act on
    // it; the others are edited directly in the form.
    if (model.operation.follow?.[field]) model.type(field, value);
    else model.form.$(field).edit(value);
  }
  // Read before the submit, so the contract is held against what the form said at the moment of
  // sending.
  const { terms } = model;
  await model.form.submit();
  // Compared as one array, so a failing case shows the form's message beside the state of the
  // outcome.
  expect([contractSno(contract), model.form.errorMsg, model.outcome?.state]).toEqual([expect.any(String), '', 'done']);
  // The firm's contract may change later than the answer arrives. Each try moves the test clock on
  // by 500 and calls `after` again, which reads the cache afresh; the whole wait is limited to
  // 8000 ms.
  await vi.waitFor(() => {
    clock.advance(500);
    const [row, expected] = after(contract, terms);
    expect(row).toMatchObject(expected as object);
  }, 8000);
}

test('who ends a contract again is asked in any window while the other side thinks, and not once it has refused', async () => {
  const sent = new SentAnswers();
  // Ends a contract with the given partner, notes the answer, and returns a function that works
  // out the doubt anew on each call. Its parameters let the test swap the noted answers for others
  // and switch off the mark on the contract.
  const end = async (partner: string) => {
    const { model, contract } = open('sh_repurchase', 'earlyStop', (row) => !hasLent(row), partner);
    await model.form.submit();
    sent.note(textOf(contract['kid']), '提前终止', model.outcome!);
    return (own = sent, isMarked = true) =>
      doubtOfOperation(
        own,
        () => window.cache.getInstr().values(),
        contract,
        model.business as never,
        () => isMarked,
      ).text;
  };
  const [waiting, refusing] = [await end('W003'), await end('W002')];
  // Directly after sending, the refusal has not arrived, so this contract is still asked about as
  // well.
  expect(refusing()).toContain('（提前终止）');
  // One partner leaves the request open and the doubt stays; the other refuses, and its text
  // becomes empty.
  await vi.waitFor(() => expect([waiting(), refusing()]).toEqual([expect.stringContaining('（提前终止）'), '']), 8000);
  // Empty notes stand for a window that sent nothing itself. There the doubt has to come from the
  // shared instructions and the mark; without the mark no question is left.
  const another = new SentAnswers();
  expect([waiting(another), waiting(another, false)]).toEqual([expect.stringContaining('（提前终止）'), '']);
});

test.each([
  ['sh_repurchase', bond('1', '175304')],
  ['sz_repurchase', bond('0', '148304')],
] as const)('who looks at a change of pledge of %s learns what comes in, and what goes out', async (type, stkcode) => {
  const { model, contract } = open(type, 'pledgeChange', (row) => !hasSeveral(row) && !hasLent(row));
  model.form.$('stkcode').edit(stkcode);
  model.form.$('instrqty').edit('2000');
  await model.form.submit();
  // A Map keeps the order of insertion, so the last match is the instruction just submitted, not
  // one left by an earlier test.
  const instr = [...window.cache.getInstr().values()].findLast(exchangesBonds)!;
  const rows = await told(PB_LBM.QUERY_ENTRUST_PLEDGE_BOND_INFO, { instrsno: textOf(instr['instrsno']), ordersno: '' });
  // The new bond comes in with the 2000 typed, and the old one goes out with its whole former
  // quantity. Both facts are read by position, so reordering them in `pledgedBondsOf` breaks this
  // check.
  expect(pledgedBondsOf(rows).map(({ isIn, facts }) => [isIn, facts[0]?.value, facts[3]?.value])).toEqual([
    [true, stkcode.stkcode, '2000'],
    [false, contract['stkcode'], textOf(contract['matchqty'])],
  ]);
});

test('a contract that two users end at the same moment is settled once', async () => {
  const isMeant = (row: TradeRow) => !hasSeveral(row) && !hasLent(row);
  // Both forms are opened before either is submitted; that is what makes them hold the same
  // contract.
  const [one, other] = [
    open('sh_repurchase', 'expiredPurchase', isMeant),
    open('sh_repurchase', 'expiredPurchase', isMeant),
  ];
  expect(one.contract['kid']).toBe(other.contract['kid']);
  const account = firm.practice.exchange.accounts.get(Number(one.contract['projectid']))!;
  const before = account.available;
  await Promise.all([one.model.form.submit(), other.model.form.submit()]);
  await vi.waitFor(() => expect(again(one.contract)['brp_contract_status']).toBe('2'), 8000);
  // How far the available money has fallen since before the two submits.
  const paid = () => before - account.available;
  await vi.waitFor(() => expect(paid()).toBeCloseTo(Number(one.contract['clearamt']), 2), 5000);
  // nothing else is on its way
  await new Promise((done) => setTimeout(done, 1500));
  // Checked a second time after the pause: a second settlement arriving late would double the
  // amount, which the first check alone could miss.
  expect(paid()).toBeCloseTo(Number(one.contract['clearamt']), 2);
});
