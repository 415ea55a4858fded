import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { OrderFolder } from '../../files/node/order-folder.testing';
import { buttonIn } from './dialogs.testing';
import { named } from './fields.testing';
import { readable } from './layout.testing';
import { seen, tidyUp } from './order-form.testing';
import type { TradingWindow } from './window.testing';
import type { World } from './world.testing';

// Somebody who has files read from a folder, on the page for that.

export function scanPage(
  world: World,
  window: TradingWindow,
  folder: OrderFolder,
  [menu, name]: readonly [string, string],
) {
  const { pass, between, tell } = world;
  const { hand } = window;
  // as the page has them written, unless its user says otherwise
  folder.read = (name) => new TextDecoder('gb2312').decode(readFileSync(join(folder.path, name)));
  const page = () => seen('.file-orders');
  const state = () => readable(page()?.querySelector('.scan [role=status]'));

  const open = async () => {
    await window.openMenu(menu);
    const tab = named('[role=tab]', name);
    if (tab && tab.ariaSelected !== 'true') await hand.click(tab);
    await pass(1000);
  };
  /** Begins or ends it. */
  const scan = async (word = buttonIn(page(), /停止扫描/) ? '停止扫描' : '启动扫描') => {
    const field = page()?.querySelector<HTMLInputElement>('.file-settings input');
    if (word === '启动扫描' && field && !field.value) {
      window.chooseFolder(folder.path);
      await hand.click(field);
      await pass(500);
    }
    const button = buttonIn(page(), new RegExp(word));
    if (button) await hand.click(button);
    await pass(between(100, 3000));
    tell(`${word}: ${state()} ${readable(page()?.querySelector('[role=alert]'))}`);
  };
  return {
    ...{ open, scan },
    /** All goes well, it runs, and what has come is done. Gives what the page shows. */
    async settle(): Promise<string> {
      await world.recover(60_000);
      await tidyUp(world, hand);
      await open();
      for (let left = 10; left && !/自动扫描中/.test(state()); left--) await scan('启动扫描');
      await pass(5 * 60_000);
      const shown = readable(page()?.querySelector('.list-panel'));
      tell(shown);
      return shown;
    },
  };
}
