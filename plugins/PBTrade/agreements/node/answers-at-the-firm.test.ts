/*
 * Plays a user who answers what partners have declared, against a practice firm, and checks what
 * becomes of declaration, contracts and money. Declarations are gathered from the firm's quotes,
 * `answer` fills in and submits the form for one, and the tests then wait until the exchange and
 * the window's cache show the result. All tests share one firm and its contracts, so each compares
 * with what it found at its own start instead of with fixed totals.
 */
import { askBeforeForm, ManualClock, marketType, PB_LBM, type TradeRow, textOf } from '@ob/trade';
import { expect, test, vi } from 'vitest';
import { SentAnswers } from '../../rules/common/sent-answers';
import { answerRules, answerTo, declarationKey, doubtOfAnswer } from '../common/answers';
import { agreementBusinesses } from '../common/businesses';
import type { AgreementType } from '../common/contracts';
import { OperationForm } from '../common/operation-form';
import type { AnswerDesk, Declared } from '../common/partners-terms';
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

// What a partner has declared becomes what he said when the user takes it, and nothing when he refuses.

const ACCOUNT = 1002;
startAgreementFirm();

/**
 * Made anew at each call, but `contracts` is handed over as a function, so the desk sees the cache
 * as it stands when it is asked.
 */
const desk = (): AnswerDesk => ({
  ...{ today, contracts, calc: repoCalc() },
  account: (projectid) => window.cache.asset(projectid) as TradeRow | undefined,
  stkname: (market, stkcode) => window.cache.stock(market, stkcode)?.stkname ?? '',
  hasNumbers: () => true,
  unitOf: () => '张',
});

const quotes: Record<AgreementType, () => Promise<TradeRow[]>> = {
  async sh_repurchase() {
    // Shanghai is asked by trader and security, not by account, so several queries are joined here
    // and `declarations` has to sift out the account's rows.
    const asked = { oppo_trader_id: 'W001', stkcode: '175301' };
    const [single, several] = await Promise.all(
      [1, 8].map((quote_type) => told(PB_LBM.QUERY_SHREPURCHASE_QUOTE, { ...asked, quote_type })),
    );
    const others = await told(PB_LBM.QUERY_SHREPURCHASE_QUOTE, { ...asked, quote_type: 1, stkcode: '175302' });
    return [...single!, ...several!, ...others];
  },
  sz_repurchase: () => told(PB_LBM.QUERY_SHREPURCHASE_QUOTE, { market: marketType.sz, projectid: ACCOUNT }),
  sz_bond_lending: () => told(PB_LBM.QUERY_SZBONDLENDING_QUOTE, { projectid: ACCOUNT }),
};

/** All declarations of a business to the account, each with its rows. */
async function declarations(type: AgreementType): Promise<Declared[]> {
  const rows = (await quotes[type]()).filter((row) => Number(row['projectid']) === ACCOUNT);
  const ids = new Set(rows.map((row) => row['cbpconfer_id']));
  // Rows with the same `cbpconfer_id` are one declaration: three rows with the ids A, A and B
  // become two, the first with two rows.
  return [...ids].map((id) => ({ type, rows: rows.filter((row) => row['cbpconfer_id'] === id) }));
}

/**
 * Fills in and submits the form as a user would and returns it, whether or not the answer went
 * through; callers read `form.errorMsg` and `outcome`. `from` decides which window sends it.
 */
async function answer(declared: Declared, choice: 'yes' | 'no', from = window, typed: TradeRow = {}) {
  const [row] = declared.rows as [TradeRow];
  // Only a loan has its pledged bonds asked for separately, by the `exec_id` of its first row.
  const pledge =
    declared.type === 'sz_bond_lending'
      ? await told(PB_LBM.QUERY_ENTRUST_PLEDGE_BOND_INFO, { sno: row['exec_id'] })
      : [];
  const given = { ...declared, pledge };
  const { calc } = desk();
  const model = new OperationForm(
    agreementBusinesses[declared.type],
    answerTo(given, desk()),
    { contract: row, calc, calendar, today: today(), unit: '张' },
    {
      ...{ clock, rules: answerRules(given, from.bond), bond: () => undefined },
      ...{ ask: async () => true, vaildNextFlow: async () => true },
    },
  );
  // nothing is wrong before anything was said
  expect(model.warning).toBe('');
  // The choice comes before the typed values, and the trial check below relies on it: only a yes
  // to an operation that is tried at all can be tried.
  model.form.$('answer').edit(choice);
  for (const [name, value] of Object.entries(typed)) model.form.$(name).edit(value);
  // what was typed since the first trial can be tried as well
  expect(model.canTry).toBe(choice === 'yes' && model.operation.isTried === true);
  await model.form.submit();
  return model;
}

/** Who refuses leaves everything as it is. Of two alike one is taken. */
const isRefused = (row: TradeRow, others: readonly TradeRow[]) => others.some((one) => kindOf(one) === kindOf(row));
/**
 * Property and direction together make a kind. The first declaration of a kind is taken and later
 * ones are refused, so both ways are covered where a kind occurs twice.
 */
const kindOf = (row: TradeRow) => `${row['entrust_prop']}${row['bsflag']}`;

/** What becomes of a contract, by what was declared: as the form said it. */
function outcome(row: TradeRow, terms: TradeRow, changed: readonly TradeRow[]): unknown[] {
  const { settleAmt, buybackMatchdate, price, matchamt } = terms;
  // Terms without a settled amount are those of a loan, for which no amounts are compared.
  const isLoan = settleAmt === undefined;
  // With nothing changed yet this is undefined and the comparison fails, which keeps the caller's
  // `waitFor` trying.
  const last = changed.at(-1);
  const kind = textOf(row['entrust_prop']);
  if (['BPB', 'BPN', 'BPC', 'BPT', 'BLA', 'BLE'].includes(kind)) {
    // The contract holds its last day as a number, the terms may hold it as text, hence the
    // conversion.
    const begun = { brp_contract_status: '1', matchprice: price, bb_matchdate: Number(buybackMatchdate) };
    return [last, isLoan ? begun : { ...begun, matchamt, clearamt: settleAmt }];
  }
  if (['BPU', 'BLC', 'BLD'].includes(kind)) {
    return [last, { brp_contract_status: '2', ...(!isLoan && { bb_matchclearamt: settleAmt }) }];
  }
  if (['BPW', 'BLF'].includes(kind)) return [last, { brp_contract_status: '9' }];
  // What is left changes the pledge alone: a repo must then hold the quantity that was moved in, a
  // loan just some face value.
  return [last, isLoan ? { total_ticketprice: expect.any(Number) } : { matchqty: terms['trans_in_stkqty'] }];
}

test.each<AgreementType>(['sh_repurchase', 'sz_repurchase', 'sz_bond_lending'])(
  'of %s everything that a partner wants can be taken or refused',
  async (type) => {
    const done: TradeRow[] = [];
    // One after the other on purpose: `changed` puts every difference down to the current answer,
    // and `done` must be up to date before the next choice.
    for (const declared of await declarations(type)) {
      const [row] = declared.rows as [TradeRow];
      const refuses = isRefused(row, done);
      // Kept as text, so a contract changed in place is noticed too. One that is new has no entry
      // here and counts as changed.
      const before = new Map(contracts().map((one) => [one['kid'], JSON.stringify(one)]));
      const changed = () => contracts().filter((one) => before.get(one['kid']) !== JSON.stringify(one));
      const model = await answer(declared, refuses ? 'no' : 'yes');
      // The kind stands on both sides only so that a failure names it.
      expect([kindOf(row), model.form.errorMsg, model.outcome?.state]).toEqual([kindOf(row), '', 'done']);
      const { declarations: all } = firm.practice.exchange.agreements;
      await vi.waitFor(() => expect(all.get(textOf(row['exec_id']))?.state).toBe(refuses ? 'refused' : 'taken'), 5000);
      if (refuses) expect(changed()).toEqual([]);
      else {
        await vi.waitFor(() => {
          const [found, expected] = outcome(row, model.terms, changed());
          expect([kindOf(row), found]).toEqual([kindOf(row), expect.objectContaining(expected as object)]);
        }, 5000);
      }
      // nobody answers twice
      const again = await answer(declared, 'yes');
      // Holds after a refusal as well: a yes can't follow a no.
      expect(again.form.errorMsg).toContain('已应答');
      done.push(row);
    }
    // The loop would pass with no declarations at all; at least seven must have been answered.
    expect(done.length).toBeGreaterThan(6);
  },
  60_000,
);

/** Once more what a partner has declared before, with other rows if need be. */
async function declareAgain(business: string, what: string, change: TradeRow = {}): Promise<Declared> {
  const { agreements } = firm.practice.exchange;
  const known = [...agreements.declarations.values()].find(
    ({ terms, to, order }) => !order && terms.business === business && terms.what === what && to?.projectid === ACCOUNT,
  )!;
  // Needs a contract still running and due after today; one due today doesn't count. It is used
  // for everything but 'begin'.
  const running = [...firm.practice.exchange.contracts.of(ACCOUNT)].find(
    ({ contract: { business: own, status, due }, side }) =>
      own === business && status === '1' && side === 'lender' && due > Number(today()),
  )!;
  const about = what === 'begin' ? {} : { contract: running.contract };
  const { id } = agreements.declare({ terms: known.terms, by: known.by, to: known.to, ...about });
  const rows = await quotes.sz_repurchase();
  const row = rows.find((one) => one['cbpconfer_id'] === id)!;
  // `change` alters only the row that the form is given. The exchange keeps the declaration with
  // the terms it was made with. Rows are looked up among Shenzhen's quotes, so other businesses
  // wouldn't be found.
  return { type: 'sz_repurchase', rows: [{ ...row, ...change }] };
}
/** What somebody is asked who has heard of it by the firm's records alone. */
const askedIn = ({ cache }: Pick<typeof window, 'cache'>, declared: Declared) =>
  doubtOfAnswer(new SentAnswers(), () => cache.getInstr().values(), declared).text;
const stateOf = ({ rows: [row] }: Declared) =>
  firm.practice.exchange.agreements.declarations.get(textOf(row!['exec_id']))?.state;

test('two users who take the same at the same moment agree once, and both learn what became of theirs', async () => {
  const other = await firm.open('100015');
  const declared = await declareAgain('sz', 'begin');
  // Neither answer below is noted in `sent`, so whatever the third user is told must come from the
  // instructions in the window's cache.
  const [before, sent] = [contracts().length, new SentAnswers()];
  // a third one is still filling in his
  const doubtAbout = () => doubtOfAnswer(sent, () => window.cache.getInstr().values(), declared);
  // The check is kept and asked twice: before the answers it has nothing to say, afterwards it
  // must stop the third user.
  const whyNot = (await askBeforeForm(declarationKey(declared), doubtAbout, async () => true, new ManualClock()))!;
  expect(await whyNot()).toBe('');
  const money = firm.practice.exchange.accounts.get(ACCOUNT)!.available;
  await Promise.all([answer(declared, 'yes'), answer(declared, 'yes', other)]);
  await vi.waitFor(() => expect(stateOf(declared)).toBe('taken'), 5000);
  // Two answers, one contract more: the second must not have made another.
  await vi.waitFor(() => expect(contracts().length).toBe(before + 1), 5000);
  const amount = Number(declared.rows[0]!['entrust_balance']);
  // The sign depends on which side the account is on, so only the size is compared. Counting it
  // once shows that the money didn't move twice.
  const gone = money - firm.practice.exchange.accounts.get(ACCOUNT)!.available;
  expect(Math.abs(gone)).toBeCloseTo(amount, 2);
  // each of them is told before he answers again, wherever the first answer came from
  for (const one of [window, other]) expect(askedIn(one, declared)).toContain('（接受）');
  expect(await whyNot()).toBe('该申报已有应答（接受），本次未提交，请核对指令');
  other.line.close();
});

test('what Shenzhen wants to know of a pledge and the declaration leaves open is asked, and told', async () => {
  const open = { stock_code_in: '', stock_code: '', impawn_amount_in: '', stock_property_in: '', asset_net_value: '' };
  const declared = await declareAgain('sz', 'stop', open);
  const names = answerTo(declared, desk())
    .fields({} as never)
    .map(({ name }) => name);
  // The list is exact, order included: a field asked without need fails here as much as one that
  // is missing.
  expect(names).toEqual(['answer', 'stkcode', 'instrqty', 'stock_property', 'investstrategy']);
  // This attempt has to fail without using up the declaration, or the next one would be told that
  // it is already answered. 900 pieces make a face value of 90,000, at 100 each.
  const other = await answer(declared, 'yes', window, { instrqty: '900' });
  expect([other.terms['denomination'], other.form.errorMsg]).toEqual([90_000, expect.stringContaining('900，对方')]);
  // the contract's pledge stands there already
  const same = await answer(declared, 'yes', window, { stock_property: '01' });
  expect([same.form.errorMsg, same.outcome?.state]).toEqual(['', 'done']);
  const { stkcode } = same.terms;
  // The map keeps the order of insertion, so the last one is the instruction just sent.
  const instr = [...firm.practice.exchange.instrs.values()].at(-1);
  expect(instr).toMatchObject({ stkcode, instrqty: 1000, contractterms: { stock_property: '01' } });
  await vi.waitFor(() => expect(stateOf(declared)).toBe('taken'), 5000);
});

test('an answer of which nothing is heard is unknown, happens once, and is found by who begins anew', async () => {
  // The number of contracts is read after declaring and before answering, so that only the answer
  // can raise it.
  const declared = await declareAgain('sz', 'begin');
  const { all } = firm.practice.exchange.contracts;
  const before = all.size;
  // Only the reply gets lost: the firm still carries out the order, as the additional contract
  // below shows.
  firm.practice.faults.add({ kind: 'drop', funcid: PB_LBM.INSTR_ORDER_MULTI });
  // The form waits on the manual clock, which stands still by itself. A second every 20 ms lets
  // its wait run out quickly; `finally` stops the timer even if the answer throws.
  const timer = setInterval(() => clock.advance(1000), 20);
  const { outcome, canSend } = await answer(declared, 'yes').finally(() => clearInterval(timer));
  // Unknown is not refused: sending again from the same form stays barred, since the first may
  // have arrived.
  expect([outcome?.state, canSend]).toEqual(['unknown', false]);
  await vi.waitFor(() => expect(all.size).toBe(before + 1), 5000);
  // A fresh window remembers nothing of what was sent and can learn of the answer only from the
  // firm's records.
  const anew = await firm.open();
  await vi.waitFor(() => expect(askedIn(anew, declared)).toContain('（接受）'), 5000);
  expect((await answer(declared, 'yes', anew)).form.errorMsg).toContain('已应答');
  // Still one more than before: the second attempt was turned down and agreed nothing.
  expect(all.size).toBe(before + 1);
  anew.line.close();
}, 60_000);
