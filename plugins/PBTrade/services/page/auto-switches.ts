/*
 * Keeps the two automatic switches in a settings store named after the user's uid and tells the
 * rest of the page when one changes. A change is stored first and then dispatched as an action;
 * listeners get the names of the changed switches and read the new state from the settings
 * themselves.
 */
import { AppDispatcher, host, User } from '@ob/renderer';
import { ActionTypes, type Disposable, isRecord } from '@ob/trade';
import { useEffect, useReducer } from 'react';
import type { AutoSwitches } from '../common/auto-exec';

// Whether the user's own instructions go on by themselves, as he has set it. Pages show and change it, a service acts on it.

const keys: Readonly<Record<keyof AutoSwitches, string>> = {
  instAutoApprove: 'autoApproveCheckboxStoreKey',
  instAutoExec: 'autoExecCheckboxStoreKey',
};
const settings = () => host.configs.getInstance(`instApprove_${User.PB_USERINFO.uid}`);
/**
 * A switch that was never set, or holds something other than true, counts as off.
 */
const isOn = (name: keyof AutoSwitches) => settings().get(keys[name]) === true;

export const autoSwitches = (): AutoSwitches => ({
  instAutoApprove: isOn('instAutoApprove'),
  instAutoExec: isOn('instAutoExec'),
});

export function setAutomatic(name: keyof AutoSwitches, check: boolean): void {
  // Must come before the dispatch, as listeners read the stored value again.
  settings().set(keys[name], check, true);
  const type = ActionTypes.INSTR_UPDATE_AUTO_EXEC_CHECK;
  AppDispatcher.handleViewAction({ type, check, condition: { [name]: true } });
}

export function onAutoSwitch(listener: (changed: readonly (keyof AutoSwitches)[]) => void): Disposable {
  return AppDispatcher.register(({ action: { type, condition } }) => {
    if (type !== ActionTypes.INSTR_UPDATE_AUTO_EXEC_CHECK || !isRecord(condition)) return;
    // The condition holds true under the switch's name whichever way it went, so this list says
    // what changed and not to what.
    listener((Object.keys(keys) as (keyof AutoSwitches)[]).filter((name) => condition[name]));
  });
}

export function useAutomatic(name: keyof AutoSwitches): boolean {
  const [, again] = useReducer((count: number) => count + 1, 0);
  useEffect(() => {
    const listening = onAutoSwitch(again);
    return () => listening.dispose();
  }, []);
  return isOn(name);
}
