import type { SettingsFace } from '../grid/column-settings';

// Where screens keep how their user has arranged them: the sizes of panes, the tab that was open. Until a page connects
// it, that lasts as long as the page.

const memory = new Map<string, unknown>();
let connected: SettingsFace = { get: (key) => memory.get(key), set: (key, value) => void memory.set(key, value) };

export function connectSavedLooks(face: SettingsFace): void {
  connected = face;
}

export const savedLooks: SettingsFace = {
  get: (key) => connected.get(key),
  set: (key, value) => connected.set(key, value),
};
