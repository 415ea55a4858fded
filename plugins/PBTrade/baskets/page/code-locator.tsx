/*
 * A search field that moves the grid's focus to a security by the beginning of its code. Typing
 * searches from the top of the list as it is sorted now, Enter from the row after the focused one.
 */
import { textOf } from '@ob/trade';
import { type GridSelected, TextField } from '@ob/ui';
import { useState } from 'react';

/** Leads to a security in a long list, and with Enter to the next one whose code begins like that. */
export function CodeLocator({ ticks }: { ticks: GridSelected }) {
  const [text, setText] = useState('');
  const [isMissing, setMissing] = useState(false);
  const look = (typed: string, isNext: boolean) => {
    const shown = ticks.sortIndex.index;
    const from = isNext ? ticks.foucsIndex + 1 : 0;
    const codeOf = (key: string) => {
      const { code, stkcode } = ticks.map.get(key)?.data ?? {};
      return textOf(code ?? stkcode);
    };
    // The rows before the start are searched last, so the search goes round. With the focus on
    // index 3 of 5 rows, Enter looks at 4, 0, 1, 2 and then 3 itself.
    const found = typed && [...shown.slice(from), ...shown.slice(0, from)].find((key) => codeOf(key).startsWith(typed));
    // An empty field is not marked as a miss, and the focus stays where it was.
    setMissing(Boolean(typed) && !found);
    if (found) ticks.setFocus(found);
  };
  return (
    <TextField
      className="code-locator"
      aria-label="证券代码定位"
      placeholder="证券代码定位"
      value={text}
      invalid={isMissing}
      onChange={({ target }) => {
        setText(target.value.trim());
        look(target.value.trim(), false);
      }}
      onKeyDown={({ key }) => key === 'Enter' && look(text, true)}
    />
  );
}
