import {
  div,
  PBDicts as F,
  type LiveRecords,
  match_type_const,
  matchedAt,
  numberOf,
  PB_MSG,
  type TradeRow,
  textOf,
  toDisposable,
} from '@ob/trade';

// What became of each order, in one row: what was matched, that it was taken back or refused, and the orders that the firm
// never took.

export interface MatchRecords {
  orders: LiveRecords;
  matches: LiveRecords;
  notices: Pick<LiveRecords, 'all' | 'onChange'>;
  /** Only of these: there may be a hundred thousand others. */
  belongs(order: TradeRow): boolean;
  order(kid: string): TradeRow | undefined;
  /** The exchange's own record tells of an instruction with this number. */
  isTold(instrsno: unknown): boolean;
  nameOf(market: string, stkcode: string): string;
  /** All of the instruction that an order belongs to. */
  matchesOf(instrkid: unknown): readonly TradeRow[];
}

const { INSTR, NOTICE_ORDER_FAILED, NOTICE_CANCEL_ORDER_FAILED } = PB_MSG.NOTICE_SUB_TYPE;
const failed = new Set<unknown>([NOTICE_ORDER_FAILED, NOTICE_CANCEL_ORDER_FAILED]);
const refusals = new Set<unknown>(['t0TradeError', 't0AllinError']);
const { match, wasteOrder, cancelMatch } = match_type_const;

export function matchedOrders({
  orders,
  matches,
  notices,
  belongs,
  order,
  matchesOf,
  nameOf,
  isTold,
}: MatchRecords): LiveRecords {
  function rowOf(kid: string): TradeRow[] {
    const record = order(kid);
    const own =
      record && belongs(record)
        ? matchesOf(record[F.FN_INSTRKID]).filter((row) => textOf(row[F.FN_ORDERKID]) === kid)
        : [];
    const [first] = own;
    if (!record || !first) return [];
    const [quantity, amount] = [F.FN_MATCHQTY, F.FN_MATCHAMT].map((field) => numberOf(record[field]) || 0);
    const latest = own.reduce((one, other) => (matchedAt(other) > matchedAt(one) ? other : one), first);
    return [
      {
        ...record,
        [F.FN_MATCHTYPE]: quantity ? match : first[F.FN_MATCHTYPE],
        [F.FN_MATCHSNO]: first[F.FN_MATCHSNO],
        [F.FN_MATCHPRICE]: quantity ? div(amount!, quantity) : 0,
        ...{ [F.FN_TRDDATE]: latest[F.FN_TRDDATE], [F.FN_MATCHTIME]: latest[F.FN_MATCHTIME] },
      },
    ];
  }
  const ofOrders = (rows: Iterable<TradeRow>) => [...rows].flatMap((row) => rowOf(textOf(row[F.FN_KID])));
  const ofMatches = (rows: Iterable<TradeRow>) =>
    [...new Set([...rows].map((row) => textOf(row[F.FN_ORDERKID])))].flatMap(rowOf);
  const refused = (rows: Iterable<TradeRow>) =>
    [...rows]
      .flatMap((notice) => (isTold(notice[F.FN_INSTRSNO]) ? [] : refusalOf(notice)))
      .map((row) => ({
        ...row,
        [F.FN_STKNAME]: nameOf(textOf(row[F.FN_MARKET]), textOf(row[F.FN_STKCODE])),
      }));
  return {
    ...orders,
    all: () => [...refused(notices.all()), ...ofOrders(orders.all())],
    onChange(listener) {
      const listening = [
        orders.onChange((rows) => listener(ofOrders(rows))),
        // a match may come before its order
        matches.onChange((rows) => listener(ofMatches(rows))),
        notices.onChange((rows) => listener(refused(rows))),
      ];
      return toDisposable(() => {
        for (const one of listening) one.dispose();
      });
    },
  };
}

/** A message about an order that the firm has not taken, or that failed at the exchange without being there. */
function refusalOf(notice: TradeRow): TradeRow[] {
  const kind = notice[F.FN_NOTICE_SUB_TYPE];
  const isRefused = kind === INSTR && refusals.has(notice[F.FN_BUSI_SOURCE]);
  if (!isRefused && !failed.has(kind)) return [];
  return [
    {
      ...notice,
      [F.FN_KID]: `refused_${textOf(notice[F.FN_KID])}`,
      [F.FN_MATCHTYPE]: kind === NOTICE_CANCEL_ORDER_FAILED ? cancelMatch : wasteOrder,
      [F.FN_TRDDATE]: Number(textOf(notice[F.FN_NOTICE_DATE]).slice(0, 8)) || '',
      [F.FN_MATCHTIME]: Number(textOf(notice[F.FN_NOTICE_DATE]).slice(8)) || '',
      [F.FN_ORDERQTY]: notice[F.FN_INSTRQTY],
      ...{ [F.FN_MATCHQTY]: 0, [F.FN_MATCHAMT]: 0, [F.FN_MATCHPRICE]: 0, isRefusal: true },
    },
  ];
}
