/*
 * Disturbs a running page with trades, transfers, broken lines, lost accounts and reloads, and
 * compares what its lists show with the simulated firm's books. In each step the disturbances come
 * first, then a pause, then `look` opens one list and has `differences` and `wrongMoney` read the
 * grid. Books are taken at several past moments, so a figure may lag a little. During the run a
 * list may be wrong if it carries a note; after the recovery at the end each list that can be
 * opened must be right and current. `cache` is shared by the helpers and is replaced after a
 * reload.
 */
import { accountBusiFlag, bsFlagConst, isHKMarket, PB_LBM, standardBonds } from '@ob/trade';
import { fundAccountOf } from '../../../../practice/common/base-info/accounts';
import { accountRight } from '../../../../practice/node/account-right.testing';
import { type BookList, bookLists, type Figures, figureOf } from './book-figures.testing';
import { isSeen, readable } from './layout.testing';
import { seen, tidyUp } from './order-form.testing';
import { closeWhenCalm, openWindow, simulatePages } from './window.testing';

// What lists say that accounts have, and what it comes to, is held against the firm's books: while prices move, others trade, money and
// accounts come and go, and lines drop. What is older says so.

const USER = { uid: 100001, name: '周明远' };
/**
 * Has the same name as USER, so the two can be told apart by uid alone.
 */
const COLLEAGUE = { uid: 100002, name: '周明远' };
const ACCOUNTS = [1001, 1002, 1003, 1005, 1010, 1013, 1014, 1016, 1022];
const { derivative, futures, otcfund } = accountBusiFlag;
const { ZQMR, ZQMC, MRKC, MCPC, MCKC, MRPC, GGQQMK, GGQQSK, GGQQSP, GGQQMP } = bsFlagConst;
const sites = ['仿真行情1', '仿真行情2', '仿真站点1', '仿真站点2'];
/** No price is older, and so often a list may still be behind. In ms. */
const MOMENT = 6000;
/**
 * So a list gets up to 4 * 6000 ms, 24 seconds, to come right before `look` judges it.
 */
const MOMENTS = 4;
const STEP = 500;
/** What is written with two places. */
const ROUNDED = 0.0101;

simulatePages('figures page', async (world) => {
  const { pick, between, chance, tell, pass, firm } = world;
  const { exchange, prices, day, securities, money, faults: harm } = firm.practice;
  const foreign = securities.of(({ market }) => isHKMarket(market));
  const options = [...firm.options.values()].map(({ market, stkcode }) => exchange.security({ market, stkcode }));
  // Held before the window opens, so that the first load already brings foreign securities, and
  // options in both directions.
  for (const id of [1001, 1002, 1013]) exchange.accounts.get(id)!.hold(pick(foreign), 1000);
  for (const direction of ['0', '1']) exchange.accounts.get(1005)!.hold(pick(options), 20, { direction });
  const window = await openWindow(world);
  const { hand } = window;
  const faults: string[] = [];

  /** What he sees of others, and when, other days look after. */
  let { tradeCacheStore: cache } = await import('../../data/page/trade-data');
  // Reads `cache` at each call. An account that the page no longer has drops out, and after a
  // reload the new page is asked.
  const own = () => [...exchange.accounts.values()].filter(({ project }) => cache.asset(project.projectid));
  const lists = bookLists(world, USER.uid, own);

  // "1,234.50" becomes 1234.5 and "12%" becomes 12. An empty text becomes NaN rather than the 0
  // that Number would make of it, so that a blank cell can't pass for zero.
  const numberIn = (text: string) => (text ? Number(text.replaceAll(/[,%]/g, '')) : Number.NaN);
  const noteOf = () => readable(seen('.list-tab .list-panel .note'));
  /** What isn't as the books have had it just now. */
  const differences = (list: BookList): string[] => {
    // 6000 / 500 + 1 makes 13 states of the books, from now back to 6 seconds ago. A row that is
    // there now is expected in all of them, since `rangeOf` looks it up in each.
    const moments = Array.from({ length: MOMENT / STEP + 1 }, (_, at) => list.rows(day.now() - at * STEP));
    const now = moments[0]!;
    const wrong: string[] = [];
    const rangeOf = (name: string, figure: string) => {
      const all = moments.map((rows) => rows.get(name)![figure]!);
      return [Math.min(...all), Math.max(...all)] as const;
    };
    const hold = (what: string, text = '', [least, most]: readonly [number, number]) => {
      const number = numberIn(text);
      // Written as a negation so that NaN, which fails both comparisons, counts as wrong. A
      // difference of a full 0.01 still passes.
      if (!(number >= least - ROUNDED && number <= most + ROUNDED))
        wrong.push(`${what} is ${text}, not ${least} to ${most}`);
    };
    const footer = readable(seen('.list-tab .list-summary'));
    const told = (label: string) => new RegExp(`${label} (?:【 )?(\\S+)`).exec(footer)?.[1];
    hold('the count', told('共') ?? told('总共'), [now.size, now.size]);
    for (const [label, figure] of Object.entries(list.sums)) {
      // each row has a price of its own moment
      const ranges = [...now].map(([name, { counted = 1 }]) => rangeOf(name, figure).map((one) => one * counted));
      // Adds up the lowest values for one end and the highest for the other: rows of 10 to 12 and
      // 5 to 6 allow a sum from 15 to 18.
      const sum = (at: number) => ranges.reduce((all, range) => all + range[at]!, 0);
      hold(label, told(label), [sum(0), sum(1)]);
    }
    for (const row of seen('.list-tab')?.querySelectorAll('.GridRow') ?? []) {
      // Cells are known by their second class, so the order of the classes matters here.
      const cells = new Map(
        [...row.querySelectorAll('[role=gridcell]')].map((cell) => [cell.classList[1]!, readable(cell)]),
      );
      if (!isSeen(row) || !cells.get(list.names[1] ?? list.names[0]!)) continue;
      // Has to come out exactly as the key in the books, hence the suffix goes and the parts are
      // joined by one space. A row that the grid lacks isn't noticed here, but by the count and
      // the sums.
      const name = list.names.map((field) => cells.get(field)!.replace(' 主卡', '')).join(' ');
      const figures: Figures | undefined = now.get(name);
      if (!figures) wrong.push(`${name} is not there`);
      for (const [field, text] of cells) {
        const figure = figureOf[field] ?? '';
        if (figures && figure in figures) hold(`${name}: ${field}`, text, rangeOf(name, figure));
      }
    }
    return wrong;
  };
  /** What accounts can spend. */
  const wrongMoney = () =>
    [...(seen('.accounts-panel')?.querySelectorAll('.GridRow') ?? [])].flatMap((row) => {
      const [number, shown] = ['exfundacct', 't1insassetavl'].map((field) => readable(row.querySelector(`.${field}`)));
      const account = own().find(({ project }) => fundAccountOf(project) === number);
      const isRight = !isSeen(row) || !account || numberIn(shown!) === account.available;
      return isRight ? [] : [`${number} has ${shown}, not ${account.available}`];
    });

  const open = async ({ menu, tabs }: BookList) => {
    await window.openMenu(menu);
    for (const text of tabs) {
      const all = [...document.querySelectorAll('[role=radiogroup] label')].filter(isSeen);
      // Looked for after the tab before it was clicked, because that click can change which tabs
      // are shown.
      const tab = all.find((one) => readable(one) === text);
      // he has no account for it
      if (!tab) return false;
      await hand.click(tab);
      await pass(300);
    }
    return true;
  };
  const look = async (list: BookList, isCalm = false) => {
    await tidyUp(world, hand);
    if (!(await open(list))) return;
    let wrong: string[] = [];
    for (let left = MOMENTS; left > 0; left--) {
      await pass(MOMENT);
      const isMoneyOld = readable(seen('.accounts-panel header')).includes('资金可能不是最新');
      wrong = [...differences(list), ...(isMoneyOld ? [] : wrongMoney())];
      // One moment at which everything fits is enough, and it ends the wait.
      if (!wrong.length) break;
    }
    const [name, note] = [list.tabs.join(), noteOf()];
    tell(`looks at ${list.menu} ${name}: ${wrong.length} wrong, "${note}"`);
    // some counters are asked once, and then when he wants it
    const isOld = note !== '' && !note.includes('专项缺口');
    // Three wrong figures under a note are let through during the run. In the calm at the end they
    // are a fault, and so is a note about age over right figures.
    if (isCalm ? isOld || wrong.length : wrong.length && !note)
      faults.push(`${list.menu} ${name} says "${note}": ${wrong.slice(0, 5).join('; ')}`);
  };

  const trade = () => {
    const account = pick(own());
    const { projectid, busiflag } = account.project;
    if (busiflag === otcfund) return;
    const held = [...account.holdings.values()].filter(
      ({ sellable, schemeid, stkcode }) => sellable > 0 && !schemeid && !standardBonds.has(stkcode),
    );
    if (!held.length) return;
    const one = pick(held);
    // Futures and options need flags that suit the direction of what is held. An account of
    // another kind finds no entry, and so gets the two plain flags and the larger quantities
    // below.
    const flags: Readonly<Record<string, readonly string[]>> = {
      [futures]: one.direction === 'B' ? [MRKC, MCPC] : [MCKC, MRPC],
      [derivative]: one.direction === '0' ? [GGQQMK, GGQQSP] : [GGQQSK, GGQQMP],
    };
    const security = exchange.security(one);
    // Counted in ticks, so that the rounded price is a whole number of them: 10.23 * 0.99 at a
    // tick of 0.01 is 1012.77 ticks, which gives 10.13. `toFixed` cuts off what floating point
    // leaves behind.
    const steps = (prices.quote(security).last * pick([1, 1, 0.99])) / security.tick;
    const line = {
      ...{ projectid, market: one.market, stkcode: one.stkcode, bsflag: pick(flags[busiflag] ?? [ZQMR, ZQMC]) },
      ...{ qty: flags[busiflag] ? between(1, 3) : pick([100, 500, 1000]), amount: 0, more: {} },
      ...{ pricemode: '2', price: Number((Math.round(steps) * security.tick).toFixed(4)) },
    };
    const [outcome] = exchange.place([line], chance(50) ? USER : COLLEAGUE);
    tell(`${projectid} ${line.bsflag} ${line.qty} of ${line.stkcode} at ${line.price}: ${outcome!.errmsg || 'placed'}`);
  };
  const transfer = () => {
    const [account, amount] = [pick(own()), between(-5_000_000, 5_000_000)];
    tell(`${account.project.projectid} gets ${amount} ${money.adjust(account, amount, '')}`);
  };
  const interrupt = () => {
    const fault = { kind: pick(['drop', 'silent'] as const), ms: pick([500, 5000, 20_000, 60_000, 120_000]) };
    // Goes by the order of `sites`: the first, the second, both of these, the third, or the last
    // two.
    const both = pick([sites.slice(0, 1), sites.slice(1, 2), sites.slice(0, 2), sites.slice(2, 3), sites.slice(2)]);
    for (const site of both) harm.add({ ...fault, site });
    tell(`${fault.kind} ${both} for ${fault.ms}`);
  };
  const taken = new Set<number>();
  const changeAccount = () => {
    // At most one account is away at a time: while one is, the next call gives that one back.
    const id = taken.size ? [...taken][0]! : pick(ACCOUNTS);
    const right = accountRight(firm.practice, USER.uid, id);
    tell(`${id} is ${taken.has(id) ? 'given back' : 'taken away'}`);
    // `delete` answers true if the account was away, and so chooses between giving and taking.
    if (taken.delete(id)) return right.give();
    taken.add(id);
    return right.take();
  };
  const comeBack = async () => {
    if (chance(30)) {
      tell('the next day begins');
      firm.practice.endDay();
    }
    await window.reload(world.isSudden());
    // Without this, `own` and the lists made from it would go on asking the cache of the page
    // before the reload.
    ({ tradeCacheStore: cache } = await import('../../data/page/trade-data'));
  };

  for (let step = between(8, 20); step > 0; step--) {
    if (chance(15)) changeAccount();
    for (let more = between(0, 6); more > 0; more--) trade();
    if (chance(30)) transfer();
    if (chance(30)) interrupt();
    if (chance(30)) {
      const topics = ['instr', 'order', 'match', 'stkhold', 'asset', 'credit.contract'];
      world.harm([PB_LBM.QUERY_HOLDQRY_QUOTE], topics, { uid: USER.uid, accounts: ACCOUNTS });
    }
    if (chance(12)) await comeBack();
    await pass(pick([100, 3000, 30_000]));
    await look(pick(lists));
    faults.push(...window.faults());
  }
  // The account comes back before the recovery, so that its rows have time to return before the
  // calm look at each list.
  if (taken.size) changeAccount();
  await world.recover(3 * 60_000);
  for (const list of lists) await look(list, true);
  return [...faults, ...(await closeWhenCalm(world, window, ACCOUNTS, 0))];
});
