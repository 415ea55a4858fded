/*
 * Works through the back office's pages that each need handling of their own, and compares what
 * was told with what the firm then has. A step picks one of `ways`, whose function works the page
 * and gives a Said, or undefined if there was nothing to send. Each of them must call begin right
 * before it sends, since begin sets the harm and takes the books that the main loop compares with
 * afterwards. A colleague's change goes before begin, so that it isn't counted as the user's. At
 * the end the run may also make backups and go back to one of them.
 */
import { ADMIN_MENU, ADMIN_PAGE, ADMIN_PAGE_LBM, bsFlagConst, PriceMode } from '@ob/trade';
import { buttonIn, saidIn } from './dialogs.testing';
import { fill } from './fields.testing';
import { isSeen, question, readable } from './layout.testing';
import { booksOf, differences } from './office-books.testing';
import { changeForm, filledIn, openForm, saveForm } from './office-form.testing';
import { seen, tidyUp } from './order-form.testing';
import { openWindow, simulatePages } from './window.testing';

// What the back office sets on pages of their own: parameters, the markets' calendar, fees of ETFs, combinations of accounts, rights that
// are copied, orders that are confirmed by hand. Two administrators do it at once. What was told as done is there, and nothing else.

const { SYS_PARAM_MODIFY, MARKET_PHYDATE_CRUD, MARKET_PHYDATE_ADDMUTI, ETF_FEE_MODIFY, ...F } = ADMIN_PAGE_LBM;
const kinds = ['lose', 'late', 'refuse', 'drop', 'twice'] as const;
/**
 * In milliseconds: how long an answer may take before it counts as none.
 */
const PATIENCE = 150_000;

interface Said {
  readonly text: string;
  /** How many were told as done, and of how many nobody knows. */
  readonly done: number;
  readonly unknown: number;
}
/**
 * Not knowing outweighs success: a text with both 成功 and 结果未知 gives done 0 and unknown 1. With
 * neither word both are 0, which the main loop takes as refused.
 */
const toldBy = (text: string): Said => {
  const isUnknown = /结果未知|未知|未收到|没有收到/.test(text);
  return { text, done: Number(!isUnknown && /成功|已保存/.test(text)), unknown: Number(isUnknown) };
};

simulatePages('office settings', async (world) => {
  const { pick, pass, chance, tell, between, firm } = world;
  const { faults: harms, exchange, parameters, marketDays, etfFees, dayEnd } = firm.practice;
  const window = await openWindow(world, '80012', true);
  const { hand } = window;
  const { host } = await import('@ob/renderer');
  const faults: string[] = [];
  const rowsIn = (place: Element | null | undefined) => [...(place?.querySelectorAll('.GridRow') ?? [])].filter(isSeen);

  // nobody knows yet under which numbers the exchange has them
  exchange.isUnconfirmed = true;
  // Four orders, in turn for projects 1001 and 1002, so that 600000 is there once for each. The
  // price lies nine percent below the close, rounded up to a cent: 10.05 gives 914.55, then 915,
  // then 9.15.
  for (const [at, stkcode] of ['600000', '600036', '600004', '600000'].entries()) {
    const price = Math.ceil(exchange.security({ market: '1', stkcode })!.close * 91) / 100;
    const line = { projectid: 1001 + (at % 2), market: '1', stkcode, bsflag: bsFlagConst.ZQMR, price, qty: 100 };
    exchange.place([{ ...line, pricemode: PriceMode.LIMIT_PRICE, amount: 0, more: {} }], { uid: 100_001, name: '' });
  }

  /** Whatever is said next, in a message or above the page. */
  async function hear(since: number, asked?: Element): Promise<string> {
    // Looks five times a second. `since` leaves out messages that were there before, and `asked`
    // the question that was just answered and may still stand. An empty text at the end means that
    // nobody said anything.
    for (let left = PATIENCE; left > 0; left -= 200) {
      await pass(200);
      const now = question();
      const text = now && now !== asked ? saidIn(now) : window.told.slice(since).join(' ');
      // what may be there already he doesn't send again
      if (/确定再次提交/.test(text)) await pass(1500);
      // Declines to send it twice and listens on, because the real answer may still come.
      if (/确定再次提交/.test(text)) await hand.press('Escape');
      else if (text) return text;
    }
    return '';
  }

  async function changeParameters(page: Element): Promise<Said | undefined> {
    const entries = [...page.querySelectorAll('[role=treeitem]')].filter(isSeen);
    if (entries.length) await hand.click(pick(entries.slice(1)));
    await pass(2500);
    const tabs = [...page.querySelectorAll('[role=tab]')].filter(isSeen);
    if (tabs.length) await hand.click(pick(tabs));
    const form = page.querySelector<HTMLElement>('.param-tabs');
    if (!form) return undefined;
    const before = filledIn(form);
    await changeForm(world, hand, form);
    const typed = filledIn(form);
    const ids = Object.keys(typed).filter((id) => typed[id] !== before[id]);
    tell(`types ${ids.map((id) => `${id}: ${before[id]} > ${typed[id]}`)}`);
    // The page's own count of what is changed. Without one there is nothing to save, and the step
    // ends before begin.
    const count = Number(/(\d+) ?项修改/.exec(readable(page))?.[1] ?? 0);
    if (!count) return undefined;
    if (chance(35)) {
      const paramid = pick(ids);
      const dictitem = parameters.valueOf(Number(paramid));
      // A switch is turned over, 0 to 1 or 1 to 0; another number goes up by one, 15 to 16.
      const paramvalue = /^[01]$/.test(dictitem ?? '') ? String(1 - Number(dictitem)) : `${Number(dictitem) + 1}`;
      beside({ paramid, paramvalue }, parameters.change({ paramid, paramvalue, dictitem, orgid: '', action: 'U' }));
    }
    begin(SYS_PARAM_MODIFY);
    await hand.click(buttonIn(page, /^保存/));
    await pass(between(800, 2000));
    const asked = question();
    // Read before the click, so that an answer that comes at once isn't missed.
    const { length } = window.told;
    await hand.click(buttonIn(asked, /^确认/));
    const text = await hear(length, asked);
    const [done = 0, failed = 0] = /成功： (\d+) ， 失败： (\d+)/.exec(text)?.slice(1).map(Number) ?? [];
    const unknown = text.match(/结果未知/g)?.length ?? 0;
    // Both numbers together must be what the page counted: of 3 changes, 2 done and 1 failed will
    // do, 2 and 0 won't. An answer without these numbers reads as 0 and 0 and is a fault too.
    if (done + failed !== count) faults.push(`${count} were changed: ${text}`);
    return { text, done, unknown };
  }

  async function changeCalendar(page: Element): Promise<Said | undefined> {
    const { length } = window.told;
    if (chance(15)) {
      await hand.click(buttonIn(page, /^追加工作日/));
      await pass(between(700, 2000));
      begin(MARKET_PHYDATE_ADDMUTI);
      const asked = question();
      await hand.click(buttonIn(asked, /^确定/));
      return toldBy(await hear(length, asked));
    }
    const day = pick([...page.querySelectorAll<HTMLElement>('td[data-day]')].filter(isSeen));
    const phydate = day.dataset['day']!;
    day.dispatchEvent(new MouseEvent('contextmenu', { bubbles: true, cancelable: true, button: 2 }));
    await pass(between(300, 1500));
    // While the menu is open, so that what it offers may be out of date when it is clicked.
    if (chance(20)) beside(phydate, marketDays.change({ phydate, markets: '0,1', action: pick(['U', 'D']) }));
    const items = [...document.querySelectorAll('.day-menu [role=menuitemradio]')];
    // The state that the day doesn't have yet, for choosing the same again would change nothing.
    const other = items.find((one) => one.getAttribute('aria-checked') !== 'true');
    const item = readable(other);
    tell(`${phydate}: ${item}`);
    begin(MARKET_PHYDATE_CRUD);
    await hand.click(other);
    const said = toldBy(await hear(length));
    // Gives the calendar time to show the new state before its cell is read.
    await pass(2000);
    const now = marketDays.rows(Number(phydate), Number(phydate))[0];
    // No row means unset; markets "0,1" means open, and a row with neither 0 nor 1 means closed.
    const state = !now ? 'unset' : /[01]/.test(String(now['markets'])) ? 'open' : 'closed';
    const wanted = /非/.test(item) ? 'closed' : 'open';
    const shown = page.querySelector(`td[data-day="${phydate}"]`)?.className;
    // Three must agree after a success: what the firm has, what the cell's class shows and what
    // was chosen.
    if (said.done && (state !== shown || state !== wanted))
      faults.push(`${phydate} is shown as ${shown}, and is ${state}: ${item}`);
    return said;
  }

  async function changeFees(page: Element): Promise<Said | undefined> {
    const codes = ['510300', '510050', '510500', '512100', '159915', '159919'];
    // Each code comes with even chance, so the file may have nothing but its heading. Codes that
    // begin with 5 get market 1 and the others 0, as texts are compared: "510300" > "5", but not
    // "159915". A rate is "0.0" with a number behind it: 7 gives 0.07 and 42 gives 0.042.
    const lines = codes
      .filter(() => chance(50))
      .map((code) => `${Number(code > '5')},${code},${between(1, 9)},0.0${between(1, 99)}`);
    if (chance(60)) {
      window.choose({ 'fees.csv': `\ufeff${['market,stkcode,min,rate', ...lines].join('\r\n')}\r\n` });
      await hand.click(buttonIn(page, /导入/));
      // Reading a file may ask more than once; up to three questions are answered with Enter.
      for (let times = 0; times < 3; times++) {
        await pass(1200);
        if (question()) tell(`reads ${readable(question())}`);
        if (question()) await hand.press('Enter');
      }
    }
    const fields = [...page.querySelectorAll<HTMLInputElement>('.named input')].filter(isSeen);
    if (fields.length) await fill(hand, pick(fields), String(between(1, 9)));
    await hand.press('Tab');
    const save = buttonIn(page, /^保存/);
    if (!save || save.matches(':disabled')) return undefined;
    // Taken from the page before saving, as "code,min,rate" for each row, which is also how the
    // firm's fees are written below.
    const table = [...page.querySelectorAll('.named tbody tr')].map((row) =>
      [
        readable(row.querySelector('td')),
        ...[...row.querySelectorAll('input')].map(({ value }) => Number(value)),
      ].join(),
    );
    if (chance(30)) {
      const [fees = []] = etfFees.sets('1001');
      const { feeid, version } = pick(fees);
      // Empties a set of fees under its present version, while the page still holds what it read
      // earlier.
      beside(feeid, etfFees.change({ orgid: '1001', feeid, version, etf_list: [] }));
    }
    begin(ETF_FEE_MODIFY);
    const { length } = window.told;
    await hand.click(save);
    const said = toldBy(await hear(length));
    const named = ['1', '2'].map((id) =>
      (etfFees.sets('1001')[1] ?? [])
        .flatMap(({ feeid, stkcode, min, rate }) => (feeid === id ? [`${stkcode},${min},${rate}`] : []))
        .join(' '),
    );
    // The page doesn't tell here which of the two sets it saved, so it is enough that one of them
    // has exactly these rows in this order.
    if (said.done && !named.includes(table.join(' '))) faults.push(`${table} was saved: ${named}`);
    return said;
  }

  async function changeCombinations(page: Element): Promise<Said | undefined> {
    const rows = rowsIn([...page.querySelectorAll('.paged-grid')].at(-1));
    if (rows.length) await hand.click(pick(rows).querySelector('[role=gridcell]'));
    await pass(2500);
    await hand.click(buttonIn(page, /^组合关系/));
    await pass(1500);
    const table = page.querySelector('.combination-table');
    const boxes = [...(table?.querySelectorAll('input[type=checkbox]') ?? [])].filter(isSeen);
    if (!table || !boxes.length) return undefined;
    // The same box may be hit twice and is then as before, so the rows marked as changed are
    // counted afterwards, and with none there is nothing to send.
    for (let left = between(1, 3); left > 0; left--) await hand.click(pick(boxes));
    await pass(500);
    const count = table.querySelectorAll('tr.changed').length;
    if (!count) return undefined;
    begin(F.SET_ASSET_COMB_RELATION);
    const { length } = window.told;
    await hand.click(buttonIn(table, /^保存/));
    return toldBy(await hear(length));
  }

  /** Of a row, in a form above the page. */
  const changeRow =
    (name: RegExp, funcid: number) =>
    async (page: Element): Promise<Said | undefined> => {
      const rows = rowsIn(page);
      if (rows.length) await hand.click(pick(rows).querySelector('[role=gridcell]'));
      await pass(600);
      const press = buttonIn(page, name);
      if (!press || press.matches(':disabled')) return undefined;
      await hand.click(press);
      await pass(between(1500, 3000));
      const form = openForm() ?? question();
      const field = form?.querySelector<HTMLInputElement>('[role=combobox]');
      // The button's own pattern tells the two forms apart: one wants a choice from a list, the
      // other a number typed in.
      if (name.test('复制权限')) {
        await hand.click(field);
        await pass(500);
        await hand.click(pick([...document.querySelectorAll('[role=option]')].filter(isSeen)));
      } else if (form) await fill(hand, form.querySelector('[data-field=orderlocalid] input'), `L${between(100, 999)}`);
      await pass(500);
      tell(`${name}: ${readable(form).slice(0, 120)} ${form && JSON.stringify(filledIn(form))}`);
      // Once the form is filled in and before saveForm presses the button, so that the books are
      // those from right before sending.
      begin(funcid);
      const { said, text } = await saveForm(world, hand);
      // Anything but done or unknown leaves both at 0, and then the main loop allows no change at
      // all.
      return { text: `${said} ${text}`, done: Number(said === 'done'), unknown: Number(said === 'unknown') };
    };

  /** Backs the day up, and goes back to one of the backups: then everybody has to log in anew. */
  async function recover(page: Element): Promise<void> {
    // Presses in the question if one is open, else on the page, and waits the whole time instead
    // of listening: the outcome stands on the page as a fault, or as none. The harm is taken away
    // before the next press.
    const press = async (button: RegExp, funcid: number) => {
      begin(funcid);
      const asked = question();
      await hand.click(buttonIn(asked ?? page, button));
      await pass(PATIENCE);
      harms.clear();
      return readable(page.querySelector('.step-fault'));
    };
    // `made` starts at 0, so the first round counts on there being no backups yet.
    for (let made = 0, left = between(2, 4); left > 0; left--) {
      const fault = await press(/^备份/, F.BACKUP_RUN);
      const now = dayEnd.backupRows().length;
      tell(`backs up: ${fault || 'done'}; there are ${now}`);
      // Without a fault there must be one backup more, with a fault as many as before. If the
      // outcome is unknown, either will do.
      if (!/未知/.test(fault) && now - made !== Number(!fault))
        faults.push(`${now - made} backups were made: ${fault}`);
      made = now;
      await tidyUp(world, hand);
    }
    const rows = rowsIn(page);
    if (!rows.length) return;
    await hand.click(pick(rows).querySelector('[role=gridcell]'));
    await pass(500);
    await hand.click(buttonIn(page, /^恢复所选/));
    await pass(1500);
    // Read while the question is still open, since it names the time of the backup that is to come
    // back.
    const asked = readable(question());
    const fault = await press(/^恢复/, F.RECOVERY_RUN);
    const recovered = dayEnd.backupRows().filter(({ recovertime }) => recovertime);
    // Kept as digits and shown with colons: 093015 becomes 09:30:15.
    const times = recovered.map(({ backuptime }) => String(backuptime).replace(/(..)(..)(..)/, '$1:$2:$3'));
    tell(`${asked}: ${fault || 'done'}; ${times}`);
    // What came back must be the one that the question named, and no second one.
    if (times.some((time) => !asked.includes(time)) || times.length > 1) faults.push(`${asked}: ${times}`);
    if (!/未知/.test(fault) && times.length !== Number(!fault)) faults.push(`recovered ${times}: ${fault}`);
  }

  const ways = [
    { menu: ADMIN_PAGE.SYSTEM_PARAMETERS, act: changeParameters },
    { menu: ADMIN_PAGE.BUSINESS_PARAMETERS, act: changeParameters },
    { menu: ADMIN_PAGE.MARKET_CALENDAR, act: changeCalendar },
    { menu: ADMIN_MENU.ETF_ARBITRAGE, act: changeFees },
    { menu: ADMIN_PAGE.PRODUCT_MANAGER, act: changeCombinations },
    { menu: ADMIN_PAGE.USER_MANAGER, act: changeRow(/^复制权限/, F.COPY_USER_RIGHT) },
    { menu: ADMIN_PAGE.MANUAL_DEALS, act: changeRow(/^人工确认/, F.MANUAL_CONFIRM) },
  ];

  // Orders are none of the roots that booksOf walks from, so their numbers are compared apart, as
  // one text.
  const confirmed = () => [...exchange.orders.values()].map(({ orderlocalid }) => orderlocalid).join();
  let [before, ordersBefore] = [booksOf(world), confirmed()];
  /** From here on the firm is held against what is told. */
  function begin(funcid: number): void {
    const kind = chance(35) ? pick(kinds) : undefined;
    if (kind) harms.add({ kind, funcid, ms: pick([500, 5000, 20_000]) });
    if (kind) tell(`harm ${kind}`);
    // Taken last, after whatever a colleague did, so that the differences begin with what is sent
    // now.
    [before, ordersBefore] = [booksOf(world), confirmed()];
  }
  let isBeside = false;
  // The change itself has been made by then, as the caller passes its result; an empty refusal
  // means that it went through.
  function beside(what: unknown, refusal: string): void {
    isBeside = true;
    tell(`a colleague changes ${JSON.stringify(what)}: ${refusal || 'done'}`);
  }

  for (let step = between(6, 14); step > 0 && !faults.length; step--) {
    const { menu, act } = pick(ways);
    host.router.navigateTo(menu);
    await pass(between(1500, 3500));
    const page = seen(`[data-menu="${menu}"]`)!;
    isBeside = false;
    const said = await act(page);
    // A harm that met no request would otherwise hit the next step.
    harms.clear();
    if (said) {
      const changed = differences(before, booksOf(world)).filter(({ place }) => !/version$/.test(place));
      // Copied rights may change many values of one user, so there the records count: twelve
      // values of one user are one change. Elsewhere each place counts.
      const places = new Set(changed.map(({ record, place }) => (menu === ADMIN_PAGE.USER_MANAGER ? record : place)));
      const count = places.size + Number(confirmed() !== ordersBefore);
      tell(
        `${menu} is told ${said.text.slice(0, 200)}; ${changed.slice(0, 6).map((one) => `${one.place}: ${one.before} > ${one.after}`)}`,
      );
      const fault = (words: string) => void faults.push(`${menu} ${words}: ${said.text}`);
      if (!said.text) fault('has no answer');
      if (!said.done && !said.unknown && count) fault('was told as refused, and is there');
      // a colleague may have done just the same
      if (said.done > count && !isBeside) fault(`was told as done, and is there ${count} times`);
      // Parameters are told one by one, so more changes than were told is a fault. On the other
      // pages one saving may change many places.
      if (act === changeParameters && count > said.done + said.unknown) fault(`has ${count} changes`);
    } else tell(`${menu} has nothing to send`);
    const stays = await tidyUp(world, hand);
    if (stays) faults.push(`it can't be closed: ${stays}`);
    faults.push(...window.faults());
  }
  // Comes last, as the other pages couldn't go on once everybody has to log in anew.
  if (chance(50) && !faults.length) {
    host.router.navigateTo(ADMIN_PAGE.BACKUPS);
    await pass(2500);
    await recover(seen(`[data-menu="${ADMIN_PAGE.BACKUPS}"]`)!);
    await tidyUp(world, hand);
    faults.push(...window.faults());
  }
  await window.close();
  return faults;
});
