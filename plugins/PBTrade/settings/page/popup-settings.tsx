/*
 * Draws a table of confirmations by group, with a box for each of them and a switch for the whole
 * group. The rows are sorted once when the module loads, while the states are read from the
 * setting handler at every drawing.
 */
import { Checkbox, Switch } from '@ob/ui';
import { useReducer } from 'react';
import { offeredGroups, switchPlaces } from '../../confirm-popups/common/popup-settings';
import { Config } from '../../confirm-popups/page/config';

/**
 * Smaller ranks stand first, and captions that aren't named here get 2. Keys captioned 撤单, 改单, 下单
 * have the ranks 1, 2, 0 and appear as 下单, 撤单, 改单.
 */
const order: Readonly<Record<string, number>> = { 下单: 0, 新增策略: 0, 撤单: 1 };
const captionOf = (key: string) => switchPlaces.get(key)?.caption ?? '';
const rankOf = (key: string) => order[captionOf(key)] ?? 2;
/**
 * toSorted leaves the shared groups as they are and keeps the order of keys with equal rank.
 */
const rows = offeredGroups.map(({ popupKeys, ...group }) => ({
  ...group,
  popupKeys: popupKeys.toSorted((one, other) => rankOf(one) - rankOf(other)),
}));

// all entries have the same
const { settingHandler } = Config.pageConf.stockDoOrder;
/**
 * Stored the other way round: a key for which nothing was saved counts as asked.
 */
const isAsked = (key: string) => !settingHandler.getVal(key)?.noLongerRemind;

/** Which confirmations the user gets. */
export function PopupSettingsPanel() {
  const [, draw] = useReducer((count: number) => count + 1, 0);
  // Serves the single box as well as the whole group, and draws once after the last key is saved.
  // The group's switch is on when none of its boxes is off, so clearing one box turns it off too.
  function turn(keys: readonly string[], isOn: boolean): void {
    for (const key of keys) settingHandler.save(key, 'noLongerRemind', !isOn);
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
        {rows.map(({ id, caption, popupKeys }) => (
          <tr key={id}>
            <th scope="row">{caption}</th>
            <td>
              {popupKeys.map((key) => (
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
