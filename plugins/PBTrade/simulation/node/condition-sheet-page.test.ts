/*
 * Plays somebody who sends many condition orders at once, either from a sheet he imports or from
 * lines written below each other in one form. Before each sending the firm's count of each
 * quantity is noted, then the questions are answered, and each row's text is compared with the
 * count afterwards. The sheet outlives a step, so the same one can be sent again when its fate is
 * unknown. A colleague may order the same thing just before him, and those quantities are judged
 * apart by hearOfTwins. Quantities come from one shared counter and tell the orders apart.
 */
import { bsFlagConst, CoProgressStatus, PB_LBM, right_type_val, textOf } from '@ob/trade';
import { fundAccountOf } from '../../../../practice/common/base-info/accounts';
import { carelessHand, pressOn } from './careless.testing';
import { buttonIn, canAgree, choose, labelled, readQuestion, saidOfRow, tickRows, titleOf } from './dialogs.testing';
import { fieldIn, fill, named } from './fields.testing';
import { isSeen, question, readable } from './layout.testing';
import { faultsOfAnswer, seen, tidyUp } from './order-form.testing';
import { openWindow, simulatePages } from './window.testing';

// Several orders at once that wait for prices: from a sheet that its user chooses again when he doesn't know whether it has gone out, or
// written below each other. Each is there once, and what is told of it is so.

const [ACCOUNT, ON_MARGIN] = [1001, 1003];
const ACCOUNTS = [ACCOUNT, ON_MARGIN];
const CODES = ['600000', '600005', '600010', '600015'];
const PATIENCE = 150_000;
const { MANAGE_CONDITION_ORDER, QUERY_CONDITION_ORDER_DATA } = PB_LBM;
const calls = [MANAGE_CONDITION_ORDER, MANAGE_CONDITION_ORDER, MANAGE_CONDITION_ORDER, QUERY_CONDITION_ORDER_DATA];
const SEND = /^条件单下达/;
const { RZMR, ZQMC, ZQMR } = bsFlagConst;

simulatePages('condition sheet page', async (world) => {
  const { pick, between, chance, tell, pass, firm } = world;
  const { baskets, conditions, exchange, securities } = firm.practice;
  const members = CODES.map((stkcode) => ({ market: '1', stkcode, qty: 100 }));
  // The basket and the holdings have to be there before the window opens. The newest basket of
  // this user is the one just created, and anyLine orders it by its indexid.
  baskets.create({ indexname: '条件篮子', righttype: right_type_val.QUANTITY_MODE }, members, 100001, securities);
  const indexid = textOf(baskets.of(100001).at(-1)!.indexid);
  for (const id of ACCOUNTS)
    for (const member of members) exchange.accounts.get(id)!.hold(exchange.security(member), 1_000_000);
  const window = await openWindow(world);
  const { hand, told } = window;
  const quick = carelessHand(world, hand);
  const faults: string[] = [];
  let count = 0;
  /** By its quantity an order is known again. */
  const there = (qty: number) => {
    const all = conditions.of(new Set(ACCOUNTS)).filter((order) => order['qty'] === qty);
    // what has fired in vain may be ordered again
    const live = all.filter(({ strategy_status }) => strategy_status !== CoProgressStatus.abnormal_stoped);
    // Two that run count as 2, one that runs beside two that failed as 1, and two that failed
    // alone as 1. A failed order thus shows that it arrived, without making a repeated one look
    // like a double.
    return live.length || Math.min(1, all.length);
  };
  const panel = () => seen('.import-panel');
  const rows = () => [...(panel()?.querySelectorAll<HTMLElement>('.GridRow') ?? [])].filter(isSeen);

  const line = () => {
    const code = pick(CODES);
    const { close } = exchange.security({ market: '1', stkcode: code })!;
    // The keys are the captions of the sheet, in this order. Values are joined by commas without
    // quotes, so none may contain a comma. With a close of 10.00 the price is 9.70 and the
    // condition asks for 10.10 or 13.00.
    return {
      ...{ project_id: ACCOUNT, instr_type: '1', stk_id: `${code}SS`, bs_flag: ZQMR as string },
      ...{ price_mode: '2', price_type: '', price: (close * 0.97).toFixed(2) },
      ...{ qty: 100 * (++count + 3), valid_period: '0' },
      condition: `LAST(${code}SS)>=${(close * pick([1.01, 1.3])).toFixed(2)}`,
    };
  };
  /** Of what a sheet can have besides. */
  const anyLine = (): ReturnType<typeof line> => {
    // Overwriting a key keeps its place, here and below, so rows of different kinds still fit the
    // captions taken from the first one.
    const one = { ...line(), project_id: pick([ACCOUNT, ACCOUNT, ON_MARGIN]) };
    const isOnMargin = one.project_id === ON_MARGIN;
    const bs_flag = pick(isOnMargin ? [RZMR, RZMR, ZQMC] : [ZQMR, ZQMR, ZQMC]);
    if (chance(70)) return { ...one, bs_flag };
    const priced = { price_mode: '3', price_type: 'M', price: '' };
    // The basket takes the place of the stock, while the condition still names the stock that
    // line() drew.
    return { ...one, ...priced, instr_type: '2', stk_id: indexid, bs_flag: isOnMargin ? RZMR : ZQMR };
  };
  /** What somebody else has ordered, too. */
  const doubled = new Set<number>();
  // Empty at the start and after a hurry, which makes sendSheet write a new one.
  let sheet: ReturnType<typeof line>[] = [];
  const chooseSheet = async (by: typeof hand) => {
    const captions = Object.keys(sheet[0]!).join();
    window.choose({ 'orders.xls': `\ufeff${[captions, ...sheet.map((one) => Object.values(one).join())].join('\n')}` });
    await by.click(buttonIn(panel(), /^文件导入/));
    await pass(1000);
  };

  const openSheet = async () => {
    // Ten tries at most, because old dialogs may cover the menu or the tab. The callers look for
    // the panel again, or give up, if it never shows.
    for (let left = 10; left && !panel(); left--) {
      await window.openMenu('条件单');
      await pass(1000);
      // those of yesterday
      await tidyUp(world, hand);
      const tab = named('[role=tab], label, button', '表格导入');
      if (tab) await hand.click(tab);
      await pass(500);
    }
  };
  const saidOf = (text: string) => saidOfRow(text) ?? 'silent';
  const isGoing = () => rows().some((row) => readable(row).includes('导入中'));

  const harm = () => {
    if (chance(40)) world.harm(calls, ['strategy.info'], { uid: 100001, accounts: ACCOUNTS });
  };
  /** He reads each question, and wants nothing twice. */
  const answer = async (isOver: () => boolean, form?: HTMLElement) => {
    // Ends once no question but the form's own is open and isOver holds. When the time runs out it
    // just returns, and the texts read afterwards show that an answer is lacking.
    for (let left = PATIENCE; left > 0; left -= 100) {
      await pass(100);
      if (!question() || question() === form) {
        if (isOver()) return;
        continue;
      }
      const read = await readQuestion(world);
      if (!read) continue;
      const text = readable(read);
      const rest = buttonIn(read, /^只下达其余/);
      const isMeant = canAgree(read) && !/结果未知|可能已经下达过|无法核对/.test(text);
      tell(`${isMeant ? 'agrees to' : rest ? 'wants the rest of' : 'leaves'} ${text}`);
      // A button for only the rest goes before a plain yes, as it leaves out what may have gone
      // already. When results are unknown or can't be checked, even that could order twice, so he
      // presses Escape.
      if (rest && !/结果未知|无法核对/.test(text)) await hand.click(rest);
      else await hand.press(isMeant ? 'Enter' : 'Escape');
    }
  };
  /** Another quantity than the file says. */
  const mend = async () => {
    const at = between(0, sheet.length - 1);
    const cell = rows()
      .find((row) => readable(row).includes(` ${sheet[at]!.qty} `))
      ?.querySelector('[role=gridcell]:last-child');
    if (!cell) return;
    // Two clicks on the last cell open its editor, which has to have the title 修改 before anything
    // is typed.
    await hand.click(cell);
    await hand.click(cell);
    await pass(600);
    if (titleOf(question()) !== '修改') return;
    // Draws the next number of the counter, so the new quantity is as unique as the others; the
    // rest of the line is dropped.
    const next = line().qty;
    await fill(hand, fieldIn(question(), 'qty'), String(next));
    await hand.press('Enter');
    await pass(300);
    tell(`${sheet[at]!.qty} is to be ${next}`);
    // Our copy follows only if the table shows the new quantity. Otherwise the checks would look
    // for an order that the page never had.
    if (rows().some((row) => readable(row).includes(` ${next} `))) sheet[at] = { ...sheet[at]!, qty: next };
  };
  const create = conditions.create.bind(conditions);
  /** Somebody else has the same idea, just before. */
  const beDoubled = () => {
    conditions.create = (info, user, over) => {
      // Restored first, so that only one order is doubled. The colleague's goes in before his own,
      // with the same data under another user.
      conditions.create = create;
      const { strategy_sno } = create({ ...info, strategy_name: '' }, { uid: 100008, name: '' });
      tell(`a colleague has ${info['qty']}, too, as ${strategy_sno}`);
      if (strategy_sno) doubled.add(Number(info['qty']));
      return create(info, user, over);
    };
  };
  const sendSheet = async () => {
    // An old sheet is either chosen again or sent once more as it stands in the table.
    const isNew = !sheet.length || chance(60);
    if (isNew) sheet = Array.from({ length: between(2, 8) }, anyLine);
    // else it may be there still
    if (isNew || chance(60)) await chooseSheet(hand);
    // those of the file before may be unknown
    for (let left = 5; left && question(); left--) {
      tell(`reads ${readable(await readQuestion(world))}`);
      await hand.press('Enter');
      await pass(1000);
    }
    if (chance(20)) await mend();
    // A draw that ticks nothing is the same as no ticks: then the whole sheet is sent.
    const ticked = chance(25) ? sheet.filter(() => chance(60)).map(({ qty }) => qty) : [];
    const ticks = ticked.map((qty) => ` ${qty} `);
    await tickRows(hand, panel(), ticks);
    // Has to come after mend, which may have changed a quantity, and before the click.
    const before = new Map(sheet.map(({ qty }) => [qty, there(qty)]));
    tell(`sends ${ticked.length ? ticked : sheet.map(({ qty }) => qty)}`);
    if (chance(15)) beDoubled();
    harm();
    await hand.click(buttonIn(panel(), SEND));
    await answer(() => !isGoing());
    // If no order reached the firm, the doubling is still waiting, and would otherwise strike in a
    // later step.
    conditions.create = create;
    await pass(500);
    if (doubled.size) await hearOfTwins();
    const shown = rows().map(readable);
    for (const { qty } of sheet) {
      const text = shown.find((one) => one.includes(` ${qty} `));
      if (!text) continue;
      const said = saidOf(text);
      if (doubled.has(qty)) continue;
      // For "done", or more than one, the full number counts, otherwise only what was added. An
      // order that stood there before and is now held back gives 1 - 1 = 0, so it isn't taken for
      // one that went out against the answer.
      const [was, is] = [before.get(qty)!, there(qty)];
      tell(`${qty}: ${said}, "${text.slice(0, 60)}"; the firm has ${is}`);
      if (ticked.length && !ticked.includes(qty) && is > was) faults.push(`${qty} has gone, and wasn't ticked`);
      // one that is held back may stand since the last time
      faults.push(...faultsOfAnswer(String(qty), { said, text }, [said === 'done' || is > 1 ? is : is - was]));
    }
  };

  const hearOfTwins = async () => {
    const before = told.length;
    // The notice about others comes late, so it gets up to three seconds; without it, the steps
    // below still run.
    for (let left = 30; left && !/他人刚刚下达/.test(readable(question())); left--) await pass(100);
    await answer(() => true);
    await pass(1000);
    const own = sheet.filter(({ qty }) => doubled.has(qty)).map(({ qty }) => `${qty} ${there(qty)} times`);
    const isDone = told.slice(before).some((one) => /已删除\d+条/.test(one));
    tell(`doubled: ${own}${isDone ? ', and deleted' : ''}`);
    // If his own was deleted, the colleague's has to remain, exactly once. The space before the 1
    // keeps 11 from passing.
    if (isDone && own.some((one) => !one.endsWith(' 1 times'))) faults.push(`his own was to go: ${own}`);
  };
  const hurry = async () => {
    tell('in a hurry');
    await openSheet();
    sheet = Array.from({ length: between(2, 8) }, anyLine);
    // The same sheet as with the careful hand, but clicked by the careless one, and the outcome
    // isn't judged.
    await chooseSheet(quick);
    await quick.click(buttonIn(panel(), SEND));
    await pressOn(world, quick);
    // nobody knows what he has agreed to
    sheet = [];
  };

  /** Several below each other, for one condition. */
  const write = async () => {
    await window.openMenu('条件单');
    const tab = named('[role=tab], label', '条件单', seen('.condition-desk'));
    if (tab) await hand.click(tab);
    await pass(1000);
    await tidyUp(world, hand);
    const button = buttonIn(seen('.condition-desk'), /^新建条件单/);
    if (!button) return tell('the list is not there');
    await hand.click(button);
    const form = question();
    if (titleOf(form) !== '新建条件单') return;
    const lines = Array.from({ length: between(2, 4) }, line);
    await fill(hand, labelled(form, '触发价格'), pick(['1', '500']));
    for (const [at, { stk_id, price, qty }] of lines.entries()) {
      // The form opens with one row, so only the later ones are added. The index then tells
      // labelled which of the equal fields is meant.
      if (at) await hand.click(buttonIn(form, /^添加条件单/));
      const account = labelled(form, '产品/账户', at);
      await choose(world, hand, account, fundAccountOf({ projectid: ACCOUNT }));
      // it was taken away, and another one stays there
      if (!account?.value.includes(exchange.accounts.get(ACCOUNT)!.project.projectname)) return;
      await choose(world, hand, labelled(form, '证券', at), stk_id.slice(0, 6));
      await fill(hand, labelled(form, '价格', at), price);
      await fill(hand, labelled(form, '数量', at), String(qty));
    }
    if (question() !== form) return;
    tell(`writes ${lines.map(({ qty }) => qty)}`);
    // The same form is sent up to three times if it stays open, as somebody does who got no clear
    // answer. No quantity may become two orders by that.
    for (let times = between(1, 3); times && isSeen(form!); times--) {
      const before = told.length;
      // Rows with a reason are left out, so that the position of a row is that of its line.
      const shown = () => [...form!.querySelectorAll<HTMLElement>('.condition-orders tbody tr:not(.reason)')];
      // Counted anew for each try, so that an order which arrived late from the try before isn't
      // held against this one.
      const wasThere = lines.map(({ qty }) => there(qty));
      harm();
      await hand.press('Enter');
      await pass(100);
      // It is over when the form is gone, when its inputs can be used again, or when each row
      // shows a state.
      await answer(
        () =>
          !isSeen(form!) ||
          !form!.querySelector('input:disabled') ||
          shown().every((row) => readable(row.querySelector('.state'))),
        form,
      );
      await pass(500);
      const news = told.slice(before).join(' ');
      // A closed form alone proves nothing; the message about submitted orders has to be there as
      // well. Otherwise each line is read from its own row, or counts as 未提交.
      const isDone = !isSeen(form!) && /已提交\d+条条件单/.test(news);
      for (const [at, { qty }] of lines.entries()) {
        const text = isDone ? '已提交' : readable(shown()[at]?.querySelector('.state')) || '未提交';
        const said = saidOf(text);
        tell(`${qty}: ${text}; the firm has ${there(qty)}`);
        // As with the sheet, "done" is measured by the full number and other answers by what this
        // try has added.
        const more = said === 'done' || there(qty) > 1 ? there(qty) : there(qty) - wasThere[at]!;
        faults.push(...faultsOfAnswer(String(qty), { said, text: `${text} ${readable(form)}` }, [more]));
      }
    }
  };

  for (let step = between(5, 15); step > 0; step--) {
    if (await tidyUp(world, hand)) await pass(2000);
    const stays = await tidyUp(world, hand);
    if (stays) faults.push(`it can't be closed: ${stays}`);
    // The odds come to 45% sheet, 33% form, 11% hurry and 11% reload.
    if (chance(45)) {
      await openSheet();
      if (panel()) await sendSheet();
    } else if (chance(60)) await write();
    else if (chance(50)) await hurry().catch(({ message }) => tell(`gave up: ${message}`));
    else await window.reload(world.isSudden());
    faults.push(...window.faults());
    await pass(pick([100, 1000, 15_000]));
  }
  await world.recover(60_000);
  // Only after the recovery, as a page that is still cut off may rightly show old data.
  faults.push(...(await window.stale(ACCOUNTS)));
  tell(`${conditions.of(new Set(ACCOUNTS)).length} orders`);
  await window.close();
  return faults;
});
