/*
 * Checks how stored settings are merged with the columns a grid offers, and which widths get
 * stored. Each test works on one plain object in place of the configuration, so whatever is saved
 * there is what the next read merges. The columns have to be set before the settings are read,
 * because the merge starts from them.
 */
import { expect, test } from 'vitest';
import { ColumnSettings, ColumnStyleSettings, type SettingIdentity } from './column-settings';

const column = (title: string, label = title) => ({ title, label });

function settings(stored: Record<string, unknown>, identity?: SettingIdentity) {
  const face = {
    get: (key: string) => stored[key],
    set(key: string, value: unknown) {
      stored[key] = value;
    },
  };
  return { stored, face, grid: new ColumnSettings('orders', face, identity) };
}

test('the order and visibility of known columns survive, new ones come last, gone ones go', () => {
  // 'gone' matches no column and is dropped; C has no entry, so it follows the stored ones,
  // visible.
  const { grid } = settings({ 'Columns:orders': [{ ...column('B'), hide: true }, column('gone'), column('A')] });
  grid.setColumns([column('A'), column('B'), column('C')]);
  expect(grid.getColumnSettings().map(({ title, hide }) => [title, hide])).toEqual([
    ['B', true],
    ['A', false],
    ['C', false],
  ]);
  expect(grid.getColumns()).toEqual([column('A'), column('C')]);
});

test.each([
  ['title', ['X', 'A'], { title: 'A', label: 'old', hide: true, brief: false, isEmptyColumn: false }],
  ['label', ['X'], { label: 'old', hide: true, brief: false }],
] as const)('a column is known by its caption and field, or by its caption alone: %s', (identity, columns, entry) => {
  const { stored, grid } = settings({}, identity);
  grid.setColumns([column('A', 'old'), column('X')]);
  const [first, second] = grid.getColumnSettings();
  grid.saveSettings([], [{ ...first!, hide: true }, second!]);
  expect((stored['Columns:orders'] as unknown[])[0]).toEqual(entry);
  // the field was renamed under the same caption
  grid.setColumns([column('A', identity === 'title' ? 'new' : 'old'), column('X')]);
  // By 'title' the caption 'new' no longer matches the stored entry, so A counts as new: visible,
  // behind X. By 'label' the entry still matches and A stays hidden.
  expect(grid.getColumns().map(({ title }) => title)).toEqual(columns);
});

test('a width is stored only together with its limits', () => {
  const { stored, face } = settings({});
  const styles = new ColumnStyleSettings('orders', 'u1', face);
  styles.set({ a: { width: 90 }, b: { width: 90, minWidth: 90, maxWidth: 90 } });
  expect(stored['TableColStyleSettingStore:orders_u1:styles']).toEqual({
    b: { width: 90, minWidth: 90, maxWidth: 90 },
  });
  expect(styles.get()).toHaveProperty('b');
});
