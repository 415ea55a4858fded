/*
 * Draws a table with a row for each type of message, where a checkbox sets whether it pops up and
 * a select sets its sound. The values live in the preferences, not in React: each change is saved
 * there at once and the table is then drawn from them again.
 */
import { host, playSound } from '@ob/renderer';
import { isRecord, textOf } from '@ob/trade';
import { Checkbox, Select } from '@ob/ui';
import { useReducer } from 'react';

const GROUP = 'msgremind';

/** Of which messages the user wants to be told by themselves, and with which sound. */
export function ReminderSettings() {
  // Saving a preference doesn't by itself draw this component. The count is shown nowhere; it only
  // has to differ each time.
  const [, draw] = useReducer((count: number) => count + 1, 0);
  const save = (type: string, name: 'ispopup' | 'sound', value: unknown) => {
    // Writes one field of one type by its path, so the type's other field isn't part of the call.
    host.prefs.savePart(GROUP, [type, name], value);
    draw();
  };
  const sounds = Object.entries(host.prefs.getPref('msgsound')).map(([value, label]) => ({
    value,
    label: textOf(label),
  }));
  return (
    <table className="reminder-settings">
      <caption>失败、未知和紧急的消息始终弹出</caption>
      <thead>
        <tr>
          {['消息类型', '是否弹出', '声音提醒'].map((title) => (
            <th key={title}>{title}</th>
          ))}
        </tr>
      </thead>
      <tbody>
        {Object.entries(host.prefs.getPref(GROUP)).map(([type, row]) => {
          // An entry that is no record has no fields to show and gets no row.
          if (!isRecord(row)) return null;
          const caption = textOf(row['msgType']);
          return (
            <tr key={type}>
              <th scope="row">{caption}</th>
              <td>
                <Checkbox
                  label={`${caption}弹出`}
                  checked={row['ispopup'] === true}
                  onChange={(isOn) => save(type, 'ispopup', isOn)}
                />
              </td>
              <td>
                <Select
                  aria-label={`${caption}声音`}
                  options={sounds}
                  value={textOf(row['sound'])}
                  onChange={(sound) => {
                    // Played right after saving, so that the user hears what he has chosen.
                    save(type, 'sound', sound);
                    playSound(sound);
                  }}
                />
              </td>
            </tr>
          );
        })}
      </tbody>
    </table>
  );
}
