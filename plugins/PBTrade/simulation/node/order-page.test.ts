import { openWindow } from './window.testing';
import { simulate } from './world.testing';

// Somebody trades on the order page by its keys.

simulate(
  'order page',
  async (world) => {
    const { exchange } = world.firm.practice;
    const window = await openWindow(world);
    const { hand } = window;
    const find = (selector: string) => document.querySelector<HTMLElement>(selector);
    const row = [...document.querySelectorAll('.accounts-panel .GridRow')].at(-1)!;
    await hand.click(row.querySelector('.check_box'));
    await hand.click(find('.order-form [data-field=stock] input'));
    await hand.type('600000');
    await world.pass(500);
    await hand.press('Enter');
    await hand.press('Enter');
    await hand.type('300');
    await hand.press('Enter');
    await world.pass(1000);
    const read = find('dialog:modal')?.innerText ?? 'no question';
    await hand.press('Enter');
    await world.pass(1000);
    await window.close();
    const orders = [...exchange.instrs.values()].map(({ stkcode, instrqty, bsflag }) =>
      [stkcode, instrqty, bsflag].join(),
    );
    const faults = [...window.errors];
    if (orders.join(' ') !== '600000,300,0B') faults.push(`the firm has ${orders.join(' ')}; he has read ${read}`);
    return faults;
  },
  { securities: 1200 },
);
