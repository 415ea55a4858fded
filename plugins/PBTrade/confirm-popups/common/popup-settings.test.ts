/*
 * Runs the handler that `settingHandlerOf` builds from `popupSwitches` against stores in memory.
 * Two stored records are in play: `pbtradepopup`, where `noLongerRemind` true means off, and
 * `pbtradepopupConfig`, where `value` false does. The tests read through `getVal`, write through
 * `save`, and then look at what was really stored.
 */
import { isRecord, PreferenceSetting, type SettingStore, settingHandlerOf, type TradeRow } from '@ob/trade';
import { expect, test } from 'vitest';
import { popupSwitches, switchGroups } from './popup-settings';

/** As preferences are kept: what was stored over the defaults. */
function storeOf(stored: Record<string, TradeRow> = {}) {
  const defaults: Readonly<Record<string, unknown>> = PreferenceSetting;
  const store: SettingStore = {
    // The merge is shallow: a stored group replaces the whole default group of that name. A key
    // without defaults gives an empty record.
    get: (key) => ({ ...Object(defaults[key]), ...stored[key] }),
    // Walks down the path and puts a record wherever there is none, even in place of a plain value
    // such as false. It writes to `stored` alone, so the defaults stay the same for the next test.
    setPart(key, path, value) {
      stored[key] ??= {};
      let at = stored[key];
      for (const name of path.slice(0, -1)) {
        const next = at[name];
        at[name] = isRecord(next) ? next : {};
        at = at[name] as TradeRow;
      }
      at[path.at(-1)!] = value;
    },
  };
  // `stored` is the live object, so a test sees each save in it and can change it between two
  // calls.
  return { store, stored };
}

test('switches of the same name in two groups are two', () => {
  const { store, stored } = storeOf({ pbtradepopup: { cancelOrder: { noLongerRemind: true } } });
  const handler = settingHandlerOf(popupSwitches, store, store);
  const isSilent = (key: string) => handler.getVal(key)?.noLongerRemind;
  // what was stored for both holds for both until one of them is changed
  expect(['multiT0.cancelOrder', 'multiInstr.cancelOrder'].map(isSilent)).toEqual([true, true]);
  handler.save('multiT0.cancelOrder', 'noLongerRemind', false);
  expect(['multiT0.cancelOrder', 'multiInstr.cancelOrder'].map(isSilent)).toEqual([false, true]);
  expect(stored['pbtradepopupConfig']).toMatchObject({ multiT0: { cancelOrder: { value: true } } });
  // Nothing was written for the other group, so its true above still comes from the old common
  // entry.
  expect(stored['pbtradepopupConfig']).not.toHaveProperty('multiInstr');
  expect(switchGroups.find(({ id }) => id === 'multiInstr')?.popupKeys).toContain('multiInstr.buyOrder');
});

test('a tip that is turned off where it was shown is off in the settings, and the other way round', () => {
  // The two records contradict each other on purpose: the first says to remind, the second that
  // the switch is off. For a tip the switch decides.
  const { store, stored } = storeOf({
    pbtradepopup: { offlineTip: { noLongerRemind: false } },
    pbtradepopupConfig: { workflow: { offlineTip: { value: false } } },
  });
  const handler = settingHandlerOf(popupSwitches, store, store);
  expect(handler.getVal('offlineTip')?.noLongerRemind).toBe(true);
  handler.save('offlineTip', 'noLongerRemind', false);
  expect(stored['pbtradepopupConfig']).toMatchObject({ workflow: { offlineTip: { value: true } } });
});

test('confirmations that were turned off as a whole are off, until the user wants one of them', () => {
  const { store, stored } = storeOf({ pbtradepopup: { instr: false, stockDoOrder: { priceParam: {} } } });
  const handler = settingHandlerOf(popupSwitches, store, store);
  // The whole trade was turned off by `instr`, so `noLongerRemind` is added to what is stored for
  // this confirmation, and `priceParam` survives beside it.
  expect(handler.getVal('stockDoOrder')).toEqual({ priceParam: {}, noLongerRemind: true });
  handler.save('stockDoOrder', 'noLongerRemind', false);
  expect(handler.getVal('stockDoOrder')?.noLongerRemind).toBe(false);
  // Set again so that the last check meets a whole that is off, whatever the save did to it. The
  // user's own choice still has to win.
  stored['pbtradepopup']!['instr'] = false;
  stored['pbtradesettingctrl'] = { can_setting_pbtrade_popup: false };
  expect(handler.getVal('stockDoOrder')?.noLongerRemind).toBe(false);
});

test('what a user wants to know of condition orders is his own', () => {
  const [shared, own] = [storeOf(), storeOf()];
  settingHandlerOf(popupSwitches, shared.store, own.store).save('conditionOrder', 'noLongerRemind', true);
  expect(own.stored).toEqual({ pbtradepopup: { conditionOrder: { noLongerRemind: true } } });
  // The same shared store with another user's empty one knows nothing of the choice.
  expect(settingHandlerOf(popupSwitches, shared.store, storeOf().store).getVal('conditionOrder')).toBeUndefined();
});
