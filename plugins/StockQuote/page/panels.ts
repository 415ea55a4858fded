/*
 * Registers the plugin's panels and dialogs with the host, so that others can get them by id. The
 * table `kinds` describes each one, and `offerPanels` turns every entry into a registration.
 * Titles in the table are keys that go through `Lang`, while descriptions are passed as they
 * stand. `StockWatcher` is registered apart from the table.
 */
import { host } from '@ob/renderer';
import { LangUtil } from '@ob/trade';
import type { ComponentType } from 'react';
import { StockIndexMng } from '../indicators/page/stock-index-mng';
import { StockIndexSet } from '../indicators/page/stock-index-set';
import { SynthesisQuote, SynthesisRank } from '../market/page/boards';
import { StockWatcher } from '../market/page/status-line';
import { StockBriefPanel } from '../side/page/stock-brief';
import { StockTickDuel } from '../side/page/stock-tick-duel';
import { StockTickFive } from '../side/page/stock-tick-five';
import { StockTimeSeriesWrap } from '../side/page/time-series-wrap';

// What others can show of quotes: `host.pluginStore.getImpl('StockQuote:StockTickFive')`.

const PANEL = 1;
const DIALOG = 2;
const { Lang } = LangUtil;

/**
 * What is set here reaches the host, partly in another shape: `size` and `title` are converted,
 * `tags` and `desc` pass unchanged.
 */
interface PanelKind {
  /**
   * Others ask for the component by this name after `StockQuote:`, so renaming it breaks their
   * lookup.
   */
  subId: string;
  /** The key of its title. */
  title: string;
  /**
   * Also decides the kind: an entry with a size is registered as a panel, one without as a dialog.
   */
  size?: readonly [width: number, height: number];
  tags?: readonly string[];
  desc?: string;
  // biome-ignore lint/suspicious/noExplicitAny: each has properties of its own
  component: ComponentType<any>;
}

/**
 * The inner spreads only group short fields on one line; no key occurs twice in an entry, so their
 * order does not matter.
 */
const kinds: readonly PanelKind[] = [
  {
    ...{ subId: 'StockTimeSeriesWrap', title: 'TimeSeries', size: [370, 338], tags: ['quote', 'toolbar'] },
    desc: '数据动态更新、支持均价、成交量功能。适用于小空间区域。',
    component: StockTimeSeriesWrap,
  },
  {
    ...{ subId: 'StockTickFive', title: 'StockTickFive', size: [250, 378], tags: ['quote', 'toolbar'] },
    desc: '个股买、卖五档，涨跌停价，数据动态更新。支持右键快速买卖。',
    component: StockTickFive,
  },
  {
    ...{ subId: 'StockTickDuel', title: 'StockTickDuel', size: [250, 338], tags: ['quote', 'toolbar'] },
    desc: '个股、指数成交明细，数据动态更新。支持双击查看全部成交明细。',
    component: StockTickDuel,
  },
  {
    ...{ subId: 'SynthesisQuote', title: 'SynthesisQuote', size: [620, 258] },
    tags: ['quote', 'toolbar', 'noinput', 'nogroup'],
    desc: '大盘指数',
    component: SynthesisQuote,
  },
  {
    ...{ subId: 'SynthesisRank', title: 'SynthesisRank2', size: [700, 146], tags: ['quote'] },
    desc: '综合看盘',
    component: SynthesisRank,
  },
  {
    ...{ subId: 'StockBriefPanel', title: 'StockBriefPanel', size: [250, 290], tags: ['quote', 'toolbar'] },
    component: StockBriefPanel,
  },
  { subId: 'StockIndexSet', title: 'Stock IndexSet', component: StockIndexSet },
  { subId: 'StockIndexMng', title: 'Stock IndexMng', component: StockIndexMng },
];

export function offerPanels(): void {
  const { pluginStore } = host;
  // `size` and `component` are taken out because they are passed on differently; whatever is left
  // in `more` goes to the host as it is, including fields added to the table later.
  for (const { subId, title, size, component, ...more } of kinds) {
    // `[370, 338]` becomes `{ width: 370, height: 338 }`. Without a size this is undefined, and
    // the key is then left out of the registration altogether.
    const defaultSize = size && { width: size[0], height: size[1] };
    const info = { id: 'StockQuote', subId, type: size ? PANEL : DIALOG, title: Lang(title), ...more };
    pluginStore.register({ ...info, ...(defaultSize && { defaultSize }) }, component);
  }
  // Carries its full id instead of a `subId`, and has neither type nor size. Its title is literal
  // text, not a key for `Lang`.
  pluginStore.register({ id: 'StockQuote:StockWatcher', title: '盯盘' }, StockWatcher);
}
