/*
 * Maps each quote command number to a handler that takes the decoded request and a context of
 * firm, line and header, and gives back the fields of the answer. Handlers for one security look
 * it up with `find`, which throws a `Refusal` if it is not listed or the line may not see it; some
 * then let `follow` add a topic to the line. The line is the state requests share: a login writes
 * `account`, subscriptions change `topics`, and later requests on that line are judged by the
 * account.
 */
import { Exchange, QuoteExchange } from '../../base/core/common/vocabulary/enums';
import type { AccessHeader } from '../../base/schema/common/quote/blocks';
import { QuoteCommand as C, NEW_STOCKS, QuoteResult } from '../../base/schema/common/quote/commands';
import { SortDirection, TimeSeriesScene } from '../../base/schema/common/quote/enums';
import type * as M from '../../base/schema/common/quote/records';
import type { KeptStocks } from '../common/quotes/kept-stocks';
import type { Listed } from '../common/quotes/listing';
import type { Firm } from './firm';

// What the quote servers answer, by command.

export interface Line {
  send(bytes: Uint8Array): void;
  /**
   * Strings such as `follow` builds them. As a set it holds a topic once, however often it is
   * subscribed to.
   */
  readonly topics: Set<string>;
  /** Whose line it is. Only who is known may see quotes of the Hong Kong connect. */
  account: string;
}

/** What is asked can't be answered: the result says why. */
export class Refusal extends Error {
  /**
   * The number goes into the header of the answer, which then has no body.
   */
  constructor(readonly result: number) {
    super(`refused with ${result}`);
  }
}

/**
 * `clock` is not used by the handlers but by the server that runs them.
 */
export type QuoteFirm = Pick<
  Firm,
  'clock' | 'listing' | 'market' | 'rankings' | 'wholeMarket' | 'keptStocksOf' | 'staff'
>;

interface Context {
  firm: QuoteFirm;
  line: Line;
  header: AccessHeader;
}

/**
 * Undefined means that nothing is sent back. A promise is for answers that need time.
 */
type Reply<T> = (request: T, context: Context) => object | undefined | Promise<object>;

/**
 * With `never` as the request type, handlers of different requests fit into one table, and whoever
 * calls one must cast. The `satisfies` on an entry checks it against its real request.
 */
export const replies: Readonly<Record<number, Reply<never>>> = {
  [C.CMD_CONN_AUTH]: (({ account }, { line, firm }) => {
    const isKnown = firm.staff.user(account) !== undefined;
    // A failed login also clears an account that was set before, so the line loses the rights it
    // had.
    line.account = isKnown ? account : '';
    // The failure stands in the body, not in a `Refusal`, so the client gets a full answer either
    // way.
    return { error: { code: isKnown ? 0 : QuoteResult.RET_NOLOGIN, text: '' } };
  }) satisfies Reply<M.AuthReq>,

  [C.CMD_PUSH_SUB]: (({ topic }, { line }) => {
    for (const one of topic) line.topics.add(one);
    return undefined;
  }) satisfies Reply<M.Sub>,
  [C.CMD_PUSH_UNSUB]: (({ topic }, { line }) => {
    for (const one of topic) line.topics.delete(one);
    return undefined;
  }) satisfies Reply<M.UnSub>,

  [C.CMD_REQ_REALTIME]: ((request, context) => {
    // The lookup must come before `follow`: if it throws, no topic is added for a security that
    // was refused.
    const one = find(request, context);
    follow(request, context, 'rt', 'QS_NORMAL');
    return { quote: context.firm.market.quote(one, true) };
  }) satisfies Reply<M.RTReq>,
  [C.CMD_REQ_REALTIME_BATCH]: (({ ids }, { firm, line }) => {
    const mayKnow = ({ exchange }: Listed) => line.account || !hongKong.has(exchange);
    // Ids that are unlisted or not for this line are left out instead of refusing the whole batch.
    // Three ids with one unlisted give two quotes, so positions in the answer need not match those
    // in the request.
    const found = ids.flatMap(({ exchange, code }) => firm.listing.get(exchange, code) ?? []).filter(mayKnow);
    return { quotes: found.map((one) => firm.market.quote(one, true)) };
  }) satisfies Reply<M.RTBatchReq>,

  [C.CMD_REQ_TIMESERIES]: ((request, context) => {
    const one = find(request, context);
    follow(request, context, 'ts');
    const isFiveDays = request.scene === TimeSeriesScene.TS_FIVE_DAYS;
    return { priceBase: one.priceBase, data: context.firm.market.points(one, isFiveDays) };
  }) satisfies Reply<M.TSReq>,
  [C.CMD_REQ_TICK]: ((request, context) => {
    const one = find(request, context);
    follow(request, context, 'tick');
    return { priceBase: one.priceBase, data: context.firm.market.ticks(one, request.from, request.count) };
  }) satisfies Reply<M.TickReq>,
  [C.CMD_REQ_KLINE]: ((request, context) => {
    const one = find(request, context);
    // The type is part of the topic, so two types of bars are followed separately, and the push
    // side reads it back from there.
    follow(request, context, 'kline', request.type);
    const { type, from, count } = request;
    // At most 1000 bars go out at once: a count of 5000 becomes 1000, a count of 200 stays.
    return { priceBase: one.priceBase, data: context.firm.market.bars(one, type, from, Math.min(count, 1000)) };
  }) satisfies Reply<M.KLineReq>,
  [C.CMD_REQ_CAPFLOW]: ((request, context) => {
    const one = find(request, context);
    follow(request, context, 'cap', request.type);
    return { priceBase: one.priceBase, data: context.firm.market.capitalFlow(one) };
  }) satisfies Reply<M.CapFlowReq>,
  [C.CMD_REQ_CAPFLOWNG]: ((request, context) => {
    const one = find(request, context);
    follow(request, context, 'capng');
    const { market } = context.firm;
    // Worked out once and handed on, so that the history and the current flow in one answer rest
    // on the same figures.
    const capflow = market.capitalFlow(one);
    return { priceBase: one.priceBase, history: market.capitalHistory(one, capflow), capflow };
  }) satisfies Reply<M.CapFlowNgReq>,
  [C.CMD_REQ_NSCAPFLOW]: (_request, { firm }) => firm.wholeMarket.borderFlows(),

  [C.CMD_REQ_RANK]: rank satisfies Reply<M.RankReq>,
  [C.CMD_REQ_MULTI_RANK]: (({ requests }, context) =>
    Promise.all(requests.map((one) => rank(one, context))).then((data) => ({
      data,
    }))) satisfies Reply<M.MultipleRankReq>,
  [C.CMD_REQ_OPTION_RANK]: (({ underlyingId, expireDate, sort, sd, from, count }, { firm }) => {
    const options = firm.listing.optionsOn(underlyingId?.exchange ?? 0, underlyingId?.code ?? '', expireDate);
    // Whatever is not ascending is ranked as falling.
    return firm.rankings.rank(options, { sort, isRising: sd === SortDirection.SD_ASCENDING, from, count });
  }) satisfies Reply<M.OptRankReq>,

  [C.CMD_REQ_CHANGE_CHART]: ((request, { firm }) =>
    wanted(firm.wholeMarket.changes(request))) satisfies Reply<M.ChangeChartReq>,
  [C.CMD_REQ_VOLATILITY]: (({ Date: day }, { firm, header }) =>
    header.subCommand === NEW_STOCKS
      ? firm.wholeMarket.newStocks().then((data) => ({ data }))
      : wanted(firm.wholeMarket.volatility(day))) satisfies Reply<M.MarketVolatilityReq>,

  [C.CMD_REQ_SYNCSTOCK]: ((request, context) => wanted(kept(context).sync(request))) satisfies Reply<M.SyncStockReq>,
  [C.CMD_REQ_GET_PORTFOLIO_META]: (_request, context) => ({ groups: kept(context).meta }),
  [C.CMD_REQ_PORTFOLIO_RESORT_GROUP]: (({ groups }, context) => {
    const stocks = kept(context);
    // The groups are read after `resort` has succeeded, so the answer shows the new order. If it
    // gives something falsy, the request is refused.
    return wanted(stocks.resort(groups) && { groups: stocks.meta });
  }) satisfies Reply<M.ResortGroupReq>,
  [C.CMD_REQ_STOCK_ALERT]: (({ alert }, context) => {
    const stocks = kept(context);
    // Without an alert the request changes nothing and just reads the alerts back.
    if (alert) stocks.setAlert(alert);
    return { alerts: stocks.alerts };
  }) satisfies Reply<M.StockAlertReq>,
  [C.CMD_REQ_GET_USER_ALERTS]: (_request, context) => ({ alerts: kept(context).alerts }),

  [C.CMD_REQ_CODELIST]: (({ markets }, { firm }) => ({
    lists: markets.map((exchange) => ({ exchange, codes: firm.listing.codes(exchange) })),
  })) satisfies Reply<M.CodeListReq>,
  [C.CMD_REQ_CODESEARCH]: (({ keyword, exchange, count }, { firm }) => ({
    results: firm.listing.search(keyword, exchange, count || 50).map((one) => ({
      id: { exchange: one.exchange, code: one.security.code },
      info: firm.market.info(one),
    })),
  })) satisfies Reply<M.CodeSearchReq>,
  [C.CMD_REQ_QUANTITY_PRICE]: ((request, context) => {
    const one = find(request, context);
    // `from` counts entries to skip: 3 of 10 leaves the last 7, and a start beyond the end gives
    // an empty list.
    return { priceBase: one.priceBase, data: context.firm.market.volumesByPrice(one).slice(request.from) };
  }) satisfies Reply<M.QuantityPriceReq>,
} as Readonly<Record<number, Reply<never>>>;

/**
 * Read only while a request is handled, so it is set by then although it stands below the table.
 */
const hongKong: ReadonlySet<number> = new Set([Exchange.SHGT, Exchange.SZGT]);

/**
 * Takes `false` too, so that callers can write a condition and a lookup as one expression. An
 * empty list is an object and passes.
 */
function wanted<T extends object>(found: T | undefined | false): T {
  if (!found) throw new Refusal(QuoteResult.RET_PARAERR);
  return found;
}

/**
 * Ranks the members of a sector; an id of another exchange is refused. It throws before there is a
 * promise, and the server's catch depends on that: as an async function it would turn a refusal
 * into a rejection which that catch does not see.
 */
function rank({ id, sort, sd, from, count }: M.RankReq, { firm, line }: Context): Promise<M.RankRes> {
  const { listing, rankings } = firm;
  const members = wanted(id?.exchange === Exchange.SECT && listing.sector(Number(id.code)));
  // One member from the Hong Kong connect is enough to refuse the whole ranking to a line without
  // an account, unlike the batch of quotes, which leaves such members out.
  if (!line.account && members.some(({ exchange }) => hongKong.has(exchange)))
    throw new Refusal(QuoteResult.RET_NOLOGIN);
  return rankings.rank(members, { sort, isRising: sd === SortDirection.SD_ASCENDING, from, count });
}

function kept({ firm, line }: Context): KeptStocks {
  if (!line.account) throw new Refusal(QuoteResult.RET_NOLOGIN);
  return firm.keptStocksOf(line.account);
}

/**
 * An unlisted id is reported as a wrong parameter before the account is looked at, so a missing
 * login shows only for securities that exist.
 */
function find({ id }: { id?: M.SecuId }, { firm, line }: Context): Listed {
  const one = id && firm.listing.get(id.exchange, id.code);
  if (!one) throw new Refusal(QuoteResult.RET_PARAERR);
  if (hongKong.has(one.exchange) && !line.account) throw new Refusal(QuoteResult.RET_NOLOGIN);
  return one;
}

function follow(
  { id, subscribe }: { id?: M.SecuId; subscribe: boolean },
  { line }: Context,
  kind: string,
  more?: string | number,
): void {
  // A request without `subscribe` leaves earlier topics alone; it does not end them.
  if (!subscribe || !id) return;
  // Gives `q`, kind, exchange name and code, joined by dots, and a fifth part if there is one. The
  // test is against undefined, so a type of 0 is still written. The push side splits topics in
  // this same order.
  const parts = ['q', kind, QuoteExchange[id.exchange], id.code, ...(more === undefined ? [] : [more])];
  line.topics.add(parts.join('.'));
}
