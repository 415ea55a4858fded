import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

/** A browser's offers that a terminal has no use for. */
const preferences = {
  credentials_enable_service: false,
  credentials_enable_autosignin: false,
  profile: { password_manager_enabled: false, password_manager_leak_detection: false },
  autofill: { profile_enabled: false, credit_card_enabled: false },
  translate: { enabled: false },
  search: { suggest_enabled: false },
};

/**
 * Before Chromium starts, which reads the file once and writes it back. The first window opens where Chromium remembers
 * one of its address; flags for that would hold for all later windows too.
 */
export function prepareProfile(folder: string, url: string, { x = 10, y = 10, width, height }: Place): void {
  const path = join(folder, 'Default', 'Preferences');
  const stored = read(path);
  const { hostname, pathname } = new URL(url);
  const window = { left: x, top: y, right: x + width, bottom: y + height, maximized: false };
  const next = { ...preferences, browser: { app_window_placement: { [`${hostname}_${pathname}`]: window } } };
  for (const [name, value] of Object.entries(next)) {
    stored[name] = typeof value === 'object' ? { ...Object(stored[name]), ...value } : value;
  }
  mkdirSync(join(folder, 'Default'), { recursive: true });
  writeFileSync(path, JSON.stringify(stored));
}

export interface Place {
  x?: number | undefined;
  y?: number | undefined;
  width: number;
  height: number;
}

/** What systems draw around a window: the bar above it is half of that, so that there is as much below. */
const FRAME = { width: 16, height: 64 };

/** In the middle of the screen, unless it was told where, and never larger than that. */
export function placeOn(screen: { width: number; height: number } | undefined, { x, y, ...size }: Place): Place {
  if (!screen) return { x, y, width: size.width, height: size.height };
  const width = Math.min(size.width, screen.width - FRAME.width);
  const height = Math.min(size.height, screen.height - FRAME.height);
  return {
    x: x ?? Math.round((screen.width - width) / 2),
    y: y ?? Math.round((screen.height - height) / 2),
    ...{ width, height },
  };
}

function read(path: string): Record<string, unknown> {
  try {
    return Object(JSON.parse(readFileSync(path, 'utf8')));
  } catch {
    // the first start, or a broken file, which Chromium would drop too
    return {};
  }
}
