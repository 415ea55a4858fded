/*
 * Simulates a person who buys and redeems fund shares through the real subscription form while
 * answers get lost. Each wish has an amount of its own, by which it is found again both in his
 * list and at the exchange. He presses for the first wish that he neither sees in his list nor has
 * read to be done, at times after coming back with a new desk and form. After a time of recovery
 * he presses for what is still missing, and then the exchange must hold each wish exactly once.
 */
import { bsFlagConst, marketType, PB_LBM, type RowOutcome, type TradeRow, textOf, toldOf } from '@ob/trade';
import { PublicFundSubscription } from '../../public-funds/common/public-fund-subscription';
import { openPerson } from './agreed-desk.testing';
import { callOffLost, hear, staleRecords } from './desk.testing';
import { simulate } from './world.testing';

// Products over the counter, bought for an amount and given back in shares. Whoever presses again has bought each amount once.

const calls = [PB_LBM.INSTR_ORDER_MULTI, PB_LBM.INSTR_ORDER_MULTI, PB_LBM.QUERY_FUND_PRODUCTS, PB_LBM.RISK_PRECALC];
const ACCOUNT = 1011;

interface Wish {
  readonly opType: string;
  readonly stkcode: string;
  /** Yuan or shares: it is known by that. */
  readonly num: number;
  /**
   * What he has been told of this wish so far; `hear` is given this list, and one 'done' in it
   * ends the wish.
   */
  readonly outcomes: RowOutcome[];
}

simulate('public funds', async (world) => {
  const { firm, chance, pick, between, pass } = world;
  const { exchange } = firm.practice;
  const account = exchange.accounts.get(ACCOUNT)!;
  const codes = ['000011', '000012'];
  // Enough for any run: up to 24 wishes of at most 22,300 shares each come to less than the
  // million held.
  for (const stkcode of codes) account.hold(exchange.security({ market: marketType.CW, stkcode }), 1_000_000);
  const person = await openPerson(world, '100001');
  const faults: string[] = [];
  const wishes: Wish[] = [];
  // A purchase is compared by its amount and a redemption by its quantity, since `num` means yuan
  // in one and shares in the other.
  const isOf = ({ opType, stkcode, num }: Wish, instr: TradeRow) => {
    const isPurchase = textOf(instr['bsflag']) === bsFlagConst.JJSG;
    return (
      instr['stkcode'] === stkcode &&
      isPurchase === opType.endsWith('Purchase') &&
      Number(instr[isPurchase ? 'instramt' : 'instrqty']) === num
    );
  };
  const there = (wish: Wish) => [...exchange.instrs.values()].filter((instr) => isOf(wish, instr as never));

  const openForm = (wish: { current?: Wish }) => {
    // The desk of the moment is kept, so that an answer arriving after he came back with another
    // desk is dropped below and not heard by him.
    const own = person.desk;
    const { cache, rules, line } = own;
    return new PublicFundSubscription({
      ask: async (funcid, params = {}) => toldOf(await line.api.callLBMAsync(funcid, params, { isQuery: true })),
      account: (projectid) => cache.asset(projectid),
      holding: (projectid, market, stkcode) => cache.holding(projectid, market, stkcode),
      ...{ serves: () => true, search: () => [] },
      async order({ value, form }) {
        const row: TradeRow = { ...value, bsFlag: value['bsflag'], num: value['instramt'] ?? value['instrqty'] };
        // Taken before the first wait, so the outcome goes to the wish that was pressed for.
        const { outcomes } = wish.current!;
        const outcome = await person.askIn(own, {
          input: () => row,
          ready: async (input) => ({ sent: { ori_paramvalue: '{}', ...input }, row: input }),
          send: (input) => rules.fundManage.instrOrder([input], Boolean(input['risk_precalc'])),
        });
        if (!outcome || own !== person.desk) return;
        hear(outcomes, outcome, (text) => person.say(`${wish.current!.num}: ${text}`));
        if (outcome.state === 'done') form.set({ num: '' });
      },
    });
  };
  const open: { current?: Wish } = {};
  let store = openForm(open);
  const press = async (wish: Wish) => {
    const { form } = store;
    if (form.isSubmitting) return;
    // Has to be set before `submit`, because `order` reads from it which wish it is sending. The
    // check above keeps a running order from losing its wish.
    open.current = wish;
    const stock = { market: marketType.CW, stkcode: wish.stkcode, name: '' };
    form.set({ opType: wish.opType, projectid: ACCOUNT });
    if (store.stock?.stkcode !== wish.stkcode) form.set({ stock });
    form.set({ num: String(wish.num) });
    person.say(`presses for ${wish.opType} ${wish.num}`);
    if (!(await form.submit())) person.say(form.errorMsg);
  };
  /** What his list shows, or he has read to be done, he doesn't want again. */
  const isMissing = (wish: Wish) =>
    !wish.outcomes.some(({ state }) => state === 'done') &&
    ![...person.desk.cache.getInstr().values()].some((instr) => isOf(wish, instr));

  for (let step = between(8, 24); step > 0; step--) {
    if (chance(50)) world.harm(calls, ['instr'], { uid: 100001, accounts: [ACCOUNT] });
    if (chance(20)) {
      await person.comeBack();
      store = openForm(open);
    } else {
      let wish = wishes.find(isMissing);
      if (!wish) {
        const way = pick(['FundOrAssetManagementPurchase', 'FundOrAssetManagementRedeem']);
        // The number of earlier wishes makes the amount unique: the first is 20,000, the third
        // 20,200. Two wishes with equal amounts couldn't be told apart by `isOf`.
        wish = { opType: way, stkcode: pick(codes), num: 20_000 + 100 * wishes.length, outcomes: [] };
        wishes.push(wish);
      }
      // Not awaited, so that time passes, or he comes back, while the order is on its way.
      void press(wish);
    }
    await pass(pick([100, 1000, 5000, 15_000, 40_000]));
  }
  await world.recover(5 * 60_000);
  // One round of a minute for each wish and three to spare, since a round presses for one missing
  // wish at most.
  for (let left = wishes.length + 3; left > 0; left--) {
    callOffLost(world, person.desk);
    const wish = wishes.find(isMissing);
    if (wish) void press(wish);
    await pass(60_000);
  }
  for (const wish of wishes) {
    // Counted at the exchange and not in his list: 0 means that the order was lost, 2 that it went
    // out twice.
    const { length } = there(wish);
    if (length !== 1) faults.push(`${wish.opType} ${wish.num} is there ${length} times`);
  }
  faults.push(...staleRecords(world, person.desk, 100001, [ACCOUNT]));
  person.close();
  return faults;
});
