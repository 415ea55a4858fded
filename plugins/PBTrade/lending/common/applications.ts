import {
  type AccountChoice,
  accountNameOf,
  applyDetailChannel,
  applyDetailStatus,
  type Clock,
  captionText,
  cellClassOf,
  columnTable,
  type Day,
  Dict,
  PBDicts as F,
  type FormSpec,
  type ListAction,
  type ListDescription,
  marketsOfCounters,
  numberOf,
  type OrderOf,
  pagedQuery,
  type SharedFilterKey,
  shiftDay,
  type TradeRow,
  textOf,
} from '@ob/trade';
import type { LendingRows } from './connector';
import { openStatuses } from './demands';
import type { LendingAccount, LendingHub, LendingSecurity } from './lending-hub';
import type { LendingDays, LendingValidators } from './lending-rules';
import type { LendingService } from './lending-service';
import { listOf, withPercentSign } from './rates';

// What clients have asked the lender for, and what he made of it.

const ALL = '-1';
const { DISPATCHING, PROCESSING, SUCCESS, WAITING } = applyDetailStatus;
const answered: readonly string[] = [DISPATCHING, PROCESSING, SUCCESS];
/** Entered on the lender's own platform. */
const BY_LENDER = ['STV', 'SVL'];

export interface ApplicationsHost {
  readonly clock: Clock;
  readonly service: Pick<LendingService, 'queryDemands' | 'queryExtensions' | 'queryChannels'>;
  readonly hub: Pick<LendingHub, 'getAssetsList'>;
  readonly days: LendingDays;
  readonly rules: LendingValidators;
  accountOf(clientId: string): LendingAccount | undefined;
  /** Their names, by market and code. */
  names(securities: readonly { market: string; stkcode: string }[]): Promise<ReadonlyMap<string, string>>;
}

interface ClientsAsked {
  accounts: readonly AccountChoice[];
}

interface DemandsAsked extends ClientsAsked {
  date: { begin: string; end: string };
  orderStatus: readonly string[];
  stock: LendingSecurity | '' | undefined;
}

const accountsField = (host: ApplicationsHost) => ({
  ...{ name: 'accounts' as const, label: '产品账户', kind: 'accounts', value: [] as readonly AccountChoice[] },
  props: () => ({ options: host.hub.getAssetsList(), mulTitle: '全部产品/账户', placeholder: '全部产品/账户' }),
});

/** Of the chosen accounts, or of all. */
function clientsOf(chosen: readonly AccountChoice[], { hub }: ApplicationsHost): string[] {
  const ids = new Set(chosen.map(({ value }) => textOf(value)));
  const all = hub.getAssetsList();
  const meant = !ids.size || ids.has(ALL) ? all : all.filter(({ value }) => ids.has(value));
  return [...new Set(meant.map(({ custid }) => custid))];
}

function demandForm(host: ApplicationsHost, securities: object): Omit<FormSpec<DemandsAsked>, 'onSubmit'> {
  const today = host.days.today();
  const last = () => shiftDay(host.days.businessDay(), 1);
  return {
    fields: [
      {
        ...{ name: 'date', label: '申请日期', kind: 'dates', value: { begin: today, end: today } },
        props: { isDisabled: (day: string) => day > last() },
        validators: [
          ({ begin, end }: DemandsAsked['date']) =>
            host.rules.validateQueryRange([begin, end].filter(Boolean).join()).msg,
        ],
      },
      accountsField(host),
      {
        ...{ name: 'orderStatus', label: '申请状态', kind: 'choices', value: openStatuses },
        props: {
          placeholder: '全部申请状态',
          options: Object.entries(Dict.applyDetailStatusCn).map(([value, label]) => ({ value, label })),
        },
      },
      {
        name: 'stock',
        label: '证券查找',
        kind: 'stock',
        value: '',
        props: { placeholder: '证券代码查找', ...securities },
      },
    ],
  };
}

/** Who sees what was asked for until today goes on seeing that when another day has begun. */
export function followDay(date: DemandsAsked['date'], before: Day, today: Day): DemandsAsked['date'] {
  if (date.end !== before) return date;
  return { begin: date.begin === before ? today : date.begin, end: today };
}

/** What the form says, as the lender is asked. */
export function genReqParam({ date, orderStatus, stock }: Omit<DemandsAsked, 'accounts'>): TradeRow {
  return {
    ...{ createdDateBeg: date.begin, createdDateEnd: date.end, code: stock ? stock.stkcode : '' },
    status: (orderStatus.length ? orderStatus : Object.keys(applyDetailStatus)).join(),
  };
}

const termText = (days: unknown, rate: unknown) => `${textOf(days)}天 ${withPercentSign(rate)}`;

/** "2,000/7天 8.5%": each part that the lender has said yes to. */
export function confirmedText(row: TradeRow): string {
  const [numbers, days, rates] = ['confirmDemandNum', 'confirmDurationNum', 'confirmRate'].map((field) =>
    listOf(row[field]),
  );
  if (!answered.includes(textOf(row['orderStatus'])) || !numbers!.length || !days!.length || !rates!.length) return '';
  return numbers!.map((qty, at) => `${Number(qty).toLocaleString('en')}/${termText(days![at], rates![at])}`).join('; ');
}

export function demandRow(
  row: TradeRow,
  account: LendingAccount | undefined,
  names: ReadonlyMap<string, string>,
): TradeRow {
  const { clientId, clientName, demandCode } = row;
  const market = marketsOfCounters.get(textOf(row['exchangeType']));
  return {
    ...{ ...row, kid: `${textOf(clientId)}_${textOf(row['id'])}`, clientid: clientId, clientname: clientName },
    ...{ stkcode: demandCode, market, demandName: names.get(`${market}:${textOf(demandCode)}`) ?? '' },
    ...(account && { projectid: account.projectid, projectname: accountNameOf(account) }),
    confirmRateText: confirmedText(row),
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

const colours: Readonly<Record<string, string>> = { SUCCESS: 'green', FAIL: 'red', CANCEL: 'gray', EXPIRED: 'gray' };
/** By its name, as rows show it. */
function statusClass(shown: unknown): string {
  const status = Object.entries(Dict.applyDetailStatusCn).find(([, name]) => name === shown)?.[0] ?? '';
  return `${colours[status] ?? 'yellow'} text-left`;
}
const plain = cellClassOf(demandColumns);
/** So many terms of an application count for its place. */
const TERMS = 6;
const digitsOf = (field: string) => (row: TradeRow) => Number(textOf(row[field]).replace(/\D/g, '')) || 0;

/** Term by term: the days, and where these are the same the rate. */
export const termOrder: OrderOf = Array.from({ length: TERMS }, (_, at) => [
  (row: TradeRow) => Number(listOf(row[F.FN_QUERY_DURATIONS])[at] ?? -1),
  (row: TradeRow) => Number(listOf(row[F.FN_QUERY_RATES])[at] ?? -1),
]).flat();

export interface DemandActions {
  readonly actions: readonly ListAction[];
  open?(row: TradeRow): void;
  /** What the field for a security searches in. */
  readonly securities: object;
}

export function demandList(
  host: ApplicationsHost,
  { actions, open, securities }: DemandActions,
): ListDescription<SharedFilterKey> {
  let channels: ReadonlyMap<string, string> = new Map();
  return {
    name: 'lending.applyDetail',
    ...pagedQuery<DemandsAsked, never>({
      clock: host.clock,
      form: demandForm(host, securities),
      question:
        ({ accounts, ...asked }) =>
        async () => {
          const [answer, known] = await Promise.all([
            host.service.queryDemands(clientsOf(accounts, host), genReqParam(asked)),
            channels.size ? channels : host.service.queryChannels(),
          ]);
          channels = known;
          const rows = told(answer);
          const found = rows.map((row) => ({
            ...{ stkcode: textOf(row['demandCode']), market: marketsOfCounters.get(textOf(row['exchangeType'])) ?? '' },
          }));
          const names = await host.names(found);
          return { rows: rows.map((row) => demandRow(row, host.accountOf(textOf(row['clientId'])), names)) };
        },
    }),
    columns: demandColumns,
    values: {
      [F.FN_QUERY_ORDER_STATUS]: (row) => captionText(Dict.applyDetailStatusCn, row['orderStatus']),
      [F.FN_ORDER_CHANNEL]: ({ orderChannel: code }) =>
        channels.get(textOf(code)) ?? captionText(Dict.applyDetailChannelCn, code),
      [F.FN_DURATION_NUM]: (row) => {
        const rates = listOf(row[F.FN_QUERY_RATES]);
        return listOf(row[F.FN_QUERY_DURATIONS])
          .map((days, at) => termText(days, rates[at]))
          .join('; ');
      },
    },
    orders: {
      [F.FN_DURATION_NUM]: termOrder,
      [F.FN_CONFIRM_RATE_TEXT]: (row) => Number(textOf(row['confirmRateText']).split('/')[0]!.replaceAll(',', '')) || 0,
      [F.FN_CREATED_DATE]: digitsOf('createdDate'),
      [F.FN_BEGIN_DATE]: digitsOf('beginDate'),
      [F.FN_LAST_BEGIN_DATE]: digitsOf('lastBeginDate'),
    },
    cellClass(field, row) {
      if (field === F.FN_DEMAND_CODE || field === F.FN_DEMAND_NAME) return 'yellow1 text-left';
      if (field !== F.FN_QUERY_ORDER_STATUS) return plain(field);
      return statusClass(row[field]);
    },
    filters: [],
    sort: { sortKey: F.FN_CREATED_DATE, asc: false },
    actions,
    ...(open && { open }),
    ...{ empty: '没有符合条件的券源申请', exportName: '券源申请' },
  };
}

function told({ rows, fault }: LendingRows): readonly TradeRow[] {
  if (fault) throw new Error(fault);
  return rows;
}

/** Why an application can't be taken back, or ''. */
export function repealFault({ orderChannel, orderStatus }: TradeRow): string {
  if (BY_LENDER.includes(textOf(orderChannel))) return '该申请单为Stavel平台录入，不允许撤销。';
  return textOf(orderStatus) === WAITING ? '' : '只有待处理状态可以发起撤销。';
}

/** It can be changed here where it was made here. */
export const isChangeable = ({ orderChannel, orderStatus }: TradeRow): boolean =>
  textOf(orderChannel) === applyDetailChannel.OBL && textOf(orderStatus) === WAITING;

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
const dated = extensionColumns.filter(({ dataType }) => dataType === 'string').map(({ title }) => title);
const plainExtension = cellClassOf(extensionColumns.filter(({ dataType }) => dataType !== 'string'));

/** What can be done with one of them, as its row draws it. */
export type ExtensionAction = (row: TradeRow) => object | undefined;

export function extensionList(host: ApplicationsHost, action: ExtensionAction): ListDescription<SharedFilterKey> {
  return {
    name: 'lending.extendDetail',
    ...pagedQuery<ClientsAsked, never>({
      clock: host.clock,
      form: { fields: [accountsField(host)] },
      question:
        ({ accounts }) =>
        async () => {
          const rows = told(await host.service.queryExtensions(clientsOf(accounts, host)));
          return { rows: rows.map((row) => ({ ...row, kid: textOf(row['id']), client_id: row['clientId'] })) };
        },
    }),
    columns: extensionColumns,
    values: {
      clientId: ({ clientId }) => accountNameOf(host.accountOf(textOf(clientId))),
      orderStatus: ({ orderStatus }) => captionText(Dict.applyDetailStatusCn, orderStatus) || textOf(orderStatus),
      demandType: ({ demandType }) => captionText(Dict.applyDetailTypeCn, demandType) || textOf(demandType),
      rate: ({ rate }) => withPercentSign(rate),
      confirmRate: ({ confirmRate }) => withPercentSign(confirmRate),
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
      return statusClass(row[field]);
    },
    drawings: { action },
    filters: [],
    sort: { sortKey: 'createdDate_s', asc: false },
    ...{ empty: '没有展期申请', exportName: '展期申请' },
  };
}
