// Who wants an order once, and wasn't told that it is there, orders it again until it is.
import { pause, typeOrder } from './hand.mjs';

/** In a list, by a quantity that no other one has. */
export const canRepeat = ({ hand, found, members }) => !hand && !found && !members;

const isOpen = ({ said, isPressed }) => isPressed && !['done', 'silent'].includes(said);

/** He looks for it in his list, also when he is asked, and says no where the question tells that it may be there. */
export async function insist(trader, order, typed, what) {
  for (let times = 0; times < 3 && isOpen(order) && trader.luck() < 0.7; times++) {
    await pause(trader.luck() * 5000);
    await trader.getReady();
    if (await isListed(trader.main, order)) return;
    const press = async (question) => {
      if (/结果未知/.test(question) || (await isListed(trader.main, order))) throw new Error('it may be there');
      trader.tell(`presses Enter again: ${what}`);
    };
    const { said, text } = await typeOrder(trader.main, typed, press);
    trader.tell(`${what}, again: ${said} "${text}"`);
    // the one before may be there all the same
    const isKnown = ['refused', 'unsent'].includes(order.said) || ['done', 'silent'].includes(said);
    if (said !== 'kept') Object.assign(order, { text, said: isKnown ? said : order.said });
  }
}

const isListed = (main, { projectid, code, units }) =>
  main.evaluate(`import('@ob/renderer').then(({ host }) =>
    [...host.pluginStore.getImpl('PBTrade:PBCacheStore').records('instr').values()].some(
      (one) => one.projectid === ${projectid} && one.stkcode === '${code}' && one.instrqty === ${units}))`);
