/*
 * Ties a plugin's pop-up switches to the places where they are kept, and draws them as a table in
 * which the user turns them on and off. popupSettingsOf makes one handler over two stores, the
 * preferences and the private storage. The panel reads and saves through such a handler and keeps
 * no copy of the values.
 */
import { useReducer } from 'react';
import { type PopupSwitches, type SettingHandler, settingHandlerOf } from '../../host/common/settings/popup-switches';
import { host } from '../../host/page/host';
import { Checkbox, Switch } from '../../ui/page/kit/checks';
import './popup-settings.css';

const order: Readonly<Record<string, number>> = { 下单: 0, 新增策略: 0, 撤单: 1 };

/** What a plugin's questions have been told about themselves: by the user, and on this machine where a switch is private. */
export const popupSettingsOf = (switches: PopupSwitches): SettingHandler =>
  settingHandlerOf(
    switches,
    {
      get: (key) => host.prefs.getPref(key),
      setPart: (key, path, value) => host.prefs.savePart(key, path, value),
    },
    {
      get: (key) => host.privateStorage.getItem(key),
      setPart: (key, path, value) => host.privateStorage.setPart(key, path, value),
    },
  );

export interface PopupSettingsProps {
  switches: Pick<PopupSwitches, 'places' | 'groups'>;
  settings: SettingHandler;
}

/** Which questions of a plugin the user gets. */
export function PopupSettingsPanel({ switches: { places, groups }, settings }: PopupSettingsProps) {
  // The settings live outside React's state, so a save alone draws nothing; the count is there to
  // force a render.
  const [, draw] = useReducer((count: number) => count + 1, 0);
  const captionOf = (key: string) => places.get(key)?.caption ?? '';
  // Captions without a rank come last: 撤单, 其他, 下单 have ranks 1, 2, 0 and are shown as 下单, 撤单, 其他.
  const rankOf = (key: string) => order[captionOf(key)] ?? 2;
  // A key with nothing saved counts as asked. A group without keys shows its switch as on, since
  // every is true for an empty list.
  const isAsked = (key: string) => !settings.getVal(key)?.noLongerRemind;
  function turn(keys: readonly string[], isOn: boolean): void {
    // The saved flag is the opposite of the box: on is kept as noLongerRemind false.
    for (const key of keys) settings.save(key, 'noLongerRemind', !isOn);
    draw();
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
        {groups.map(({ id, caption, popupKeys }) => (
          <tr key={id}>
            <th scope="row">{caption}</th>
            <td>
              {popupKeys
                .toSorted((one, other) => rankOf(one) - rankOf(other))
                .map((key) => (
                  <Checkbox key={key} checked={isAsked(key)} onChange={(isOn) => turn([key], isOn)}>
                    {captionOf(key)}
                  </Checkbox>
                ))}
            </td>
            <td>
              <Switch
                label={`${caption}的全部弹框`}
                checked={popupKeys.every(isAsked)}
                onChange={(isOn) => turn(popupKeys, isOn)}
              />
            </td>
          </tr>
        ))}
      </tbody>
    </table>
  );
}
