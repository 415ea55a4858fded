import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { PB_LBM, textOf } from '@ob/trade';
import { instrHeading, OrderFolder } from '../../files/node/order-folder.testing';
import { buttonIn } from './dialogs.testing';
import { named } from './fields.testing';
import { readable } from './layout.testing';
import { faultsOfResult, resultsIn } from './order-files.testing';
import { seen, tidyUp } from './order-form.testing';
import { openWindow, simulatePages } from './window.testing';

// Another program drops orders into a folder, and the user of the page that takes them begins and ends that, comes back to a new page, and
// is left by one in the middle. Each row is sent once or not at all, and its result says so.

const ACCOUNTS = [1001, 1002];
const calls = [PB_LBM.INSTR_ORDER_MULTI, PB_LBM.INSTR_ORDER_MULTI, PB_LBM.BATCH_INSTR_CANCEL];

simulatePages('order files page', async (world) => {
  const { pick, between, chance, tell, pass, firm } = world;
  const { exchange } = firm.practice;
  const folder = new OrderFolder();
  // as the page has them written, unless its user says otherwise
  folder.read = (name) => new TextDecoder('gb2312').decode(readFileSync(join(folder.path, name)));
  const window = await openWindow(world);
  const { hand } = window;
  const faults: string[] = [];
  const rows = new Map<string, string>();
  let files = 0;
  const page = () => seen('.file-orders');
  const state = () => readable(page()?.querySelector('.scan [role=status]'));
  const price = (exchange.security({ market: '1', stkcode: '600000' }).close * 0.97).toFixed(2);

  const drop = () => {
    const name = `instr_${++files}.csv`;
    const lines = Array.from({ length: between(1, 12) }, () => {
      const [no, code] = [`N${rows.size + 1}`, chance(90) ? '600000' : '699999'];
      rows.set(no, name);
      return `${pick(ACCOUNTS)},${no},1,${code},0B,2,,${price},100`;
    });
    folder.move(name, [instrHeading, ...lines, ''].join('\n'));
    tell(`${name} has ${lines.length} rows, up to N${rows.size}`);
  };
  const open = async () => {
    await window.openMenu('文件交易');
    const tab = named('[role=tab]', '文件单');
    if (tab && tab.ariaSelected !== 'true') await hand.click(tab);
    await pass(1000);
  };
  /** Begins or ends it. */
  const scan = async (word: '启动扫描' | '停止扫描') => {
    const field = page()?.querySelector<HTMLElement>('.file-settings input');
    if (word === '启动扫描' && field && !(field as HTMLInputElement).value) {
      window.chooseFolder(folder.path);
      await hand.click(field);
      await pass(500);
    }
    const button = buttonIn(page(), new RegExp(word));
    if (button) await hand.click(button);
    await pass(between(100, 3000));
    tell(`${word}: ${state()} ${readable(page()?.querySelector('[role=alert]'))}`);
  };

  await open();
  await scan('启动扫描');
  for (let step = between(6, 16); step > 0; step--) {
    if (chance(50)) world.harm(calls, ['instr'], { uid: 100001, accounts: ACCOUNTS });
    const stays = await tidyUp(world, hand);
    if (stays) faults.push(`it can't be closed: ${stays}`);
    if (chance(55)) drop();
    else if (chance(60)) {
      await open();
      await scan(buttonIn(page(), /停止扫描/) ? '停止扫描' : '启动扫描');
    } else await window.reload(world.isSudden());
    // nobody reads what another program orders
    faults.push(...window.faults().filter((fault) => !fault.startsWith('nobody has read')));
    await pass(pick([100, 1000, 5000, 15_000, 40_000]));
  }
  await world.recover(60_000);
  await tidyUp(world, hand);
  await open();
  for (let left = 10; left && !/自动扫描中/.test(state()); left--) await scan('启动扫描');
  await pass(5 * 60_000);
  tell(readable(page()?.querySelector('.list-panel')));

  const results = resultsIn(folder, { instr: 'local_report_no' }, faults);
  for (const [no, file] of rows) {
    const there = [...exchange.instrs.values()].filter((row) => textOf(row['local_report_no']) === no).length;
    const told = results.get(no) ?? results.get(file);
    if (told === undefined) faults.push(`${no} has no result, and is there ${there} times`);
    faults.push(...faultsOfResult(no, there, told));
  }
  await window.close();
  folder.remove();
  return faults;
});
