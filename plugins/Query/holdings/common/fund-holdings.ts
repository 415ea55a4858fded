/*
 * Describes the list of funds and other products held over the counter. A query first asks for the
 * holdings; for an intraday query it then asks how those products do today and lays that over the
 * rows by product code. Value getters turn the merged rows into what is shown, with a dash where a
 * figure can't be told. If the product query fails, the holdings are still shown, together with a
 * note.
 */
import {
  accountValues,
  add,
  captionText,
  columnsOf,
  div,
  errorText,
  PBDicts as F,
  formatPercent,
  holdCellClass,
  holdColumns,
  type ListDescription,
  marketType,
  numberOf,
  PB_LBM,
  type SharedFilterKey,
  type TradeRow,
  textOf,
  toFixed,
} from '@ob/trade';
import { choiceOf } from '../../common/query-form';
import {
  askHoldings,
  dayColumn,
  type HoldingHost,
  HoldingView,
  heldRow,
  holdingQuery,
  securityName,
  summed,
  unsorted,
} from './holding-query';

// Funds and other products that accounts hold over the counter.

const NONE = '-';

/** As the firm files them. */
export const fundTypes = { 1: '公募基金', 2: '私募基金', 3: '银行理财', 4: '券商理财', 5: '信托产品' };

const amount = { dataType: 'money', dataTypeParam: 2 } as const;
const columns = unsorted(
  columnsOf(
    [holdColumns],
    [
      dayColumn,
      { title: F.FN_FUNDNAME_PROJECTNAME, width: 180 },
      { title: F.FN_FUNDTYPE, label: '产品类型' },
      ...[F.FN_STKCODE, { title: F.FN_STKNAME, width: 150 }],
      { title: F.FN_STKHOLDQTY, label: '持有份额', ...amount },
      { title: F.FN_T0STKAVL, label: '可用份额', ...amount },
      { title: F.FN_COSTPRICE, label: '成本价', dataType: 'price', dataTypeParam: 5 },
      { title: F.FN_LASTPRICE, label: '最新净值', dataTypeParam: 4 },
      { title: F.FN_DAYRISE, label: '日涨跌幅' },
      { title: F.FN_COST, label: '持仓成本', ...amount },
      { title: F.FN_STKMKTVALUE_S, ...amount },
      { title: F.FN_HOLD_PERCENT, label: '占净资产' },
      { title: F.FN_TD_INCOME, label: '当日收益', ...amount },
      { title: F.FN_EXT_INCOME_BALANCE, label: '累计收益', ...amount },
      { title: F.FN_HOLD_INCOME_BALANCE, label: '持仓收益率' },
      { title: F.FN_DIVIDENDWAY_S, label: '分红方式' },
      ...[F.FN_CUSTID_S, F.FN_EX_FUNDACCT],
    ],
  ),
);

/** Of a whole that there is. */
const shareOf = (part: number, whole: number) => (whole ? formatPercent(div(part, whole), 2) : NONE);
/**
 * Anything that doesn't read as a number counts as 0, so callers can use the result in sums and as
 * a test.
 */
const amountOf = (row: TradeRow, field: string) => numberOf(row[field]) || 0;

/**
 * Shows a range when the lowest and highest values differ: 1.02 and 1.05 give `1.02-1.05`. When
 * they are equal, or there is no lowest, the row's own last price is shown.
 */
function lastPrice(row: TradeRow): unknown {
  const [lowest, highest] = [row['min_lastprice'], row['max_lastprice']].map((price) => numberOf(price) || 0);
  return lowest && lowest !== highest ? `${toFixed(lowest, 2)}-${toFixed(highest!, 2)}` : row[F.FN_LASTPRICE];
}

function dividendWay(row: TradeRow): string {
  const way = textOf(row[F.FN_DIVIDENDWAY]);
  // The order matters when the text holds both digits: 0 is looked for first and wins.
  return way.includes('0') ? '红利再投' : way.includes('1') ? '现金分红' : NONE;
}

/**
 * These stay white; the remaining fields leave their colour to `holdCellClass`.
 */
const figures = new Set<string>([F.FN_HOLD_PERCENT, F.FN_COST, F.FN_COSTPRICE, F.FN_LASTPRICE]);

export function fundHoldings(host: HoldingHost): ListDescription<SharedFilterKey> {
  return {
    ...holdingQuery(host, [choiceOf('kinds', '产品类型', fundTypes), 'input_stock'], async (values, accounts) => {
      // Several chosen kinds go out as one text, so 1 and 3 become `1,3`.
      const more = { internal_fundtype: values.kinds.join() };
      // The form has no choice of market, so it is set here, after the spread.
      const asked = { ...values, market: [marketType.CW] };
      const funcid = PB_LBM.DATAQUERY_DETAILINFO_OBOP_JJLCCC;
      // This `told` hides the list of field names further down for the rest of the callback;
      // `productsOf` uses that list.
      const told = await askHoldings(host, funcid, HoldingView.total, asked, accounts, more);
      // they say how they do today
      const { products, note } = await productsOf(host, values.intraday ? told : []);
      // The product's fields are spread last and so replace the holding's own. A code without a
      // product spreads undefined, which adds nothing.
      const rows = told.map((row) => ({ ...heldRow(row), ...products.get(textOf(row[F.FN_STKCODE])) }));
      return { rows, note };
    }),
    name: 'query.hold.fund',
    columns,
    values: {
      ...accountValues(host),
      [F.FN_STKNAME]: securityName(host),
      // The column is titled by one type field but filled from another, the one whose codes
      // `fundTypes` names.
      [F.FN_FUNDTYPE]: (row) => captionText(fundTypes, row[F.FN_INTERNAL_FUNDTYPE]),
      // A cost price of 0 shows as a dash.
      [F.FN_COSTPRICE]: (row) => amountOf(row, F.FN_COSTPRICE) || NONE,
      [F.FN_LASTPRICE]: lastPrice,
      // `dateraise` steps in when the day's rise is empty. The test is made on text, so a rise
      // given as 0 counts as told. With neither, the cell shows zero percent.
      [F.FN_DAYRISE]: (row) => `${toFixed(numberOf(textOf(row[F.FN_DAYRISE]) || row['dateraise']) || 0, 2)}%`,
      [F.FN_HOLD_PERCENT]: (row) => shareOf(amountOf(row, F.FN_STKMKTVALUE_S), amountOf(row, F.FN_PROJECTVALUE)),
      // what has cost nothing hasn't earned anything that could be told
      [F.FN_EXT_INCOME_BALANCE]: (row) =>
        (amountOf(row, F.FN_COSTPRICE) && amountOf(row, F.FN_EXT_INCOME_BALANCE)) || NONE,
      // Income to date plus income not yet paid, over cost: 80 and 20 on a cost of 1000 make 10
      // percent. A cost of 0 gives a dash, since `shareOf` doesn't divide by 0.
      [F.FN_HOLD_INCOME_BALANCE]: (row) =>
        shareOf(
          add(amountOf(row, F.FN_EXT_INCOME_BALANCE), amountOf(row, 'ext_unpaid_income')),
          amountOf(row, F.FN_COST),
        ),
      [F.FN_DIVIDENDWAY_S]: dividendWay,
    },
    cellClass(field, row) {
      if (figures.has(field)) return 'white data';
      if (field !== F.FN_EXT_INCOME_BALANCE) return holdCellClass(field, row);
      // Income to date gets the same colours as today's income: its value is passed under that
      // field's name, in a row made just for this call.
      return holdCellClass(F.FN_TD_INCOME, { [F.FN_TD_INCOME]: row[field] });
    },
    filters: [],
    sort: [],
    ...summed({}, { 成本: F.FN_COST, 市值: F.FN_STKMKTVALUE_S, 当日收益: F.FN_TD_INCOME }),
    ...{ empty: '没有基金理财持仓', exportName: '基金理财持仓总仓' },
  };
}

/**
 * Names the parts of each condition row in order, so the arrays under `rows` must keep to it.
 */
const condition = ['name', 'type', 'symbol', 'value'];
/** What they say of the day; the holding says the rest. */
const told = [F.FN_DAYRISE, 'dateraise', 'min_lastprice', 'max_lastprice'];

/** How products do, by code. */
async function productsOf(host: HoldingHost, rows: readonly TradeRow[]) {
  // these go into a condition as they are: what is no code stays out of it
  const codes = [...new Set(rows.map((row) => textOf(row[F.FN_STKCODE])))].filter((code) => /^\w+$/.test(code));
  // Without codes the `in` condition would have an empty list, so nothing is asked.
  if (!codes.length) return { products: new Map<string, TradeRow>(), note: undefined };
  // The three conditions ask for types from 7000 up to but not including 8000, and for the codes
  // found. Codes A1 and B2 would go in as `('A1','B2')`.
  const asked = {
    ...{ busitype: 1, sub_busitype: 14, rset_level: 2 },
    field_list: {
      keys: condition,
      rows: [
        ['secutype', 'char[64]', '<', '8000'],
        ['secutype', 'char[64]', '>=', '7000'],
        ['secucode', 'constant', 'in', `(${codes.map((code) => `'${code}'`).join()})`],
      ],
    },
    fuzzy_field_list: { keys: condition, rows: [] },
  };
  let data: readonly TradeRow[] = [];
  let note: string | undefined;
  // A failure here must not cost the user the holdings, so it becomes a note and `data` stays
  // empty.
  try {
    [data = []] = await host.askTables(PB_LBM.QUERY_FUND_PRODUCTS, asked);
  } catch (error) {
    note = `产品信息查询失败，涨跌幅和净值区间可能缺失：${errorText(error)}`;
  }
  // Fields that are undefined are dropped. If kept, they would blank out the holding's own values
  // when the two are merged.
  const products = data.map((row): [string, TradeRow] => [
    textOf(row['secucode']),
    Object.fromEntries(told.filter((field) => row[field] !== undefined).map((field) => [field, row[field]])),
  ]);
  return { products: new Map(products), note };
}
