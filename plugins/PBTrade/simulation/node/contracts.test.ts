/*
 * Lets two colleagues work on the same two accounts: they operate on running contracts, answer
 * quotes and declare new contracts, while answers are disturbed and pages are replaced. Each
 * intention is a wish with a name, which gathers the outcomes told to either of them and knows
 * which instructions of the exchange belong to it. An action asks for doubts first, then fills in
 * a form and submits it, and notes what was sent so that the next doubt can find it. After the
 * recovery the instructions there are counted against the outcomes told, and the contracts on each
 * page are compared with those of the exchange.
 */
import {
  askBeforeForm,
  createRepoCalc,
  entrustProp,
  formatDate,
  PB_LBM,
  type RowOutcome,
  sleep,
  type TradeRow,
  textOf,
  toldOf,
} from '@ob/trade';
import {
  answerRefusal,
  answerRules,
  answerText,
  answerTo,
  declarationKey,
  doubtOfAnswer,
} from '../../agreements/common/answers';
import { agreementBusinesses, inquiryRules } from '../../agreements/common/businesses';
import { type AgreementType, hasBorrowed, isContractOf } from '../../agreements/common/contracts';
import { type AgreementDesk, repoForms } from '../../agreements/common/first-declarations';
import { firstLoan } from '../../agreements/common/first-loan';
import { type ContractOperation, doubtOfOperation, refusalOf } from '../../agreements/common/operation';
import { OperationForm } from '../../agreements/common/operation-form';
import type { AnswerDesk, Declared } from '../../agreements/common/partners-terms';
import { fillIn, formOfContract } from '../../agreements/common/taken-terms';
import { SentAnswers } from '../../rules/common/sent-answers';
import { openPerson, type Person } from './agreed-desk.testing';
import { type Desk, hear, staleRecords } from './desk.testing';
import { simulate } from './world.testing';

// Agreed repos and bond loans: what is declared of them, or answered, is so once, and its user is told what is so.

const ACCOUNTS = [1002, 1014];
/**
 * Instructions have three of the four entries, so a draw from the list falls mostly on them.
 */
const calls = [PB_LBM.INSTR_ORDER_MULTI, PB_LBM.INSTR_ORDER_MULTI, PB_LBM.INSTR_ORDER_MULTI, PB_LBM.RISK_PRECALC];
const calendar = { min: 0, max: 0 };
const types = ['sh_repurchase', 'sz_repurchase', 'sz_bond_lending'] as const;

/**
 * Shared by both people when they want the same thing under the same name, so that the final count
 * covers the outcomes of both.
 */
interface Wish {
  readonly name: string;
  /** Instructions that it has brought. */
  isOf(instr: TradeRow): boolean;
  readonly outcomes: RowOutcome[];
}

simulate('contracts', async (world) => {
  const { firm, chance, pick, between, tell, pass, clock } = world;
  const { exchange } = firm.practice;
  const people: Person[] = [await openPerson(world, '100001'), await openPerson(world, '100015')];
  const wishes = new Map<string, Wish>();
  const faults: string[] = [];
  const today = () => formatDate('yyyyMMdd', new Date(firm.practice.day.now()));
  const contractsOf = ({ cache }: Desk) => [...cache.getBuybackContract().values()];
  const calcOf = ({ cache }: Desk) => createRepoCalc({ cache, calendar: () => calendar, today });
  // A failed query throws. The actions don't catch it, so it ends them and is written down by
  // logged.
  const ask = async ({ line }: Desk, funcid: number, params: TradeRow) => {
    const { errcode, errmsg, data } = toldOf(await line.api.callLBMAsync(funcid, params, { isQuery: true }));
    if (errcode) throw new Error(errmsg);
    return [...data];
  };
  /** Of each page, as its modules have them. */
  const sentBy = new Map<Desk, Record<'operations' | 'answers', SentAnswers>>();
  // Kept by desk and not by person: a page that comes back with another desk gets fresh objects,
  // built again from person.doubts.
  const sentOf = (person: Person) => {
    const known = sentBy.get(person.desk) ?? {
      operations: new SentAnswers(person.doubts('Operation')),
      answers: new SentAnswers(person.doubts('Answer')),
    };
    sentBy.set(person.desk, known);
    return known;
  };
  // The first caller's isOf stays in force. Later ones under that name only add outcomes, so a
  // name has to stand for one set of instructions.
  const wishFor = (name: string, isOf: Wish['isOf']) => {
    const wish = wishes.get(name) ?? { name, isOf, outcomes: [] };
    wishes.set(name, wish);
    return wish;
  };
  const heard = (person: Person, wish: Wish, outcome: RowOutcome) =>
    hear(wish.outcomes, outcome, (text) => person.say(`${wish.name}: ${text}`));
  /** He is careful: what may have been done already isn't done again. */
  const decide = (person: Person, name: string) => async (text: string) => {
    await sleep(clock, between(600, 5000));
    person.say(`leaves ${name}: ${text}`);
    return false;
  };
  /** Fills it in and sends it, now and then with a key that bounces. */
  const submit = async (person: Person, own: Desk, model: OperationForm, wish: Wish) => {
    // Not awaited, so the risk check may still be running when the form is submitted.
    if (model.operation.isTried && chance(60)) void model.tryRisk();
    // A second attempt follows only if the first was refused or never left the form. After 'done'
    // or 'unknown' it would risk the same instruction twice.
    for (let time = 0; time < 2; time++) {
      await sleep(clock, between(600, 10_000));
      // The page was replaced before anything was sent, so there is no outcome to count.
      if (person.desk !== own) return;
      const sending = model.form.submit();
      // A second submit while the first is under way. If both went out, the count at the end would
      // find one instruction more than was told.
      if (chance(30)) void model.form.submit();
      // If the page is replaced while this runs, 'unknown' is recorded: the instruction may or may
      // not be there, and the final count allows both.
      await sending;
      // nobody reads that any more
      if (person.desk !== own) return void wish.outcomes.push({ row: {}, state: 'unknown', reason: '页面已关闭' });
      if (model.outcome?.state === 'done' || model.outcome?.state === 'unknown') break;
      person.say(`${wish.name}: reads ${model.form.errorMsg}`);
    }
    if (model.outcome) heard(person, wish, model.outcome);
  };
  const common = { ...{ clock, bond: () => undefined, ask: async () => true, vaildNextFlow: async () => true } };

  // Picks a contract and an operation that isn't refused for it, asks about doubts, opens the
  // form, types into it and submits. After the question it checks that the page is still the one
  // it began on.
  const operate = async (person: Person) => {
    const own = person.desk;
    const calc = calcOf(own);
    const days = { today, settledOn: (day: string) => calc.getSettleDate(day) };
    const type: AgreementType = pick(types);
    const business = agreementBusinesses[type];
    // Yields pairs of contract and operation. A pair is wrapped in a further array because flatMap
    // takes one level away, and a refused operation gives an empty array and disappears.
    const all = contractsOf(own)
      .filter((row) => isContractOf(type, row) && ACCOUNTS.includes(Number(row['projectid'])))
      .flatMap((row) => business.operations.flatMap((one) => (refusalOf(one, row, days) ? [] : [[row, one] as const])));
    if (!all.length) return;
    // he does again what nothing seems to have come of, or what a colleague does
    const again = all.filter(([one, { caption }]) => wishes.has(`${caption} ${one['kid']}`));
    // The names looked up for again are built like name below, from caption and kid. If one of
    // them changes, repetitions are no longer recognised.
    const [row, operation] = pick(again.length && chance(60) ? again : all) as readonly [TradeRow, ContractOperation];
    // The form keeps the contract as it was when chosen, even if the record in the cache changes
    // while he types.
    const contract = { ...row };
    const key = textOf(contract['kid']);
    const name = `${operation.caption} ${key}`;
    const wish = wishFor(name, (instr) => isAbout(instr, contract) && isKind(instr, operation));
    const { operations: sent } = sentOf(person);
    // A function, so that the instructions are read from the cache when the question is put and
    // not when the operation was chosen.
    const doubtAbout = () =>
      doubtOfOperation(
        sent,
        () => own.cache.getInstr().values(),
        contract,
        business,
        () => false,
      );
    const whyNot = await askBeforeForm(key, doubtAbout, decide(person, name), clock);
    if (!whyNot || person.desk !== own) return;
    person.say(`opens ${name}`);
    const desk = { contract, calc, calendar, today: today(), unit: '张' };
    const model = new OperationForm(business, operation, desk, {
      ...{ ...common, rules: inquiryRules(business.rules(own.bond), operation.name) },
      whyNot,
      // Notes the outcome under the same key that doubtAbout searches by, which lets a later
      // attempt on this contract be questioned.
      sending: (outcome) => sent.note(key, operation.caption, outcome),
    });
    // typed offers more fields than one form has, so those that are missing are skipped. Fields
    // with a follow entry go through model.type, the others are edited directly.
    for (const [field, value] of Object.entries(typed(type, contract))) {
      if (!model.form.has(field)) continue;
      if (operation.follow?.[field]) model.type(field, value);
      else model.form.$(field).edit(value);
    }
    await submit(person, own, model, wish);
  };

  const answerDesk = (own: Desk): AnswerDesk => ({
    ...{ today, contracts: () => contractsOf(own), calc: calcOf(own), hasNumbers: () => true, unitOf: () => '张' },
    account: (projectid) => own.cache.asset(projectid) as TradeRow | undefined,
    stkname: (market, stkcode) => own.cache.stock(market, stkcode)?.stkname ?? '',
  });
  // The query for sh_repurchase goes by trader and doesn't use projectid, so its rows may belong
  // to other accounts. answer filters them afterwards.
  const quotes: Record<AgreementType, (own: Desk, projectid: number) => Promise<TradeRow[]>> = {
    sh_repurchase: (own) =>
      ask(own, PB_LBM.QUERY_SHREPURCHASE_QUOTE, {
        oppo_trader_id: pick(['W001', 'T1002', 'T1014']),
        stkcode: '175301',
        quote_type: 1,
      }),
    sz_repurchase: (own, projectid) => ask(own, PB_LBM.QUERY_SHREPURCHASE_QUOTE, { market: '0', projectid }),
    sz_bond_lending: (own, projectid) => ask(own, PB_LBM.QUERY_SZBONDLENDING_QUOTE, { projectid }),
  };
  // Follows the same path as operate, but starts from a quote: refusal, doubt, form, then a random
  // yes or no.
  const answer = async (person: Person, type: AgreementType, projectid: number) => {
    const own = person.desk;
    const rows = (await quotes[type](own, projectid)).filter((row) => Number(row['projectid']) === projectid);
    if (!rows.length || person.desk !== own) return;
    const again = rows.filter((row) => wishes.has(`answer to ${row['cbpconfer_id']} for ${projectid}`));
    const id = pick(again.length && chance(60) ? again : rows)['cbpconfer_id'];
    // A quote may come in several rows with one cbpconfer_id. They are answered together, and the
    // first stands for them in the form.
    const clicked: Declared = { type, rows: rows.filter((row) => row['cbpconfer_id'] === id) };
    const [row] = clicked.rows as [TradeRow];
    const name = `answer to ${id} for ${projectid}`;
    const refusal = answerRefusal(clicked, own.cache.asset(projectid) as unknown as TradeRow);
    if (refusal) return person.say(`${name}: ${refusal}`);
    const key = declarationKey(clicked);
    const { answers: sent } = sentOf(person);
    const doubtAbout = () => doubtOfAnswer(sent, () => own.cache.getInstr().values(), clicked);
    const whyNot = await askBeforeForm(key, doubtAbout, decide(person, name), clock);
    if (!whyNot || person.desk !== own) return;
    // Only loans ask for their bonds, by exec_id; the other types go on with an empty list.
    const pledge =
      type === 'sz_bond_lending' ? await ask(own, PB_LBM.QUERY_ENTRUST_PLEDGE_BOND_INFO, { sno: row['exec_id'] }) : [];
    const declared = { ...clicked, pledge };
    const desk = { contract: row, calc: calcOf(own), calendar, today: today(), unit: '张' };
    const model = new OperationForm(agreementBusinesses[type], answerTo(declared, answerDesk(own)), desk, {
      ...{ ...common, rules: answerRules(declared, own.bond), whyNot },
      // Noted together with the text of the given answer under the key of the declaration, where
      // doubtOfAnswer looks for it.
      sending: (outcome) => sent.note(key, answerText(outcome.row), outcome),
    });
    model.form.$('answer').edit(chance(70) ? 'yes' : 'no');
    person.say(`opens ${name}`);
    // An instruction refers to its quote by exec_id or, if that is empty, by cbpconfer_id. The
    // account has to match too, since both accounts may answer the same quote.
    const isOf = (instr: TradeRow) =>
      textOf(instr['exec_id'] || instr['cbpconfer_id']) === id && Number(instr['projectid']) === projectid;
    await submit(person, own, model, wishFor(name, isOf));
  };

  // Answers the form's surroundings with fixed values: whatever day is asked for is a trading day,
  // terms are accepted and the closing price is 1.
  const formDesk = (own: Desk): AgreementDesk => ({
    ...{ today, cache: own.cache as never, calc: calcOf(own), hasNumbers: () => true },
    ...{ tradeDay: async (day) => day, acceptsTerms: async () => true, investorType: async () => '01' },
    closingPrice: async () => 1,
  });
  let begun = 0;
  /** Another one like a contract that runs. */
  const begin = async (person: Person) => {
    const own = person.desk;
    const type = pick(types);
    const known = contractsOf(own).filter(
      (row) => isContractOf(type, row) && row['stkcode'] !== '888888' && hasBorrowed(row),
    );
    if (!known.length) return;
    // Renames the fields of a contract for the query: trddate goes out as clear_date and
    // hs_contract_id as sno.
    const ofContract = ({ trddate: clear_date, hs_contract_id: sno, projectid }: TradeRow) =>
      ask(own, PB_LBM.QUERY_CONTRACT_PLEDGE_BOND_INFO, { clear_date, sno, projectid });
    const source = { ofContract, ofInstruction: async () => [] };
    const values = await formOfContract(type, pick(known), formDesk(own), source);
    const form = type === 'sz_bond_lending' ? firstLoan(formDesk(own)) : repoForms(type, formDesk(own))[0]!;
    // The running number makes the remark unique over both people and all types, and the
    // characters around it keep it so in a text search: 第1笔 isn't found within 第11笔.
    const remark = `第${++begun}笔`;
    const name = `${type} ${remark}`;
    const wish = wishFor(name, (instr) => isFirst(instr) && JSON.stringify(instr).includes(remark));
    // Up to three attempts with the same remark, so they count towards one wish. Done ends them,
    // and so does a replaced page.
    for (let time = between(1, 3); time > 0 && person.desk === own; time--) {
      const { outcome, told } = await person.declare(form, (order) =>
        fillIn(order, { ...values, buybackRemark: remark }),
      );
      if (outcome) heard(person, wish, outcome);
      else person.say(`${name}: not sent ${told}`);
      if (outcome?.state === 'done') return;
    }
  };

  // Actions run without being awaited, so a rejection has to be caught here. It goes into the log
  // and isn't a fault by itself.
  const logged = (doing: Promise<unknown>) =>
    void doing.catch((error: unknown) => tell(`nothing came of it: ${String(error)}`));
  for (let step = between(8, 20); step > 0; step--) {
    if (chance(50)) world.harm(calls, ['instr', 'order', 'bbcontract'], { uid: 100001, accounts: ACCOUNTS });
    const person = pick(people);
    // Of the numbers 1 to 10, four operate, three answer, two begin a contract and one brings the
    // person back. Only the last is awaited, because the next step needs the new page.
    const lot = between(1, 10);
    if (lot <= 4) logged(operate(person));
    else if (lot <= 7) {
      const [type, projectid] = [pick(types), pick(ACCOUNTS)];
      // two colleagues may want the same at once
      for (const one of chance(40) ? people : [person]) logged(answer(one, type, projectid));
    } else if (lot <= 9) logged(begin(person));
    else await person.comeBack();
    await pass(pick([100, 1000, 5000, 15_000, 40_000]));
  }
  // Comparing earlier would report instructions and contracts whose news is still on its way.
  await world.recover(5 * 60_000);

  // The number of instructions must lie between those told as done and those plus the unknown
  // ones. With one done and one unknown, 1 or 2 are right, while 0 and 3 are faults.
  for (const { name, isOf, outcomes } of wishes.values()) {
    const there = [...exchange.instrs.values()].filter(isOf);
    const done = outcomes.filter(({ state }) => state === 'done').length;
    const unknown = outcomes.filter(({ state }) => state === 'unknown').length;
    if (there.length > done + unknown) faults.push(`${name} is there ${there.length} times, and ${done} were told`);
    if (there.length < done) faults.push(`${name} was told as done ${done} times, and is there ${there.length} times`);
  }
  for (const { account, desk } of people) {
    // Both people are checked against the contracts of both accounts, including what only the
    // colleague has done. Values are compared as text, so a number and its written form are equal.
    for (const row of exchange.contracts.rows(new Set(ACCOUNTS))) {
      const shown = desk.cache.getBuybackContract().get(row['kid'] as string);
      const wrong = ['brp_contract_status', 'matchqty', 'matchamt', 'bb_matchdate', 'total_ticketprice'].filter(
        (field) => textOf(shown?.[field]) !== textOf(row[field]),
      );
      if (wrong.length) faults.push(`${account} has contract ${row['kid']} otherwise: ${wrong}`);
    }
  }
  for (const { account, desk } of people) {
    for (const fault of staleRecords(world, desk, Number(account), ACCOUNTS)) faults.push(`${account}: ${fault}`);
  }
  for (const person of people) person.close();
  return faults;
});

/**
 * Finds the contract by its number anywhere within the terms, whichever field holds it, and only
 * for the same account.
 */
const isAbout = (instr: TradeRow, contract: TradeRow) =>
  Number(instr['projectid']) === Number(contract['projectid']) &&
  JSON.stringify(instr['contractterms'] ?? {}).includes(textOf(contract['hs_contract_id']));
/** Answers to loans have flags of their own, and the same kind. */
const isAnswer = ({ bsflag }: TradeRow) => /^D[H-U]$/.test(textOf(bsflag));
/** Who takes it says the same of it. */
const isFirst = (instr: TradeRow) =>
  [entrustProp.XYHGCJSB, entrustProp.XYHGCSJY, entrustProp.ZQJDCSJY].includes(instr['entrust_prop'] as never) &&
  !isAnswer(instr);
/**
 * The kind alone isn't enough, because answers to loans share it. They are told apart by bsflag
 * and left out here.
 */
const isKind = (instr: TradeRow, { kind }: ContractOperation) => instr['entrust_prop'] === kind && !isAnswer(instr);

/** What forms ask for. */
function typed(type: AgreementType, contract: TradeRow): TradeRow {
  // Market and new bond go together: sh_repurchase takes market 1, the two others market 0.
  // oriStkcode keeps the contract's own bond, which gives a change of bonds both an old and a new
  // one.
  const [market, stkcode] = type === 'sh_repurchase' ? ['1', '175304'] : ['0', '148304'];
  const change = { in: [{ stkid: '148302SZ', stkcode: '148302', name: '', qty: '500', property: '00' }], out: [] };
  return {
    ...{ price: '1.875', buybackDays: '8', stkcode: { market, stkcode, name: '', stktype: '' }, instrqty: '2000' },
    ...{ oriStkcode: { market, stkcode: contract['stkcode'] }, oriInstrqty: '1000', impawn_list: change },
    ...{ repayQty: '800', targetFullAmount: '0', targetPayAmount: '0' },
  };
}
