import {
  accountOption,
  type Condition,
  Dict,
  PBDicts as F,
  getInstrKeyID,
  instrCellClass,
  instrColumnsWithAlgo,
  instrGroupSums,
  instrGroupValues,
  instrValues,
  isPartOfBasket,
  joined,
  type ListAction,
  type ListDescription,
  matchQuery,
  orderQuery,
  type QueryHost,
  type QueryOptions,
  type RecordKind,
  type SearchItem,
  sortableColumnsOf,
  type TradeRow,
  tableSource,
  textOf,
} from '@ob/trade';

// What the user's ETF arbitrage has come to today: instructions, their orders and trades. Records of it name their ETF.

export interface DayHost extends QueryHost {
  uid(): unknown;
}

const { FN_DIRECTOPERID, FN_DISTRIBUTEOPERID, FN_ORDEROPERID } = F;

/** He has placed it, passed it on or sent it to the exchange. */
export function isOwnRecord(uid: unknown): (row: TradeRow) => boolean {
  const own = textOf(uid);
  const fields = [FN_DIRECTOPERID, FN_DISTRIBUTEOPERID, FN_ORDEROPERID];
  return (row) => fields.some((field) => textOf(row[field]) === own);
}

/** Derivatives have windows of their own. */
const ofArbitrage: Condition = {
  text: `${F.FN_ETFCODE} IS NOT NULL AND ${F.FN_EX_IS_STOCKOPTION_TYPE} == 0`,
  params: [],
};

const statuses: Partial<
  Record<RecordKind, readonly [field: string, label: string, names: Readonly<Record<string, string>>]>
> = {
  instr: [F.FN_EX_INSTRSTATUS, '指令状态', Dict.ex_instr_status_cn],
  order: [F.FN_ORDERSTATUS, '委托状态', Dict.order_status],
  match: [F.FN_MATCHTYPE, '成交类型', Dict.match_type],
};

function searchList(kind: RecordKind, host: DayHost): readonly SearchItem[] {
  const [key, label, names] = statuses[kind]!;
  // several codes may be called the same
  const combineValue: Record<string, string[]> = {};
  for (const [code, text] of Object.entries(names)) combineValue[text] = [...(combineValue[text] ?? []), code];
  const options = Object.keys(combineValue).map((text) => ({ value: text, label: text }));
  return [
    {
      ...{ key: F.FN_PROJECTID, label: '产品/账户', type: 'select', defaultShow: false },
      config: {
        ...{ isMulti: true, mulTitle: '全部账户' },
        // the user is given others, and some are taken from him
        get options() {
          return host.accounts().map(accountOption);
        },
      },
    },
    { key: 'stock', label: '证券代码/名称', type: 'stockInput' },
    {
      key,
      label,
      type: 'select',
      defaultShow: false,
      config: { isMulti: true, mulTitle: `全部${label}`, options, combineValue },
    },
  ];
}

const hidden = (title: string) => ({ title, hide: true });
const columns = sortableColumnsOf(
  [instrColumnsWithAlgo],
  [
    { title: F.FN_DIRECTTIME_S, label: '下达时间', width: 84, minWidth: 84 },
    { title: F.FN_INSTRSNO_S, label: '编号', width: 84, minWidth: 70, sortMapping: F.FN_INSTRSNO },
    { title: F.FN_FUNDNAME_PROJECTNAME, width: 172, minWidth: 90 },
    { title: F.FN_STKCODE, width: 70, minWidth: 58 },
    { title: F.FN_STKNAME, width: 96, minWidth: 88 },
    { title: F.FN_BSFLAG_S, label: '方向', width: 72, minWidth: 68 },
    { title: F.FN_INSTRPRICE, dataType: 'price', dataTypeParam: undefined, label: '价格', width: 78, minWidth: 56 },
    ...[F.FN_INSTRQTY, F.FN_MATCHQTY].map((title) => ({ title, width: 84, minWidth: 64 })),
    { title: F.FN_EX_EXEC_PROCESS, label: '执行进度', width: 140, minWidth: 104 },
    { title: F.FN_MATCHQTY_INSTRQTY, label: '成交进度', width: 120, minWidth: 68, isProgress: true },
    { title: F.FN_EX_INSTRSTATUS_S, label: '状态', width: 80, minWidth: 68 },
    { title: F.FN_OPER, label: '明细', width: 46, minWidth: 44, isDrawn: true },
    { title: F.FN_REMARK, width: 96, minWidth: 44 },
    ...[F.FN_EX_SOURCE, F.FN_EX_PRICEMODE_S, F.FN_EX_PRICETYPE_S, F.FN_INSTRAMT, F.FN_ORDERQTY].map(hidden),
    ...[F.FN_AVG_MATCHPRIVE, F.FN_MATCHAMT, F.FN_EX_TRADE_MARKET, F.FN_EX_ALGOSTATUS_S, F.FN_EX_FLOWTYPE_S].map(hidden),
    ...[F.FN_EX_CURRENT_INSTROPERTYPE_S, F.FN_EX_FLOWPOINT_S, F.FN_EX_CURRENT_PROCESSOR].map(hidden),
  ],
  // a basket of hundreds begins folded
).map((column) => ({ ...column, isAllExpand: false }));
const newestFirst = [F.FN_DIRECTTIME, F.FN_INSTRSNO].map((columnName) => ({ columnName, order: 'DESC' as const }));

/** A basket stands as one row over its instructions, so that all of them have to be there. */
export function todaysInstructions(host: DayHost, actions: readonly ListAction[]): ListDescription {
  const own: Condition = { text: '(directoperid == ? OR isCurrentOper == 1)', params: [textOf(host.uid())] };
  return {
    name: 'instr.query.etf_arbitrage',
    source: tableSource({
      ...{ kind: 'instr', tables: host.tables, clock: host.clock, defaultOrderBy: newestFirst, isWhole: true },
      ...(host.news && { news: host.news }),
      condition: joined([ofArbitrage, own], ' AND '),
      ...(host.onWritten && { onWritten: (listener: () => void) => host.onWritten!('instr', listener) }),
    }),
    columns,
    values: { ...instrValues(host), [F.FN_OPER]: () => '' },
    cellClass: instrCellClass,
    filters: [],
    searchList: searchList('instr', host),
    sort: [F.FN_DIRECTTIME_S, F.FN_INSTRSNO_S].map((sortKey) => ({ sortKey, asc: false })),
    group: (row) => ({ group: isPartOfBasket(row), id: getInstrKeyID(row) }),
    groupValues: instrGroupValues(host),
    sums: Object.fromEntries(instrGroupSums.map((field) => [field, (row: TradeRow) => row[field]])),
    actions,
    empty: '今天还没有套利指令',
    exportName: '今日指令',
  };
}

function optionsOf(kind: 'order' | 'match', host: DayHost): QueryOptions {
  return { name: `${kind}.query.etf_arbitrage`, condition: ofArbitrage, searchList: searchList(kind, host) };
}

export function todaysOrders(host: DayHost): ListDescription {
  const list = orderQuery(host, 'default', optionsOf('order', host));
  const isOwn = isOwnRecord(host.uid());
  return { ...list, accepts: (row) => isOwn(row) && list.accepts!(row) };
}

export function todaysMatches(host: DayHost): ListDescription {
  return { ...matchQuery(host, 'default', optionsOf('match', host)), accepts: isOwnRecord(host.uid()) };
}
