import { carelessHand, clickable, nameOf } from './careless.testing';
import { isSeen, question, readable } from './layout.testing';
import { tidyUp } from './order-form.testing';
import { openWindow, simulatePages } from './window.testing';

// Somebody opens one page after the other, and types and clicks whatever he finds there. No page breaks, no question stays that he
// can't leave, no text is a value that isn't there, and whatever reaches the firm he has read.

const USERS = ['100001', '100001', '100008', '100009', '100010', '100014'];
const texts = ['600000', '600036', '000001', '510050', '100', '200', '1000', '10.5', '5'];
const keys = [
  'Enter',
  'Enter',
  'Enter',
  'Tab',
  'Escape',
  'ArrowDown',
  'ArrowUp',
  ' ',
  'F1',
  'F2',
  'F5',
  'F6',
  'Delete',
];
/** Others' pages, and what only a real screen has. */
const elsewhere = /智能资讯|综合交易|极速行情|ETF套利|策略平台/;

simulatePages('any page', async (world) => {
  const { pick, between, chance, tell, pass } = world;
  const user = pick(USERS);
  tell(`is ${user}`);
  const window = await openWindow(world, user);
  const hand = carelessHand(world, window.hand, 5);
  const faults: string[] = [];

  for (let page = between(3, 6); page > 0 && !faults.length; page--) {
    const tabs = [...document.querySelectorAll('.menu-tabs [role=tab]')].filter(
      (tab) => isSeen(tab) && !elsewhere.test(readable(tab)),
    );
    const tab = pick(tabs);
    if (tab) {
      tell(`opens ${readable(tab)}`);
      await hand.click(tab);
      await pass(1000);
    }
    for (let step = between(10, 40); step > 0; step--) {
      if (chance(45)) {
        const one = pick(clickable());
        if (!one) continue;
        tell(`  clicks ${nameOf(one)}`);
        await hand.click(one);
        if (chance(50) && one.matches('input')) await hand.type(pick(texts));
      } else if (chance(40)) await hand.type(pick(texts));
      else await hand.press(pick(keys));
      if (chance(30)) await pass(pick([30, 120, 550, 2000]));
    }
    const strange = /.{0,60}(undefined|NaN|\[object|Infinity).{0,40}/.exec(readable(document.body));
    if (strange) faults.push(`strange text: ${strange[0]}`);
    const stays = question() && (await tidyUp(world, window.hand));
    if (stays) faults.push(`it can't be closed: ${stays}`);
    faults.push(...window.faults());
  }
  await window.close();
  return faults;
});
