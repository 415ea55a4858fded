/*
 * Sums up matches by security and side for the accounts a user may see, and lists his put-back
 * orders. `statisticsOf` builds one handler for each kind of query: it checks the request, finds
 * the matches in the day records, adds them up in `summed`, completes each sum in `told` and cuts
 * out the page last. `putBacks` reads instructions instead of matches and returns them one by one.
 * Both check that the accounts belong to the user before they touch the records.
 */
import { add, div, mul, round, sub } from '../../../base/core/common/decimal';
import { isRecord, numberOf, splitList, type TradeRow, textOf } from '../../../base/core/common/trade/row';
import { Dict } from '../../../base/core/common/vocabulary/captions';
import { DetailQueryType } from '../../../base/core/common/vocabulary/codes';
import { PB_LBM } from '../../../base/core/common/vocabulary/function-ids';
import { clientOf, fundAccountOf } from '../../common/base-info/accounts';
import { detailTypeOf } from '../../common/day-records';
import { dealOf } from '../../common/exchange/deals';
import type { Exchange } from '../../common/exchange/exchange';
import { isPutBack } from '../../common/exchange/put-backs';
import { projectIds } from '../../common/seed-projects';
import { type Call, type Handlers, type Reply, refuse } from '../calls';
import type { Firm } from '../firm';
import type { Session } from '../logins';
import { letter } from './trade';

// What accounts have traded, summed up by security and side; and what became of bonds that they wanted to put back.

type UserCall = Call & { session: Session };

const MOST_ROWS = 1000;
/** Of each account, or of all of them together. */
const sumtypes = { account: 1, security: 2 } as const;

/**
 * `types` are the kinds of detail rows that the handler counts, and `querytype` is the one value
 * the request must carry, so a query sent to the wrong function is refused instead of giving an
 * empty sum.
 */
function statisticsOf(querytype: number, ...types: readonly number[]) {
  return ({ params, session }: UserCall, { exchange, dayRecords }: Firm): Reply => {
    const { conditions, accounts } = params;
    if (letter(params['instrtype']) !== '1') return refuse(-1, `instrtype有误：${letter(params['instrtype'])}`);
    if (numberOf(params['querytype']) !== querytype) return refuse(-1, `querytype有误：${textOf(params['querytype'])}`);
    const ids = splitList(accounts).map(Number);
    if (!ids.length) return refuse(-1, 'accounts不能为空');
    const own = new Set(projectIds(session.user.projects));
    // One foreign account refuses the whole request; it is not just left out.
    if (!ids.every((id) => own.has(id))) return refuse(-1, '没有查询该账户的权限');
    if (!isRecord(conditions)) return refuse(-1, 'conditions不能为空');
    // Missing fields and texts that are no numbers become 0, so the comparisons below never meet
    // NaN.
    const number = (field: string) => numberOf(conditions[field]) || 0;
    const [size, page, sumtype] = [number('page_size'), number('current_page'), number('sumtype')];
    if (!(size > 0 && size <= MOST_ROWS && page >= 1)) return refuse(-1, 'page_size或current_page有误');
    if (!Object.values<number>(sumtypes).includes(sumtype)) return refuse(-1, `sumtype有误：${sumtype}`);
    const today = exchange.moment().date;
    // A missing date means today, so a request without dates covers today alone.
    const [begin, end] = [number('begin_date') || today, number('end_date') || today];
    // With dates written like 20240305, a difference of 10000 is one year: 20230305 to 20240305
    // passes, one day more gives 10001 and is refused.
    if (begin > end || end > today || end - begin > 10_000) return refuse(-1, '日期区间有误');
    const [markets, strategies] = ['markets', 'strategy_id'].map((field) => splitList(conditions[field])) as [
      string[],
      string[],
    ];
    // Finds the first market without a caption. An empty list is refused by the same message, with
    // nothing after the colon.
    const unknown = markets.find((market) => !(market in Dict.MarketCn));
    if (unknown || !markets.length) return refuse(-1, `markets有误：${unknown ?? ''}`);
    if (!strategies.length) return refuse(-1, 'strategy_id不能为空');
    const stkcode = textOf(conditions['stkcode']);
    // A match does not carry its strategy itself, so it is read from the instruction behind it. No
    // instruction or no strategy gives '0', which a request must list in strategy_id to get such
    // matches. The result is text because the requested ids are.
    const algorithmOf = (row: TradeRow) => {
      const instr = exchange.instrOf(Number(row['instrsno']), textOf(row['stkid']));
      return String(Number(instr?.['strategy_id']) || 0);
    };
    const isMeant = (row: TradeRow) =>
      types.includes(detailTypeOf(row)) &&
      markets.includes(textOf(row['market'])) &&
      (!stkcode || stkcode === row['stkcode']);
    const found = dayRecords.find('match', { ids, begin, end, isMeant });
    // All matches are fetched, not a page of them, because paging applies to the sums, and a sum
    // needs all its matches.
    const matches = found.rows(0, found.count).filter((row) => strategies.includes(algorithmOf(row)));
    const sums = summed(matches, sumtype === sumtypes.account).map((row) => told(row, exchange));
    const rows = sums.slice((page - 1) * size, page * size);
    // total_count is the number of sums, not of matches or of rows on this page.
    const record = { current_page: page, page_size: size, total_count: sums.length };
    // A page past the end has no second set, only the record.
    return { sets: rows.length ? [[record], rows] : [[record]] };
  };
}

/**
 * The map keeps the order in which each key first came up, so the pages stay stable for the same
 * matches.
 */
function summed(matches: readonly TradeRow[], isOfAccounts: boolean): TradeRow[] {
  const sums = new Map<string, TradeRow>();
  for (const match of matches) {
    const { projectid, market, stkcode, stkname, bsflag, matchqty, matchamt, fee } = match;
    // Buys and sells of one security stay apart through bsflag. With isOfAccounts false the first
    // part is empty, so matches of accounts 1 and 2 in the same security and side share one key.
    const key = [isOfAccounts ? projectid : '', market, stkcode, bsflag].join();
    // The projectid 0 marks a sum over several accounts; `told` relies on it.
    const sum = sums.get(key) ?? {
      ...{ projectid: isOfAccounts ? projectid : 0, market, stkcode, stkname, bsflag_ret: bsflag },
      ...{ matchqty: 0, matchamt: 0, fee: 0 },
    };
    // Puts a new row in place of the old one; the rows of the day records are left as they are.
    sums.set(key, {
      ...sum,
      matchqty: add(Number(sum['matchqty']), Number(matchqty)),
      matchamt: add(Number(sum['matchamt']), Number(matchamt)),
      fee: add(Number(sum['fee']), Number(fee)),
    });
  }
  return [...sums.values()];
}

/** Who buys pays the fee besides, who sells gets so much less. */
function told({ fee, ...sum }: TradeRow, exchange: Exchange): TradeRow {
  const [projectid, qty, amount] = [sum['projectid'], sum['matchqty'], sum['matchamt']].map(Number) as [
    ...[number, number, number],
  ];
  const security = { market: textOf(sum['market']), stkcode: textOf(sum['stkcode']) };
  // Whatever dealOf does not know as a buy is treated as a sale. With an amount of 1000 and a fee
  // of 5, clearamt is 1005 for a buy and 995 for a sale.
  const isBought = dealOf(textOf(sum['bsflag_ret']))?.side === 'buy';
  // For the 0 of a joint sum there is no project, and the fund, customer and account fields are
  // left out.
  const project = projectid ? exchange.account({ projectid }).project : undefined;
  // The average price divides by the multiplier too: an amount of 1000 for a quantity of 2 with
  // multiplier 10000 gives 0.05. A quantity of 0 gives 0 instead of a division by zero.
  return {
    ...{ ...sum, clearamt: isBought ? add(amount, Number(fee)) : sub(amount, Number(fee)) },
    // of one option, as its price is told, not of its contract
    avgprice: qty ? round(div(amount, mul(qty, exchange.security(security).multiplier)), 4) : 0,
    ...(project && { fundid: project.fundid, custid: clientOf(project), fundacct: fundAccountOf(project) }),
  };
}

const putBackFields = ['begindate', 'enddate', 'fundacct', 'stkcode', 'show_bsflag', 'market'];

/** Bonds are taken back at once, or the order is a waste one. */
function putBacks({ params, session }: UserCall, { exchange, dayRecords }: Firm): Reply {
  // A parameter outside the list is refused, so a misspelt filter does not silently widen the
  // result.
  const unknown = Object.keys(params).find((field) => !putBackFields.includes(field));
  if (unknown) return refuse(-1, `未知的参数：${unknown}`);
  const lists = ['fundacct', 'show_bsflag', 'market'].map((field) => splitList(params[field]));
  const [funds, sides, markets] = lists as [string[], string[], string[]];
  // Requests name fund accounts while the records go by project id, so this map serves both to
  // check ownership and to translate. Projects without an account in the exchange are skipped.
  const own = new Map(
    projectIds(session.user.projects).flatMap((projectid) => {
      const project = exchange.accounts.get(projectid)?.project;
      return project ? [[fundAccountOf(project), projectid] as const] : [];
    }),
  );
  if (!funds.length) return refuse(-1, 'fundacct不能为空');
  const stranger = funds.find((one) => !own.has(one));
  if (stranger) return refuse(-1, `没有查询该账户的权限：${stranger}`);
  if (!sides.length || !sides.every(isPutBack)) return refuse(-1, `show_bsflag有误：${sides.join()}`);
  // Other than in statisticsOf, a missing date does not mean today. It becomes 0 and is refused:
  // begin by itself, end because begin is then greater.
  const [begin, end] = [numberOf(params['begindate']) || 0, numberOf(params['enddate']) || 0];
  if (!begin || begin > end || end > exchange.moment().date) return refuse(-1, '日期区间有误');
  const stkcode = textOf(params['stkcode']);
  // Markets are not checked beforehand; an empty list matches no row and gives an empty result.
  const isMeant = (row: TradeRow) =>
    sides.includes(textOf(row['bsflag'])) &&
    markets.includes(textOf(row['market'])) &&
    (!stkcode || stkcode === row['stkcode']);
  // The `!` holds because the search for a stranger above has found each fund account in the map.
  const found = dayRecords.find('instr', { ids: funds.map((one) => own.get(one)!), begin, end, isMeant });
  return {
    sets: [
      found.rows(0, found.count).map((row): TradeRow => {
        // The row's stkcode is renamed so that it does not hide the one from the request.
        const { projectid, market, stkcode: code, stkname, bsflag, instrqty, directdate, directtime, instrsno } = row;
        // Each row gives its full quantity both as ordered and as cancelled, and directtime is
        // multiplied by 1000 for ordertime.
        return {
          ...{ projectid, market, stkcode: code, stkname, show_bsflag: bsflag, orderdate: directdate },
          ...{ fundacct: fundAccountOf(exchange.account({ projectid: Number(projectid) }).project), instrsno },
          ...{ ordertime: Number(directtime) * 1000, orderqty: instrqty, td_matchstat: '1', td_cancelqty: instrqty },
        };
      }),
    ],
  };
}

const { stock, block, fixedIncome, option } = DetailQueryType;

/**
 * The first two differ only in the querytype they insist on and the kinds of details they count: 1
 * covers stock, block and fixed income, 8 covers options.
 */
export const statisticsHandlers: Handlers = {
  [PB_LBM.DETAIL_STATISTIC_STOCK_OPTION_OBOP_XH]: statisticsOf(1, stock, block, fixedIncome),
  [PB_LBM.DETAIL_STATISTIC_STOCK_OPTION_OBOP_QH]: statisticsOf(8, option),
  [PB_LBM.DETAIL_STATISTIC_STOCK_OPTION_OBOP_ZQHSJG]: putBacks,
};
