import {
  accountOrders,
  agreedRates,
  codeOrders,
  PBDicts as F,
  type ListDescription,
  type ListSource,
  type MatchKindHost,
  matchColumnsPlain,
  matchColumnsWithRepo,
  matchKinds,
  matchSums,
  nameOrder,
  type RowTest,
  sortableColumnsOf,
} from '@ob/trade';
import type { SearchFilterKey } from './filters';
import { ELSEWHERE, hidden, isOfOthers } from './today-orders';

export interface TodayMatchesHost extends MatchKindHost {
  source: ListSource;
  /** Whether the user took part in what led to the match. */
  isOwn: RowTest;
  /** No records are kept in the window. */
  isSpeedMode: boolean;
}

const columns = sortableColumnsOf(
  [matchColumnsPlain, matchColumnsWithRepo],
  [
    { title: F.FN_MATCHTIME_S, width: 92 },
    { title: F.FN_MATCHSNO, width: 84, dataType: undefined },
    { title: F.FN_FUNDNAME_PROJECTNAME, width: 190, minWidth: 172 },
    { title: F.FN_STKCODE, width: 76 },
    { title: F.FN_STKNAME, width: 96 },
    { title: F.FN_BSFLAG_S, width: 102 },
    ...[F.FN_MATCHPRICE_S, F.FN_MATCHQTY, F.FN_MATCHAMT_S],
    { title: F.FN_MATCHTYPE_S, width: 84 },
    { title: F.FN_INSTRSNO, width: 84, dataType: undefined },
    { title: F.FN_REMARK, minWidth: 130 },
    ...[F.FN_TRDDATE, F.FN_EX_TRADE_MARKET, F.FN_MATCHCODE, F.FN_CUSTID_S, F.FN_EX_FUNDACCT].map(hidden),
  ],
);

/** The matches of today's orders. */
export function todayMatches(host: TodayMatchesHost, isMeant = isOfOthers): ListDescription<SearchFilterKey> {
  const { stock } = matchKinds(host);
  return {
    name: 'match.query.InstrMatchQry',
    source: host.source,
    accepts: (row) => host.isOwn(row) && isMeant(row),
    columns,
    ...stock,
    adjust: (row) => ({ ...stock.adjust?.(row), ...agreedRates(row) }),
    orders: {
      ...accountOrders(host),
      ...codeOrders(F.FN_BSFLAG, F.FN_STKCODE, F.FN_MARKET, F.FN_MATCHTYPE),
      [F.FN_STKNAME]: nameOrder(F.FN_STKNAME),
    },
    filters: ['stFunds', 'instrMatchStatus', 'stock', 'instrNo'],
    sort: [F.FN_MATCHTIME_S, F.FN_MATCHSNO].map((sortKey) => ({ sortKey, asc: false })),
    sums: matchSums,
    counts: ({ rows = 0, match = 0, discard = 0 }) => [
      ['ORDER_STATUS_ALL', rows],
      ['ORDER_STATUS_MATCH', match],
      ['ORDER_STATUS_DISCARD', discard],
    ],
    empty: host.isSpeedMode ? ELSEWHERE : '今天还没有成交',
    exportName: '今日成交',
  };
}
