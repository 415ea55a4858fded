/*
 * Prepares two lists about securities lending: applications to borrow and applications to extend a
 * loan. For the first, demandRow turns a raw record into a row with account, market, name and the
 * confirmed terms as text, and demandLook reads such added fields, so rows have to pass through
 * demandRow first. extensionLook works from the record's own fields and asks for the account
 * itself. Both looks bundle columns, shown values, sort orders and cell classes. The numbers, days
 * and rates of a borrowing application come as comma-joined lists matched by position.
 */
import { marketsOfCounters } from '../../core/common/trade/markets';
import { numberOf, type TradeRow, textOf } from '../../core/common/trade/row';
import { captionText, Dict } from '../../core/common/vocabulary/captions';
import { applyDetailStatus } from '../../core/common/vocabulary/codes';
import { PBDicts as F } from '../../core/common/vocabulary/pbdicts';
import { columnTable } from '../../lists/common/column-table';
import type { ListDescription } from '../../lists/common/list';
import { cellClassOf } from '../../lists/common/list-look';
import type { OrderOf } from '../../lists/common/list-orders';
import { accountNameOf, type RowAccount } from '../../lists/common/row-host';
import { listOf, withPercentSign } from './rates';

// What clients have asked the lender of securities for, as lists show it: what they want to borrow, and loans that shall end later.

type Look = Required<Pick<ListDescription, 'columns' | 'values' | 'orders' | 'cellClass'>>;
/** By the codes of states. */
export type StateColours = Readonly<Record<string, string>>;

const { DISPATCHING, PROCESSING, SUCCESS } = applyDetailStatus;
/**
 * States in which the lender's answer is shown by default; callers of confirmedText and demandRow
 * can pass their own list.
 */
const answered: readonly string[] = [DISPATCHING, PROCESSING, SUCCESS];

/**
 * Days 7 and rate 0.085 give "7天 8.5%". A blank rate leaves just the days.
 */
const termText = (days: unknown, rate: unknown) => `${textOf(days)}天 ${withPercentSign(rate)}`;

/** "2,000/7天 8.5%": each part that the lender has said yes to. */
export function confirmedText(row: TradeRow, told = answered): string {
  const [numbers, days, rates] = ['confirmDemandNum', 'confirmDurationNum', 'confirmRate'].map((field) =>
    listOf(row[field]),
  );
  // An application in another state, or one with any of the three lists empty, has no confirmed
  // text at all.
  if (!told.includes(textOf(row['orderStatus'])) || !numbers!.length || !days!.length || !rates!.length) return '';
  // Numbers "2000,1000", days "7,14" and rates "0.085,0.09" give "2,000/7天 8.5%; 1,000/14天 9%".
  // The count of numbers decides the count of parts.
  return numbers!.map((qty, at) => `${Number(qty).toLocaleString('en')}/${termText(days![at], rates![at])}`).join('; ');
}

/**
 * Builds a new object and leaves the record as it was. The id is joined to the client in kid, so
 * that equal ids of two clients stay apart. Without an account, projectid and projectname stay
 * whatever the record had.
 */
export function demandRow(
  row: TradeRow,
  account: RowAccount | undefined,
  names: ReadonlyMap<string, string>,
  told = answered,
): TradeRow {
  const { clientId, clientName, demandCode } = row;
  // The names are keyed by this translated market and the code, not by the record's exchangeType;
  // a name that isn't found becomes ''.
  const market = marketsOfCounters.get(textOf(row['exchangeType']));
  return {
    ...{ ...row, kid: `${textOf(clientId)}_${textOf(row['id'])}`, clientid: clientId, clientname: clientName },
    ...{ stkcode: demandCode, market, demandName: names.get(`${market}:${textOf(demandCode)}`) ?? '' },
    ...(account && { projectid: account.projectid, projectname: accountNameOf(account) }),
    confirmRateText: confirmedText(row, told),
  };
}

const sortable = true;
const demandColumns = columnTable([
  { title: 'projectname', label: '产品/账户', sortable, width: 150 },
  { title: F.FN_DEMAND_CODE, label: '证券代码', sortable, width: 68 },
  { title: F.FN_DEMAND_NAME, label: '证券名称', sortable, width: 76 },
  { title: F.FN_QUERY_ORDER_STATUS, label: '申请状态', sortable, width: 72 },
  { title: F.FN_DEMAND_NUM, label: '申请数量', dataType: 'number', sortable, width: 76 },
  { title: F.FN_DURATION_NUM, label: '申请期限/费率', sortable, width: 130 },
  { title: F.FN_CONFIRM_RATE_TEXT, label: '确认数量/期限/费率', sortable, width: 150 },
  { title: F.FN_CREATED_DATE, label: '申请时间', sortable, width: 136 },
  { title: F.FN_BEGIN_DATE, label: '专项融券日', sortable, width: 88 },
  { title: F.FN_LAST_BEGIN_DATE, label: '最迟专项融券日', sortable, width: 100 },
  { title: F.FN_LEAST_NUM, label: '可接受最小数量', dataType: 'number', width: 104 },
  { title: F.FN_ORDER_CHANNEL, label: '申请渠道', width: 76 },
  { title: F.FN_QUERY_ID, label: '申请单编号', width: 84 },
]);

const usualColours: StateColours = { SUCCESS: 'green', FAIL: 'red', CANCEL: 'gray', EXPIRED: 'gray' };
/** By its name, as rows show it. */
function statusClass(shown: unknown, colours: StateColours): string {
  // The cell holds the caption, so the code is searched back from it. A caption that the
  // dictionary lacks, or a code without a colour, ends as yellow.
  const status = Object.entries(Dict.applyDetailStatusCn).find(([, name]) => name === shown)?.[0] ?? '';
  return `${colours[status] ?? 'yellow'} text-left`;
}
const plain = cellClassOf(demandColumns);
/** So many terms of an application count for its place. */
const TERMS = 6;
/**
 * Makes dates comparable as numbers: "2024-03-05 09:30:00" becomes 20240305093000. This needs the
 * parts in falling size with leading zeros. A blank date counts as 0.
 */
const digitsOf = (field: string) => (row: TradeRow) => Number(textOf(row[field]).replace(/\D/g, '')) || 0;

/** Term by term: the days, and where these are the same the rate. */
const termOrder: OrderOf = Array.from({ length: TERMS }, (_, at) => [
  (row: TradeRow) => Number(listOf(row[F.FN_QUERY_DURATIONS])[at] ?? -1),
  (row: TradeRow) => Number(listOf(row[F.FN_QUERY_RATES])[at] ?? -1),
]).flat();

export function demandLook(channelName: (code: string) => string | undefined, colours = usualColours): Look {
  return {
    columns: demandColumns,
    values: {
      [F.FN_QUERY_ORDER_STATUS]: (row) => captionText(Dict.applyDetailStatusCn, row['orderStatus']),
      [F.FN_ORDER_CHANNEL]: ({ orderChannel: code }) =>
        channelName(textOf(code)) ?? captionText(Dict.applyDetailChannelCn, code),
      [F.FN_DURATION_NUM]: (row) => {
        // Days "7,14" with rates "0.08,0.085" read "7天 8%; 14天 8.5%".
        const rates = listOf(row[F.FN_QUERY_RATES]);
        return listOf(row[F.FN_QUERY_DURATIONS])
          .map((days, at) => termText(days, rates[at]))
          .join('; ');
      },
    },
    orders: {
      [F.FN_DURATION_NUM]: termOrder,
      // Sorts by the number of the first part: "2,000/7天 8.5%; 1,000/14天 9%" counts as 2000, a
      // blank text as 0.
      [F.FN_CONFIRM_RATE_TEXT]: (row) => Number(textOf(row['confirmRateText']).split('/')[0]!.replaceAll(',', '')) || 0,
      [F.FN_CREATED_DATE]: digitsOf('createdDate'),
      [F.FN_BEGIN_DATE]: digitsOf('beginDate'),
      [F.FN_LAST_BEGIN_DATE]: digitsOf('lastBeginDate'),
    },
    cellClass(field, row) {
      if (field === F.FN_DEMAND_CODE || field === F.FN_DEMAND_NAME) return 'yellow1 text-left';
      if (field !== F.FN_QUERY_ORDER_STATUS) return plain(field);
      return statusClass(row[field], colours);
    },
  };
}

const text = { sortable, dataType: 'string' } as const;
const extensionColumns = columnTable([
  { title: 'action', label: '操作', isDrawn: true, width: 72 },
  { title: 'orderNo', label: '申请单编号', sortable, width: 88 },
  { title: 'orderStatus', label: '展期状态', sortable, width: 72 },
  { title: 'clientId', label: '产品/账户', sortable, width: 150 },
  { title: 'demandCode', label: '证券代码', sortable, width: 68 },
  { title: 'stockName', label: '证券名称', sortable, width: 76 },
  { title: 'demandType', label: '申请类型', sortable, width: 96 },
  { title: 'oldCompactExpiredDate', label: '原合约到期日', ...text, width: 96 },
  { title: 'demandNum', label: '申请展期数量', dataType: 'number', sortable, width: 96 },
  { title: 'durationNum', label: '申请展期期限（天）', dataType: 'number', sortable, width: 124 },
  { title: 'compactExpiredDate', label: '申请新到期日', ...text, width: 96 },
  { title: 'rate', label: '展期费率', dataType: 'number', sortable, width: 72 },
  { title: 'beginDate', label: '申请日期', ...text, width: 88 },
  { title: 'createdDate_s', label: '申请时间', ...text, width: 76 },
  { title: 'lastExtendDate', label: '最迟展期日期', ...text, width: 96 },
  { title: 'expiredDate', label: '申请有效期', ...text, width: 88 },
  { title: 'confirmBeginDate', label: '确认展期日期', ...text, width: 96 },
  { title: 'confirmDemandNum', label: '确认展期数量', dataType: 'number', sortable, width: 96 },
  { title: 'confirmDurationNum', label: '确认展期期限（天）', dataType: 'number', sortable, width: 124 },
  { title: 'confirmCompactExpiredDate', label: '确认新到期日', ...text, width: 96 },
  { title: 'confirmRate', label: '确认展期费率', dataType: 'number', sortable, width: 96 },
  { title: 'compactId', label: '合约编号', sortable, width: 84 },
  { title: 'lastModifiedDate', label: '最近更新时间', ...text, width: 136 },
]);
/**
 * Every column of type string counts as a date here and is sorted by its digits. A new string
 * column that holds words would need an order of its own.
 */
const dated = extensionColumns.filter(({ dataType }) => dataType === 'string').map(({ title }) => title);
const plainExtension = cellClassOf(extensionColumns.filter(({ dataType }) => dataType !== 'string'));

export function extensionLook(accountOf: (clientId: string) => RowAccount | undefined): Look {
  return {
    columns: extensionColumns,
    values: {
      clientId: ({ clientId }) => accountNameOf(accountOf(textOf(clientId))),
      // A code without a caption is shown as it is.
      orderStatus: ({ orderStatus }) => captionText(Dict.applyDetailStatusCn, orderStatus) || textOf(orderStatus),
      demandType: ({ demandType }) => captionText(Dict.applyDetailTypeCn, demandType) || textOf(demandType),
      rate: ({ rate }) => withPercentSign(rate),
      confirmRate: ({ confirmRate }) => withPercentSign(confirmRate),
      // The column shows the time alone, "09:30:00" of "2024-03-05 09:30:00", so its order goes by
      // the full createdDate. That entry has to come after the spread of the dated columns, which
      // sets another one for the same field.
      createdDate_s: ({ createdDate }) => textOf(createdDate).split(' ')[1] ?? '',
    },
    orders: {
      ...Object.fromEntries(dated.map((field) => [field, digitsOf(field)])),
      createdDate_s: digitsOf('createdDate'),
      rate: ({ rate }) => numberOf(rate) || 0,
      confirmRate: ({ confirmRate }) => numberOf(confirmRate) || 0,
    },
    cellClass(field, row) {
      if (field === 'demandCode' || field === 'stockName') return 'yellow1 text-left';
      if (field !== 'orderStatus') return plainExtension(field);
      return statusClass(row[field], usualColours);
    },
  };
}
