import { PB_LBM, textOf } from '@ob/trade';
import { instrHeading, OrderFolder } from '../../files/node/order-folder.testing';
import { faultsOfResult, resultsIn } from './order-files.testing';
import { tidyUp } from './order-form.testing';
import { scanPage } from './scan-page.testing';
import { openWindow, simulatePages } from './window.testing';

// Another program drops orders into a folder, and the user of the page that takes them begins and ends that, comes back to a new page, and
// is left by one in the middle. Each row is sent once or not at all, and its result says so.

const ACCOUNTS = [1001, 1002];
const calls = [PB_LBM.INSTR_ORDER_MULTI, PB_LBM.INSTR_ORDER_MULTI, PB_LBM.BATCH_INSTR_CANCEL];

simulatePages('order files page', async (world) => {
  const { pick, between, chance, tell, pass, firm } = world;
  const { exchange } = firm.practice;
  const folder = new OrderFolder();
  const window = await openWindow(world);
  const { hand } = window;
  const page = scanPage(world, window, folder, ['文件交易', '文件单']);
  const faults: string[] = [];
  const rows = new Map<string, string>();
  let files = 0;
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
  await page.open();
  await page.scan('启动扫描');
  for (let step = between(6, 16); step > 0; step--) {
    if (chance(50)) world.harm(calls, ['instr'], { uid: 100001, accounts: ACCOUNTS });
    const stays = await tidyUp(world, hand);
    if (stays) faults.push(`it can't be closed: ${stays}`);
    if (chance(55)) drop();
    else if (chance(60)) {
      await page.open();
      await page.scan();
    } else await window.reload(world.isSudden());
    // nobody reads what another program orders
    faults.push(...window.faults().filter((fault) => !fault.startsWith('nobody has read')));
    await pass(pick([100, 1000, 5000, 15_000, 40_000]));
  }
  const shown = await page.settle();

  const results = resultsIn(folder, { instr: 'local_report_no' }, faults);
  for (const [no, file] of rows) {
    const there = [...exchange.instrs.values()].filter((row) => textOf(row['local_report_no']) === no).length;
    const told = results.get(no) ?? results.get(file);
    // nobody has read it when its terminal was killed
    const isSaid = shown
      .split(/(?=\bcancel_|\binstr_)/)
      .some((one) => one.startsWith(`${file} `) && /均未发送/.test(one));
    if (told === undefined && (there || !isSaid)) faults.push(`${no} has no result, and is there ${there} times`);
    faults.push(...faultsOfResult(no, there, told));
  }
  await window.close();
  folder.remove();
  return faults;
});
