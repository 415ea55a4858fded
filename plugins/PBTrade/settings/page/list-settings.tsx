/*
 * Draws a switch for each entry of listSwitches and a choice for the precision of exported times.
 * Values are read from the preferences while drawing and go back through one save function, so no
 * copy of them is held here.
 */
import { host } from '@ob/renderer';
import { textOf } from '@ob/trade';
import { FormRow, Select, Switch } from '@ob/ui';
import { useReducer } from 'react';
import { EXPORTED_TIMES, listSwitches } from '../common/list-settings';

/** What lists do at a double click, and how they are exported. */
export function ListSettings() {
  const [, draw] = useReducer((count: number) => count + 1, 0);
  const { prefs } = host;
  // Writes one part of a preference group and then draws, since React doesn't notice a changed
  // preference by itself.
  function save(group: string, name: string, value: unknown): void {
    prefs.savePart(group, [name], value);
    draw();
  }
  // The choices are themselves a preference: its keys become the values that are saved, its values
  // the captions.
  const precisions = Object.entries(prefs.getPref('TimeExportOption'));
  return (
    <div className="setting-rows">
      {listSwitches.map(({ group, name, caption }) => (
        <FormRow key={name} label={caption}>
          <Switch
            label={caption}
            checked={prefs.getPref(group)[name] === true}
            onChange={(isOn) => save(group, name, isOn)}
          />
        </FormRow>
      ))}
      <FormRow label="时间精度" hint="导出文件中的时间">
        <Select
          options={precisions.map(([value, label]) => ({ value, label: textOf(label) }))}
          value={textOf(prefs.getPref(EXPORTED_TIMES)['value'])}
          onChange={(value) => save(EXPORTED_TIMES, 'value', value)}
        />
      </FormRow>
    </div>
  );
}
