import { processLog } from '../common/process-log';

// Which button a user pressed, and where: what support reads first when somebody asks how an order came about.

/** The parts of an element that are read here. */
export type ClickTarget = Pick<Element, 'tagName' | 'textContent' | 'closest'> & {
  readonly parentElement: Pick<Element, 'tagName'> | null;
};

/** What the main window shows at the moment. */
export interface ClickPlace {
  pluginId: string;
  menu: string;
  thirdMenu: string;
}

const areas = ['tradeRecord', 'fundCom', 'Popup', 'Modal'];

const multiT0Pages: Readonly<Record<string, string>> = {
  t0: '多券T0',
  MultiInstr: '多券交易',
  tOSecurityPool: '券池管理',
  t0TraderManage: '交易员管理',
  t0HistoryQuery: '多券T0查询',
};

const pages: Readonly<Record<string, string>> = {
  MarketAlgoOverview: '市场算法绩效概览',
  PersonalAlgoOverview: '账户算法绩效展示',
  PersonalAlgoHistory: '母单绩效详情',
  MarketT0AlgoOverview: '市场T0绩效概览',
  t0WorkAnalysis: 'T0任务绩效分析',
  T0GirdTrade: '网格交易',
  T0GirdQuery: '网格交易查询',
  t0: '策略T0',
  t0WorkQuery: 'T0任务绩效分析',
  tOWorkAnalysis: '策略T0',
};

/** Logs a click on a button. A plugin's own page is known by its address, everything else by the menu it was opened from. */
export function logButtonClick(target: ClickTarget, place: ClickPlace | { pageUrl: string }): void {
  const text = target.textContent?.trim();
  if (!text || ![target, target.parentElement].some((element) => element?.tagName === 'BUTTON')) return;
  const area = areas.find((name) => target.closest(`.${name}`)) ?? '';
  const isPage = 'pageUrl' in place;
  const from = isPage ? [pageNameOf(place.pageUrl)] : [place.pluginId, place.menu, place.thirdMenu];
  const path = [...from, area, text].filter(Boolean).join('-');
  processLog.info(`[btnclick]${isPage ? '[ob-plugins]' : ''} ${path}`);
}

/** The page of a plugin by the first part of its address behind "#". */
export function pageNameOf(url: string): string {
  if (url.includes('ETFArbitrage')) return 'ETF自助套利';
  const [segment = ''] = url.replace(/^[^#]*#?\/?/, '').split(/[/?]/);
  return (url.includes('t0MultiTrade') ? multiT0Pages : pages)[segment] ?? segment;
}
