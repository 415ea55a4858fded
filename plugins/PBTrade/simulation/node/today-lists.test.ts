/*
 * Simulates a user who works on the lists of today's orders, with care through lookAfter or in a
 * hurry by random clicks and keys. Meanwhile place and interfere change the practice exchange
 * directly, as the market, a colleague or another window would. The careful way returns its own
 * faults, while the hurried one relies on what the window reports after each step.
 */
import { PB_LBM } from '@ob/trade';
import { carelessHand, clickable } from './careless.testing';
import { isOpen, leaveOut, lookAfter } from './day-lists.testing';
import { isSeen, readable } from './layout.testing';
import { seen, tidyUp } from './order-form.testing';
import { openWindow, simulatePages } from './window.testing';

// Somebody looks after what waits in the market: takes it back, chases it, and makes up for what he has taken back, with care and in a
// hurry, while a colleague and the market work on the same.

const USER = { uid: 100001, name: '周明远' };
/**
 * Has the same name as USER and another uid, so only the uid tells whose deed it was.
 */
const COLLEAGUE = { uid: 100002, name: '周明远' };
const ACCOUNTS = [1001, 1013, 1002];
const CODES = ['600000', '600001', '600005', '600010'];
const calls = [
  ...[PB_LBM.BATCH_INSTR_CANCEL, PB_LBM.BATCH_ADDITIONAL_ORDER],
  ...[PB_LBM.INSTR_ORDER_MULTI, PB_LBM.RISK_PRECALC],
];

simulatePages('today lists', async (world) => {
  const { pick, between, chance, tell, pass, firm } = world;
  const { exchange } = firm.practice;
  const window = await openWindow(world);
  /** Then he is careful: nobody can tell what he has read of a list. */
  const isSilent = chance(30);
  if (isSilent) await leaveOut(['stockCancelInstr']);
  const quick = carelessHand(world, window.hand);
  const faults: string[] = [];
  let count = 0;
  // The quantity rises by 100 with each order, so no two placed here are alike. The price is at
  // the close or 5 or 2 percent below: with a close of 10 that is 9.50, 9.80 or 10.
  const place = () => {
    const [projectid, stkcode] = [pick(ACCOUNTS), pick(CODES)];
    const { close } = exchange.security({ market: '1', stkcode });
    const price = Number((close * pick([0.95, 0.98, 1])).toFixed(2));
    const line = { projectid, market: '1', stkcode, bsflag: '0B', qty: 100 * ++count, pricemode: '2', price };
    const [outcome] = exchange.place([{ ...line, amount: 0, more: {} }], USER);
    tell(`placed ${line.qty} of ${stkcode} at ${price} for ${projectid}: ${outcome!['instrsno']} ${outcome!.errmsg}`);
  };
  /** A colleague, or another window. */
  const interfere = () => {
    const open = [...exchange.instrs.values()].filter(isOpen);
    // With nothing open there is nothing to take back, so an order is placed instead, as it is in
    // 40 percent of the other cases.
    if (!open.length || chance(40)) return place();
    const instr = pick(open);
    exchange.cancelInstr(instr.instrsno, instr.stkid, {}, COLLEAGUE);
    tell(`somebody else takes ${instr.instrsno} back`);
  };
  const actWithCare = async () => {
    // Strikes half a second to eight seconds later, so that the list may change between his
    // looking and his pressing.
    const meanwhile = () => chance(40) && world.clock.after(between(500, 8000), interfere);
    faults.push(...(await lookAfter(world, window, USER.uid, { meanwhile })));
  };
  const actInHurry = async () => {
    for (let left = between(2, 6); left > 0; left--) {
      const boxes = [...(seen('.list-tab')?.querySelectorAll('.GridRow .check_box') ?? [])].filter(isSeen);
      const button = seen('[data-action=issue-orders]');
      // Each branch draws its own lot once those before it have failed: the button gets a fifth of
      // what the boxes leave, and keys get the rest. A missing box or button passes its share on.
      if (boxes.length && chance(40)) await quick.click(pick(boxes));
      else if (button && chance(20)) await quick.click(button);
      else if (chance(15)) await quick.click(pick(clickable()));
      else await quick.press(pick(['F5', 'F6', 'Enter', 'Enter', 'ArrowDown', ' ']));
      await pass(between(50, 1500));
      if (chance(20)) interfere();
    }
  };

  for (let step = between(8, 20); step > 0; step--) {
    for (let more = between(0, 2); more > 0; more--) place();
    // The harm is bound to this user and the accounts that the orders here are placed for.
    if (chance(40)) world.harm(calls, ['instr', 'order'], { uid: USER.uid, accounts: ACCOUNTS });
    await pass(pick([300, 1000]));
    const stays = await tidyUp(world, window.hand);
    if (stays) faults.push(`it can't be closed: ${stays}`);
    if (!seen('.order-form')) await window.openMenu('单券指令');
    // Without notices he acts with care in all steps. Otherwise half of them are careful, about 42
    // percent hurried and the rest reload the page.
    if (isSilent || chance(50)) await actWithCare();
    else if (chance(85)) await actInHurry().catch(({ message }) => tell(`gave up: ${message}`));
    else await window.reload(world.isSudden());
    // When that notice was left out, faults that mention 30005 are dropped; all others still
    // count.
    faults.push(...window.faults().filter((fault) => !isSilent || !fault.includes('of 30005')));
    await pass(pick([100, 1000, 15_000]));
  }
  tell(readable(seen('.list-tab')).slice(0, 300));
  await window.close();
  return faults;
});
