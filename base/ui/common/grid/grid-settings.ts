import { ColumnSettings, ColumnStyleSettings, type SettingsFace } from './column-settings';

// Where the grids of this program keep their columns. Until a page connects them, they last as long as the page.

const memory = new Map<string, unknown>();
const inMemory: SettingsFace = { get: (key) => memory.get(key), set: (key, value) => void memory.set(key, value) };
let connected = { face: inMemory, userId: () => '' };

const byType = new Map<string, ColumnSettings>();
const current: SettingsFace = {
  get: (key) => connected.face.get(key),
  set: (key, value) => connected.face.set(key, value),
};

/** The user's private entries of the namespace "PBTable", and who that is. */
export function connectGridSettings(face: SettingsFace, userId: () => string): void {
  connected = { face, userId };
}

/** The one settings object of a grid type. */
export function columnSettings(gridType: string): ColumnSettings {
  const settings = byType.get(gridType) ?? new ColumnSettings(gridType, current);
  byType.set(gridType, settings);
  return settings;
}

export function columnStyles(gridId: string, userId = connected.userId()): ColumnStyleSettings {
  return new ColumnStyleSettings(gridId, userId, current);
}
