/*
 * Works the order form at random in a simulated window, and compares what each account's row says
 * with the orders that the simulated firm holds. Each attempt gets a quantity of its own, by which
 * its orders are found again on the firm's side. Between attempts calls may be harmed and views or
 * the whole window reloaded. Whatever doesn't fit is gathered in one list of faults and returned
 * at the end, after a recovery and a last count.
 */
import { PB_LBM, PB_MENU } from '@ob/trade';
import { labelled } from './dialogs.testing';
import { fill } from './fields.testing';
import { readable } from './layout.testing';
import { seen, tidyUp } from './order-form.testing';
import { openWindow, simulatePages } from './window.testing';

// A page that the firm delivers orders for several accounts, by way of the window below it. Each account has what was said once, and the
// page is told of each what is so.

const USER = 100_001;
const CODES = ['600000', '600001', '600005'];
const calls = [PB_LBM.INSTR_ORDER_MULTI];
/** A page waits a minute unless it says otherwise. */
const PATIENCE = 90_000;

simulatePages('delivered page', async (world) => {
  const { pick, between, chance, tell, pass, firm } = world;
  const { exchange } = firm.practice;
  const faults: string[] = [];
  const window = await openWindow(world, String(USER));
  const { hand } = window;
  // Looked up anew each time, since a reload replaces the elements; without a visible form the
  // list is empty.
  const rows = () => [...(seen('.delivered')?.querySelectorAll('p') ?? [])];
  const open = async () => {
    const { host } = await import('@ob/renderer');
    const menuId = PB_MENU.MUTI_INSTR;
    void host.menuViews.createView({ url: 'delivered', bizId: 'delivered', menuId, title: '多账户指令' });
    // Gives up after 100 waits of 500 ms, 50 seconds in all, so callers have to look whether there
    // are rows.
    for (let left = 100; left && !rows().length; left--) await pass(500);
  };
  const there = (id: number, qty: number) =>
    [...exchange.instrs.values()].filter((one) => one.projectid === id && one.instrqty === qty).length;

  let count = 0;
  const order = async () => {
    // Counted up before anything can go wrong, so no quantity comes twice: 100, then 200, then
    // 300.
    const qty = 100 * ++count;
    const stkcode = pick(CODES);
    const { close } = exchange.security({ market: '1', stkcode });
    const meant = rows().filter(() => chance(40));
    // Only messages told after this point can end the attempt early; older ones may speak of an
    // earlier order.
    const before = window.told.length;
    for (const row of rows()) {
      const box = row.querySelector('input')!;
      // A click toggles the box, so one that is already right is left alone.
      if (box.checked !== meant.includes(row)) await hand.click(box);
    }
    const form = seen('.delivered');
    for (const [name, text] of Object.entries({ code: stkcode, price: (close * 0.95).toFixed(2), qty: String(qty) }))
      await fill(hand, labelled(form, name), text);
    const accounts = meant.map((row) => Number(row.dataset['account']));
    tell(`orders ${qty} of ${stkcode} for ${accounts}`);
    await hand.click(form?.querySelector('button'));
    // then what is said there is of the one before
    if (window.told.slice(before).some((one) => one.includes('刚才的操作未执行'))) return;
    const answers = () => meant.map((row) => readable(row.querySelector('output')));
    // With 1000 he goes on while answers may still be due, so silence counts as a fault only after
    // the full wait.
    const patience = pick([1000, PATIENCE, PATIENCE]);
    for (let left = patience; left > 0 && answers().includes('已发送'); left -= 500) await pass(500);
    for (const [at, id] of accounts.entries()) {
      const [said, times] = [answers()[at]!, there(id, qty)];
      tell(`  ${id}: "${said}", and the firm has ${times}`);
      if (times > 1) faults.push(`${qty} of ${id} is there ${times} times`);
      if (said === '已发送' && patience === PATIENCE) faults.push(`nobody says what became of ${qty} of ${id}`);
      // An unknown result fits none of these checks: the order may be there once or not at all.
      if (said === '成功' && !times) faults.push(`${qty} of ${id} was told as done, and isn't there`);
      if (said.startsWith('被拒') && times) faults.push(`${qty} of ${id} is there, and was told as refused: ${said}`);
    }
  };

  await open();
  for (let step = between(5, 12); step > 0; step--) {
    if (chance(55)) world.harm(calls, ['instr'], { uid: USER, accounts: [1001, 1003] });
    const stays = await tidyUp(world, hand);
    if (stays) faults.push(`it can't be closed: ${stays}`);
    if (!rows().length) await open();
    if (!rows().length) tell('the page is not there');
    else if (chance(80)) await order();
    else if (chance(50)) window.reloadViews();
    else await window.reload(world.isSudden());
    // what the firm's page shows is the firm's
    faults.push(...window.faults().filter((fault) => !fault.startsWith('nobody has read')));
    await pass(pick([100, 1000, 15_000]));
  }
  // Has to come before the last checks, which expect a window that has caught up.
  await world.recover(3 * 60_000);
  // Counts all attempts again for all accounts, also those cut short above, since a second copy
  // may have arrived after its attempt was checked. After three attempts it looks for 100, 200 and
  // 300.
  for (let qty = 100; qty <= 100 * count; qty += 100)
    for (const id of exchange.accounts.keys())
      if (there(id, qty) > 1) faults.push(`${qty} of ${id} is there ${there(id, qty)} times`);
  faults.push(...(await window.stale([1001, 1003])));
  await window.close();
  return faults;
});
