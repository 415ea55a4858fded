/*
 * Plays a user who gives back securities and money on three credit accounts, and checks that
 * nothing goes back too often or is told wrongly. One draw settles the run: he either works
 * through `goals` with the order form, or makes `payments` through the popup and by moving
 * collateral. The loop doesn't wait for these actions, so each remembers the `page` it began on
 * and gives up once a reopening has replaced it. At the end the instructions at the exchange are
 * held against what was owed, what was sent and what he was told.
 */
import {
  askAgain,
  bsFlagConst,
  type CachedQuote,
  ContractWay,
  contractType,
  Emitter,
  opTypeConst,
  PB_LBM,
  PriceMode,
  queryATPContracts,
  type RowOutcome,
  sleep,
  type TradeRow,
  textOf,
  toDisposable,
  toldOf,
} from '@ob/trade';
import { GridData } from '../../../../base/ui/common/grid/row-store';
import { Confirmation, type ConfirmLine } from '../../confirm-popups/common/confirmation';
import { createConfig } from '../../confirm-popups/common/popup-config';
import { repaymentFault, repaymentRemark, returnRemark } from '../../confirm-popups/common/repayments';
import { doubtOfOrders, orderConfirm, sendRows } from '../../confirm-popups/common/send-order';
import { borrowedOf, type DebtHost, loansOf, moneyToRepay } from '../../credit/common/pushed-debts';
import { repayRequest } from '../../credit/common/repay';
import { creditCounterOf, getReFundData, getReStockData } from '../../data/common/credit-counters';
import { SearchFilterCatalog } from '../../lists/common/filters';
import { contractOrders } from '../../order-entry/common/contract-orders';
import { CreditContractSelectStore } from '../../order-entry/common/contract-selection';
import type { AccountSelection } from '../../order-entry/common/contracts';
import { CounterReturns } from '../../order-entry/common/counter-returns';
import { availableOf, CreditTransfer, keyOf, transferRequest } from '../../order-entry/common/credit-transfer';
import { OrderModel } from '../../order-entry/common/order-model';
import { TransmissionQuery } from '../../rules/common/counter-queries';
import type { InstrOrderRequest } from '../../rules/common/instr-requests';
import { orderRows, type RowOrderHost, type RowOrders } from '../../workflow/common/order-rows';
import { callOffLost, type Desk, hear, openDesk, rowOrdersOf, staleRecords, think, userStore } from './desk.testing';
import { simulate } from './world.testing';

// Accounts on credit, at three counters: their user borrows money and securities and pays both back, in all the ways there are. He
// presses again when nothing seems to come of it, and leaves what he reads may have been done already.

const USER = 100001;
const [ATP, PUSHED, HTS] = [1003, 1010, 1022];
const accounts = [ATP, PUSHED, HTS];
/** Of the same client as the second one. */
const GENERAL = 1009;
const calls = [PB_LBM.INSTR_ORDER_MULTI, PB_LBM.INSTR_ORDER_MULTI, PB_LBM.INSTR_ORDER_MULTI, PB_LBM.RISK_PRECALC];
const { DBPHC, DBPHR, XJHK, XQHQ, MQHQ, ZXMQHQ, MQHK, RQMC } = bsFlagConst;
const { ContractBuy, ContractSale } = opTypeConst;

/** Something that goes back by itself, of an amount by which it is known. */
interface Payment {
  readonly name: string;
  readonly projectid: number;
  readonly isReturn: boolean;
  /** Collateral that comes to the account on credit, or leaves it. */
  readonly isMoved: boolean;
  /**
   * Serves as the payment's identity together with account and flag: `isOf` finds its instructions
   * by these three, so no two payments of the same kind may share a quantity.
   */
  readonly qty: number;
  /**
   * Gathers what was told over all presses, as pressing again hands in the same object and not a
   * new payment.
   */
  readonly outcomes: RowOutcome[];
}

/** What he wants to be rid of, however often he has to order for it. */
interface Goal {
  readonly name: string;
  readonly projectid: number;
  readonly stkcode: string;
  readonly opType: string;
  /** Contracts of them alone. */
  readonly chosen?: readonly string[];
  /**
   * A number of securities for `ContractBuy`, an amount of money for `ContractSale`. It is taken
   * once, before he orders anything, and stays the measure for the final check.
   */
  readonly owed: number;
}

simulate('credit', async (world) => {
  const { firm, chance, pick, between, tell, pass, clock } = world;
  const { exchange } = firm.practice;
  const store = userStore(world);
  const config = createConfig({ getVal: () => undefined, save() {} });
  const faults: string[] = [];
  // of what he holds beside his credit some is collateral
  exchange.accounts.get(GENERAL)!.hold(exchange.security({ market: '1', stkcode: '600000' }), 50_000);
  let page = await openPage();
  const reader = { isAsked: false };
  /** What has left the form, also what he could hear no more of, and what he has heard. */
  let left = 0;
  const heard: RowOutcome[] = [];
  // Number of the latest press in `pay`; an older press sees that it is no longer the latest and
  // stops.
  let asked = 0;

  // A percentage of the closing price, rounded down to two decimals: 10.23 at 92 gives 941.16,
  // then 941, then 9.41.
  const priceOf = (stkcode: string, percent: number) =>
    Math.floor(Number(firm.securities.get(`1:${stkcode}`)!['closeprice']) * percent) / 100;
  const borrow = (projectid: number, stkcode: string, qty: number) => {
    const line = { market: '1', stkcode, projectid, bsflag: RQMC, pricemode: PriceMode.LIMIT_PRICE };
    exchange.place([{ ...line, price: priceOf(stkcode, 92), qty, amount: 0, more: {} }], { uid: 100_010, name: '' });
  };
  // Two loans of 200 and 300 for each account, which make the 500 that the goals for 600030 start
  // from. The wait after it lets them be dealt with before the goals are read.
  for (const projectid of accounts) for (const qty of [200, 300]) borrow(projectid, '600030', qty);
  await pass(15_000);
  /** What each account has from the start. */
  const held = (projectid: number) => String(600_000 + ((projectid * 7) % 400));
  const shorts = (projectid: number, stkcode: string) =>
    exchange.credit.open(projectid, contractType.securities, { market: '1', code: stkcode });
  // The codes follow from the account: for 1003 the loan is on 600221, as 7021 % 400 is 221, and
  // the single contract on 603030, as 1003 % 3 is 1. The account `HTS` gets no goal with a chosen
  // contract, so `first` isn't read for it.
  const goals = accounts.flatMap((projectid): Goal[] => {
    const goal = { projectid, opType: ContractBuy };
    const kept = String(603_020 + 10 * (projectid % 3));
    const [first] = shorts(projectid, kept);
    return [
      { ...goal, name: `all 600030 of ${projectid}`, stkcode: '600030', owed: 500 },
      ...(projectid === HTS
        ? []
        : [
            {
              ...goal,
              name: `one ${kept} of ${projectid}`,
              stkcode: kept,
              chosen: [textOf(first!['contract_sno'])],
              owed: 600,
            },
          ]),
      {
        ...goal,
        name: `the loan of ${projectid}`,
        opType: ContractSale,
        stkcode: held(projectid),
        owed: exchange.credit.owed(projectid),
      },
    ];
  });
  /** He orders what the form says is left. */
  let isTyping = false;
  // A call that comes while he is still typing is dropped, not queued, since two of them would
  // write into the same form at once.
  const giveBack = async (goal: Goal) => {
    if (isTyping) return;
    isTyping = true;
    await typeReturn(goal);
    isTyping = false;
  };
  // The price mostly lets the order trade: `ContractBuy` takes 109 percent of the close when the
  // chance hits and 92 otherwise, `ContractSale` the other way round. Quantity comes last, as what
  // is left depends on account, security and ticked contracts.
  const typeReturn = async ({ name, projectid, stkcode, opType, chosen }: Goal) => {
    const own = page;
    const { desk, form } = own;
    callOffLost(world, desk);
    own.fund(projectid);
    const contractWay = chosen ? ContractWay.specify : ContractWay.notSpecify;
    const stock = desk.cache.stock('1', stkcode)!;
    form.form.set({ stock, opType, contractWay, priceMode: PriceMode.LIMIT_PRICE, num: '' } as never);
    // some wait in the market
    form.form.set({ price: String(priceOf(stkcode, (opType === ContractBuy) === chance(85) ? 109 : 92)) });
    await sleep(clock, between(500, 4000));
    if (chosen) own.tick(opType, chosen);
    await sleep(clock, between(500, 4000));
    // The waits above leave time for a reopened page, a question or a submission under way; typing
    // on would then reach a form that is gone or busy.
    if (page !== own || reader.isAsked || form.form.isSubmitting) return;
    const { numAvail } = form.preValidData;
    tell(`${name}: ${numAvail} are left`);
    // Written as a negation so that a missing or unreadable number stops him too, not just zero.
    if (!(numAvail > 0)) return;
    form.form.set({ num: String(numAvail) });
    const isDone = await form.form.submit();
    tell(`${name}: ${isDone ? 'sent' : form.form.errorMsg}`);
  };

  const payments: Payment[] = [];
  // The flag depends on the kind, and a move of collateral goes first: then the account decides,
  // `DBPHR` for `GENERAL` and `DBPHC` for the other. Otherwise it is `XQHQ` for securities and
  // `XJHK` for money.
  const isOf = ({ projectid, isReturn, isMoved, qty }: Payment, instr: TradeRow) =>
    instr['projectid'] === projectid &&
    instr['bsflag'] === (isMoved ? (projectid === GENERAL ? DBPHR : DBPHC) : isReturn ? XQHQ : XJHK) &&
    Number(instr['instrqty']) === qty;
  /** Each press of the popup's button. */
  const move = async (payment: Payment) => {
    const own = page;
    // An instruction that the page already lists ends the press, so he doesn't order the same move
    // a second time.
    if (own.lists(payment)) return;
    const { cache, rules } = own.desk;
    const transfer = new CreditTransfer({ cache, accounts: () => [cache.asset(GENERAL)!] as never });
    // The transfer is turned round for an account other than `GENERAL`, as the same model serves
    // both directions.
    if (payment.projectid !== GENERAL) transfer.turn();
    const offered = transfer.offered.find((row) => availableOf(row) >= payment.qty);
    if (!offered) return tell(`${payment.name}: nothing to be moved`);
    transfer.typed.set(keyOf(offered), String(payment.qty));
    const refuse = async (text: string) => {
      await think(world, reader);
      return void tell(`${payment.name}: ${text}`);
    };
    const { wanted } = transfer;
    const cameSince = await askAgain(doubtOfOrders(cache.untold, wanted, true), wanted, refuse, clock);
    // The question whether to go on takes time, so everything is looked at once more: the page,
    // the transfer's own refusal, and what has come in since. An entry among the latter means that
    // the move may be there already.
    if (!cameSince || page !== own || transfer.refusal || cameSince(wanted).length) return;
    tell(`${payment.name} goes out`);
    const send = (request: InstrOrderRequest) => rules.crdt.instrOrderMulti(request);
    hearAll(own, payment, await sendRows({ clock, send }, transfer.wanted, transferRequest));
  };
  const pay = async (payment: Payment) => {
    const own = page;
    if (own.lists(payment)) return;
    const { desk, host } = own;
    const { name, projectid, isReturn } = payment;
    // If he presses twice while the debts are being asked for, the first holds 1 and the second 2.
    // When the first gets its rows, `asked` is 2, so it stops and one question remains.
    const question = ++asked;
    // A counter that fails counts as one without debts: the press ends quietly, and the payment
    // stays open for another try.
    const rows = await own.debts(projectid, isReturn).catch(() => []);
    // who presses again while a counter is asked gets one question
    if (page !== own || question !== asked || reader.isAsked || !rows.length) return;
    const orders: PayOrders = {
      ...{ caption: isReturn ? '现券还券' : '现金还款', rows, isOptional: true, requestOf: repayRequest },
      ...{ payment, send: (request) => desk.rules.crdt.instrOrderMulti(request) },
    };
    tell(`presses for ${name}`);
    hearAll(own, payment, await orderRows(host, orders));
  };
  const hearAll = (own: typeof page, { name, outcomes }: Payment, told: readonly RowOutcome[]) => {
    // Outcomes that arrive after the page was replaced are not heard, as nobody is there to read
    // them. Such a payment keeps an empty list and may be pressed again.
    const isThere = () => page === own;
    for (const outcome of isThere() ? told : []) hear(outcomes, outcome, (text) => tell(`${name}: ${text}`), isThere);
  };

  // Builds one life of the page: desk, form, ticks and selection are new each time, while `store`
  // is handed on from the run and so outlives a reopening.
  async function openPage() {
    const desk: Desk = await openDesk(world, store);
    const { cache, requests, line, rules } = desk;
    const ask = async (funcid: number, params: object = {}) =>
      toldOf(await line.api.callLBMAsync(funcid, params, { isQuery: true }));
    void desk.records?.accounts.setUp(accounts.map((id) => cache.asset(id)!));
    const debtHost: DebtHost = {
      contracts: () => cache.getCreditContract().values(),
      account: (projectid) => cache.asset(projectid),
      money: ({ detail }) => moneyToRepay(detail),
    };
    const returnHost = {
      ask,
      gaps: async () => ({ rows: [] }),
      // Without a holding the number is `NaN`, which becomes 0, so that nothing can be returned
      // from it.
      held: (account: { projectid?: unknown }, market: string, stkcode: string) =>
        Number(cache.holding(account.projectid, market, stkcode)?.['t0stkavl']) || 0,
    };
    const queries = new TransmissionQuery({ cache, commonRquest: (...asked) => requests.commonRquest(...asked) });
    const returns = new CounterReturns(queries, clock, cache);
    const host: RowOrderHost<PayOrders> = {
      ...rowOrdersOf(world, desk),
      // Stands for the user at the popup. An `undefined` result means that he agreed to nothing;
      // otherwise one line is given the payment's own quantity and confirmed.
      async ask({ rows, payment }, { doubt, confirmed }) {
        const { isReturn, qty, name } = payment;
        const confirmation = new Confirmation(rows, {
          ...{ clock, cache, doubt, isOptional: true, isUnpriced: false },
          remarkOf: isReturn ? returnRemark : repaymentRemark,
        });
        await think(world, reader);
        // Looked up after he has read, not before, since an earlier press may have been answered
        // or listed in the meantime.
        const isHeard = payment.outcomes.some(({ state }) => state === 'done') || lists(payment);
        if (page.desk !== desk || isHeard) return undefined;
        // The confirmation was made before the wait, so it has to be refreshed before its doubt
        // and its lines are used.
        confirmation.lookAgain();
        if (confirmation.doubt) {
          tell(`${name}: ${confirmation.doubt}`);
          return undefined;
        }
        // A return is bounded by both the debt and the holding: 600 owed with 200 held leaves 200.
        // A repayment is bounded by the amount owed alone. The first line that can bear the whole
        // quantity is taken, so that a payment stays one instruction.
        const most = ({ row }: ConfirmLine) =>
          isReturn ? Math.min(Number(row['unrepaid_contract_qty']), Number(row['stkholdqty'])) : Number(row['amt']);
        const line = confirmation.lines.find((one) => most(one) >= qty);
        if (!line) return undefined;
        confirmation.edit(line, 'qty', String(qty));
        const agreed = confirmation.chosen.map(({ row }) => row);
        const fault = confirmation.refusal || agreed.map(isReturn ? returnRemark : repaymentFault).find(Boolean);
        if (fault) tell(`${name}: ${fault}`);
        return fault ? undefined : confirmed(agreed, '');
      },
    };
    /** Among the instructions of the day, at which he looks before he pays. */
    const lists = (payment: Payment) => [...cache.getInstr().values()].some((instr) => isOf(payment, instr));
    let funds: AccountSelection['accounts'] = [];
    const fundsChange = new Emitter<void>();
    // One store for each kind of order, kept for the life of the page. The form and `tick` must
    // get the same one, or the contracts ticked there would not count in the form.
    const stores = new Map<string, CreditContractSelectStore>();
    const contracts = (opType: string) => {
      const known =
        stores.get(opType) ??
        new CreditContractSelectStore('instr_contract', opType, {
          ...{ clock, cache, rows: { account: () => undefined, accounts: () => [], dict: () => '' } },
          catalog: (tabIndex) => new SearchFilterCatalog({ now: () => new Date(clock.now()) } as never, { tabIndex }),
          query: (account, isSecurities) => queryATPContracts(ask, account as never, isSecurities),
        });
      stores.set(opType, known);
      return known;
    };
    const form = new OrderModel(contractOrders({ contracts, returns }), {
      ...{ clock, cache: cache as never, rules, search: () => [], settings: { get() {}, set() {} } },
      accounts: {
        // A getter, because `fund` replaces the array; a plain property would leave the form with
        // the first, empty one.
        get accounts() {
          return funds;
        },
        ...{ onChange: fundsChange.event, untick() {} },
      },
      // One fixed quote, given at once. With a close of 10.00 the limits are 11.00 and 9.00, so
      // the prices he types, 10.90 and 9.20, lie within them.
      watchQuote({ market, stkcode }, onQuote) {
        const closeprice = priceOf(stkcode, 100);
        const limits = { maxrisevalue: priceOf(stkcode, 110), maxdownvalue: priceOf(stkcode, 90) };
        onQuote({ market, stkcode, closeprice, lastprice: closeprice, ...limits } as CachedQuote);
        return toDisposable(() => {});
      },
      send: (request, about) =>
        orderConfirm(
          {
            entry: config.pageConf.stockDoOrder,
            checkCompliance: async () => ({ isCancelOrder: false, riskData: [] }),
            trace() {},
            sent() {},
            send(order: InstrOrderRequest) {
              // Counted before the call goes out, so that orders whose answer is lost are in the
              // number as well. The final check depends on this.
              left += order.datas?.length ?? 0;
              return rules.instr.common.instrOrderMulti(order);
            },
            doubtAbout: (rows) => doubtOfOrders(cache.untold, rows),
            async confirm({ rows, doubt, confirmed }) {
              // The doubt is asked for after he has read, as an order may have become uncertain
              // while the question was open.
              await think(world, reader);
              if (doubt()) tell(doubt());
              return page.desk === desk && !doubt() ? confirmed(rows, '') : undefined;
            },
          },
          request,
          about,
        ).then((outcomes) => {
          for (const outcome of outcomes) hear(heard, outcome, (text) => tell(`the form: ${text}`));
          return outcomes;
        }),
    });
    const watching = form.watch();
    return {
      ...{ desk, host, lists, form },
      fund(projectid: number) {
        if (funds[0]?.asset.projectid === projectid) return;
        // one that was taken from him can't be chosen
        funds = [cache.asset(projectid) ?? []].flat().map((asset) => ({ asset })) as never;
        // Fired after `funds` is replaced, since listeners read the new selection through the
        // getter.
        fundsChange.fire();
      },
      tick(opType: string, numbers: readonly string[]) {
        // The store fills a list of its own here, just to find the rows: contracts are meant by
        // `contract_sno` but ticked by `kid`. The opening is disposed of at once, while the ticks
        // stay in the store.
        const listed = new GridData(undefined, { noRenderLazy: true });
        const store = contracts(opType);
        store.open({ rows: listed, accepts: () => true, tell() {} }).dispose();
        const meant = listed.value.filter((row) => numbers.includes(textOf(row['contract_sno'])));
        store.ticks.setAll(
          meant.map(({ kid }) => textOf(kid)),
          true,
        );
      },
      close(isSudden = false) {
        watching.dispose();
        desk.close(isSudden);
      },
      async debts(projectid: number, isReturn: boolean): Promise<TradeRow[]> {
        const account = cache.asset(projectid);
        // Accounts with a counter of their own are asked there; for the others the debts come from
        // the records in the cache. Those get `stkholdqty` added for a return, because the popup's
        // limit reads it from either kind of row.
        if (creditCounterOf(account))
          return isReturn ? getReStockData(returnHost, account) : getReFundData(ask, account);
        const own = (isReturn ? borrowedOf : loansOf)(debtHost).filter((row) => row['projectid'] === projectid);
        return own.map((row) => ({
          ...row,
          ...(isReturn && { stkholdqty: returnHost.held(row, '1', textOf(row['stkcode'])) }),
        }));
      },
    };
  }

  // a loan that is paid in two ways at once has nothing to be judged by
  const isOrdering = between(1, 1000) % 2 > 0;
  let goal = pick(goals);
  for (let step = between(8, 24); step > 0; step--) {
    if (chance(50)) world.harm(calls, ['instr', 'credit.contract', 'asset'], { uid: USER, accounts });
    // Still open is what was neither told as done nor refused, so also a payment with an unknown
    // outcome or none at all. These are the ones he may press again.
    const open = payments.filter(
      ({ outcomes }) => !outcomes.some(({ state }) => state === 'done' || state === 'refused'),
    );
    if (reader.isAsked && chance(80)) {
      // he reads
    } else if (!reader.isAsked && isOrdering && chance(85)) {
      if (chance(40)) goal = pick(goals);
      void giveBack(goal);
    } else if (!reader.isAsked && !isOrdering && chance(85)) {
      const again = chance(50) ? open.at(-1) : undefined;
      const isReturn = chance(40);
      const isMoved = chance(30);
      const number = payments.length + 1;
      // The number of the payment makes its quantity: the third one is 3 as a return and 103
      // otherwise. Pressing again keeps the old object, whatever was drawn for kind and quantity.
      const made: Payment = again ?? {
        ...{
          name: `payment ${number}`,
          projectid: isMoved ? pick([PUSHED, GENERAL]) : pick(accounts),
          isReturn,
          isMoved,
          qty: isReturn ? number : 100 + number,
        },
        outcomes: [],
      };
      if (!again) payments.push(made);
      void (made.isMoved ? move(made) : pay(made));
    } else {
      page.close(world.isSudden());
      // The question went with the old page; left set, the flag would keep him from doing anything
      // on the new one.
      reader.isAsked = false;
      page = await openPage();
    }
    await pass(pick([100, 1000, 5000, 15_000, 40_000]));
  }
  await world.recover(5 * 60_000);
  // Each goal is tried twice more after the recovery. Typing sleeps for at most 8 of the 25
  // seconds, which leaves time for the order before the next call, as one that overlaps would be
  // dropped.
  for (const goal of isOrdering ? goals : []) {
    for (let time = 0; time < 2; time++) {
      void giveBack(goal);
      await pass(25_000);
    }
  }
  for (const { name, projectid, stkcode, opType, chosen, owed } of isOrdering ? goals : []) {
    const isBuy = opType === ContractBuy;
    const flag = chosen ? ZXMQHQ : isBuy ? MQHQ : MQHK;
    const ordered = [...exchange.instrs.values()].filter(
      (instr) => instr.projectid === projectid && instr.stkcode === stkcode && instr.bsflag === flag,
    );
    // Securities add up by quantity, a loan by proceeds: 300 sold at 9.20 count as 2,760.
    const paid = ordered.reduce((sum, { instrqty, instrprice }) => sum + instrqty * (isBuy ? 1 : instrprice), 0);
    // A sale can't match a loan to the cent, so 100 securities at the upper limit may go beyond
    // it: with a limit of 11.00 and 5,000 owed, up to 6,100 passes. For securities nothing may.
    const spare = isBuy ? 0 : 100 * priceOf(stkcode, 110);
    const open = chosen
      ? shorts(projectid, stkcode).filter(({ contract_sno }) => chosen.includes(textOf(contract_sno)))
      : isBuy
        ? shorts(projectid, stkcode)
        : exchange.credit.open(projectid, contractType.financing);
    tell(`${name}: ${paid} of ${owed}, ${open.length} left`);
    if (paid > owed + spare) faults.push(`${name}: ${paid} for ${owed}`);
    // An open contract is a fault only if too little was ordered. With enough ordered it may stay
    // open, as some orders are priced to wait in the market.
    if (open.length && paid < owed) faults.push(`${name}: still open after ${paid} of ${owed}`);
  }

  const ordered = [...exchange.instrs.values()].filter(({ bsflag }) => [MQHQ, ZXMQHQ, MQHK].includes(bsflag as never));
  const refused = heard.filter(({ state }) => state === 'refused').length;
  // Orders told as refused must not be there. With 10 sent and 2 refused, 9 instructions are one
  // too many; fewer than 8 are no fault here, since some may have been lost on the way.
  if (ordered.length > left - refused)
    faults.push(`${left} left the form, ${refused} were told as refused, and ${ordered.length} are there`);
  for (const payment of payments) {
    const { name, outcomes } = payment;
    const there = [...exchange.instrs.values()].filter((instr) => isOf(payment, instr)).length;
    const count = (...states: string[]) => outcomes.filter(({ state }) => states.includes(state)).length;
    if (there > 1) faults.push(`${name} went back ${there} times`);
    if (there < count('done'))
      faults.push(`${name} was told as done ${count('done')} times, and is there ${there} times`);
    // An instruction that exists must have been told as done or at least as unknown. A payment
    // that heard nothing, as after a reopening, is left out.
    if (there && outcomes.length && !count('done', 'unknown'))
      faults.push(`${name} is there, and was told as ${outcomes.at(-1)!.reason}`);
  }
  faults.push(...staleRecords(world, page.desk, USER, [...accounts, GENERAL]));
  page.close();
  return faults;
});

/**
 * Carries the payment through `orderRows` to the host's `ask`, which needs its quantity, its kind
 * and what was told so far.
 */
interface PayOrders extends RowOrders {
  readonly payment: Payment;
}
