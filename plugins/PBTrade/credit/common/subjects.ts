/*
 * Turns the records of each account into list rows, and describes the lists that show them. The
 * table subjectKinds holds what differs between the four kinds: where rows come from, which
 * columns they have and which stored field is the rate. subjectList adds what they share, such as
 * captions, sort orders and cell classes. Rows keep the stored values, and text is made from them
 * only when a cell is read. Nothing is kept here between calls; accounts, rates and quantities
 * come from the host each time.
 */
import {
  accountOrders,
  accountValues,
  asset_path_type,
  CashType,
  captionText,
  cellClassOf,
  codeOrder,
  columnTable,
  Dict,
  PBDicts as F,
  formatPercent,
  type ListDescription,
  type ListSource,
  numberOf,
  type RowHost,
  type TradeRow,
  textOf,
} from '@ob/trade';
import type { CreditAccount } from '../../data/common/credit-counters';
import type { SearchFilterKey } from '../../lists/common/filters';
import { marketName } from './list-parts';

// What credit accounts may trade: securities that can be bought with a loan, or borrowed and sold, and those that count
// as collateral. The firm has a list for every account.

export interface SubjectAccount extends CreditAccount {
  /**
   * Keys are market and code, such as 1:600010; lentAnew looks records up by them.
   */
  readonly allTargets: ReadonlyMap<string, TradeRow>;
  readonly allCollateral: ReadonlyMap<string, TradeRow>;
}

export interface SubjectHost extends RowHost {
  subjects(): readonly SubjectAccount[];
  /** Securities that are kept for one account alone. */
  reserved(): Iterable<TradeRow>;
  stockName(market: string, stkcode: string): string;
  /** A year's interest, as fractions. */
  rates(row: TradeRow): { rzintrrate: number; rqintrrate: number } | undefined;
  /** What is lent of a security to everybody. */
  lendable(row: TradeRow): number;
}

export type SubjectKind = 'financing' | 'securities' | 'special' | 'cltrl';

interface Kind {
  readonly label: string;
  /** What its export is called. */
  readonly title: string;
  readonly empty: string;
  rows(host: SubjectHost): Iterable<TradeRow>;
  /** Of the stored record: the share that has to be there as margin, or that counts. */
  readonly rate: string;
  readonly columns: ListDescription['columns'];
  readonly filters: readonly SearchFilterKey[];
  values?(host: SubjectHost): ListDescription['values'];
}

const { ATP, hts, uft } = asset_path_type;
/** They lend only what is kept for an account. */
const LENT = 'creditstkctrl';
/**
 * Typed as a set of unknown, so that a pathtype can be looked up without a cast.
 */
const withoutPool = new Set<unknown>([ATP, hts]);

/**
 * The status argument names the field of the record that becomes the row's status. The record is
 * spread last, so a field it has itself wins over one set here, the kid included. The kid joins
 * project, path, market, code and cash type with dashes.
 */
function targetRow({ projectid, fundid }: SubjectAccount, record: TradeRow, status: string): TradeRow {
  const { pathtype, market, stkcode } = record;
  return {
    kid: [projectid, pathtype, market, stkcode, CashType.NORMAL_CASH].map(textOf).join('-'),
    ...{ fundid, projectid, [F.FN_SLO_STATUS]: record[status], updatetime: record['upddate'], ...record },
  };
}

/**
 * One record serves two lists: financing reads its status from creditfundctrl, securities from
 * creditstkctrl.
 */
function* targetsOf(accounts: readonly SubjectAccount[], status: string): Iterable<TradeRow> {
  for (const account of accounts) {
    for (const record of account.allTargets.values()) yield targetRow(account, record, status);
  }
}

const withPool = (host: SubjectHost) => host.subjects().filter(({ pathtype }) => !withoutPool.has(pathtype));

/** The rows of securities of which everybody can borrow more now, or less. */
export function* lentAnew(host: SubjectHost, pools: readonly TradeRow[]): Iterable<TradeRow> {
  const accounts = withPool(host);
  for (const { pathtype, market, stkcode } of pools) {
    for (const account of accounts) {
      // Gives false for an account on another path and undefined for one without this target; both
      // are passed over. A pool of path m, market 1 and code 600010 thus reaches only accounts on
      // m that list 1:600010.
      const record = account.pathtype === pathtype && account.allTargets.get(`${market}:${stkcode}`);
      // Built by the same function and status field as the rows of the securities list, so the kid
      // is the same and the new row can be matched with the old one.
      if (record) yield targetRow(account, record, LENT);
    }
  }
}

function* collateralOf(accounts: readonly SubjectAccount[]): Iterable<TradeRow> {
  // The kid puts the project before the map's key: project 1 and key 1:600010 give 1:1:600010.
  // Only the fields named here reach the row, so a new column needs its field added.
  for (const { projectid, fundid, allCollateral } of accounts) {
    for (const [key, record] of allCollateral) {
      const { market, stkcode, pledgerate, stockgroup_name, upddate } = record;
      yield {
        ...{ kid: `${textOf(projectid)}:${key}`, fundid, projectid, market, stkcode, pledgerate },
        ...{ stockgroup_name, updatetime: upddate },
      };
    }
  }
}

/**
 * A missing or unreadable number is shown as zero per cent.
 */
const percent = (value: unknown) => formatPercent(numberOf(value) || 0);
const sortable = true;
const market = { title: F.FN_EX_MARKET, label: '交易市场', width: 89 } as const;
const code = { title: F.FN_STKCODE, label: '证券代码', sortable, width: 109 } as const;
const name = { title: F.FN_STKNAME, label: '证券名称', width: 129 } as const;
const status = { title: F.FN_SLO_STATUS, label: '标的状态', sortable, width: 89 } as const;
const account = { title: F.FN_FUNDNAME_PROJECTNAME, label: '产品/账户', sortable, width: 289 } as const;
const numbers = [
  { title: F.FN_CUSTID, label: '客户编号', width: 96 },
  { title: F.FN_EX_FUNDACCT, label: '资金账户' },
] as const;
const lent = { title: F.FN_ENABLE_QTY, label: '可融券数量', dataType: 'number', sortable, width: 129 } as const;
/**
 * The cells hold formatted text; sorting goes by the numbers under orders in subjectList.
 */
const rate = (title: string, label: string, width: number) =>
  ({ title, label, dataType: 'string', sortable, width }) as const;

const targetFilters = ['stFunds', 'uderlyingStatus', 'stock'] as const;
const interestOfLoans = (host: SubjectHost) => (row: TradeRow) => {
  // Unknown rates leave the cell empty, so that they don't look like a loan free of interest.
  const rates = host.rates(row);
  return rates ? percent(rates.rzintrrate) : '';
};
const interestOfSecurities = (host: SubjectHost) => (row: TradeRow) => {
  const rates = host.rates(row);
  return rates ? percent(rates.rqintrrate) : '';
};

export const subjectKinds: Readonly<Record<SubjectKind, Kind>> = {
  financing: {
    ...{ label: '融资', title: '融资标的', empty: '没有融资标的', rate: 'rzmarginrate', filters: targetFilters },
    rows: (host) => targetsOf(host.subjects(), 'creditfundctrl'),
    columns: columnTable([
      ...[market, code, name, status, rate(F.FN_EX_FINANCING_RATE, '融资利率', 109)],
      ...[rate(F.FN_MARGINRATE, '保证金比例', 109), account, ...numbers],
    ]),
    values: (host) => ({ [F.FN_EX_FINANCING_RATE]: interestOfLoans(host) }),
  },
  securities: {
    ...{ label: '融券', title: '融券标的', empty: '没有融券标的', rate: 'rqmarginrate', filters: targetFilters },
    // Accounts whose path has no common pool are left out here, though they do appear under
    // financing.
    rows: (host) => targetsOf(withPool(host), LENT),
    columns: columnTable([
      ...[market, code, name, status, lent, rate(F.FN_EX_SECURITIES_RATE, '融券利率', 129)],
      ...[rate(F.FN_MARGINRATE, '保证金比例', 129), account, ...numbers],
    ]),
    values: (host) => ({
      [F.FN_ENABLE_QTY]: host.lendable,
      [F.FN_EX_SECURITIES_RATE]: interestOfSecurities(host),
    }),
  },
  special: {
    ...{ label: '专项', title: '专项标的', empty: '没有专项标的', rate: F.FN_MARGINRATE, filters: targetFilters },
    // These rows come ready from the host and don't pass through targetRow, so they must bring
    // their own kid and status.
    rows: (host) => host.reserved(),
    columns: columnTable([
      ...[market, code, name, status, lent, rate(F.FN_EX_SECURITIES_RATE, '融券利率', 109)],
      rate(F.FN_MARGINRATE, '保证金比例', 109),
      { title: F.FN_TODAY_REPAID_AMOUT, label: '今日已还数量', dataType: 'number', width: 109 },
      ...[account, ...numbers],
    ]),
    values: (host) => ({
      [F.FN_EX_SECURITIES_RATE]: interestOfSecurities(host),
      // its counter doesn't count them
      [F.FN_TODAY_REPAID_AMOUT]: (row) =>
        (host.account(row[F.FN_PROJECTID]) as TradeRow | undefined)?.['pathtype'] === uft
          ? '-'
          : row[F.FN_TODAY_REPAID_AMOUT],
    }),
  },
  cltrl: {
    ...{ label: '担保品', title: '担保品', empty: '没有担保品', rate: F.FN_PLEDGERATE, filters: ['stFunds', 'stock'] },
    rows: (host) => collateralOf(host.subjects()),
    columns: columnTable([market, code, name, rate(F.FN_PLEDGERATE, '折算率', 109), account, ...numbers]),
  },
};

/**
 * The space at the end parts the colour from the text-left that cellClass appends. A status not
 * listed here gets no colour.
 */
const colours: Readonly<Record<string, string>> = { 正常: 'green ', 暂停: 'red ', 作废: 'red ' };

export function subjectList(id: SubjectKind, host: SubjectHost, source: ListSource): ListDescription<SearchFilterKey> {
  const { columns, filters, rate: stored, values, title, empty } = subjectKinds[id];
  const plainClass = cellClassOf(columns);
  // The column shown and the field stored can differ: financing shows rzmarginrate under the
  // margin column, so a stored 1 appears as 100.00%.
  const shown = id === 'cltrl' ? F.FN_PLEDGERATE : F.FN_MARGINRATE;
  return {
    ...{ name: `${id}Subject`, source, columns, filters, empty, exportName: title },
    // SubjectRecords reports a vanished row with no more than its kid and this mark; it must not
    // be listed.
    accepts: (row) => row['isGone'] !== true,
    values: {
      ...accountValues(host),
      [F.FN_EX_MARKET]: marketName,
      // A security without a known name is shown by its code.
      [F.FN_STKNAME]: (row) =>
        host.stockName(textOf(row[F.FN_MARKET]), textOf(row[F.FN_STKCODE])) || textOf(row[F.FN_STKCODE]),
      [F.FN_SLO_STATUS]: (row) => captionText(Dict.target_status, row[F.FN_SLO_STATUS]),
      [shown]: (row) => percent(row[stored]),
      ...values?.(host),
    },
    orders: {
      ...accountOrders(host),
      [F.FN_STKCODE]: codeOrder(F.FN_STKCODE),
      // Compares numbers, since as text 100.00% would come before 50.00%.
      [shown]: (row) => numberOf(row[stored]) || 0,
      // Rows without known rates sort below all others, even below a rate of zero.
      [F.FN_EX_FINANCING_RATE]: (row) => host.rates(row)?.rzintrrate ?? Number.NEGATIVE_INFINITY,
      [F.FN_EX_SECURITIES_RATE]: (row) => host.rates(row)?.rqintrrate ?? Number.NEGATIVE_INFINITY,
      ...(id === 'securities' && { [F.FN_ENABLE_QTY]: host.lendable }),
    },
    cellClass(field, row) {
      if (field === F.FN_STKNAME) return 'yellow1 text-left';
      if (field === F.FN_SLO_STATUS) return `${colours[textOf(row[field])] ?? ''}text-left`;
      return plainClass(field);
    },
    sort: { sortKey: F.FN_STKCODE, asc: true },
  };
}
