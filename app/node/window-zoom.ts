import type { ConfigMirror } from '../../shared/common/mirror';
import { basicZoomKey, layoutRatioKey } from '../../shared/common/procedures';
import type { BrowserViewManager } from './view-manager';

/** The user chooses how large the main window's page is drawn. The views over it follow. */
export function followZoom(config: ConfigMirror, views: BrowserViewManager): void {
  const follow = () => {
    views.zoomFactor = sizeOf(config.get(layoutRatioKey)) * sizeOf(config.get(basicZoomKey));
    views.zoom();
  };
  follow();
  config.onChange(({ key }) => {
    if (key === layoutRatioKey || key === basicZoomKey) follow();
  });
  config.onClear(follow);
}

function sizeOf(setting: unknown): number {
  const size = Number(setting);
  return size > 0 && Number.isFinite(size) ? size : 1;
}
