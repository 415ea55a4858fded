import type { Disposable } from '../../../core/common/lifecycle';
import { isTextField, type LayerId, shortcutUtil } from '../../../core/page/shortcuts';
import type { UserLines } from '../../common/drawing/user-lines';

/**
 * While the user has a tool in his hand or has chosen a line, Escape and Delete are for that, whatever else they do on the
 * page. Of several charts it is the one that he used last, as long as he sees it.
 */
export class LineKeys implements Disposable {
  private region: LayerId | undefined;

  constructor(
    private readonly lines: UserLines,
    private readonly chart: HTMLElement,
  ) {}

  take(): void {
    if (!this.lines.hasKeys) return;
    this.region ??= this.bind();
    shortcutUtil.setRegion(this.region);
  }

  dispose(): void {
    if (this.region !== undefined) shortcutUtil.removeRegion(this.region);
  }

  private bind(): LayerId {
    const { lines, chart } = this;
    const layer = shortcutUtil.createRegion();
    for (const [key, press] of Object.entries({ esc: () => lines.keyDownEsc(), del: () => lines.keyDownDel() })) {
      const accepts = ({ target }: { target?: EventTarget | null }) => lines.hasKeys && !isTextField(target);
      shortcutUtil.bind({ key, layer, disBubble: true, panel: () => chart, accepts }, press);
    }
    return layer;
  }
}
