import { formatDate } from '../../core/common/date';

// What the files of an export are called.

/** Titles of panels, by the key that each has in file names. */
export const panelTitleTable: Readonly<Record<string, string>> = {
  ...{ InstrPreview: '指令预览', instru: '今日指令', order: '今日委托', match: '今日成交' },
  ...{ hold_portfolio: '持仓组合仓', hold_all: '持仓总仓', hold_short: '持仓空头仓', fund_hold_all: '持仓' },
  ...{ marginContract: '两融合约', specialContract: '专项合约', specialStockGap: '专项证券缺口' },
  ...{ financing: '融资标的', securities: '融券标的', special: '专项标的', cltrl: '担保品' },
  ...{ BondInfo: '债券信息', FundInfo: 'ETF基金信息', LofFundInfo: 'LOF基金信息' },
  ...{ BuyBackContract: '回购合约', pledgeRepo: '质押库' },
  ...{ all: '未结算协议', mature: '到期协议', premature: '未到期协议', overdue: '过期协议' },
  ...{ IPOInstrPre_DataInfoGridEx: '新股预览', IPOBONDInstrPre_DataInfoGridEx: '新债预览' },
  ...{ IPOInstrDetail_DataInfoGridEx: '申购指令', IPOQueryOrder: '申购委托', IPOQueryChecked: '中签查询' },
  ...{ IssueStockDetail: '即将发行', IssueToBeListed: '发行待上市' },
  ...{ 'stockoption-stockoption-hold-grid': '期权持仓', 'stockoption-stock-hold-grid': '标的持仓' },
  ...{ LimitHold: '持仓限仓', qouta: '额度', riskDegree: '风险度' },
  ...{ excute_assign: '被指派查询', excute_result: '行权结果通知', execute_arrearage: '行权指派欠资欠费' },
  ...{ instrHold_hold_portfolio: '现货持仓组合仓', instrHold_hold_all: '现货持仓总仓' },
  ...{ futuresHold_hold_portfolio: '期货持仓组合仓', futuresHold_hold_all: '期货持仓总仓' },
  ...{ trade_order: '今日委托', onOrder_order: '在途委托' },
  ...{ instance_instru: '实例指令', instance_order: '实例委托', instance_match: '实例成交' },
  ...{ HedgeSubPre: '现货指令预览', HedgeFuturesPre: '期货指令预览' },
  ...{ HedgeSub_instru: '现货今日指令', HedgeFutures_instru: '期货今日指令' },
  ...{ HedgeSub_order: '现货今日委托', HedgeFutures_order: '期货今日委托' },
  ...{ HedgeSub_match: '现货今日成交', HedgeFutures_match: '期货今日成交' },
  ...{ HedgeSub_hold_portfolio: '现货持仓组合仓', HedgeSub_hold_all: '现货持仓总仓' },
  ...{ HedgeFutures_hold_portfolio: '期货持仓组合仓', HedgeFutures_hold_all: '期货持仓总仓' },
  ...{ ETF_MARKET_SHARE: 'ETF市场占比', ATPMarginContract: 'ATP两融合约', HTSMarginContract: 'HTS两融合约' },
  ...{ SecuritiesLendingSaleMoneyStock: '融券资金可买证券', LimitUpTradeMonitor: '今日监控' },
};

const categories: Readonly<Record<string, readonly string[]>> = {
  stk: [
    ...['stk', 'InstrMatchQry', 'MinstrMatchQry', 'FoMatchQry', 'HedgeMatchQryStock', 'InstrOrderQry'],
    ...['MinstrOrderQry', 'FoOrderQry', 'HedgeOrderQryStock', 'InstrHoldQry', 'MinstrHoldQry', 'FoHoldQry'],
    'HedgeHoldQryStock',
  ],
  opt: ['stockOption'],
  fund: ['fundManage_trade', 'fundManagement'],
};

export interface ExportNameParts {
  fromPBTrade?: boolean;
  pageType?: string;
  queryType?: string;
}

/** `menu` is the caption of the menu that the panel stands in. */
export function exportFileName(parts: ExportNameParts, menu: string): string {
  const { fromPBTrade, pageType = '', queryType = '' } = parts;
  if (fromPBTrade) {
    return menu.replace('/', '-') + (Object.hasOwn(panelTitleTable, queryType) ? panelTitleTable[queryType] : '');
  }
  const category = Object.keys(categories).find((name) => categories[name]?.includes(pageType)) ?? 'out_fund';
  return `${category}_${queryType}`;
}

/** So that no export takes the place of an earlier one. A missing name stays missing. */
export function withTime(name: string, now: Date): string {
  return name && `${name}_${formatDate('yyyyMMdd', now)}_${formatDate('hhmmss', now)}`;
}

/** Captions and names of accounts come from outside: they name a file, never a folder. */
export function safeFileName(name: string): string {
  const safe = name.replace(/[\\/:*?"<>|\u0000-\u001f]/g, '-').slice(0, 120);
  return safe.replace(/^\s+|[\s.]+$/g, '') || '导出';
}

/** What spreadsheets take as the name of a sheet. */
export function safeSheetName(name: string): string {
  const safe = name
    .replace(/[\\/:*?[\]]/g, '-')
    .replace(/^'+|'+$/g, '')
    .slice(0, 31);
  return safe.trim() || 'sheet';
}

/** The name, or with a number behind it where another has it already. Case makes no difference. */
export function unlike(name: string, taken: Set<string>, longest = Number.POSITIVE_INFINITY): string {
  for (let count = 1; ; count++) {
    const mark = count > 1 ? `(${count})` : '';
    const tried = name.slice(0, longest - mark.length) + mark;
    if (taken.has(tried.toLowerCase())) continue;
    taken.add(tried.toLowerCase());
    return tried;
  }
}
