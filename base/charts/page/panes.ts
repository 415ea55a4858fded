import { findConf, type IndicatorConf, IndicatorType } from '../common/indicators';
import type { KlineData } from '../common/kline-data';
import type { KlineLayout } from '../common/kline-layout';
import { Pane } from './pane';
import { type Ink, TitleLine } from './surface';

export interface IndicatorKey {
  label: string;
  type: number;
}

export interface PaneOptions {
  /** The user's own settings of indicators. */
  indexConf?: readonly IndicatorConf[] | undefined;
  /** Little room: one pane, and no buttons. */
  isSmall?: boolean | undefined;
  /** No buttons for the settings of indicators. */
  hideIndex?: boolean | undefined;
}

const MOST = 4;
/** Above an area, for its title. */
const TITLE = 21;

/** The indicators of a K-line chart: one over the bars, one that marks them, and those below in panes of their own. */
export class Panes {
  main: Pane | undefined;
  expert: Pane | undefined;
  below: readonly Pane[] = [];
  readonly title: TitleLine;
  private readonly confs: IndicatorConf[];

  constructor(
    private readonly root: HTMLElement,
    private readonly options: PaneOptions,
    private readonly onSettings: (key: IndicatorKey) => void,
  ) {
    this.confs = [...(options.indexConf ?? [])];
    this.title = new TitleLine(root);
  }

  /** Another one takes the place of the one that is there. With `remove` that goes, if it is this one. */
  set(place: 'main' | 'expert', name: string, remove: boolean): void {
    const shown = this[place];
    if (remove !== (shown?.label === name)) return;
    shown?.dispose();
    this[place] = remove ? undefined : this.create(IndicatorType[place], name);
  }

  /** Opens a pane, or closes the one that shows it. Where there is no more room the oldest one goes. */
  toggle(name: string): void {
    const most = this.options.isSmall ? 1 : MOST;
    const isShown = this.below.some(({ label }) => label === name);
    const next = isShown
      ? this.below.filter(({ label }) => label !== name)
      : [...this.below, this.create(IndicatorType.sub, name)].slice(-most);
    for (const pane of this.below) if (!next.includes(pane)) pane.dispose();
    this.below = next;
  }

  get all(): readonly Pane[] {
    return [this.main, this.expert, ...this.below].filter((pane) => pane !== undefined);
  }

  configure({ type, label }: IndicatorKey, values: IndicatorConf): void {
    const isIt = (one: IndicatorKey) => one.type === type && one.label === label;
    const at = this.confs.findIndex(isIt);
    if (at < 0) this.confs.push(values);
    else this.confs[at] = values;
    for (const pane of this.all) if (isIt(pane.conf)) pane.conf = values;
  }

  /** Titles and buttons stand above their areas. */
  place({ price, panes }: KlineLayout): void {
    const width = price.x2 - price.x1;
    this.title.place(price.x1, price.y1 - TITLE, this.options.isSmall ? width : width - 160);
    this.main?.place({ x: price.x2 - 90, y: 6 });
    this.expert?.place({ x: price.x2 - 148, y: 6 });
    for (const [index, pane] of this.below.entries()) {
      const { x1, x2, y1 } = panes[index]!;
      pane.title?.place(x1, y1 - TITLE, width - 20);
      pane.place({ x: x2 - 16, y: y1 - 18 });
    }
  }

  showTitles(data: KlineData, index: number, ink: Ink): void {
    for (const pane of this.below) pane.title?.show(pane.titleParts(data, index, ink));
  }

  private create(type: number, label: string): Pane {
    const { isSmall, hideIndex } = this.options;
    const conf = findConf(this.confs, type, label) ?? { type, label, param: [], line: [] };
    const title = type === IndicatorType.sub ? new TitleLine(this.root) : undefined;
    return new Pane(conf, title, isSmall || hideIndex ? undefined : this.addGear({ label, type }));
  }

  private addGear(key: IndicatorKey): HTMLElement {
    const gear = document.createElement('button');
    gear.className = 'chart-gear';
    gear.title = key.type === IndicatorType.expert ? `${key.label}设置` : '设置';
    gear.tabIndex = -1;
    gear.innerHTML = gearIcon;
    gear.addEventListener('pointerdown', (event) => {
      event.stopPropagation();
      this.onSettings(key);
    });
    this.root.append(gear);
    return gear;
  }
}

const gearIcon =
  '<svg viewBox="0 0 14 14"><circle cx="7" cy="7" r="4"/><circle cx="7" cy="7" r="1.3"/><path d="M7 1v2M7 11v2M1 7h2M11 7h2M2.8 2.8l1.4 1.4M9.8 9.8l1.4 1.4M2.8 11.2l1.4-1.4M9.8 4.2l1.4-1.4"/></svg>';
