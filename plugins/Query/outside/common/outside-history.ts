/*
 * Lists the orders or trades of earlier days for one account of a counter. `splitPages` holds the
 * chosen days against the host's split date: the query system answers for those before it, the
 * outside interface for those from then on. The two are paged differently, but their rows go
 * through the same columns, so both have to use the same field names. `outsideHistory` joins these
 * pages to the form and turns codes and times into the texts and colours of the cells.
 */
import {
  type AskPage,
  type AtpKind,
  accountValues,
  answerRows,
  asset_path_type,
  codeColours,
  PBDicts as F,
  formatMilliisecondToTime,
  isRecord,
  type ListDescription,
  PB_LBM,
  recordsIn,
  type SharedFilterKey,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { dataOf } from '../../common/query-connector';
import { askedQuery, type QueryValues, splitDates } from '../../common/query-form';
import { asking, INCREMENT_PAGESIZE, NO_PLACE, splitPages } from '../../common/query-pages';
import { named } from '../../flows/common/flow-list';
import { statusColours } from './hts-day';
import {
  accountField,
  accountOf,
  askedOf,
  marketField,
  type OutsideCounter,
  type OutsideHost,
  texts,
} from './outside-counters';

// Orders and trades of earlier days. Where they are kept follows from the days.

/** Whom to ask: the query system by the interface, the counter by the business. */
const businesses = {
  orders: { interface_id: PB_LBM.QUERY_STOCK_ORDER_HISTORY, businessid: 339303 },
  marginOrders: { interface_id: PB_LBM.QUERY_MARGIN_STOCK_ORDER_HISTORY, businessid: 339313 },
  matches: { interface_id: PB_LBM.QUERY_STOCK_MATCH_HISTORY, businessid: 339304 },
} as const;

/** By page number before the split, by the position of the last row from then on. */
export function historyPages(
  host: OutsideHost,
  counter: OutsideCounter,
  kind: AtpKind,
  values: QueryValues,
): AskPage<number | string> {
  const account = accountOf(host, values);
  // this counter keeps all orders where others have those on credit
  const isOnCredit = counter === 'HTS' || account.isCreditAsset();
  // Only orders have an entry of their own for credit. Trades use `matches` whatever the account
  // is, so a credit account's orders go out as 339313 and its trades as 339304.
  const { interface_id, businessid } = businesses[kind === 'orders' && isOnCredit ? 'marginOrders' : kind];
  const { begin, end } = values.dates;
  const { market, stkcode } = askedOf(values);
  // Both ways of asking share these fields. The order number and the wish for open orders, which
  // `askedOf` also returns, are left out, as this form has no fields for them.
  const asked = { fundacct: textOf(account['fundacct']), begin_date: begin, end_date: end, market, stkcode };
  // The row is given the `projectid` of the account that was asked about, in place of anything the
  // answer has under that name.
  const ofAccount = (rows: readonly TradeRow[]) => rows.map((row) => ({ ...row, projectid: account.projectid }));
  // A full page is the only sign that more may follow. Where the total is an exact multiple of the
  // page size, one more question is asked, and its empty page ends the reading.
  const isFull = (rows: readonly TradeRow[]) => rows.length === INCREMENT_PAGESIZE;
  return splitPages<number | string>(values.dates, host.splitDate(), {
    before: () => async (page) => {
      // No place means page 1; if that page is full, `next` is 2. Places are plain page numbers
      // here and mean nothing to the other branch.
      const current_page = Number(page ?? 1);
      const body = { ...asked, current_page, page_size: INCREMENT_PAGESIZE };
      const data = dataOf(await host.askSystem({ system_id: PB_LBM.VELTA_QRY, interface_id, body, isQuery: true }));
      const rows = recordsIn(isRecord(data) ? data['data_list'] : undefined);
      return { rows: ofAccount(rows), next: isFull(rows) ? current_page + 1 : undefined };
    },
    // The first question leaves `position_str` out altogether; later ones carry the position of
    // the last row received, as text.
    after: () => async (position_str) => {
      const data = answerRows(
        await host.askOutside(PB_LBM.ATP_TRADE_STOCK_ORDER_HISTORY, {
          ...{ ...asked, businessid, pathtype: asset_path_type.uf20, query_times: 1, sort_direction: '1' },
          ...{ request_num: INCREMENT_PAGESIZE, ...(position_str !== undefined && { position_str }) },
        }),
      );
      const rows = ofAccount(data);
      if (!isFull(rows)) return { rows };
      // The position is taken from the answer's last row, so the rows must not be sorted or
      // filtered before this.
      const next = textOf(data.at(-1)?.['position_str']);
      // A full page without a position can't be read on from. Its rows are still shown, with a
      // note, since a `next` that is missing without one would look like the end of the list.
      return next ? { rows, next } : { rows, note: NO_PLACE };
    },
  });
}

/**
 * Shared by orders and trades, which put their own date and time before these. Titles with `_S`
 * show a text made from the code in the field without it: `entrust_bs_S` from `entrust_bs`.
 */
const security: ListDescription['columns'] = [
  { title: F.FN_FUNDNAME_PROJECTNAME, label: '产品/账户', width: 180 },
  { title: 'fund_account', label: '资金账户', width: 110 },
  { title: 'stock_code', label: '证券代码', width: 76 },
  { title: 'stock_name', label: '证券名称', width: 90 },
  { title: 'entrust_bs_S', label: '买卖方向', width: 84 },
];
/**
 * The titles are also the keys of `values` and the names that `cellClass` compares with. A title
 * changed here alone loses its text or its colour without any error.
 */
const columns: Readonly<Record<AtpKind, ListDescription['columns']>> = {
  orders: [
    { title: 'entrust_date', label: '委托日期', dataType: 'date', width: 96 },
    { title: 'entrust_time', label: '委托时间', width: 104 },
    ...security,
    { title: 'entrust_type_S', label: '委托类型', width: 84 },
    { title: 'entrust_price', label: '委托价格', dataType: 'number', width: 88 },
    { title: 'entrust_amount', label: '委托数量', dataType: 'number', width: 96 },
    { title: 'business_price', label: '成交均价', dataType: 'number', width: 88 },
    { title: 'business_amount', label: '成交数量', dataType: 'number', width: 96 },
    { title: 'withdraw_amount', label: '撤单数量', dataType: 'number', width: 96 },
    { title: 'business_balance', label: '成交金额', dataType: 'number', width: 120 },
    { title: 'entrust_status_S', label: '委托状态', width: 84 },
    { title: 'entrust_no', label: '委托编号', width: 160 },
  ],
  matches: [
    { title: 'init_date', label: '成交日期', dataType: 'date', width: 96 },
    { title: 'business_time', label: '成交时间', width: 104 },
    ...security,
    { title: 'business_price', label: '成交价格', dataType: 'number', width: 88 },
    { title: 'occur_amount', label: '成交数量', dataType: 'number', width: 96 },
    { title: 'business_balance', label: '成交金额', dataType: 'number', width: 120 },
    { title: 'business_no', label: '成交编号', width: 120 },
    { title: 'entrust_no', label: '委托编号', width: 160 },
  ],
};
/**
 * Keyed by the code in `entrust_bs`, not by the name that is shown for it.
 */
const sideColours = codeColours({ red: ['1'], green: ['2'] });

export function outsideHistory(
  host: OutsideHost,
  counter: OutsideCounter,
  kind: AtpKind,
): ListDescription<SharedFilterKey> {
  const time = (field: string) => (row: TradeRow) => formatMilliisecondToTime(textOf(row[field]));
  // Columns with a data type other than a date: `entrust_price` is among them, `entrust_date` is
  // not, and neither is `entrust_time`, which has no type. A new numeric column is styled as one
  // as soon as it has its `dataType`.
  const numbers = new Set(
    columns[kind].filter(({ dataType }) => dataType !== 'date' && dataType).map((one) => one.title),
  );
  const title = `${counter}历史${texts[kind]}`;
  return {
    name: `query.outside.${counter}.past.${kind}`,
    ...askedQuery<number | string>(host, {
      fields: [accountField(counter), splitDates(host), marketField, 'input_stock'],
      rules: ['日期区间有效', '日期区间不超过1年', '起始日期不大于结束日期', '结束日期小于当天', '账户不为空'],
      question: (values) => asking(() => historyPages(host, counter, kind, values)),
    }),
    columns: columns[kind],
    values: {
      ...{ entrust_time: time('entrust_time'), business_time: time('business_time') },
      ...{ entrust_type_S: named(host, '203002', 'entrust_type'), entrust_bs_S: named(host, '203001', 'entrust_bs') },
      entrust_status_S: named(host, '203018', 'entrust_status'),
      [F.FN_FUNDNAME_PROJECTNAME]: accountValues(host)[F.FN_FUNDNAME_PROJECTNAME]!,
    },
    // The first match decides, and numeric columns come first. Side and status take their colour
    // from the row's code, and a code without a colour turns gray instead of failing.
    cellClass(field, row) {
      if (numbers.has(field)) return 'white data';
      if (field === 'stock_name') return 'yellow1 text-left';
      if (field === 'entrust_bs_S') return `${sideColours.get(textOf(row['entrust_bs'])) ?? 'gray'} text-left`;
      if (field === 'entrust_status_S')
        return `${statusColours.get(textOf(row['entrust_status'])) ?? 'gray'} text-left`;
      return 'white text-left';
    },
    ...{ filters: [], sort: [], title, empty: `没有${texts[kind]}记录`, exportName: title },
  };
}
