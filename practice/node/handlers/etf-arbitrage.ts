/*
 * Answers what is asked about ETFs and the shares behind them: prices of the constituents, traded
 * totals, holdings at the ATP counter and how much of a basket an account can deliver. Some
 * questions have function ids of their own in the handlers; the basket questions are keyed by a
 * counter's business number and return complete replies. Both ways lead through `fundOf` where a
 * fund is named, so an unknown ETF or a wrong channel is refused alike. Subscriptions and the
 * check of an order's profit number share the state kept in `etfArbitrage`.
 */
import { add } from '../../../base/core/common/decimal';
import { countersMarkets, marketsOfCounters } from '../../../base/core/common/trade/markets';
import { OriParamValue } from '../../../base/core/common/trade/ori-param-value';
import { numberOf, type TradeRow, textOf } from '../../../base/core/common/trade/row';
import { isETFStkType } from '../../../base/core/common/trade/security-kinds';
import { asset_path_type, ftPositionType, marketType } from '../../../base/core/common/vocabulary/codes';
import { PB_LBM } from '../../../base/core/common/vocabulary/function-ids';
import { PB_MENU } from '../../../base/core/common/vocabulary/menus';
import { quoteRow } from '../../common/base-info/account-data';
import { cardsOf, fundAccountOf } from '../../common/base-info/accounts';
import { constituentsOf, waysOf } from '../../common/funds';
import type { Securities, Security } from '../../common/securities';
import { projectIds } from '../../common/seed-projects';
import { type Handlers, type Reply, refuse, texts } from '../calls';
import type { Firm } from '../firm';

// What is asked between an ETF and its basket: prices of the shares, what an account has of them, and who follows it.

const MOST_HOLDINGS = 300;

/** The fund that a question is about, or why there is none. */
function fundOf(
  securities: Securities,
  { market, ofcode }: TradeRow,
  way: readonly [string, unknown],
): Security | Reply {
  // Needs a security that exists and is an ETF, and a channel that this fund can be created or
  // redeemed by.
  const fund = securities.get(textOf(market), textOf(ofcode));
  if (!fund || !isETFStkType(fund.stktype)) return refuse(-1, `ETF不存在(ofcode)：${textOf(ofcode)}`);
  // The channel comes with the name of its parameter, because callers spell it differently and the
  // refusal quotes the name they used.
  const [name, value] = way;
  return waysOf(fund).includes(textOf(value)) ? fund : refuse(-1, `申赎通道不正确(${name})：${textOf(value)}`);
}

export const etfArbitrageHandlers: Handlers = {
  /** All constituents of an ETF, priced now. */
  [PB_LBM.QUERY_ETF_CONSTITUENT_QUOTATION]({ params }, { securities, prices, clock }) {
    const fund = fundOf(securities, params, ['channeltype', params['channeltype']]);
    // A security has a `code` and a refusal hasn't, which tells the two results of `fundOf` apart.
    // The refusal is passed on as it is.
    if (!('code' in fund)) return fund;
    const shares = constituentsOf(securities, fund, params['channeltype']);
    return { sets: [shares.map(({ security }) => quoteRow(security, prices, clock.now()))] };
  },

  /** What the user's accounts have traded of each ETF today, beside what everybody has. */
  [PB_LBM.ETF_MATCH_SUMMARY]({ params, session }, { exchange, securities, market: data, etfArbitrage }) {
    if (numberOf(params['userid']) !== session.user.uid) return refuse(-1, '用户编号不正确(userid)');
    const projects = new Set(projectIds(session.user.projects));
    // Totals by market and code, gathered in one pass over the matches so that each profit row
    // below needs just one lookup.
    const own = new Map<string, { qty: number; amount: number }>();
    for (const match of exchange.matches.values()) {
      const security = securities.get(textOf(match['market']), textOf(match['stkcode']));
      const isTraded = security && isETFStkType(security.stktype) && projects.has(numberOf(match['projectid']));
      // Creations and redemptions are skipped, since they aren't trades on the market and would
      // swell the day's turnover.
      if (!isTraded || issued.has(textOf(match['bsflag']))) continue;
      const key = `${security.market}:${security.code}`;
      const { qty, amount } = own.get(key) ?? { qty: 0, amount: 0 };
      own.set(key, {
        qty: add(qty, numberOf(match['matchqty'])),
        amount: add(amount, numberOf(match['matchamt'])),
      });
    }
    // Rows follow the list of profits, not the user's trades. An ETF the user hasn't traded is
    // still told, with '0' and '0.00', and one that was traded but isn't in the list doesn't
    // appear.
    const rows = etfArbitrage.profits.map(({ market, ofcode }) => {
      const [security, done] = [securities.get(textOf(market), textOf(ofcode))!, own.get(`${market}:${ofcode}`)];
      // The user's own trades are added to the market's total, so that the whole is never less
      // than the part: 1000000 on the market and 500 of one's own give a `matchqty` of 1000500.
      const all = data.roughTotal({ security });
      return {
        ...{ market, etfcode0: ofcode, etfmatchqty: String(done?.qty ?? 0) },
        etfmatchamt: (done?.amount ?? 0).toFixed(2),
        matchqty: String(Math.round(add(all.volume, done?.qty ?? 0))),
        matchamt: add(all.amount, done?.amount ?? 0).toFixed(2),
      };
    });
    return { sets: [rows] };
  },

  /** From then on the profits of the user's organisation can be subscribed to. */
  [PB_LBM.SUBSCRIBE_MENU]({ params, session }, { etfArbitrage }) {
    // The menu, the organisation and the action are all checked before anything is changed.
    const { action, orgid, menuid } = texts(params, 'action', 'orgid', 'menuid');
    if (Number(menuid) !== PB_MENU.ETF_ARBITRAGE) return refuse(-1, `菜单不支持订阅(menuid)：${menuid}`);
    if (orgid !== session.user.orgid) return refuse(-1, `机构编号不正确(orgid)：${orgid}`);
    if (action !== 'A' && action !== 'D') return refuse(-1, `订阅类型不正确(action)：${action}`);
    // Followers are kept by organisation and in a set, so a second subscription from the same
    // organisation adds nothing.
    if (action === 'A') etfArbitrage.followers.add(orgid);
    return {};
  },

  /** What an account on ATP has, up to 300 holdings at a time. `position_str` says where to go on. */
  [PB_LBM.QUERY_ATP_HOLD]({ params, session }, { exchange, projects, prices, securities }) {
    const { fundacct, pathtype, businessid } = texts(params, 'fundacct', 'pathtype', 'businessid');
    const own = new Set(projectIds(session.user.projects));
    // A fund account of somebody else isn't found here, and it ends in the same refusal as one at
    // another counter.
    const project = projects.find((one) => own.has(one.projectid) && fundAccountOf(one) === fundacct);
    if (project?.pathtype !== asset_path_type.ATP) return refuse(-1, `资金账户不在ATP柜台(fundacct)：${fundacct}`);
    if (pathtype !== asset_path_type.ATP) return refuse(-1, `柜台类型不正确(pathtype)：${pathtype}`);
    if (businessid !== '400606') return refuse(-1, `业务编号不正确(businessid)：${businessid}`);
    const [from, size] = [numberOf(params['position_str']) || 0, numberOf(params['page_size'])];
    // Unlike in `pageOf`-style answers, a size must be given: a missing or zero `page_size` is
    // refused and doesn't mean everything.
    if (!(size > 0 && size <= MOST_HOLDINGS)) return refuse(-1, `每页条数应为1至${MOST_HOLDINGS}(page_size)`);
    const account = exchange.accounts.get(project.projectid)!;
    // Keeps long holdings with something in them and without a `schemeid`. Positions and
    // `total_num` count this filtered list, not all that the account has.
    const held = [...account.holdings.values()].filter(
      ({ schemeid, direction, stkholdqty }) => !schemeid && direction === ftPositionType.Long && stkholdqty > 0,
    );
    // `last_index` counts from 0, so the next request starts at the last one plus 1. After a full
    // first page of 300 it is 299, and `position_str` becomes 300.
    const rows = held.slice(from, from + size).map((holding, at) => {
      const security = securities.get(holding.market, holding.stkcode)!;
      return {
        ...{ fund_account_id: fundacct, security_id: security.code, security_symbol: security.name },
        ...{ market_id: marketsOfAtp[security.market] ?? '', qty: String(holding.stkholdqty) },
        available_qty: String(account.deliverable(security)),
        etf_redemption_qty: String(account.sellable(security, ftPositionType.Long)),
        ...{ cost_price: String(holding.costprice), last_price: String(prices.quote(security).last) },
        ...{ last_index: from + at, total_num: held.length },
      };
    });
    return { sets: [rows] };
  },
};

/** Made by issuers and taken back, not traded. */
const issued = new Set(['01', '02', '0I']);
/**
 * Holdings on a market that isn't listed here are still told, with an empty `market_id`.
 */
const marketsOfAtp: Readonly<Record<string, string>> = { [marketType.sh]: '101', [marketType.sz]: '102' };

const BASKET_HOLDINGS = 333647;
const HOLDERS = 331300;

/** Counters are asked the same in their own words. */
type Question = (projectid: number, firm: Firm, asked: TradeRow) => Reply;

/**
 * The dispatcher in the counters' handlers looks questions up here by `businessid` and passes
 * their parameters already merged into one record.
 */
export const basketQuestions: Readonly<Record<number, Question>> = {
  /** Of each share of a basket: how much can go into it, and how much can be sold. */
  [BASKET_HOLDINGS](projectid, { exchange, securities }, { exchange_type, stock_code, channel_type }) {
    // The counter's names are changed to those that `fundOf` reads. An unknown `exchange_type`
    // becomes an empty market.
    const ofcode = stock_code;
    const market = marketsOfCounters.get(textOf(exchange_type)) ?? '';
    const fund = fundOf(securities, { market, ofcode }, ['channel_type', channel_type]);
    if (!('code' in fund)) return fund;
    const account = exchange.accounts.get(projectid)!;
    // The two amounts are measured differently: `deliverable` for what may go into the basket and
    // `sellable` for what may be sold.
    const rows = constituentsOf(securities, fund, channel_type).map(({ security }) => ({
      component_code: security.code,
      exchange_type: countersMarkets.get(security.market),
      enable_amount: String(account.deliverable(security)),
      enable_sell: String(account.sellable(security, ftPositionType.Long)),
    }));
    return { sets: [rows] };
  },
  /** The account's shareholder cards. Only professional investors have the right to ETFs' baskets. */
  [HOLDERS](projectid, { exchange }) {
    // The right belongs to the project, so it is the same on each of its cards. Cards are told for
    // Shanghai first and then Shenzhen, one row each.
    const { isProfessional } = exchange.accounts.get(projectid)!.project;
    const cards = [marketType.sh, marketType.sz].flatMap((market) =>
      cardsOf({ projectid }, market).map((stock_account) => ({
        ...{ stock_account, exchange_type: countersMarkets.get(market), holder_rights: isProfessional ? '0E' : '0' },
      })),
    );
    return { sets: [cards] };
  },
};

/** Why an order can't be booked to a profit that terminals were shown, or ''. */
export function profitRefusal(row: TradeRow, { securities, etfArbitrage }: Firm): string {
  // An order carries the two fields inside `ori_paramvalue`, in the part for ETF arbitrage. If
  // neither is there, the order has nothing to do with a profit and passes.
  const { etfcode, profit_sno } = OriParamValue.getVal(
    textOf(row['ori_paramvalue']),
    OriParamValue.Module.ETFArbitrage,
  );
  if (etfcode === undefined && profit_sno === undefined) return '';
  // The order names the fund by code without a market, so both exchanges are tried.
  const isKnown = [marketType.sh, marketType.sz].some((market) => {
    const fund = securities.get(market, textOf(etfcode));
    return fund && isETFStkType(fund.stktype);
  });
  // Each field is checked only if it has a value: an order with just a `profit_sno` skips this
  // test, and one with just an `etfcode` skips the next.
  if (etfcode && !isKnown) return `ETF不存在(etfcode)：${textOf(etfcode)}`;
  return !profit_sno || etfArbitrage.isTold(textOf(profit_sno))
    ? ''
    : `套利利润编号不正确(profit_sno)：${textOf(profit_sno)}`;
}
