/*
 * Lets the user choose which confirmation popups he still gets, in a dialog that opens on an
 * event. Each group of the stored preference becomes a table row, with a checkbox for each popup
 * and a switch for the whole row. Every change is stored at once, in the preference and, where a
 * popup has a handler of its own, there too. The rows are then built anew from what is stored, so
 * the table shows the stored state and not the click.
 */
import { AppDispatcher, Events, host } from '@ob/renderer';
import { isRecord, type PreferenceGroup, textOf } from '@ob/trade';
import { Checkbox, Popup, Switch } from '@ob/ui';
import { useState } from 'react';
import type { ConfirmConfig, PopupConfig } from '../../confirm-popups/common/popup-config';
import { Config } from '../../confirm-popups/page/config';
import { RiskSetting } from '../../confirm-popups/page/risk-setting';
import './popup-settings.css';

export interface PopupSettingsProps {
  /** The user's switches, by business. */
  preference: PreferenceGroup;
  /** The confirmations that know themselves whether they are wanted. */
  config: ConfirmConfig;
}

/**
 * Orders and new strategies share rank 0, so between them the stored order stays, as the sort is
 * stable.
 */
const order: Readonly<Record<string, number>> = { 下单: 0, 新增策略: 0, 撤单: 1 };
/**
 * Captions without a rank come last. Stored as 撤单, some other one, 下单, they have ranks 1, 2, 0 and
 * are shown as 下单, 撤单, the other one.
 */
const rankOf = (caption: string) => order[caption] ?? 2;

/** Which confirmations the user gets. */
export function PopupSettingsPanel({ preference, config }: PopupSettingsProps) {
  // Read once when the panel mounts. Later only `turn` refreshes it, so a change made elsewhere
  // meanwhile isn't seen until then.
  const [groups, setGroups] = useState(() => groupsOf(preference, config));
  function turn(group: Group, keys: readonly string[], isOn: boolean): void {
    for (const key of keys) {
      const known = handlerOf(config, key);
      // The handler keeps the opposite sense: switching a popup off saves `noLongerRemind` as true
      // here and `value` as false in the preference.
      known?.save(key, 'noLongerRemind', !isOn, isPrivate(config, key));
      host.prefs.savePart(preference, [group.key, key, 'value'], isOn);
    }
    // Read again after the writes, since the `group` that was passed in still holds the state from
    // before them. The main switch is on only if every popup of the row is.
    const isWhole = groupsOf(preference, config)
      .find(({ key }) => key === group.key)
      ?.popups.every(({ isOn }) => isOn);
    host.prefs.savePart(preference, [group.key, MAIN, 'value'], isWhole);
    setGroups(groupsOf(preference, config));
  }
  return (
    <table className="popup-settings">
      <thead>
        <tr>
          <th>菜单/功能</th>
          <th>弹框类型</th>
          <th>是否开启</th>
        </tr>
      </thead>
      <tbody>
        {groups.map((group) => (
          <tr key={group.key}>
            <th scope="row">{group.caption}</th>
            <td>
              {group.popups.map(({ key, caption, isOn }) => (
                <Checkbox key={key} checked={isOn} onChange={(next) => turn(group, [key], next)}>
                  {caption}
                </Checkbox>
              ))}
            </td>
            <td>
              <Switch
                label={`${group.caption}的全部弹框`}
                checked={group.popups.every(({ isOn }) => isOn)}
                onChange={(next) =>
                  turn(
                    group,
                    group.popups.map(({ key }) => key),
                    next,
                  )
                }
              />
            </td>
          </tr>
        ))}
      </tbody>
    </table>
  );
}

interface Group {
  readonly key: string;
  readonly caption: string;
  readonly popups: readonly { readonly key: string; readonly caption: string; readonly isOn: boolean }[];
}

/**
 * Sits among a group's popups in the preference, but is none of them.
 */
const MAIN = 'mainSwitch';

function groupsOf(preference: PreferenceGroup, config: ConfirmConfig): Group[] {
  return Object.entries(host.prefs.getPref(preference)).flatMap(([key, group]) => {
    // Whatever in the preference is no group is left out.
    if (!isRecord(group)) return [];
    // Taken out so that it doesn't get a checkbox. Its text becomes the caption of the row.
    const { [MAIN]: main, ...switches } = group;
    const popups = Object.entries(switches).map(([popup, setting]) => {
      // `Object` turns null and undefined into an empty object, which can be taken apart without
      // an error.
      const { text, value } = Object(setting) as { text?: unknown; value?: unknown };
      const own = handlerOf(config, popup)?.getVal(popup, isPrivate(config, popup));
      // A popup's own handler has the last word. Without an answer from it, only a stored false
      // means off; a value that is missing means on.
      return { key: popup, caption: textOf(text), isOn: own ? !own.noLongerRemind : value !== false };
    });
    popups.sort((one, other) => rankOf(one.caption) - rankOf(other.caption));
    return [{ key, caption: textOf(Object(main).text), popups }];
  });
}

/**
 * Keys come from the stored preference and may have no counterpart in the configuration. The wider
 * type makes the compiler ask for that case.
 */
function handlerOf({ pageConf }: ConfirmConfig, key: string): PopupConfig['settingHandler'] | undefined {
  return (pageConf as Readonly<Partial<Record<string, PopupConfig>>>)[key]?.settingHandler;
}

/** Of the user alone, and not of everybody at this machine. */
const isPrivate = ({ PageKeysConf }: ConfirmConfig, key: string): boolean => key === PageKeysConf.conditionOrder;

/** Opens them for whoever asks: the window's menus, other plugins. */
export function offerPopupSettings(): void {
  const listening = AppDispatcher.register(({ action }) => {
    if (action.type !== Events.PopupSetting) return;
    Popup.show({
      title: '不再提醒设置',
      className: 'popup-settings-dialog',
      content: (
        <>
          <PopupSettingsPanel preference="pbtradepopupConfig" config={Config} />
          <RiskSetting />
        </>
      ),
      buttons: ['关闭'],
      // There is nothing left to save on closing, as each click has been stored already.
      onBtnClick: () => true,
    });
  });
  // Whoever disposes of what the plugin owns ends the listening, too.
  host.pluginStore.ownedBy('PBTrade').add(listening);
}
