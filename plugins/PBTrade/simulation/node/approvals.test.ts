/*
 * Runs one random round of approving and ordering against a simulated firm, then compares what its
 * people were told with what the firm has. A manager's desk places instructions, and the other
 * people press yes or no on what waits for them, each on a desk with an ApproveHost of its own.
 * Desks are closed and opened again on the way, so what is still unanswered goes through the
 * person's store and comes back from there. Outcomes gather in `told`, and the steps and orders of
 * the exchange are the measure at the end.
 */
import {
  ApproveResult,
  PBDicts as F,
  inTheEnd,
  PB_LBM,
  PriceMode,
  type RowOutcome,
  storeEvent,
  type TradeRow,
  textOf,
  userPostsOf,
  WorkflowMode,
} from '@ob/trade';
import { PublicCache } from '../../data/common/public-cache';
import { instrRowOf } from '../../rules/common/instr-requests';
import type { Unanswered } from '../../rules/common/unsettled';
import { answerRules } from '../../workflow/common/answer-rules';
import { type Answer, type ApproveHost, approveInstructions } from '../../workflow/common/approve';
import { lockedOf } from '../../workflow/common/locked-instructions';
import type { ExchangeHost } from '../../workflow/common/thrown-out';
import { type Desk, openDesk, staleRecords, think, userStore } from './desk.testing';
import { simulate, type World } from './world.testing';

// A manager whose instructions two approvers have to pass, either of them, and two dealers carry out. Each is passed and ordered once,
// whoever presses how often; who is told that he has done something has.

const PROJECT = 1001;
const MANAGER = 100001;
const APPROVERS = [100010, 100011];
const DEALERS = [100009, 100012];
const calls = [
  ...[PB_LBM.BATCH_INSTR_DISPATCH, PB_LBM.BATCH_ORDER, PB_LBM.BATCH_INSTR_REJECT_DISPATCH],
  ...[PB_LBM.BATCH_INSTR_REJECT_APPROVE, PB_LBM.BATCH_ORDER, PB_LBM.BATCH_INSTR_DISPATCH],
];

/**
 * `uid`, `post` and `store` outlive a restart. `desk`, `host` and `isAsked` are replaced together
 * when he comes back, so code that waits has to compare `desk` with the one it began with.
 */
interface Person {
  readonly uid: number;
  readonly post: string;
  readonly store: ReturnType<typeof userStore>;
  desk: Desk;
  host: ApproveHost;
  isAsked: boolean;
}

interface Told {
  readonly uid: number;
  readonly kid: string;
  readonly opType: ApproveResult;
  /**
   * Not readonly, as a later result takes the place of the first one while the same desk is open.
   */
  outcome: RowOutcome;
  /** What the firm had of him before he pressed. */
  readonly before: number;
}

const KEY = 'unanswered';

/**
 * Builds what `approveInstructions` needs from a desk. It belongs to that one desk, whose cache
 * and adapter it reads, so a new desk needs a new host.
 */
function answering(
  world: World,
  person: Pick<Person, 'uid' | 'post'>,
  desk: Desk,
  ask: ApproveHost['ask'],
): ApproveHost {
  const { cache, requests, rules, adapter } = desk;
  const exchange: ExchangeHost = {
    clock: world.clock,
    record: (kid) => cache.getInstr(String(kid)),
    onInstrs: (listener) => cache.on(storeEvent.CalcInstrChange, listener),
  };
  const posts = () => userPostsOf(person.post);
  return {
    rules: answerRules({
      ...{ stock: rules.stock, exchange, posts, uid: () => person.uid },
      hedges: { publicCache: new PublicCache(), requests },
    }),
    ...{ underWay: new Map(), found: new Set() },
    record: exchange.record,
    isUnsettled: (row) => adapter.isUnsettled(row),
    checkNextPersons: async () => true,
    checks: [],
    // `includes` compares by identity, so this works on the very row objects that were handed in.
    // Assessors are checked for approving, everybody else for executing.
    filterLockedInstrs(rows) {
      const host = { workflows: world.firm.practice.workflows.of(PROJECT) as never, uid: person.uid };
      const locked = lockedOf(host, rows, person.post === 'assessor' ? 'instr_approve' : 'instr_exec');
      return rows.filter((row) => !locked.includes(row));
    },
    sending() {},
    ask,
  };
}

simulate('approvals', async (world) => {
  const { firm, chance, pick, between, tell, pass, clock } = world;
  const { exchange } = firm.practice;
  const [standard] = firm.practice.workflows.of(PROJECT);
  const way = pick(['approved', 'traded', 'both'] as const);
  const mode = pick([WorkflowMode.auto, WorkflowMode.disperse]);
  // The manager's node comes first, and the others follow in the order in which an instruction
  // passes them: 'approved' gives manager and approvers, 'traded' manager and dealers, 'both' all
  // three nodes.
  const nodes = [[MANAGER], ...(way === 'traded' ? [] : [APPROVERS]), ...(way === 'approved' ? [] : [DEALERS])];
  firm.practice.changeWorkflow({
    ...standard!,
    flowtype: way === 'approved' ? '1' : way === 'traded' ? '2' : '5',
    mode,
    nodes,
  });
  tell(`instructions are ${way}, mode ${mode}`);

  // Takes a function and not the person, because the host is made while the person is still being
  // put together. It is called when a question comes, and by then he exists.
  const ask =
    (person: () => Person): ApproveHost['ask'] =>
    async ({ doubtful, wanted }) => {
      const { desk } = person();
      await think(world, person(), 10_000);
      // He has left this desk while he was thinking, so the question has no answer any more. The
      // comparison needs the desk from before the wait.
      if (desk !== person().desk) return undefined;
      if (doubtful) tell(`${person().uid} reads that ${doubtful} may have gone out, and leaves them`);
      return doubtful ? undefined : { opType: wanted, remark: '' };
    };
  // What the store has kept is restored before the host is built, so the first press already knows
  // what may be under way. On the first visit nothing is kept, and an empty list is restored.
  const come = async (person: Pick<Person, 'uid' | 'post' | 'store'>, self: () => Person) => {
    const desk = await openDesk(world, person.store, String(person.uid), person.post);
    desk.adapter.unsettled.restore((person.store.kept(KEY)?.['sent'] ?? []) as Unanswered);
    return { desk, host: answering(world, person, desk, ask(self)) };
  };
  const open = async (uid: number, post: string): Promise<Person> => {
    const own = { uid, post, store: userStore(world), isAsked: false };
    // `person` is used inside its own initializer, but just within a function that runs later.
    // Calling it before `come` has returned would throw.
    const person: Person = { ...own, ...(await come(own, () => person)) };
    return person;
  };
  const manager = await openDesk(world, userStore(world));
  const people = [
    ...(way === 'traded' ? [] : [await open(APPROVERS[0]!, 'assessor'), await open(APPROVERS[1]!, 'assessor')]),
    ...(way === 'approved' ? [] : [await open(DEALERS[0]!, 'dealer'), await open(DEALERS[1]!, 'dealer')]),
  ];
  // Saves what has been sent and not answered yet, for `come` to restore.
  const keep = ({ desk, store }: Person) => store.keep(KEY, { sent: desk.adapter.unsettled.unanswered() });
  const keeping = clock.every(2000, () => people.forEach(keep));

  // Counts this person's steps on one instruction. The exchange keeps the steps of earlier presses
  // too, so a caller who wants the effect of one press has to subtract the count from before.
  const answersOf = (uid: number, kid: string) =>
    exchange.steps.filter(({ instr, user }) => instr.kid === kid && user.uid === uid).length;
  const told: Told[] = [];
  // One press on a random part of what waits for him. It is started without being awaited, so
  // presses of several people, and restarts, overlap.
  const press = async (person: Person, opType: Answer) => {
    const { desk, host, uid } = person;
    if (person.isAsked) return;
    const own = [...desk.cache.ownRecords(desk.cache.getInstr().values())];
    const rows = own.filter(({ projectid }) => Number(projectid) === PROJECT);
    const waiting = desk.rules.stock.calcApproveData({ datas: rows }).filterData as readonly TradeRow[];
    const chosen = waiting.filter(() => chance(70));
    if (!chosen.length) return;
    const name = opType === ApproveResult.PASS ? 'passes' : 'refuses';
    tell(`${uid} ${name} ${chosen.map(({ instrsno }) => instrsno)}`);
    // Counted before anything is sent. Taken later, the count could include the answer that this
    // press is about to give, and the check at the end would miss it.
    const before = new Map(chosen.map(({ kid }) => [kid, answersOf(uid, textOf(kid))]));
    const answered = await approveInstructions(host, chosen, opType);
    // Whoever has closed the desk has not read the answer, so nothing counts as told to him.
    if (person.desk !== desk) return;
    for (const outcome of answered?.outcomes ?? []) {
      const { row, state, reason } = outcome;
      const one: Told = {
        uid,
        kid: textOf(row[F.FN_KID]),
        opType: answered!.opType,
        outcome,
        before: before.get(row['kid'])!,
      };
      told.push(one);
      tell(`${uid} ${name} ${row['instrsno']}: ${state} ${reason}`);
      // An outcome may change once more is known. The entry in `told` is then updated, provided
      // that the same desk is still open to show it.
      void inTheEnd(outcome).then((last) => {
        if (last !== outcome && person.desk === desk)
          tell(`${uid} ${name} ${row['instrsno']} in the end: ${last.state} ${last.reason}`);
        if (person.desk === desk) one.outcome = last;
      });
    }
  };
  let placed = 0;
  const place = async () => {
    const stkcode = pick(['600000', '600001', '600005']);
    const { cache, rules } = manager;
    const { common } = rules.instr;
    const close = Number(firm.securities.get(`1:${stkcode}`)!['closeprice']);
    // 92 or 109 percent of the last close, cut down to whole cents: a close of 7.53 gives 692.76,
    // and so 6.92, or 820.77, and so 8.20.
    const price = Math.floor(close * pick([92, 109])) / 100;
    // The quantity grows with each call, 100, 200, 300, which tells the instructions apart in the
    // log.
    const input = { market: '1', stkcode, opType: 'Buy', bsflag: '0B', num: 100 * ++placed, price };
    const funds = [{ asset: cache.asset(PROJECT)! }];
    const datas = common
      .calcOrderData({ ...input, funds, priceMode: PriceMode.LIMIT_PRICE })
      .map((row) => instrRowOf(row));
    const [answer] = await common.instrOrderMulti({ datas, params: {} });
    tell(`placed ${100 * placed} ${stkcode}: ${answer?.errcode ?? 0} ${answer?.errmsg ?? ''}`);
  };
  for (let count = between(1, 3); count > 0; count--) void place();
  await pass(1000);

  for (let step = between(8, 24); step > 0; step--) {
    const person = pick(people);
    if (chance(50)) world.harm(calls, ['instr', 'order'], { uid: person.uid, accounts: [PROJECT] });
    // With these chances about 15 of 100 steps place something, 76 press, and 9 close the desk and
    // open it again.
    if (chance(15)) void place();
    else if (chance(90)) void press(person, chance(85) ? ApproveResult.PASS : ApproveResult.REJECT);
    else {
      const isSudden = world.isSudden(`${person.uid}`);
      // A sudden end saves nothing more, so what has changed since the last turn of the timer is
      // lost. An orderly one saves first, and has to do so before the desk is closed.
      if (!isSudden) keep(person);
      person.desk.close(isSudden);
      Object.assign(person, { isAsked: false }, await come(person, () => person));
    }
    await pass(pick([50, 500, 3000, 12_000, 40_000]));
  }
  // The checks below compare final states, so they come after this recovery.
  await world.recover(3 * 60_000);

  const faults: string[] = [];
  for (const instr of exchange.instrs.values()) {
    if (instr.projectid !== PROJECT) continue;
    const own = [...exchange.orders.values()].filter(({ instrkid }) => instrkid === instr.kid);
    // What was cancelled doesn't count: 300 ordered with 100 cancelled make 200, which may not
    // exceed what the instruction wants.
    const ordered = own.reduce((sum, { orderqty, cancelqty }) => sum + orderqty - cancelqty, 0);
    if (ordered > instr.instrqty) faults.push(`${instr.instrsno} is ordered ${ordered}, and wants ${instr.instrqty}`);
    if (own.length > 1) faults.push(`${instr.instrsno} was ordered ${own.length} times`);
  }
  for (const { uid, kid, opType, outcome, before } of told) {
    const name = `${uid}'s ${opType === ApproveResult.PASS ? 'yes' : 'no'} to ${exchange.instrs.get(kid)?.instrsno}`;
    const answers = answersOf(uid, kid) - before;
    if (outcome.state === 'done' && answers < 1) faults.push(`${name} was told as done, and never came`);
    // With several outcomes for the same person and instruction, a step can't be assigned to one
    // of them. A refusal is therefore judged just where it is the only one.
    const others = told.filter((one) => one.uid === uid && one.kid === kid);
    if (outcome.state === 'refused' && !/作废/.test(outcome.reason) && answers > 0 && others.length === 1)
      faults.push(`${name} was told as refused (${outcome.reason}), and is there`);
  }
  // Stopped first, so that the timer doesn't save from desks that are being closed.
  keeping.dispose();
  for (const { uid, desk } of people) {
    for (const fault of staleRecords(world, desk, uid, [PROJECT])) faults.push(`${uid}: ${fault}`);
    desk.close();
  }
  manager.close();
  return faults;
});
