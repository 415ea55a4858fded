/** One plugin of the page, as the build or a download lists it. */
export interface PluginFiles {
  js: string;
  css?: string;
  /** Everything that belongs to it, styles among them. */
  chunkFiles?: readonly string[];
  /** Its own page, for a plugin that runs in a view. */
  index?: string;
  /** A stylesheet for each skin. */
  skin?: Readonly<Record<string, string>>;
}

/** By plugin name. It may grow while the page lives: downloaded plugins are added when they were checked. */
export type PluginManifest = Record<string, PluginFiles>;

export function filesOf(manifest: PluginManifest, id: string): PluginFiles | undefined {
  return Object.hasOwn(manifest, id) ? manifest[id] : undefined;
}
