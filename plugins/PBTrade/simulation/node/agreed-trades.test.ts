/*
 * Lets two people declare bond trades between two accounts, or with outsiders, while calls are
 * harmed and pages come and go, and then compares what they were told with the exchange's books.
 * Each declaration is kept as a wish that gathers the outcomes its user has read. Declarations,
 * answers and requests to take trades back are started without waiting and overlap as the
 * simulated clock moves on. After the recovery, the instructions, the holdings, the trade ends and
 * the records of both desks are checked, and each contradiction becomes a fault.
 */
import { businessProps, opTypeConst, PB_LBM, sleep, sub, type TradeRow, textOf } from '@ob/trade';
import { awaits } from '../../../../practice/common/exchange/instr-notes';
import type { InstrRow } from '../../../../practice/common/exchange/rows';
import type { RowOutcome } from '../../order-entry/common/contracts';
import { negotiated, priced } from '../../platforms/common/block-trade';
import { type PlatformDesk, platformForms } from '../../platforms/common/platform-orders';
import { openPerson, type Person } from './agreed-desk.testing';
import { hear, staleRecords } from './desk.testing';
import { TradeEnds } from './trade-ends.testing';
import { simulate } from './world.testing';

// What two sides agree on: each declares it once, or is told why not, whoever the other side is.

const [SELLER, BUYER] = [1001, 1013];
const APPROVER = { uid: 100_010, name: '许观澜' };
const calls = [PB_LBM.INSTR_ORDER_MULTI, PB_LBM.INSTR_ORDER_MULTI, PB_LBM.RISK_PRECALC];

/**
 * One declaration, with what is needed to find it in the books and all that its user has been told
 * about it. Account, security and quantity together identify it, so the quantity mustn't be used
 * again for another trade.
 */
interface Wish {
  readonly name: string;
  readonly row: { projectid: number; stkcode: string; num: number };
  /** Of each press that has left. */
  readonly outcomes: RowOutcome[];
}

/**
 * A flag without an entry in `businessProps` counts as no sale.
 */
const isSale = ({ bsflag }: TradeRow) => businessProps[textOf(bsflag)]?.opType === opTypeConst.Sale;

simulate('agreed trades', async (world) => {
  const { firm, chance, pick, between, tell, pass } = world;
  const { exchange } = firm.practice;
  const bonds = [
    ['0', '148002'],
    ['1', '175302'],
  ] as const;
  for (const [market, stkcode] of bonds) {
    // Enough to sell from throughout: 20 steps with two wishes each would ask for 100 + 300 + … +
    // 3900 = 40,000 at most.
    for (const projectid of [SELLER, BUYER])
      exchange.accounts.get(projectid)!.hold(exchange.security({ market, stkcode }), 100_000);
  }
  const held = () =>
    [SELLER, BUYER].flatMap((projectid) =>
      bonds.map(([market, stkcode]) => {
        const { stkholdqty } = exchange.accounts.get(projectid)!.holding(exchange.security({ market, stkcode }), 'B');
        return { name: `${stkcode} of ${projectid}`, projectid, stkcode, qty: Number(stkholdqty) };
      }),
    );
  // Taken after the bonds have been handed out and before the first trade. `held` gives its rows
  // in a fixed order, so the check at the end can pair them by position.
  const before = held();
  exchange.agreedTrades.offers.count = 50;
  // what is declared for one of them may have to be approved first
  if (chance(40)) {
    const [standard] = firm.practice.workflows.of(SELLER);
    // Keeps the first node of the seller's workflow and puts the approver behind it. Only `SELLER`
    // is affected; the buyer's workflow stays as it was.
    firm.practice.changeWorkflow({ ...standard!, flowtype: '1', nodes: [standard!.nodes[0]!, [APPROVER.uid]] });
    tell('an approver is asked');
    // Every 7 seconds the approver passes about a third of what awaits him, so an instruction may
    // wait for several rounds. He orders what is still open: 300 with 100 already ordered leaves
    // 200.
    world.clock.every(7000, () => {
      for (const instr of exchange.instrs.values()) {
        if (awaits(instr, APPROVER) && chance(30))
          exchange.order(instr, sub(instr.instrqty, instr.orderqty), 0, APPROVER);
      }
    });
  }
  const people: Person[] = [await openPerson(world, '100001'), await openPerson(world, '100015')];
  const faults: string[] = [];
  const wishes: Wish[] = [];
  const ends = new TradeEnds(world);
  // Made anew for each form, so after `comeBack` the form works with the cache of the new page.
  // The other members are fixed answers that let the forms run without a server.
  const platform = (person: Person): PlatformDesk => ({
    cache: person.desk.cache,
    ...{ unitOf: async () => ({}), text: () => '', choosesSettlement: () => false, hasMinimumDeals: () => false },
    ...{ declare: async () => ({}), counterparty: async () => ({}) },
  });
  // Functions, because a form needs the desk that its person has at that moment.
  const ways = {
    priced: () => priced,
    shOffer: (person: Person) => platformForms('sh_fixedincome', platform(person))[1]!,
    szOffer: (person: Person) => platformForms('sz_fixedincome', platform(person))[1]!,
    block: () => negotiated(async () => ({})),
    sh: (person: Person) => platformForms('sh_fixedincome', platform(person))[0]!,
    sz: (person: Person) => platformForms('sz_fixedincome', platform(person))[0]!,
  };
  /** Who the other side is, by all the names that forms have for it. */
  const otherSide = (market: string, other: number | string) => {
    // A number is one of the two accounts here, a string an outsider. On market 1, account 1013
    // becomes trader `T1013` with seat `200502`; outsider `W002` keeps his name and gets seat
    // `010002`.
    const isOwn = typeof other === 'number';
    const letter = market === '1' ? 'T' : 'Z';
    const trader = isOwn ? `${letter}${other}` : other;
    const seat = isOwn
      ? `${market === '1' ? '2' : '0'}${other === SELLER ? '00501' : '00502'}`
      : `01000${other.at(-1)}`;
    return {
      ...{ contactor: trader, trdrivaltrader: trader, trdrivalinvestor: isOwn ? `I${other}` : `WI00${other.at(-1)}` },
      targetSeat: seat,
    };
  };
  const declare = async (person: Person, way: keyof typeof ways, wish: Wish, values: TradeRow) => {
    // `values` carries the names of all forms, such as three spellings of the contract number.
    // Those that this form doesn't have are left out before anything is chosen.
    const { outcome, refusals, told } = await person.declare(ways[way](person), (order) =>
      order.choose(Object.fromEntries(Object.entries(values).filter(([name]) => order.form.has(name)))),
    );
    // A person may be refused and press again, and `outcome` tells only of the end. Earlier
    // refusals are added first, even if nothing was sent in the end.
    wish.outcomes.push(...refusals);
    if (!outcome) return person.say(`${wish.name}: not sent ${told}`);
    hear(wish.outcomes, outcome, (text) => person.say(`${wish.name}: ${text}`));
  };
  /** Two sides of one trade, or one whose other side is outside. */
  const agree = () => {
    // Repeated names make a way more likely: `sz` is drawn three times in ten, `priced` once.
    const way = pick(['block', 'block', 'sh', 'sh', 'sz', 'sz', 'sz', 'priced', 'shOffer', 'szOffer'] as const);
    const [market, stkcode] = way.startsWith('sz') ? bonds[0] : way.startsWith('sh') ? bonds[1] : pick(bonds);
    // Grows with the number of wishes, so no two trades share a quantity. After a first trade of
    // 100 with two sides, the next is for 300.
    const num = 100 * (wishes.length + 1);
    const others = ['W001', 'W002', 'W003'] as const;
    const [own, other] = pick([
      [SELLER, BUYER],
      [BUYER, SELLER],
    ] as const);
    // With an outsider there is just the selling side to declare, since nobody here acts for the
    // other one.
    const withWhom = chance(60) ? other : pick(others);
    const security = firm.securities.get(`${market}:${stkcode}`)!;
    const stock = { market, stkcode, name: '', stktype: textOf(security.stktype) };
    const number = String(100 + wishes.length);
    const sides = [
      { projectid: own, opType: 'Sale', ...otherSide(market, withWhom) },
      ...(typeof withWhom === 'number' ? [{ projectid: other, opType: 'Buy', ...otherSide(market, own) }] : []),
    ];
    // Here the buyer declares nothing: he answers the seller's declaration further down.
    const isConfirmed = way === 'sz' && sides.length > 1 && chance(50);
    for (const side of isConfirmed ? sides.slice(0, 1) : sides) {
      const { projectid } = side;
      // Both people may act for `SELLER`, but only the second for `BUYER`.
      const person = projectid === SELLER ? pick(people) : people[1]!;
      const numbers = { contractno: number, contractNo: number, cbpconfer_id: number };
      const values = { ...side, ...numbers, stock, price: '101.5', num: String(num) };
      const name = `${way} ${side.opType} ${num} for ${projectid} with ${side.contactor}`;
      const wish: Wish = { name, row: { projectid, stkcode, num }, outcomes: [] };
      wishes.push(wish);
      person.say(name);
      // Not awaited, so both sides declare at the same time and later steps may fall in the middle
      // of it.
      void (async () => {
        await declare(person, way, wish, values);
        // nothing seems to have come of it
        for (let time = between(0, 3); time > 0; time--) {
          // Only a clear success ends the attempts. After an unknown outcome or a refusal he may
          // try again.
          if (wish.outcomes.some(({ state }) => state === 'done')) return;
          // a page that has just come shows it
          const shown = [...person.desk.cache.getInstr().values()];
          // Account and quantity are enough to recognise it, as each trade has a quantity of its
          // own.
          if (shown.some((row) => row['projectid'] === projectid && Number(row['instrqty']) === num)) return;
          // Sent again under the same wish and number, so a declaration that gets in twice is
          // found as a duplicate below.
          await declare(person, way, wish, values);
        }
      })();
    }
    if (isConfirmed) {
      // The answer is given twice, the second time 20 to 60 seconds after the trade was agreed, so
      // it may meet one that has been answered already.
      for (const ms of [20_000, between(20_000, 60_000)])
        void sleep(world.clock, ms).then(() => ends.answer(people[1]!, other, 'XSCJ', number));
    }
  };
  /** Somebody wants a trade to be taken back, and the other side is asked. */
  const takeBack = () => {
    // Read from the second person's page, which covers both accounts. Only trades with a matched
    // quantity can be taken back.
    const trades = [...people[1]!.desk.cache.getInstr().values()].filter(
      (row) => ['BO', 'BM'].includes(textOf(row['bsflag'])) && Number(row['matchqty']) > 0,
    );
    if (!trades.length) return;
    const trade = pick(trades);
    const isOfBoth = Number(trade['projectid']) === SELLER;
    // two colleagues may want the same at once
    for (const person of isOfBoth && chance(50) ? people : [people[1]!]) void ends.take(person, trade);
  };
  for (let step = between(8, 20); step > 0; step--) {
    if (chance(50)) world.harm(calls, ['instr', 'order', 'match']);
    // Of the numbers 1 to 14, five start a trade, two take one back, two answer, three click, and
    // the last two bring a page back.
    const lot = between(1, 14);
    if (lot <= 5) agree();
    else if (lot <= 7) takeBack();
    else if (lot <= 9) void ends.answer(people[1]!, pick([SELLER, BUYER]), 'JYJC');
    else if (lot <= 12) void ends.click(people[1]!, pick([SELLER, BUYER]));
    else await pick(people).comeBack();
    // What was started without waiting goes on during this time; after a short pause it is still
    // under way when the next step begins.
    await pass(pick([100, 1000, 5000, 15_000, 40_000]));
  }
  await world.recover(5 * 60_000);

  const instrsOf = ({ row: { projectid, stkcode, num } }: Wish): InstrRow[] =>
    [...exchange.instrs.values()].filter(
      (instr) =>
        instr.projectid === projectid &&
        instr.stkcode === stkcode &&
        instr.instrqty === num &&
        // what says something to these has the same quantity
        !/^(C.|BN|BP|BT)$/.test(instr.bsflag),
    );
  for (const wish of wishes) {
    const there = instrsOf(wish);
    const count = (state: string) => wish.outcomes.filter((one) => one.state === state).length;
    if (there.length > 1) faults.push(`${wish.name} is there ${there.length} times`);
    // True only if there were outcomes and all were refusals. One that says `unknown` among them
    // leaves room for the instruction to exist, so that is no contradiction.
    const isRefused = wish.outcomes.length > 0 && count('refused') === wish.outcomes.length;
    if (there.length && isRefused) faults.push(`${wish.name} is there, and was told as refused`);
    if (there.length && !wish.outcomes.length) faults.push(`${wish.name} is there, and its user has heard nothing`);
    // Each `done` needs an instruction of its own: two of them with one instruction in the books
    // is a fault.
    if (there.length < count('done')) faults.push(`${wish.name} was told as done, and isn't there`);
  }
  for (const [at, { name, projectid, stkcode, qty }] of held().entries()) {
    const own = [...exchange.matches.values()].filter(
      (match) => match['projectid'] === projectid && match['stkcode'] === stkcode && match['matchtype'] !== 'J',
    );
    // Purchases add and sales subtract. Starting from 100,000, a sale of 300 and a purchase of 100
    // give -200, so 99,800 should be held.
    const moved = own.reduce((sum, match) => sum + Number(match['matchqty']) * (isSale(match) ? -1 : 1), 0);
    if (qty !== before[at]!.qty + moved)
      faults.push(`${name}: ${qty} are held, and ${before[at]!.qty + moved} should be`);
  }
  faults.push(...ends.faults());
  for (const { account, desk } of people) {
    // The first person is checked for `SELLER` alone, the second for both accounts.
    const own = account === '100001' ? [SELLER] : [SELLER, BUYER];
    // A function, so that the loop below compares afresh after the extra wait instead of repeating
    // the first result.
    const stale = () => staleRecords(world, desk, Number(account), own);
    // what finds no partner comes back and goes out again and again: its last push may be on its way
    if (stale().length) await world.pass(1700);
    for (const fault of stale()) faults.push(`${account}: ${fault}`);
  }
  for (const person of people) person.close();
  return faults;
});
