/*
 * Describes two lists of a lending desk: applications for securities, and applications to extend a
 * loan. Each description joins a query form, a question to the lending service, the look of its
 * columns and its texts for an empty list and for export. A question turns the chosen accounts
 * into client ids, asks the service, throws if the answer carries a fault, and reshapes the rows
 * for drawing. Beside them stand the rules for which applications can be taken back or changed,
 * and the helper that moves a date range on when a new day begins.
 */
import {
  type AccountChoice,
  applyDetailChannel,
  applyDetailStatus,
  type Clock,
  type Day,
  Dict,
  demandLook,
  demandRow,
  extensionLook,
  PBDicts as F,
  type FormSpec,
  type ListAction,
  type ListDescription,
  marketsOfCounters,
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

// What clients have asked the lender for, and what he made of it.

const ALL = '-1';
const { WAITING } = applyDetailStatus;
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
  // A function, so the options are read from the hub when the props are asked for, not when the
  // form is described.
  props: () => ({ options: host.hub.getAssetsList(), mulTitle: '全部产品/账户', placeholder: '全部产品/账户' }),
});

/** Of the chosen accounts, or of all. */
function clientsOf(chosen: readonly AccountChoice[], { hub }: ApplicationsHost): string[] {
  // Nothing chosen means the same as the entry for all: every account in the hub's list.
  const ids = new Set(chosen.map(({ value }) => textOf(value)));
  const all = hub.getAssetsList();
  const meant = !ids.size || ids.has(ALL) ? all : all.filter(({ value }) => ids.has(value));
  // Several accounts can belong to one client, and the lender is asked by client: accounts of c1,
  // c1 and c2 give c1 and c2.
  return [...new Set(meant.map(({ custid }) => custid))];
}

function demandForm(host: ApplicationsHost, securities: object): Omit<FormSpec<DemandsAsked>, 'onSubmit'> {
  const today = host.days.today();
  // The latest day that can be picked is one past the business day. It is worked out at each call
  // and so moves with the day, while the default range keeps the day on which the form was
  // described. Days are compared as texts, which works for a form like 20240105.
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
  // A range that ends on another day was chosen on purpose and stays. When 20240105 gives way to
  // 20240108, 0105 to 0105 becomes 0108 to 0108, 0102 to 0105 becomes 0102 to 0108, and 0102 to
  // 0103 is left alone.
  if (date.end !== before) return date;
  return { begin: date.begin === before ? today : date.begin, end: today };
}

/** What the form says, as the lender is asked. */
export function genReqParam({ date, orderStatus, stock }: Omit<DemandsAsked, 'accounts'>): TradeRow {
  // No status chosen means all of them, and they are spelled out, joined by commas, rather than
  // sent as an empty text. Without a security the code is empty.
  return {
    ...{ createdDateBeg: date.begin, createdDateEnd: date.end, code: stock ? stock.stkcode : '' },
    status: (orderStatus.length ? orderStatus : Object.keys(applyDetailStatus)).join(),
  };
}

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
  // Filled by the first question that brings channels and kept for as long as this description
  // lives. The look reads it through a function, so it finds the map that is there when a cell is
  // drawn.
  let channels: ReadonlyMap<string, string> = new Map();
  return {
    name: 'lending.applyDetail',
    ...pagedQuery<DemandsAsked, never>({
      clock: host.clock,
      form: demandForm(host, securities),
      question:
        ({ accounts, ...asked }) =>
        async () => {
          // Both are asked at the same time, the channels only while none are known. If either
          // call rejects, the question fails and the channels are asked for again next time.
          const [answer, known] = await Promise.all([
            host.service.queryDemands(clientsOf(accounts, host), genReqParam(asked)),
            channels.size ? channels : host.service.queryChannels(),
          ]);
          // Kept before told can throw: a fault in the applications doesn't cost the channels that
          // arrived with it.
          channels = known;
          const rows = told(answer);
          // The lender's exchange types are translated into markets here, and an unknown one
          // becomes an empty market.
          const found = rows.map((row) => ({
            ...{ stkcode: textOf(row['demandCode']), market: marketsOfCounters.get(textOf(row['exchangeType'])) ?? '' },
          }));
          // Awaited before the rows are built, because demandRow takes the names as they are at
          // that moment.
          const names = await host.names(found);
          return { rows: rows.map((row) => demandRow(row, host.accountOf(textOf(row['clientId'])), names)) };
        },
    }),
    ...demandLook((code) => channels.get(code)),
    filters: [],
    sort: { sortKey: F.FN_CREATED_DATE, asc: false },
    actions,
    ...(open && { open }),
    ...{ empty: '没有符合条件的券源申请', exportName: '券源申请' },
  };
}

/**
 * A fault becomes an exception, so that a failed question isn't taken for an empty list.
 */
function told({ rows, fault }: LendingRows): readonly TradeRow[] {
  if (fault) throw new Error(fault);
  return rows;
}

/** Why an application can't be taken back, or ''. */
export function repealFault({ orderChannel, orderStatus }: TradeRow): string {
  // The channel is looked at first, so an application entered with the lender gets this reason
  // even while it is still waiting.
  if (BY_LENDER.includes(textOf(orderChannel))) return '该申请单为Stavel平台录入，不允许撤销。';
  return textOf(orderStatus) === WAITING ? '' : '只有待处理状态可以发起撤销。';
}

/** It can be changed here where it was made here. */
export const isChangeable = ({ orderChannel, orderStatus }: TradeRow): boolean =>
  textOf(orderChannel) === applyDetailChannel.OBL && textOf(orderStatus) === WAITING;

/** What can be done with one of them, as its row draws it. */
export type ExtensionAction = (row: TradeRow) => object | undefined;

/**
 * Asks by account alone, with neither dates nor statuses. The action is a drawing in a column of
 * the row, not an entry of a menu as in the list above.
 */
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
          // The row keeps the lender's own fields and gains kid, its id as text, and client_id
          // beside clientId.
          return { rows: rows.map((row) => ({ ...row, kid: textOf(row['id']), client_id: row['clientId'] })) };
        },
    }),
    ...extensionLook(host.accountOf),
    drawings: { action },
    filters: [],
    sort: { sortKey: 'createdDate_s', asc: false },
    ...{ empty: '没有展期申请', exportName: '展期申请' },
  };
}
