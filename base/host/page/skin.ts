/*
 * Keeps the page's skin as the `data-theme` of the root element, and answers from there which
 * colours and plugin styles belong to it. Plugins already dressed and palettes already read are
 * remembered for as long as the page lives.
 */
import { type PaletteColor, paletteColors } from '../common/colors';
import { filesOf, type PluginManifest } from '../common/manifest';
import { addStyle } from './plugin-scripts';

export type SkinName = 'dark' | 'light' | (string & {});

const dressed = new Set<string>();
const palettes = new Map<string, Record<PaletteColor, string>>();

export function setSkin(name: SkinName): void {
  document.documentElement.dataset['theme'] = name;
}

export function getMSkinName(): SkinName {
  return document.documentElement.dataset['theme'] ?? 'dark';
}

/** Once a plugin, whatever skin comes later: its own colours follow the page's. */
export function loadPluginSkin(manifest: PluginManifest, plugin: string, skin = getMSkinName()): void {
  const url = filesOf(manifest, plugin)?.skin?.[skin];
  // A plugin without a style for this skin isn't marked, so a later call under another skin can
  // still add one.
  if (!url || dressed.has(plugin)) return;
  dressed.add(plugin);
  addStyle(url);
}

/** The skin's colours by name, for what is drawn without styles. */
export function getColors(): Readonly<Record<PaletteColor, string>> {
  const skin = getMSkinName();
  const known = palettes.get(skin);
  // The first call under a skin fixes its palette, so the skin's styles must apply by then.
  if (known) return known;
  const style = getComputedStyle(document.documentElement);
  const colors = Object.entries(paletteColors).map(([name, color]) => {
    const value = style.getPropertyValue(`--tm-${color}`).trim();
    return [name, name === 'border' ? `color-mix(in srgb, ${value} 20%, transparent)` : value];
  });
  const palette = Object.fromEntries(colors) as Record<PaletteColor, string>;
  palettes.set(skin, palette);
  return palette;
}

/** The colour that is seen behind an element. */
export function realBackgroundColor(element: Element | null): string {
  const none = 'rgba(0, 0, 0, 0)';
  // Stops at the first ancestor that isn't fully transparent; a half-transparent colour is
  // returned as it is, not blended.
  for (let one = element; one; one = one.parentElement) {
    const color = getComputedStyle(one).backgroundColor;
    if (color !== none && color !== 'transparent') return color;
  }
  return none;
}
