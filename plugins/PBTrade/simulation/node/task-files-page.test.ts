import { PB_LBM } from '@ob/trade';
import { tidyUp } from './order-form.testing';
import { scanPage } from './scan-page.testing';
import { SharedFolder } from './shared-folder.testing';
import { taskFiles } from './task-files.testing';
import { openWindow, simulatePages } from './window.testing';

// Another program has tasks created, changed and stopped by files, and the user of the page that takes them begins and ends that, and
// comes back to a new page. Of each one at most is there that can fire, and none that was told as stopped.

const calls = [PB_LBM.MANAGE_CONDITION_ORDER, PB_LBM.MANAGE_CONDITION_ORDER, PB_LBM.QUERY_CONDITION_ORDER_DATA];

simulatePages('task files page', async (world) => {
  const { pick, between, chance, pass } = world;
  const folder = new SharedFolder(world);
  const window = await openWindow(world);
  const page = scanPage(world, window, folder, ['条件单', '条件单导入']);
  const files = taskFiles(world, folder);
  const faults: string[] = [];
  await page.open();
  await page.scan('启动扫描');
  for (let step = between(6, 16); step > 0; step--) {
    if (chance(50)) world.harm(calls, ['strategy.info']);
    if (chance(8)) folder.leave(pick([500, 5000, 40_000]));
    const stays = await tidyUp(world, window.hand);
    if (stays) faults.push(`it can't be closed: ${stays}`);
    if (chance(65)) files.drop();
    else if (chance(50)) {
      await page.open();
      await page.scan();
    } else await window.reload(world.isSudden());
    // nobody reads what another program asks for
    faults.push(...window.faults().filter((fault) => !fault.startsWith('nobody has read')));
    await pass(pick([100, 1000, 5000, 15_000, 40_000]));
  }
  await page.settle();
  faults.push(...files.faults());
  await window.close();
  folder.remove();
  return faults;
});
