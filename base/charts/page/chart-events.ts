import type { Disposable } from '../../core/common/lifecycle';
import { EventBus } from '../../host/common/event-bus';
import type { LineEvents } from '../common/drawing/user-lines';
import type { HistoryRequest, OverlayStock } from '../common/kline-data';
import type { KlineBar } from '../common/records';
import type { IndicatorKey } from './panes';

/** The bar or point under the cross line, and where it is in the window. */
export interface CrossPlace {
  x: number;
  y: number;
  /** The close before. */
  closeprice: number;
}

export interface Section {
  /** The mouse button it was drawn with. */
  which: number;
  section_data: readonly KlineBar[];
  begin_index: number;
  end_index: number;
}

/** What charts tell whoever shows them. */
export interface ChartEventMap extends LineEvents {
  cross_open: undefined;
  cross_move: CrossPlace & { time: string };
  cross_close: undefined;
  /** A section of bars was drawn with another button than the left one. */
  section: Section;
  /** The settings of an indicator are asked for. */
  indexset: IndicatorKey;
  overlayset: undefined;
  deloverlay: OverlayStock;
  /** Older bars are wanted: `requestHistory` fetches them. */
  reqdata: HistoryRequest;
  /** They are not wanted any more. */
  killreq: undefined;
  contextmenu: MouseEvent;
  showdrawlinetool: undefined;
}

export class ChartEvents {
  private readonly bus = new EventBus();

  on<Name extends keyof ChartEventMap>(name: Name, listener: (value: ChartEventMap[Name]) => void): Disposable {
    return this.bus.addEventListener(name, listener);
  }

  protected emit<Name extends keyof ChartEventMap>(
    name: Name,
    ...[value]: ChartEventMap[Name] extends undefined ? [] : [ChartEventMap[Name]]
  ): void {
    this.bus.emit(name, value);
  }
}
