/*
 * Sends pledges, take-backs and repo orders for one account through the desk's rules, without a
 * page, and compares the exchange with what was told. `press` picks a kind, has its rows
 * calculated, keeps a Wish and gives the same rows to `order` up to three times; `order` runs them
 * through orderConfirm and notes what was heard. The loop starts presses without awaiting them, so
 * several can be under way when a call is disturbed or the desk is replaced. After a recovery the
 * wishes are counted at the exchange, and the pledged quantities on the screen are compared with
 * the real ones.
 */
import { opTypeConst, PB_LBM, PriceMode, sleep, type TradeRow, textOf } from '@ob/trade';
import { createConfig } from '../../confirm-popups/common/popup-config';
import { doubtOfOrders, orderConfirm, type SendOrderHost } from '../../confirm-popups/common/send-order';
import type { RowOutcome } from '../../order-entry/common/contracts';
import type { InstrOrderRequest } from '../../rules/common/instr-requests';
import { pledgeRequest } from '../../rules/common/pledge-orders';
import { type Desk, hear, openDesk, staleRecords, userStore } from './desk.testing';
import { simulate } from './world.testing';

// Bonds that are pledged and taken back, and money that is borrowed on them: each as often as its user has been told, and what his
// screen says of the pool is so.

const USER = 100001;
const ACCOUNT = 1001;
const calls = [PB_LBM.INSTR_ORDER_MULTI, PB_LBM.INSTR_ORDER_MULTI, PB_LBM.RISK_PRECALC];
const bonds = [
  ['1', '175302'],
  ['0', '148302'],
] as const;
const { BondPledgeIn, BondPledgeOut, BondSellRepo, BondAntiRepo } = opTypeConst;

/**
 * The direction and the quantity identify the instruction at the exchange. The outcomes of all
 * tries are gathered here, without those where he kept the order back.
 */
interface Wish {
  readonly name: string;
  readonly bsflag: string;
  readonly num: number;
  readonly outcomes: RowOutcome[];
}

simulate('pledges', async (world) => {
  const { firm, chance, pick, between, tell, pass, clock } = world;
  const { exchange } = firm.practice;
  for (const [market, stkcode] of bonds)
    exchange.accounts.get(ACCOUNT)!.hold(exchange.security({ market, stkcode }), 50_000);
  const config = createConfig({ getVal: () => undefined, save() {} });
  const store = userStore(world);
  let desk: Desk = await openDesk(world, store);
  const wishes: Wish[] = [];
  const faults: string[] = [];

  // The given host is spread last, so its entries win over the defaults. This is how a pledge gets
  // its own request and its own way of sending, while a repo order goes with the default one.
  const order = async (wish: Wish, datas: readonly TradeRow[], host: Partial<SendOrderHost>) => {
    const own = desk;
    const { cache } = own;
    const [outcome] = await orderConfirm(
      {
        ...{ entry: config.pageConf.bondDoOrder, trace() {}, sent() {} },
        checkCompliance: async () => ({ isCancelOrder: false, riskData: [] }),
        send: (request: InstrOrderRequest) => own.bond.trade.instrOrderMulti(request),
        doubtAbout: (rows) => doubtOfOrders(cache.untold, rows),
        async confirm({ rows, doubt, confirmed }) {
          await sleep(clock, between(600, 15_000));
          if (doubt()) tell(`${wish.name}: leaves it: ${doubt()}`);
          // The same rows may be given up to three times, so a doubt must stop him here, or one
          // wish could be there twice. It is asked after the sleep, when an earlier try may have
          // become doubtful.
          return desk === own && !doubt() ? confirmed(rows, '') : undefined;
        },
        ...host,
      },
      { datas: [...datas], params: {} } as InstrOrderRequest,
      {},
    );
    // An order that was kept back, or whose page has gone, has told him nothing that the exchange
    // could contradict.
    if (desk !== own || !outcome || outcome.state === 'kept') return;
    hear(wish.outcomes, outcome, (text) => tell(`${wish.name}: ${text}`));
  };
  const press = async () => {
    const own = desk;
    const { pledge, repo } = own.bond;
    const opType = pick([BondPledgeIn, BondPledgeIn, BondPledgeOut, BondSellRepo, BondAntiRepo]);
    const [market, stkcode] = pick(bonds);
    // The first wish has 100, the next 110. No await comes before the push below, so presses that
    // overlap still differ.
    const num = 10 * (10 + wishes.length);
    const asset = own.cache.asset(ACCOUNT);
    // it may be taken from him
    if (!asset) return;
    const funds = [{ asset, maxNum: pledge.getStandardHoldInfo(asset, '1').availFinancing }];
    const isPledge = opType === BondPledgeIn || opType === BondPledgeOut;
    // A pledge takes the picked bond. A repo order ignores it and always uses 204001 in market 1
    // at 1.5.
    const rows: TradeRow[] = isPledge
      ? pledge.calcOrderData({ ...{ market, stkcode, opType, num, funds }, stkName: '' })
      : repo.calcOrderData({
          ...{ market: '1', stkcode: '204001', opType, num, funds, stkName: '', price: 1.5 },
          priceMode: PriceMode.LIMIT_PRICE,
        } as never);
    const name = `${opType} ${num} of ${isPledge ? stkcode : '204001'}`;
    tell(`${name}: ${rows[0]?.['qty']} ${rows[0]?.['remark']}`);
    // The calculation may allow less than was asked, or give no row, which makes NaN here. Such a
    // press is dropped, since its instruction couldn't be found by its quantity.
    if (Number(rows[0]?.['qty']) !== num) return;
    const wish: Wish = { name, bsflag: textOf(rows[0]!['bsflag']), num, outcomes: [] };
    wishes.push(wish);
    // He goes on only on the desk where he began, and stops as soon as any try was told as done.
    for (let time = between(1, 3); time > 0 && desk === own; time--) {
      await order(
        wish,
        rows,
        isPledge ? { requestOf: pledgeRequest, send: (request) => pledge.instrOrderMulti(request) } : {},
      );
      if (wish.outcomes.some(({ state }) => state === 'done')) return;
    }
  };

  for (let step = between(8, 20); step > 0; step--) {
    if (chance(50)) world.harm(calls, ['instr', 'stkhold', 'asset'], { uid: USER, accounts: [ACCOUNT] });
    if (chance(90)) void press();
    else {
      desk.close(world.isSudden());
      desk = await openDesk(world, store);
    }
    await pass(pick([100, 1000, 5000, 15_000, 40_000]));
  }
  // What is late or unanswered gets time to settle before anything is counted.
  await world.recover(5 * 60_000);

  for (const { name, bsflag, num, outcomes } of wishes) {
    const there = [...exchange.instrs.values()].filter(
      (instr) => instr.projectid === ACCOUNT && instr.bsflag === bsflag && instr.instrqty === num,
    ).length;
    const done = outcomes.filter(({ state }) => state === 'done').length;
    if (there > 1) faults.push(`${name} is there ${there} times`);
    // Two tries told as done with a single instruction there is a fault too, not only none at all.
    if (there < done) faults.push(`${name} was told as done, and isn't there`);
    // One outcome other than refused is enough to excuse it. The length is checked because `every`
    // is true of an empty list.
    if (there && outcomes.length && outcomes.every(({ state }) => state === 'refused'))
      faults.push(`${name} is there, and was told as refused`);
  }
  faults.push(...staleRecords(world, desk, USER, [ACCOUNT]));
  for (const [market, stkcode] of bonds) {
    const shown = desk.cache.holding(ACCOUNT, market, stkcode)?.['impawn_qty'];
    const held = exchange.accounts.get(ACCOUNT)!.holding(exchange.security({ market, stkcode }), 'B');
    // No holding counts as 0 on either side, and both are turned into numbers, so that "120" and
    // 120 agree.
    if (Number(shown ?? 0) !== Number(held['impawn_qty'] ?? 0))
      faults.push(`${shown} of ${stkcode} are shown as pledged, and ${held['impawn_qty']} are`);
  }
  desk.close();
  return faults;
});
