import {
  BusinessType,
  CoProgressStatus,
  codesFilter,
  Dict,
  PBDicts as F,
  FoProgressStatus,
  FoProgressStatusToCn,
  FundTradeStateCn,
  fundDicts,
  getFundStkTypeStr,
  type ListFilter,
  marketType,
  messageLevelOf,
  messageTypeOf,
  oneFilter,
  type SecurityKind,
  securityFilters,
  shareHolderCardType,
  shareHolderCardTypeName,
  stkType_const,
  stockFilter,
  type TradeRow,
  textFilter,
  textOf,
} from '@ob/trade';
import type { FilterHost } from './host';
import { labels, optionsOf } from './instructions';

const etfs = [stkType_const.etf, stkType_const.zqetf, stkType_const.hjetf];

export const tradeSecurityFilters = {
  ...securityFilters,
  fundInfoStock: stockFilter('fundInfoStock', { code: 'etfcode0', market: 'market', from: { stockType: etfs } }),
  lofFundInfoStock: stockFilter('lofFundInfoStock', { code: 'stkcode', market: 'market' }),
  securitiesLendingStock: stockFilter('securitiesLendingStock', { code: 'stock_code' }),
} satisfies Record<string, ListFilter>;

const text = (field: string, name: string, placeholder: string, row: string, passesWithout = false) =>
  textFilter({ field, name, placeholder, passesWithout, isShown: passesWithout, of: (own) => [own[row]] });

export const textFilters = {
  basketInputName: text('basketInputName', '篮子名称', '篮子名称查找', F.FN_BASTKETNAME),
  schemeInputName: textFilter({
    ...{ field: 'schemeInputName', name: '组合', placeholder: '组合编号/名称查找' },
    of: (row) => [row[F.FN_SCHEMENAME] || '无组合', row[F.FN_SCHEMEID] || '0'],
  }),
  monitorScheme: textFilter({
    ...{ field: 'monitorSchemeName', name: '组合', placeholder: '组合编号/名称查找', isShown: true },
    of: (row) =>
      [F.FN_EX_STOCK_SCHEME_NAME, F.FN_EX_STOCK_SCHEME_ID, F.FN_EX_FT_SCHEME_NAME, F.FN_EX_FT_SCHEME_ID].map(
        (name) => row[name],
      ),
  }),
  oppoTraderId: text('oppoTraderId', '对手交易员', '对手交易员代码', F.FN_REPUR_FUNDACCT_RIVAL),
  fileGroupName: text('fileGroupName', '文件组合名称', '名称查找', F.FN_LOCAL_GROUP_NAME),
  noticeRemark: text('noticeRemark', '消息备注', '消息备注查找', F.FN_NOTICE_REMARK, true),
  designatedConstractNo: text('designatedConstractNo', '合约编号', '合约编号搜索', F.FN_CONTRACT_SNO, true),
} satisfies Record<string, ListFilter>;

const ALL_STATES = '全部状态';
const markets = optionsOf([marketType.sz, marketType.sh], Dict.marketToCn);
type Names = Readonly<Record<string, string>>;

/** By the caption of the row's code. */
function captionFilter(
  index: string,
  value: string,
  spec: { name: string; first: string; names: Names; code(row: TradeRow): unknown; order?: readonly string[] },
) {
  const { name, first, names, code, order = Object.keys(names) } = spec;
  return oneFilter({
    ...{ index, value, name },
    options: () =>
      labels(
        first,
        order.map((one) => names[one]),
      ),
    passes: (row, label) => names[textOf(code(row))] === label,
  });
}

const strategies: Names = { 20201123000005: '策略１', 20201123000004: '策略２' };

const kinds = (names: Readonly<Record<string, SecurityKind>>, first: string) => [
  { label: first },
  ...Object.entries(names).map(([label, value]) => ({ label, value })),
];
const kindOf = (row: TradeRow) =>
  getFundStkTypeStr(textOf(row[F.FN_STKTYPE]), textOf(row[F.FN_MARKET]), textOf(row[F.FN_STKCODE]));
const isOfKind = (row: TradeRow, kind: unknown) => kindOf(row) === kind;

export function otherFilters(host: FilterHost, tradeType: string) {
  const market = (index: string) =>
    codesFilter({
      ...{ index, name: '市场', all: '全部市场', isShown: true, field: F.FN_MARKET, options: () => markets },
    });
  const cp = CoProgressStatus;
  const conditionStates = [
    ...[cp.created, cp.started, cp.running, cp.stoping, cp.stoped, cp.deleting, cp.expired],
    ...[cp.ended, cp.done, cp.invalid, cp.abnormal_stoped],
  ];
  return {
    fundMarket: market('fundMarketIndex'),
    multiHolderCardMarket: market('multiHolderCardMarketIndex'),
    atpMarket: oneFilter({
      ...{ index: 'atpMarketIndex', value: 'atpMarketIndex', name: '市场', isShown: true, keepsValue: true },
      options: () => [{ label: '全部市场', value: '-1' }, ...markets],
      passes: (row, code) => row[F.FN_MARKET] === code,
    }),
    bondMarket: oneFilter({
      ...{ index: 'bondMarketIndex', value: 'bondMarket', name: '市场', isShown: true },
      options: () => [
        { label: '全部市场' },
        ...optionsOf([marketType.sz, marketType.sh, marketType.NT], Dict.btMarketToCn as Names),
      ],
      passes: (row, code) => textOf(row[F.FN_MARKET]) === code,
    }),
    shareHolderCardType: codesFilter({
      ...{ index: 'shareHolderCardTypeIndex', name: '股东卡类型', all: '全部类型', isShown: true },
      options: () => optionsOf(Object.values(shareHolderCardType), shareHolderCardTypeName),
      field: F.FN_EX_ACCOUNTTYPE,
    }),
    fundTradestate: codesFilter({
      ...{ index: 'fundTradestateIndex', name: '申赎状态', all: ALL_STATES, isShown: true, field: 'tradestate' },
      options: () => Object.entries(FundTradeStateCn).map(([value, { text }]) => ({ value, label: text })),
    }),
    lofFundStatus: codesFilter({
      ...{ index: 'lofFundStatusIndex', name: '基金状态', all: ALL_STATES, isShown: true },
      ...{ options: () => host.dict(fundDicts.lofStates), field: F.FN_OFCODE_STATUS },
    }),
    stkType: oneFilter({
      ...{ index: 'stkTypeIndex', value: 'stkType', name: '证券类别' },
      options: () => kinds({ A股: 'A股', 场内基金: '基金', 债券: '债券', 港股: '港股' }, '全部证券类别'),
      passes: isOfKind,
    }),
    stkTypeSelect: oneFilter({
      ...{ index: 'selectedStkTypeIdx', value: 'selectedStkType', name: '证券类型' },
      options: () =>
        kinds(
          { A股: 'A股', 港股: '港股', 基金: '基金', 期货: '期货', 债券: '债券', 期权: '期权', 其他: '其他' },
          '全部证券类型',
        ),
      passes: isOfKind,
    }),
    bondType: captionFilter('bondTypeIndex', 'bondType', {
      ...{ name: '债券类型', first: '全部债券类型', names: Dict.bondType as Names, code: (row) => row[F.FN_BONDTYPE] },
    }),
    noticeType: captionFilter('noticeTypeIndex', 'noticeType', {
      ...{ name: '消息类型', first: '全部消息', names: Dict.notice_type as Names, code: messageTypeOf },
    }),
    noticeLevel: captionFilter('noticeLevelIndex', 'noticeLevel', {
      ...{ name: '消息级别', first: ALL_STATES, names: Dict.notice_level as Names, code: messageLevelOf },
    }),
    logLevel: captionFilter('logLevelIndex', 'logLevel', {
      ...{ name: '日志级别', first: '全部级别', names: Dict.log_level as Names, code: (row) => row['log_level'] },
    }),
    strategy: captionFilter('strategyIndex', 'strategy', {
      ...{ name: '策略', first: '全部策略', names: strategies, code: (row) => row['strategy_sno'] },
      order: ['20201123000005', '20201123000004'],
    }),
    conditionOrderInstrType: {
      ...captionFilter('conditionInstrSubTypeIndex', 'conditionOrderInstrType', {
        ...{ name: '条件单类型', first: '全部类型', names: Dict.conditionInstrType as Names },
        code: (row) => row[F.FN_CO_INSTR_TYPE],
      }),
      isShown: true,
    },
    foProgressStatus: oneFilter({
      ...{ index: 'foProgressStatusIndex', value: 'foProgressStatusIndex', name: '处理状态', keepsValue: true },
      options: () => [
        { label: '全部', value: 0 },
        ...optionsOf(Object.values(FoProgressStatus), FoProgressStatusToCn as unknown as Names),
      ],
      passes: (row, state) => textOf(row[F.FN_EX_FO_FILE_PROGRESSSTATUS]) === state,
    }),
    conditionOrderStatus: oneFilter({
      ...{ index: 'conditionOrderStatusIndex', value: 'conditionOrderStatusIndex', name: '任务状态', isShown: true },
      keepsValue: true,
      options: () => [
        { label: tradeType === BusinessType.limitUpTrade ? '全部任务状态' : ALL_STATES, value: 0 },
        ...optionsOf(conditionStates, Dict.CoProgressStatusToCn as Names),
      ],
      passes: (row, state) => textOf(row[F.FN_CO_STRATEGY_STATUS]) === state,
    }),
  } satisfies Record<string, ListFilter>;
}
