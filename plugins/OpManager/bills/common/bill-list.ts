/*
 * Builds the paged list of bills. The typed form values pass through conditionsOf, which drops the
 * empty ones, and then through the page numbers before the query is asked. The answer's rows get a
 * key of their own and are shown as text by billValues, field by field. Columns, texts and cell
 * classes all follow billFields, so its order and kinds decide how the table looks.
 */
import {
  buildStkid,
  columnTable,
  PBDicts as F,
  type Form,
  type ListDescription,
  PB_LBM,
  pagedQuery,
  type SharedFilterKey,
  type TradeRow,
  textOf,
} from '@ob/trade';
import type { Conditions, PageNumbers } from '../../common/page-numbers';
import {
  accountChoices,
  choicesOf,
  directions,
  momentText,
  organisationChoices,
  recordCellClass,
  recordValues,
  shown,
} from '../../common/record-rows';
import { tablesOf } from '../../common/screen-store';
import type { TaskHost } from '../../tasks/common/trade-tasks';
import { billFields, billText, billTypes, billWays } from './bill-fields';

// Bills, a page at a time: what each trade was, as the firm keeps it.

export interface BillQuestion {
  orgid: string;
  fundacct: string;
  tradeway: string;
  tradetype: string;
  bsdirection: string;
  stock: { readonly market: string; readonly stkcode: string } | '' | undefined;
  remark: string;
  begindate: string;
  enddate: string;
}

/** What was left empty isn't asked. */
export function conditionsOf({ stock, ...question }: BillQuestion): Conditions {
  // Market and code are joined into one stkid. With no stock chosen it is '', and falls away below
  // with the other empty conditions.
  const all = { ...question, stkid: stock ? buildStkid(stock.market, stock.stkcode) : '' };
  // Each value is trimmed, so it has to be a string: a remark of ' a ' is asked as 'a', and one of
  // blanks alone isn't asked.
  return Object.fromEntries(
    Object.entries(all).flatMap(([name, value]) => (value.trim() ? [[name, value.trim()]] : [])),
  );
}

/**
 * The first choice has the value '', which conditionsOf leaves out, so choosing it asks for all.
 */
const withAll = (label: string, captions: Readonly<Record<string, string>>) => [
  { value: '', label },
  ...choicesOf(captions),
];

const widths = { text: 110, code: 84, money: 120, price: 90, percent: 100, time: 90 } as const;
/**
 * One name joins the column, its value and its drawing in billList.
 */
const OPERATION = 'operation';
/**
 * The split is by position: the nine fields from tradetype to tradefee stand before the buttons,
 * the others after. A field put in among the first nine pushes tradefee behind the buttons.
 */
export const billColumns = columnTable([
  { title: 'tradedate', label: '成交日期', dataType: 'date', width: 90 },
  { title: F.FN_STKCODE, label: '标的代码', width: 76 },
  { title: F.FN_STKNAME, label: '标的名称', width: 96 },
  ...billFields.slice(0, 9).map(({ name, label, kind }) => ({ title: name, label, width: widths[kind] })),
  { title: OPERATION, label: '操作', width: 96, isDrawn: true },
  { title: 'orgid', label: '所属机构', width: 140 },
  { title: F.FN_FUNDACCT, label: '资金账号', width: 230 },
  ...billFields.slice(9).map(({ name, label, kind }) => ({ title: name, label, width: widths[kind] })),
  { title: F.FN_MODIFYOPERID, label: '修改人', width: 80 },
  { title: F.FN_MODIFYTIME, label: '修改时间', width: 140 },
]);

/** What a bill says, by field. */
export const billValues = (host: TaskHost): Readonly<Record<string, (row: TradeRow) => unknown>> => ({
  ...recordValues(host),
  ...Object.fromEntries(billFields.map((field) => [field.name, (row: TradeRow) => billText(field, row[field.name])])),
  // An operator number that is 0, missing or not numeric shows as '-', without looking up a user.
  [F.FN_MODIFYOPERID]: (row) => (Number(row[F.FN_MODIFYOPERID]) ? shown(host.userName(row[F.FN_MODIFYOPERID])) : '-'),
  [F.FN_MODIFYTIME]: (row) => momentText(row[F.FN_MODIFYTIME]),
});

/**
 * Cell values are already formatted text, so the kind of the field tells which cells are numbers.
 */
const numbers = new Set(
  billFields.flatMap(({ name, kind }) => (kind === 'money' || kind === 'price' || kind === 'percent' ? [name] : [])),
);

interface BillActions {
  operations(bill: TradeRow): object;
  open(bill: TradeRow): void;
}

export function billList(host: TaskHost, pages: PageNumbers, actions: BillActions): ListDescription<SharedFilterKey> {
  const organisations = organisationChoices(host);
  const paged = pagedQuery<BillQuestion, never>({
    clock: host.clock,
    form: {
      fields: [
        {
          ...{ name: 'orgid', label: '所属机构', kind: 'select', hidden: organisations.length < 2 },
          props: { options: [{ value: '', label: '全部机构' }, ...organisations] },
        },
        {
          ...{ name: 'fundacct', label: '资金账号', kind: 'select' },
          props: (form) => ({ options: [{ value: '', label: '全部账号' }, ...accountsOf(host, form)] }),
        },
        { name: 'tradeway', label: '交易方式', kind: 'select', props: { options: withAll('全部类型', billWays) } },
        { name: 'tradetype', label: '交易类型', kind: 'select', props: { options: withAll('全部类型', billTypes) } },
        {
          ...{ name: 'bsdirection', label: '交易方向', kind: 'select' },
          props: { options: withAll('全部方向', directions) },
        },
        { name: 'stock', label: '标的代码', kind: 'security', props: { placeholder: '代码查询', maxLength: 10 } },
        { name: 'remark', label: '备注' },
        { name: 'begindate', label: '开始日期', kind: 'date' },
        { name: 'enddate', label: '结束日期', kind: 'date' },
      ],
      observers: [
        {
          of: ['orgid'],
          // Another organisation clears both trade choices. The account stays only if the new
          // organisation offers it too; otherwise the query would combine an organisation with a
          // foreign account.
          run(form) {
            const isOffered = accountsOf(host, form).some(({ value }) => value === form.$('fundacct').value);
            form.set({ tradeway: '', tradetype: '', ...(!isOffered && { fundacct: '' }) });
          },
        },
      ],
    },
    // The days are compared as text, which is right for digits of equal length: 20240105 after
    // 20240110 is refused, the same day twice passes. If either is empty, nothing is refused.
    refusal: ({ begindate, enddate }) =>
      begindate && enddate && enddate < begindate ? { begindate: '结束日期应大于等于开始日期' } : {},
    question: (asked) => async () => {
      const { begindate, enddate, ...conditions } = asked as unknown as TradeRow;
      // conditionsOf has removed empty days, yet these two are sent even so, as 0. Other empty
      // conditions stay absent.
      const days = { begindate: Number(begindate ?? 0), enddate: Number(enddate ?? 0) };
      // The first table holds one record with the total, the second the bills. Either may be
      // missing.
      const [[record] = [], rows = []] = await tablesOf(host, PB_LBM.INVESTTRADE_QUERY, { ...conditions, ...days });
      // The position comes first in the key, so rows with equal numbers still differ. The key
      // holds for this answer only: the same bill at another position gets another.
      const keyed = rows.map((row, at) => ({
        ...row,
        kid: [at, row['orgid'], row['fundacct'], row['tradesno']].join('-'),
      }));
      // Without a total_count, the rows of this page are the total.
      return { rows: keyed, total: Number(record?.['total_count'] ?? rows.length) };
    },
  });
  return {
    ...{ name: 'BillsManagement', source: paged.source, columns: billColumns, open: actions.open },
    query: (ask) => paged.query((values) => ask(pages.of(conditionsOf(values as BillQuestion)))),
    values: { ...billValues(host), [OPERATION]: (row) => row },
    drawings: { [OPERATION]: (view) => actions.operations(view[OPERATION] as TradeRow) },
    cellClass: (field, row) => (numbers.has(field) ? 'white data' : recordCellClass(field, row)),
    filters: [],
    sort: [],
    ...{ title: '交易明细', empty: '没有找到匹配的结果' },
  };
}

/**
 * The select and the observer both use this, so what is offered and what is kept can't differ. No
 * organisation is passed on as an empty list.
 */
const accountsOf = (host: TaskHost, form: Form<BillQuestion>) => {
  const orgid = textOf(form.$('orgid').value);
  return accountChoices(host, orgid ? [orgid] : []);
};
