/*
 * Runs the order form, the algorithm settings and the changing of algorithms at work without a
 * page window, against a practice exchange. Steps start placing and changing without waiting for
 * them, so pauses, failing calls and a reopened page fall into their midst. What may rightly be
 * found is kept in `all`, and the name in `investstrategy` ties an entry to its instruction.
 * `openPage` builds the objects of one page and gives `order` and `change` to the steps, while the
 * store and `settings` are handed from page to page. After a time to recover, the entries are held
 * against the exchange.
 */
import {
  algoStatusSets,
  type Clock,
  Emitter,
  PBDicts as F,
  formatDate,
  getAlgoBtnStatus,
  getAlgoStatus,
  instr_sub_type_const,
  inTheEnd,
  OriParamValue,
  PB_LBM,
  QXAlgoType,
  type RowOutcome,
  storeEvent,
  type TradeRow,
  textOf,
  toDisposable,
} from '@ob/trade';
import { allDescriptions } from '../../../../practice/common/algorithms';
import { readAlgoConfigs } from '../../algorithms/common/algo-config';
import { type AlgoHost, AlgoSelectionStore, toldStoreOf } from '../../algorithms/common/algo-store';
import { createConfig } from '../../confirm-popups/common/popup-config';
import { doubtOfOrders, orderConfirm } from '../../confirm-popups/common/send-order';
import { AlgoManager } from '../../data/common/algo-manager';
import { aShares } from '../../order-entry/common/order-business';
import { OrderModel } from '../../order-entry/common/order-model';
import { AlgoOperations } from '../../workflow/common/algo-operations';
import { ToldAlgorithms } from '../../workflow/common/told-algorithms';
import { type Desk, doubtsOf, openDesk, staleRecords, think, userStore } from './desk.testing';
import { simulate, type World } from './world.testing';

// Orders that are left to algorithms of the firm, and told something else while they are at work: nothing goes to the market at once,
// and each works within the limit and until the time that its user wanted last.

const calls = [PB_LBM.INSTR_ORDER_MULTI, PB_LBM.MODIFY_ALGO_OPERATE, PB_LBM.MODIFY_ALGO_OPERATE];
const USER = 100001;
const ACCOUNT = 1001;
const CODES = ['600000', '600001', '600002'];
const configs = readAlgoConfigs([allDescriptions()]);
const MINUTE = 60_000;

interface Left {
  readonly name: string;
  /** What it may have been told last. */
  ends: readonly string[];
  prices: readonly number[];
  /**
   * Stays empty when the page was left before an outcome came, and then neither finding the order
   * nor missing it counts as a fault.
   */
  outcome?: RowOutcome;
}

simulate('algorithms', async (world) => {
  const { firm, chance, pick, between, tell, pass } = world;
  const { exchange } = firm.practice;
  const store = userStore(world);
  const settings = new Map<string, unknown>();
  let page = await openPage(world, store, settings);
  const all: Left[] = [];
  const endIn = (minutes: number) => formatDate('hh:mm:ss', new Date(firm.practice.day.now() + minutes * MINUTE));
  // Percentage and rounding to cents are one step: a close of 10.03 times 97 is 972.91, rounded
  // 973, and divided by 100 gives 9.73.
  const priceOf = (stkcode: string) =>
    Math.round(Number(firm.securities.get(`1:${stkcode}`)!['closeprice']) * between(92, 108)) / 100;

  const place = async () => {
    const own = page;
    const stkcode = pick(CODES);
    const [end, price] = [endIn(pick([0.2, 3, 10, 30])), priceOf(stkcode)];
    const one: Left = { name: `order ${all.length + 1}`, ends: [end], prices: [price] };
    // Entered before the form is sent, so an order whose page is closed midway is still held
    // against the exchange at the end.
    all.push(one);
    tell(`${one.name}: ${stkcode} at ${price} until ${end}`);
    const outcome = await own.order({ name: one.name, stkcode, price, end, qty: 100 * between(1, 40) });
    if (own !== page || !outcome) return;
    one.outcome = outcome;
    tell(`${one.name}: ${outcome.state} ${outcome.reason}`);
    // The first outcome may not be the last; a later one replaces it as long as the same page is
    // open.
    void inTheEnd(outcome).then((last) => {
      if (own === page) one.outcome = last;
    });
  };
  const edit = async () => {
    const own = page;
    const rows = [...own.desk.cache.getInstr().values()].filter(own.canEdit);
    if (!rows.length) return;
    const row = pick(rows);
    const one = all.find(({ name }) => name === row['investstrategy'])!;
    const wish = chance(50) ? { end: endIn(between(2, 40)) } : { price: priceOf(textOf(row['stkcode'])) };
    if (wish.price === one.prices.at(-1)) return;
    tell(`${one.name} is told ${JSON.stringify(wish)}`);
    if (chance(30)) firm.practice.faults.add({ kind: 'losePush', topic: 'instr' });
    if (chance(20))
      firm.practice.faults.add({ kind: 'slow', funcid: PB_LBM.MODIFY_ALGO_OPERATE, ms: pick([5000, 30_000, 90_000]) });
    const outcome = await own.change(row, wish);
    // No outcome on a page that is still the current one is taken as not sent; once the page was
    // replaced, the change may have gone out or not, so it counts as unknown.
    const state = outcome?.state ?? (own === page ? 'kept' : 'unknown');
    tell(`${one.name}: ${state} ${outcome?.reason ?? ''}`);
    if (state === 'refused' || state === 'kept') return;
    // Unknown adds the wish to what was wanted before, so prices [9.5] with a wish of 9.7 become
    // [9.5, 9.7]; a change that was told as done leaves [9.7]. The list that the wish doesn't
    // touch stays as it is.
    const before = state === 'unknown' ? one : { ends: [], prices: [] };
    if (wish.end) one.ends = [...before.ends, wish.end];
    if (wish.price) one.prices = [...before.prices, wish.price];
  };

  for (let step = between(8, 24); step > 0; step--) {
    if (chance(50)) world.harm(calls, ['instr', 'order']);
    // `place` and `edit` are started without waiting for their end, so this flag is what keeps the
    // loop from starting another while the user is busy with a question.
    if (page.reader.isAsked) {
      // he reads
    } else if (chance(45)) void place();
    else if (chance(85)) void edit();
    else {
      page.close(world.isSudden());
      page = await openPage(world, store, settings);
    }
    await pass(pick([100, 1000, 5000, 15_000, 40_000]));
  }
  await world.recover(3 * MINUTE);

  const faults: string[] = [];
  for (const { name, ends, prices, outcome } of all) {
    const there = [...exchange.instrs.values()].filter((instr) => instr['investstrategy'] === name);
    if (there.length > 1) faults.push(`${name} is there ${there.length} times`);
    const [instr] = there;
    if (!instr && outcome?.state === 'done') faults.push(`${name} was told as done, and isn't there`);
    if (!instr) continue;
    if (outcome?.state === 'refused' || outcome?.state === 'kept')
      faults.push(`${name} is there, and was told as refused`);
    const { TimeEnd } = OriParamValue.getVal(instr[F.FN_PARAMVALUESTK], OriParamValue.Module.StkAlgoParam);
    const end = textOf(TimeEnd).slice(9);
    tell(`${name}: until ${end} at ${instr.instrprice}, wanted ${ends} at ${prices}`);
    // With the wrong subtype the end time isn't looked at, while the price is checked in either
    // case.
    if (instr.instrsubtype !== instr_sub_type_const.algo) faults.push(`${name} went to the market at once`);
    else if (!ends.includes(end)) faults.push(`${name} works until ${end}, and ${ends.at(-1)} was wanted`);
    if (!prices.includes(Number(instr.instrprice)))
      faults.push(`${name} works at ${instr.instrprice}, and ${prices.at(-1)} was wanted`);
  }
  // Worked out anew at each call: records that are stale at first get 1.3 seconds to catch up, and
  // those stale after that become faults.
  const old = () => staleRecords(world, page.desk, USER, [ACCOUNT]);
  // some are still at work, and may have traded just now
  if (old().length) await pass(1300);
  faults.push(...old());
  page.close();
  return faults;
});

async function openPage(world: World, store: ReturnType<typeof userStore>, settings: Map<string, unknown>) {
  const { clock, firm, tell, pick, chance } = world;
  const desk: Desk = await openDesk(world, store);
  const { cache, rules, line } = desk;
  const config = createConfig({ getVal: () => ({ noLongerRemind: chance(30) }), save() {} });
  const reader = { isAsked: false };
  let isOver = false;
  const kept = new Map<string, unknown>();
  // The time of day comes from the practice day, by which the end times above are set too, while
  // waiting goes by the world's clock.
  const firmClock = {
    now: () => firm.practice.day.now(),
    passed: () => clock.passed(),
    counted: () => clock.counted(),
    after: (ms, run) => clock.after(ms, run),
    every: (ms, run) => clock.every(ms, run),
  } satisfies Clock;
  const host: AlgoHost = {
    ...{ clock: firmClock, configs: () => configs },
    catalog: () => ({ all: Object.values(QXAlgoType), granted: [], nameOf: (id) => id, orders: [] }),
    settings: { get: (key) => kept.get(key), set: (key, value) => void kept.set(key, value) },
  };
  const selection = new AlgoSelectionStore('instr', host);
  selection.setTradeSubType('instr_trade');
  const manager = new AlgoManager({
    ...{ clock, cache, api: line.api, userId: () => USER, anyFlag: { bsflag: '@', market: '@' } },
    ...{ nextOperator: () => '', machine: () => ({ ip: '', mac: '' }), sendNotice() {} },
  });
  const operations = new AlgoOperations();
  const changes = new ToldAlgorithms((kid) => cache.getInstr(kid), doubtsOf(world, desk, 'Algorithm', settings));
  const following = cache.on<ReadonlyMap<string, TradeRow>>(storeEvent.CalcInstrChange, (changed) =>
    changes.heard(changed),
  );
  // Hands the name and the resolver of the current order from `order` to `send`, which the form
  // calls without either. There is one slot, so a second order must not start while the form is
  // submitting.
  let wanted = { name: '', told: (_outcome?: RowOutcome) => {} };
  const form = new OrderModel(aShares, {
    ...{ clock, cache: cache as never, rules, search: () => [], settings: { get() {}, set() {} } },
    algorithm: selection,
    accounts: {
      get accounts() {
        const asset = cache.asset(ACCOUNT);
        return asset ? [{ asset }] : [];
      },
      ...{ onChange: new Emitter<void>().event, untick() {} },
    },
    watchQuote: () => toDisposable(() => {}),
    async send(request, about) {
      const { name, told } = wanted;
      const outcomes = await orderConfirm(
        {
          ...{ entry: config.pageConf.stockDoOrder, trace() {}, sent() {} },
          checkCompliance: async () => ({ isCancelOrder: false, riskData: [] }),
          // The name travels in `investstrategy`; `edit` and the final check find the entry by it.
          send: ({ params, ...order }) =>
            rules.instr.common.instrOrderMulti({ ...order, params: { ...params, investstrategy: name } }),
          doubtAbout: (rows) => doubtOfOrders(cache.untold, rows),
          // The doubt is asked for after the thinking, so news that came meanwhile counts. A
          // closed page or a doubt gives `undefined` in place of a confirmation.
          async confirm({ rows, doubt, confirmed }) {
            await think(world, reader, pick([5000, 20_000, 60_000]));
            if (doubt()) tell(`${name}: ${doubt()}`);
            return isOver || doubt() ? undefined : confirmed(rows, name);
          },
        },
        request,
        about,
      );
      told(outcomes[0]);
      return outcomes;
    },
  });
  const watching = form.watch();
  return {
    ...{ desk, reader },
    async order(order: { name: string; stkcode: string; price: number; end: string; qty: number }) {
      if (form.form.isSubmitting) return undefined;
      const { name, stkcode, price, end, qty } = order;
      selection.choose(pick([QXAlgoType.QX_TWAP, QXAlgoType.QX_VWAP]));
      selection.algorithms.setStoreValue('TimeStart', ['09', '30', '00']);
      selection.algorithms.setStoreValue('TimeEnd', end.split(':'));
      form.form.set({ stock: cache.stock('1', stkcode)!, opType: 'Buy', num: String(qty) } as never);
      form.typePrice(String(price));
      // Settled by whichever comes first. `send` calls `told` with the outcome before the submit
      // ends, so the later `resolve(undefined)` has no effect; when the form stops the order
      // before `send`, that one counts and the caller gets no outcome.
      return new Promise<RowOutcome | undefined>((resolve) => {
        wanted = { name, told: resolve };
        void form.form.submit().then((isDone) => {
          if (!isDone) tell(`${name}: the form says ${form.form.errorMsg}`);
          resolve(undefined);
        });
      });
    },
    // Passed bare to `filter` in `edit`, so it must not use `this`.
    canEdit(row: TradeRow) {
      const { edit, disableEdit } = getAlgoBtnStatus(row, USER);
      return edit && !disableEdit && !(algoStatusSets.finished as readonly unknown[]).includes(getAlgoStatus(row));
    },
    /** He opens what it was told, and changes one thing of it. */
    async change(row: TradeRow, { end, price }: { end?: string; price?: number }): Promise<RowOutcome | undefined> {
      const latest = changes.latest(row);
      const told = toldStoreOf(latest, host);
      const shown = Number(latest[F.FN_INSTRPRICE]);
      await think(world, reader);
      if (isOver) return undefined;
      if (end) told.setStoreValue('TimeEnd', end.split(':'));
      // Fetched again after the thinking, since the algorithm may have finished meanwhile. Whether
      // it can be edited and whether there is a doubt are judged on this row, while the settings
      // remain those he opened.
      const now = cache.getInstr(row['kid'])!;
      if (told.error || !this.canEdit(now)) return undefined;
      const doubt = changes.doubtAbout([now]);
      if (doubt) return void tell(doubt);
      // Stays up until the answer is in, so the main loop starts nothing else on this page.
      reader.isAsked = true;
      // Price and settings go out together, so the one he left alone is sent as it was shown.
      const change = { params: told.value, price: price ?? shown };
      const isTold = changes.telling([now], change.params, change.price);
      const [outcome] = await operations.run('修改算法参数', [now], () => {
        const answering = manager.modifyAlgo(now, change);
        changes.sending([now], answering);
        return answering;
      });
      reader.isAsked = false;
      // Run on `done` alone, and before the look at `isOver`, so a success that arrives after
      // closing is still noted.
      if (outcome?.state === 'done') isTold();
      return isOver ? undefined : outcome;
    },
    close(isSudden = false) {
      // Set before anything is disposed, so a question still being read then ends with nothing
      // confirmed or sent.
      isOver = true;
      watching.dispose();
      following.dispose();
      form.dispose();
      desk.close(isSudden);
    },
  };
}
