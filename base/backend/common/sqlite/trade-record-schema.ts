// The tables of the trade records that the firm pushes. A record travels whole, as JSON text in `data_value`; only what
// panels filter and sort by is a column. Columns named "is…", "FN_EX_…" and `ratio` are worked out before the write.

export interface Column {
  /**
   * An SQL column name that matches the record's own field, except for `kid` and the worked-out
   * columns.
   */
  name: string;
  /**
   * For `kid` this holds `PRIMARY KEY`, a constraint and not a type, so code that reads it as a
   * type must allow for that.
   */
  type: string;
  /** Follows the type in the column's definition. */
  suffix?: string;
  /**
   * Set from the word `index` in the definitions below. It stays undefined on `kid`, for which
   * SQLite keeps an index anyway because it is the primary key.
   */
  isIndex?: boolean;
}

/**
 * A record's JSON text is in one of two places: in `twin` where there is one, otherwise in a
 * `data_value` column among `columns`. Code that reads or writes whole records has to look at
 * `twin` first.
 */
export interface RecordTable {
  name: string;
  /**
   * Begins with `kid`. A twin begins with it too, so the two rows of one record can be matched by
   * their key.
   */
  columns: Column[];
  /** Holds the whole records where the searchable columns have a table of their own. */
  twin?: { name: string; columns: Column[] };
}

/**
 * The choice decides how SQLite compares values. A NUMERIC column turns the text '10' into a
 * number, which sorts after 9, while as TEXT it would sort before '9'. Codes with leading zeros
 * need TEXT: '000001' would become 1 in a NUMERIC column.
 */
type ColumnType = 'TEXT' | 'NUMERIC' | 'INTEGER';
/**
 * Type and mark are parted by exactly one space, which `columnList` splits at. The template type
 * makes the compiler refuse any other spelling, such as 'TEXT idx'.
 */
type Columns = Record<string, ColumnType | `${ColumnType} index`>;

/** Searchable columns after `kid`, in the order of the table. */
const splitKinds = {
  order: {
    instr_bsflag: 'TEXT',
    ordersno: 'NUMERIC index',
    projectid: 'NUMERIC index',
    ordertime: 'NUMERIC index',
    stkcode: 'TEXT index',
    stkname: 'TEXT',
    bsflag: 'TEXT',
    orderprice: 'NUMERIC index',
    orderqty: 'NUMERIC index',
    ratio: 'NUMERIC index',
    matchqty: 'NUMERIC index',
    cancelqty: 'NUMERIC index',
    orderstatus: 'TEXT index',
    orderamt: 'NUMERIC',
    orderfrozen_bal: 'NUMERIC',
    matchamt: 'NUMERIC',
    hs_clearamt: 'NUMERIC',
    hs_clearfee: 'NUMERIC',
    accrued_intr: 'NUMERIC',
    remark: 'TEXT',
    ext_ordertime: 'NUMERIC index',
    orderlocalid: 'NUMERIC',
    instrsno: 'NUMERIC index',
    instrtype: 'TEXT',
    instrsource: 'TEXT',
    market: 'TEXT',
    etfcode: 'TEXT',
    isAgreementTradeType: 'INTEGER',
    isRepurchaseAgreement: 'INTEGER',
    isStockoptionType: 'INTEGER',
    isPreferredStockassign: 'INTEGER',
    isCW: 'INTEGER',
    isQuoteRepoType: 'INTEGER',
  },
  match: {
    matchsno: 'NUMERIC index',
    projectid: 'NUMERIC index',
    instr_bsflag: 'TEXT',
    matchtime: 'NUMERIC index',
    stkcode: 'TEXT index',
    stkname: 'TEXT',
    bsflag: 'TEXT',
    matchprice: 'NUMERIC index',
    matchqty: 'NUMERIC index',
    matchamt: 'NUMERIC',
    matchtype: 'TEXT index',
    remark: 'TEXT',
    matchcode: 'NUMERIC index',
    business_id: 'NUMERIC index',
    instrsno: 'NUMERIC index',
    ordersno: 'NUMERIC index',
    instrtype: 'TEXT',
    instrsource: 'TEXT',
    market: 'TEXT',
    etfcode: 'TEXT',
    isAgreementTradeType: 'INTEGER',
    isRepurchaseAgreement: 'INTEGER',
    isStockoptionType: 'INTEGER',
    isPreferredStockassign: 'INTEGER',
    isCW: 'INTEGER',
    isQuoteRepoType: 'INTEGER',
  },
  stkhold: {
    schemeid: 'NUMERIC index',
    projectid: 'NUMERIC index',
    schemename: 'TEXT',
    stkcode: 'TEXT index',
    stkname: 'TEXT',
    baseqty: 'NUMERIC',
    buyqty: 'NUMERIC',
    saleqty: 'NUMERIC',
    stkholdqty: 'NUMERIC index',
    t0stkavl: 'NUMERIC',
    targetqty: 'NUMERIC',
    lastprice: 'NUMERIC',
    costprice: 'NUMERIC',
    cost: 'NUMERIC',
    STOP_S: 'TEXT',
    stkmktvalue: 'NUMERIC',
    stktype: 'TEXT',
    market: 'TEXT',
    schemestatus: 'NUMERIC',
    isQuoteRepoType: 'INTEGER',
  },
  instr: {
    instrsno: 'NUMERIC index',
    instrsource: 'TEXT index',
    projectid: 'NUMERIC index',
    directtime: 'NUMERIC index',
    stkcode: 'TEXT index',
    stkname: 'TEXT',
    bsflag: 'TEXT',
    ratio: 'NUMERIC',
    pricemode: 'TEXT',
    pricetype: 'TEXT',
    instrprice: 'NUMERIC index',
    instrqty: 'NUMERIC index',
    FN_EX_INSTRSTATUS: 'TEXT index',
    instrstkstatus: 'TEXT index',
    instrfrozen_bal: 'NUMERIC',
    avg_matchprice: 'NUMERIC',
    orderqty: 'NUMERIC',
    matchqty: 'NUMERIC',
    instramt: 'NUMERIC',
    matchamt: 'NUMERIC',
    hs_clearamt: 'NUMERIC',
    hs_clearfee: 'NUMERIC',
    accrued_intr: 'NUMERIC',
    algostatus: 'TEXT',
    flowtype: 'TEXT',
    FN_EX_CURRENT_INSTROPERTYPE: 'TEXT',
    FN_EX_FLOWPOINT_S: 'TEXT',
    FN_EX_CURRENT_PROCESSOR: 'TEXT',
    schemeid: 'NUMERIC',
    schemename: 'TEXT',
    investstrategy: 'TEXT',
    remark: 'TEXT',
    td_sellmatchqty: 'NUMERIC',
    td_buymatchqty: 'NUMERIC',
    exposureCount: 'NUMERIC',
    strategy_id: 'NUMERIC',
    buyavgprice: 'NUMERIC',
    sellavgprice: 'NUMERIC',
    isCurrentOper: 'INTEGER',
    isSingleInstr: 'INTEGER',
    isCombineInstr: 'INTEGER',
    isAgreementTradeType: 'INTEGER',
    isRepurchaseAgreement: 'INTEGER',
    isStockoptionType: 'INTEGER',
    isPreferredStockassign: 'INTEGER',
    isCW: 'INTEGER',
    isQuoteRepoType: 'INTEGER',
    directoperid: 'TEXT',
    orderoperid: 'TEXT',
    instrstatus: 'TEXT',
    matchexcutestatus: 'TEXT',
    instrtype: 'TEXT',
    market: 'TEXT',
    etfcode: 'TEXT',
    FN_EX_SOURCE: 'TEXT',
    algotaskid: 'NUMERIC',
    algotaskname: 'TEXT',
  },
  multit0stkhold: {
    projectid: 'NUMERIC index',
    stkcode: 'TEXT',
    market: 'TEXT',
    td_limit: 'TEXT',
    hold_type: 'TEXT',
    exposure_qty: 'TEXT',
  },
  algotask: {
    algotaskid: 'NUMERIC index',
    projectid: 'NUMERIC',
    taskbegindate: 'NUMERIC',
    taskbegintime: 'NUMERIC',
    taskenddate: 'NUMERIC',
    taskmodifydate: 'NUMERIC',
    createoperid: 'NUMERIC',
    strategy_id: 'NUMERIC index',
    taskname: 'TEXT index',
    taskstatus: 'TEXT index',
    remark: 'TEXT',
    exists_fail: 'TEXT',
    taskcreatetime: 'NUMERIC',
    algoparams_list: 'TEXT',
    algotask_t0_list: 'TEXT',
  },
} satisfies Record<string, Columns>;

/**
 * Here `data_value` stands beside the few searchable columns, so these kinds get no twin.
 * `columnList` adds `kid` to them as well and must not find it listed here.
 */
const singleKinds = {
  asset: { projectid: 'NUMERIC index', data_value: 'TEXT' },
  creditContract: { projectid: 'NUMERIC index', data_value: 'TEXT' },
  miniAsset: { projectid: 'NUMERIC index', data_value: 'TEXT' },
  miniInstr: { projectid: 'NUMERIC index', data_value: 'TEXT' },
  miniOrder: { ordertime: 'NUMERIC index', data_value: 'TEXT', projectid: 'NUMERIC index' },
  miniMatch: { matchtime: 'NUMERIC index', data_value: 'TEXT', projectid: 'NUMERIC index' },
  miniStkhold: { stkcode: 'TEXT index', data_value: 'TEXT', projectid: 'NUMERIC index' },
  miniCreditContract: { projectid: 'NUMERIC index', data_value: 'TEXT' },
} satisfies Record<string, Columns>;

/**
 * Follows from the keys of both constants, so a kind added to either becomes part of the type and
 * gets its table below. A key used in both would end up with the single table, as its entry comes
 * later.
 */
export type RecordKind = keyof typeof splitKinds | keyof typeof singleKinds;

/**
 * Built once, when the module loads. `Object.fromEntries` forgets which keys it was given, hence
 * the cast; the compiler does not check that it holds, so each kind must come from one of the two
 * constants.
 */
export const recordTables = Object.fromEntries([
  ...Object.entries(splitKinds).map(([kind, columns]) => {
    // For `order` this gives `orderTable` for the searchable columns and `primary_orderTable` for
    // the whole records. Renaming a kind therefore renames its tables too.
    const name = `${kind}Table`;
    const twin = { name: `primary_${name}`, columns: columnList({ data_value: 'TEXT' }) };
    return [kind, { name, columns: columnList(columns), twin }];
  }),
  ...Object.entries(singleKinds).map(([kind, columns]) => [
    kind,
    { name: `${kind}Table`, columns: columnList(columns) },
  ]),
]) as Record<RecordKind, RecordTable>;

/**
 * Narrows a value from outside before it is used as a key of `recordTables`. The match is exact:
 * 'order' passes, while 'Order' and 'orderTable' do not.
 */
export function isRecordKind(value: unknown): value is RecordKind {
  // `Object.hasOwn` looks at the object's own keys alone. With `in`, inherited names such as
  // 'toString' would pass as kinds.
  return typeof value === 'string' && Object.hasOwn(recordTables, value);
}

/** Times carry no day, and a terminal that is left on has yesterday's records too. The keys of these begin with theirs. */
const timesByKey: Partial<Record<RecordKind, string>> = { order: 'ordertime', match: 'matchtime' };

/** What sorts by a column. Its index has the same, word for word, or SQLite sorts the whole table for each page. */
export function sortedBy(kind: RecordKind, column: string): string[] {
  // For the key '20260105_17', `instr` gives 9 and `substr` the first nine characters,
  // '20260105_', so rows sort by that prefix first and by time within it. A key without an
  // underscore yields an empty prefix. Only `order` by `ordertime` and `match` by `matchtime` are
  // treated so; `miniOrder` by `ordertime` sorts by the plain column.
  return column === timesByKey[kind] ? ["substr(kid,1,instr(kid,'_'))", column] : [column];
}

function columnList(columns: Columns): Column[] {
  const rest = Object.entries(columns).map(([name, definition]) => {
    // 'NUMERIC index' splits into the type and the mark; 'TEXT' leaves `index` undefined, which
    // makes `isIndex` false. The default '' merely satisfies the type checker, as `split` with a
    // space returns at least one part.
    const [type = '', index] = definition.split(' ');
    return { name, type, isIndex: index === 'index' };
  });
  // The key goes in front, and the rest keep the order in which they were written, since
  // `Object.entries` preserves it for names like these.
  return [{ name: 'kid', type: 'PRIMARY KEY' }, ...rest];
}
