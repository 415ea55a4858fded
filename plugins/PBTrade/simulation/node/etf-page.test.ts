import { bsFlagConst, futures_price_click, PB_LBM } from '@ob/trade';
import { fundAccountOf } from '../../../../practice/common/base-info/accounts';
import type { InstrRow } from '../../../../practice/common/exchange/rows';
import { constituentsOf, unitsOf } from '../../../../practice/common/funds';
import type { Securities } from '../../../../practice/common/securities';
import { carelessHand, clickable, pressOn } from './careless.testing';
import { hearOf, type ListAction, lookAfter } from './day-lists.testing';
import { buttonIn, choose, labelled } from './dialogs.testing';
import { fill, named } from './fields.testing';
import type { Hand } from './hand.testing';
import { isSeen, readable } from './layout.testing';
import { faultsOfAnswer, seen, tidyUp } from './order-form.testing';
import { openWindow, simulatePages } from './window.testing';

// Somebody works in the window of ETF arbitrage, a page of its own that wishes for what the trading window asks him about and sends.
// He buys and sells baskets, has ETFs made of them and gives these back, orders single securities, and looks after what waits. What
// he has agreed to is there once, as it stood in the panel, and is told as it is; either page may begin anew at any moment.

const USER = 100_001;
const ACCOUNTS = [1001, 1013];
const FUNDS = ['510010', '510020', '510030', '510040', '510060'];
const CODES = ['600000', '600001', '600005', ...FUNDS];
const COUNTS = ['1', '2', '3', '5', '10'];
/** These change what a basket has. */
const RULES = ['使用库存', '按可用数量卖出', '限制价格'];
const calls = [
  ...[PB_LBM.INSTR_ORDER_MULTI, PB_LBM.INSTR_ORDER_MULTI, PB_LBM.RISK_PRECALC],
  ...[PB_LBM.BATCH_INSTR_CANCEL, PB_LBM.BATCH_ADDITIONAL_ORDER],
];
const { ZQMR, ZQMC, ETFSG, ETFSH } = bsFlagConst;
const buttons = [
  { place: '买入篮子', name: '买入篮子', told: '买入篮子：', bsflag: ZQMR },
  { place: '买入篮子', name: '申购ETF', told: '申购：', bsflag: ETFSG },
  { place: '卖出篮子', name: '卖出篮子', told: '卖出篮子：', bsflag: ZQMC },
  { place: '卖出篮子', name: '赎回ETF', told: '赎回：', bsflag: ETFSH },
] as const;
const flags = { 买入: ZQMR, 卖出: ZQMC } as const;
const { GETPRICE, DO_ORDER } = futures_price_click;
const list = { place: '.etf-lists .list-tab', tab: /^今日指令$/ };

simulatePages('etf page', async (world) => {
  const { tell, pass, pick, between, chance, firm } = world;
  const { exchange, securities } = firm.practice;
  const securityOf = (code: string) => securities.get('1', code)!;
  const sharesOf = (code: string) => constituentsOf(securities as Securities, securityOf(code));
  for (const id of ACCOUNTS) {
    for (const code of CODES) exchange.accounts.get(id)!.hold(securityOf(code), 5_000_000);
    for (const { security } of FUNDS.flatMap(sharesOf)) exchange.accounts.get(id)!.hold(security, 1_000_000);
  }
  const window = await openWindow(world);
  const { hand } = window;
  /** Then he wants no question about single securities, once he has read one. */
  const saysSo = chance(30);
  let isSilent = saysSo;
  const quick = carelessHand(world, hand);
  const faults: string[] = [];

  const { stockLinks } = await import('@ob/renderer');
  stockLinks.save({ ...stockLinks.get(), PriSingleClick1: GETPRICE, PriSingleClick2: DO_ORDER });

  const part = (label: string) => seen(`.shell-view [aria-label="${label}"]`);
  const nameOf = (id: number) => {
    const { fundname, projectname } = exchange.accounts.get(id)!.project;
    return [fundname, projectname] as const;
  };
  /** Of ETF arbitrage, as it notes. */
  const isOwn = (row: InstrRow) => String(row.ori_param_value_instr_stk).includes('"ETF"');
  const instrs = () => [...exchange.instrs.values()].filter(isOwn);
  const open = async () => {
    const stays = await tidyUp(world, hand);
    if (stays) faults.push(`it can't be closed: ${stays}`);
    // who has just woken the computer clicks twice
    for (let times = 0; times < 5 && !part('ETF列表')?.querySelector('.GridRow'); times++) {
      await window.openMenu('ETF套利');
      await pass(3000);
    }
  };

  const openFund = async (by: Hand, code: string) => {
    const funds = part('ETF列表');
    await fill(by, funds?.querySelector('input[placeholder*=查找]'), code);
    await pass(1000);
    const row = [...(funds?.querySelectorAll('.GridRow') ?? [])].find((one) => readable(one).startsWith(code));
    const cell = row?.querySelector('[role=gridcell]');
    await by.click(cell);
    await by.click(cell);
    await pass(between(300, 4000));
  };
  const take = async (by: Hand, label: string, text: string) => {
    await by.click(labelled(part('套利面板'), label));
    await pass(200);
    await by.click(named('.shell-view [role=option]', text));
    await pass(100);
  };
  const takeAccount = async (by: Hand, id: number) => {
    await choose(world, by, labelled(part('套利面板'), '账户'), fundAccountOf({ projectid: id }));
    await pass(between(300, 3000));
  };
  const rowsOf = (label: string) => [...(part(label)?.querySelectorAll('.GridRow') ?? [])].filter(isSeen);
  const codeOf = (row: Element) => readable(row.querySelectorAll('[role=gridcell]')[1]);
  /** Which of them aren't bought, or sold, with the others. */
  const locks = () =>
    new Map(
      rowsOf('套利面板').flatMap((row) =>
        [...row.querySelectorAll('.locks button')].map(
          (one, at) => [`${codeOf(row)}:${at}`, one.getAttribute('aria-pressed')] as const,
        ),
      ),
    );
  /** What he sees to be this share may be another one when his hand is there. */
  const lock = async () => {
    if (chance(50)) await hand.click(named('.shell-view [aria-label=套利面板] [role=columnheader]', '涨跌幅'));
    await pass(between(300, 3000));
    const row = pick(rowsOf('套利面板'));
    const [button, code, before] = [
      pick([...(row?.querySelectorAll('.locks button') ?? [])]),
      row && codeOf(row),
      locks(),
    ];
    if (!button) return;
    await pass(150);
    await hand.click(button);
    await pass(50);
    const changed = [...locks()].filter(([key, isLocked]) => isLocked !== before.get(key)).map(([key]) => key);
    tell(`locks ${code}: ${changed}`);
    if (changed.some((key) => !key.startsWith(code!))) faults.push(`${code} was to be locked, and ${changed} was`);
  };
  const chosen = (label: string) => labelled(part('套利面板'), label)?.value ?? '';
  /** What stands there of each share: how much is bought and sold, and at what price. */
  const shown = () =>
    new Map(
      rowsOf('套利面板').map((row) => {
        const cells = [...row.querySelectorAll('[role=gridcell]')].map((cell) => readable(cell).replaceAll(',', ''));
        const [buy, sell] = [cells.slice(7, 9), cells.slice(10, 12)].map((both) => both.map(Number));
        return [cells[1]!, { buy: buy!, sell: sell! }];
      }),
    );

  interface Wish {
    readonly what: string;
    /** Nothing: it isn't in the form as he wants it. */
    press(patience?: number): Promise<Awaited<ReturnType<typeof hearOf>> | undefined>;
    isMine(row: InstrRow): boolean;
    /** What is wrong with these. */
    faultsOf(rows: readonly InstrRow[], isDone: boolean): readonly string[];
  }
  let hasAgreed = false;
  const actionOf = (told: string, parts: readonly string[], patience: number | undefined): ListAction => ({
    ...{ key: '', asks: '下单确认', told, ...(patience !== undefined && { patience }) },
    agrees(asked) {
      const text = asked.replaceAll(',', '');
      const isWanted = parts.every((one) => text.includes(one)) && !/可能重复|结果未知/.test(text);
      tell(`${isWanted ? 'agrees to' : 'says no to'} ${text}`);
      hasAgreed ||= isWanted;
      return isWanted;
    },
  });
  const summaryOf = (rows: readonly InstrRow[]) =>
    rows.map((row) => `${row.instrqty} ${row.stkcode} ${row.instrprice}`);

  /** Each is wanted once: of this fund, for this account, so many baskets of it. */
  const wanted = new Set<string>();
  const wishOfPanel = (): Wish | undefined => {
    const { place, name, told, bsflag } = pick(buttons);
    const [code, id] = [pick(FUNDS), pick(ACCOUNTS)];
    const count = COUNTS.find((one) => !wanted.has(`${name} ${code} ${id} ${one}`));
    if (!count) return undefined;
    wanted.add(`${name} ${code} ${id} ${count}`);
    const what = `${name} ${count} of ${code} for ${id}`;
    const account = fundAccountOf({ projectid: id });
    const units = Number(count) * unitsOf(securityOf(code));
    const isBasket = name.endsWith('篮子');
    const side = bsflag === ZQMR ? 'buy' : 'sell';
    const read: ReturnType<typeof shown>[] = [];
    const isChosen = () => chosen('ETF').includes(code) && chosen('账户').includes(account) && chosen('数量') === count;
    return {
      what,
      async press(patience) {
        if (!chosen('ETF').includes(code)) await openFund(hand, code);
        if (!chosen('账户').includes(account)) await takeAccount(hand, id);
        if (chosen('数量') !== count) await take(hand, '数量', count);
        if (isBasket && chance(30)) await lock();
        if (isBasket && chance(30)) await hand.click(named('label', pick(RULES), part('套利面板')));
        await pass(between(600, 3000));
        if (!isChosen()) return undefined;
        const parts = [code, ...nameOf(id), isBasket ? `篮子数 ${count} ` : ` ${units} `];
        return hearOf(world, window, actionOf(told, parts, patience), 999, async () => {
          read.push(shown());
          await hand.click(buttonIn(part(place), new RegExp(`^${name}$`)));
          // what has just come is drawn a moment later
          await pass(200);
          read.push(shown());
        });
      },
      isMine: (row) => row.projectid === id && row.bsflag === bsflag && (isBasket || row.instrqty === units),
      faultsOf(rows, isDone) {
        if (!isBasket) return [];
        const isShown = ({ stkcode, instrqty, instrprice }: InstrRow) =>
          read.some((shares) => `${shares.get(stkcode)?.[side]}` === `${[instrprice, instrqty]}`);
        const strange = summaryOf(rows.filter((row) => !isShown(row)));
        const shares = [...(read[0] ?? [])];
        const left = shares.filter(([code, one]) => one[side][1]! > 0 && !rows.some(({ stkcode }) => stkcode === code));
        return [
          ...(strange.length ? [`${what} has sent ${strange}, and showed ${JSON.stringify(shares)}`] : []),
          ...(isDone && left.length ? [`${what} was done, and ${left.map(([code]) => code)} aren't there`] : []),
        ];
      },
    };
  };

  /** Each has a quantity of its own. */
  let count = 0;
  const orderOf = () => {
    const code = pick(CODES);
    const price = securityOf(code).close * pick([0.95, 1, 1.05]);
    return { code, qty: 100 * ++count, price: Number(price.toFixed(FUNDS.includes(code) ? 3 : 2)) };
  };
  const typeOrder = async (by: Hand, { code, price, qty }: ReturnType<typeof orderOf>) => {
    const form = part('快速下单');
    await choose(world, by, labelled(form, '证券代码'), code);
    await fill(by, labelled(form, '价格'), String(price));
    await fill(by, labelled(form, '数量'), String(qty));
  };
  const wishOfForm = (): Wish => {
    const [order, side, id] = [orderOf(), pick(['买入', '卖出'] as const), pick(ACCOUNTS)];
    const { code, qty, price } = order;
    // a click on a price orders against it
    const isByBook = chance(40);
    // Enter leads from the quantity to the button of the side that the form is at
    const isByKeys = chance(50) && seen('.etf-window [data-field=side]')?.textContent === side;
    const prices = new Set(isByBook ? [] : [price]);
    const what = `${side} ${qty} of ${code} at ${isByBook ? 'a price of the book' : price} for ${id}`;
    const clickPrice = async () => {
      const levels = [...document.querySelectorAll<HTMLButtonElement>('.etf-window .order-book .level')];
      const level = pick(levels.filter((one) => !one.disabled && one.matches(side === '买入' ? '.sale' : '.buy')));
      const look = () => prices.add(Number(level?.dataset['price']));
      // so long it takes until his hand does what he has decided
      look();
      await pass(150);
      look();
      await hand.click(level);
      look();
    };
    return {
      what,
      async press(patience) {
        if (!chosen('账户')) await openFund(hand, pick(FUNDS));
        if (!chosen('账户').includes(fundAccountOf({ projectid: id }))) await takeAccount(hand, id);
        await typeOrder(hand, order);
        await pass(between(600, 2000));
        // an account that he no longer has can be typed, but not chosen, and no key counts while the computer wakes
        const form = part('快速下单');
        const isChosen = labelled(form, '证券代码')?.value.includes(code);
        if (!isChosen || !nameOf(id).every((one) => readable(form).includes(one))) return undefined;
        const action = {
          ...actionOf('下单：', [code, side, ...nameOf(id), ` ${qty} `], patience),
          ...(saysSo && { change: (asked: HTMLElement) => hand.click(named('label', '不再提醒', asked)) }),
        };
        const click = () => hand.click(buttonIn(part('快速下单'), new RegExp(`^${side}$`)));
        const goOn = async () => {
          await hand.press('Enter');
          await pass(150);
          await hand.press('Enter');
        };
        return hearOf(world, window, action, 1, isByBook ? clickPrice : isByKeys ? goOn : click);
      },
      isMine: (row) => row.instrqty === qty && row.stkcode === code,
      faultsOf: (rows) =>
        rows.some((row) => row.projectid !== id || !prices.has(row.instrprice) || row.bsflag !== flags[side])
          ? [`${what} went out as ${summaryOf(rows)}`]
          : [],
    };
  };
  const wish = () => (chance(60) ? wishOfPanel() : wishOfForm());
  /** What the firm has of it since. */
  const follow = ({ isMine }: Wish) => {
    const before = new Set(exchange.instrs.values());
    return () => instrs().filter((row) => !before.has(row) && isMine(row));
  };
  const timesOf = (rows: readonly InstrRow[]) => new Set(rows.map(({ instrsno }) => instrsno)).size;

  const orderWithCare = async () => {
    const one = wish();
    if (!one) return;
    tell(`wants ${one.what}`);
    const found = follow(one);
    hasAgreed = false;
    const heard = await one.press();
    const rows = found();
    if (rows.length && !hasAgreed && !isSilent) faults.push(`${one.what} has gone out, and he has agreed to nothing`);
    tell(`${heard?.said} "${heard?.text}"; the firm has ${summaryOf(rows)}`);
    if (!heard) return;
    faults.push(...faultsOfAnswer(one.what, heard, [timesOf(rows)]), ...one.faultsOf(rows, heard.said === 'done'));
  };
  /** He wants it once, and presses again until he has it: when he is told that it didn't go out, or a new page tells him nothing. */
  const orderOnce = async () => {
    const one = wish();
    if (!one) return;
    tell(`wants once ${one.what}`);
    const found = follow(one);
    for (let times = between(2, 5); times > 0; times--) {
      const heard = await one.press(pick([0, 1000, 150_000, 150_000]));
      tell(`${heard?.said} "${heard?.text}"; the firm has ${summaryOf(found())}`);
      if (heard?.said === 'done') break;
      if (heard?.said === 'silent' || chance(20)) await leave();
      await pass(pick([100, 1000, 15_000, 60_000]));
      await open();
      const listed = readable(part('当日业务')).replaceAll(',', '');
      if (found().some(({ instrsno }) => listed.includes(` ${instrsno} `))) break;
    }
    const times = timesOf(found());
    if (times > 1) faults.push(`${one.what} was wanted once, and is there ${times} times`);
  };
  const lookAfterOrders = async () =>
    void faults.push(...(await lookAfter(world, window, USER, { list, isThere: isOwn })));
  const hurry = async () => {
    // it may say so, too
    isSilent = true;
    if (chance(30) || !chosen('账户')) await openFund(quick, pick(FUNDS));
    if (chance(30)) await takeAccount(quick, pick(ACCOUNTS));
    if (chance(50)) await typeOrder(quick, orderOf());
    for (let left = between(1, 5); left > 0; left--) {
      const main = buttonIn(part(pick(buttons).place), new RegExp(`^${pick(buttons).name}$`));
      const one = chance(40) ? main : buttonIn(part('快速下单'), /^(买入|卖出)$/);
      await quick.click(one ?? pick(clickable()));
      await pass(between(50, 1500));
    }
    await pressOn(world, quick);
  };
  /** Who wants no question reads the price in the book, where it moves on. What he has clicked is looked at above. */
  const unread = () =>
    window.faults().filter((fault) => !isSilent || !/^nobody has read (price|what has just come) of/.test(fault));
  const leave = async () => {
    if (chance(50)) return window.reload(world.isSudden());
    tell('the page of ETF arbitrage begins anew');
    window.reloadViews();
    await pass(between(500, 5000));
  };

  for (let step = between(4, 14); step > 0; step--) {
    if (chance(45)) world.harm(calls, ['instr', 'order', 'match'], { uid: USER, accounts: ACCOUNTS });
    await open();
    const what = pick([orderWithCare, orderWithCare, orderWithCare, orderOnce, lookAfterOrders, hurry, hurry, leave]);
    await what().catch(({ message }) => tell(`gave up: ${message}`));
    faults.push(...unread());
    await pass(pick([100, 1000, 15_000]));
  }
  await world.recover(100_000);
  faults.push(...(await window.stale(ACCOUNTS)), ...unread());
  await open();
  await pass(5000);
  // a hand in a hurry may have hidden a column
  const hasColumns = readable(part('当日业务')).includes(' 编号 产品/账户 代码 名称 方向 价格 指令数量 成交数量 ');
  const oldRows = () => {
    const listed = rowsOf('当日业务').map((row) => readable(row).replaceAll(',', ''));
    return [...new Set(instrs().map(({ instrsno }) => instrsno))].flatMap((number) => {
      const rows = instrs().filter(({ instrsno }) => instrsno === number);
      const sum = (field: 'instrqty' | 'matchqty') => rows.reduce((all, row) => all + row[field], 0);
      const shown = listed.find((one) => one.includes(` ${number} `));
      const is = ` ${sum('instrqty')} ${sum('matchqty')} `;
      return shown?.includes(is) ? [] : [`${number} is at${is}, and he sees ${shown}`];
    });
  };
  // something may have been filled just now
  for (let times = 0; times < 10 && hasColumns && oldRows().length; times++) await pass(1300);
  if (hasColumns) faults.push(...oldRows());
  tell(`${instrs().length} instructions`);
  await window.close();
  return faults;
});
