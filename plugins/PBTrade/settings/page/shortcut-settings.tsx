/*
 * Shows a field for each shortcut of the trading lists and takes the pressed key as its value.
 * chosenKey decides whether a key will do; a good one is saved, shown and announced, a bad one
 * leaves its reason at the field.
 */
import { AppDispatcher, Events, host } from '@ob/renderer';
import { textOf } from '@ob/trade';
import { FormRow, TextField } from '@ob/ui';
import { useState } from 'react';
import { chosenKey, type ShortcutName, shortcutCaptions } from '../common/shortcut-keys';

const SHORTCUTS = 'pbtradeshortcuts';

/** The function keys of the trading lists: the field of one takes the key that is pressed in it. */
export function ShortcutSettings() {
  const [keys, setKeys] = useState(() => host.prefs.getPref(SHORTCUTS));
  const [fault, setFault] = useState<{ name: string; text: string }>();
  function press(name: ShortcutName, event: React.KeyboardEvent): void {
    // these lead on, or out of the dialog
    if (event.key === 'Tab' || event.key === 'Escape') return;
    // The pressed key is meant as a value here. Without these two calls F5, for one, could reload
    // the window, or a handler further out could act on it.
    event.preventDefault();
    event.stopPropagation();
    const { key, fault: text } = chosenKey(event, name, keys);
    // There is one fault at a time, and the next accepted key clears it, whichever field it is
    // pressed in.
    setFault(text ? { name, text } : undefined);
    // Without a key nothing is saved, and the field keeps the one it had.
    if (!key) return;
    host.prefs.savePart(SHORTCUTS, [name], key);
    setKeys({ ...keys, [name]: key });
    // The action carries no keys, so the preference has to be saved before it is sent.
    AppDispatcher.handleViewAction({ type: Events.SetPBTradeShortcuts });
  }
  return (
    <div className="setting-rows">
      {(Object.keys(shortcutCaptions) as ShortcutName[]).map((name) => (
        <FormRow key={name} label={shortcutCaptions[name]} error={fault?.name === name && fault.text}>
          <TextField
            className="shortcut-key"
            readOnly
            value={textOf(keys[name])}
            onKeyDown={(event) => press(name, event)}
          />
        </FormRow>
      ))}
    </div>
  );
}
