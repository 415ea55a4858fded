import type { ContentsId } from '../../../shell/common/types';
import { processLog } from '../../core/common/process-log';
import type { Bounds, ViewIds, ViewManager, ViewOptions } from './view-manager';

type BizId = string | number;

/** Below the tabs, beside the plugin bar and above the status bar. */
export const pluginBounds: Bounds = { x: 53, y: 62, bottom: 28, right: 0 };

/** The views that one component of the page shows, each for one business id, some of them loaded ahead of use. */
export class ViewGroup {
  private readonly views = new Map<BizId, Promise<ViewIds>>();

  constructor(
    private readonly manager: ViewManager,
    private readonly bounds: () => Bounds = () => pluginBounds,
  ) {}

  async createView(options: ViewOptions, active = true, inAdvance = false): Promise<ViewIds> {
    const { bizId } = options;
    if (!bizId) {
      processLog.error('[createView]id 或 options.bizId 不能都为空');
      return { viewId: 0, webContentsId: 0 };
    }
    const isWaiting = this.manager.find(undefined, bizId)?.isPreload === true;
    const creating = this.manager.create(
      { getBounds: this.bounds, ...options, active: active && !inAdvance },
      false,
      !inAdvance && isWaiting,
    );
    this.views.set(bizId, creating);
    const ids = await creating;
    const view = this.manager.find(ids.viewId);
    if (!inAdvance || !view) return ids;
    processLog.info('[ViewManager][createView] set preloaded', bizId);
    view.isPreload = true;
    return ids;
  }

  /** `force`: also one that was hidden. */
  async showView(bizId: BizId, force = true, bounds?: Bounds): Promise<boolean> {
    const viewId = await this.idOf(bizId);
    if (!viewId) return false;
    if (force) this.manager.setStatus('show', viewId);
    if (this.manager.find(viewId)?.vmc.status !== 'show') return false;
    return this.manager.show(viewId, { bounds });
  }

  async hideView(bizId: BizId | 'ALL', pause = false): Promise<void> {
    for (const id of this.chosen(bizId)) {
      const viewId = await this.idOf(id);
      if (viewId) await this.manager.hide(viewId, pause);
    }
  }

  async removeView(bizId: BizId | 'ALL'): Promise<void> {
    for (const id of this.chosen(bizId)) {
      const viewId = await this.idOf(id);
      this.views.delete(id);
      if (viewId) this.manager.remove(viewId);
    }
  }

  /** Lets a view begin that was loaded ahead of use. */
  async readyView(bizId: BizId): Promise<void> {
    const viewId = await this.idOf(bizId);
    if (viewId) await this.manager.ready(viewId);
    else processLog.warn('[ViewManager][readyView]找不到viewId', bizId);
  }

  findView(bizId: BizId) {
    return this.views.has(bizId) ? this.manager.find(undefined, bizId) : undefined;
  }

  findByMenu(menuId: number | string) {
    return [...this.views.keys()].map((id) => this.findView(id)).find((view) => view?.options.menuId === menuId);
  }

  postMessage(message: { topic: string; payload?: unknown }, bizId?: BizId): void {
    for (const id of this.chosen(bizId ?? 'ALL')) this.findView(id)?.vmc.postMessage(message);
  }

  /** Hides all, and they stay hidden until `start`. */
  pause(): Promise<void> {
    return this.hideView('ALL', true);
  }

  start(): void {
    for (const id of this.views.keys()) this.manager.setStatus('show', undefined, id);
  }

  private chosen(bizId: BizId | 'ALL'): BizId[] {
    return bizId === 'ALL' ? [...this.views.keys()] : [bizId];
  }

  /** Nothing for a view that could not be made: who asked for it was told, and the others are to be reached. */
  private async idOf(bizId: BizId): Promise<ContentsId | undefined> {
    const ids = await this.views.get(bizId)?.catch(() => undefined);
    return ids?.viewId || undefined;
  }
}
