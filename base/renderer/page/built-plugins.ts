import { processLog } from '../../core/common/process-log';
import { MENU_PLUGINS_ID } from '../../core/common/vocabulary/menus';
import type { PluginManifest } from '../../host/common/manifest';

/** The build lists the plugins that it made. */
export async function fillManifest(manifest: PluginManifest): Promise<void> {
  try {
    const answer = await fetch('/ob/plugins.json');
    const built = (await answer.json()) as PluginManifest;
    // one script serves both names under which the back office knows its operations
    const operations = built[MENU_PLUGINS_ID.OpManager];
    Object.assign(manifest, built, operations && { [MENU_PLUGINS_ID.ADMIN]: operations });
  } catch (error) {
    processLog.error('[plugins] the list of plugins could not be read', error);
  }
}
