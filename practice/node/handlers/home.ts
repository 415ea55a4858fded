/*
 * Serves the figures, holdings, banners and function cards of the home page. The six overview
 * queries are built by overviewOf, which checks the querytype, turns the call into an Asked with
 * all the user's accounts and hands it to a short answer function. Those functions mostly pass the
 * question on to the firm's overview, with ofDays refusing bad periods first; holdings come from
 * heldToday. Banners and cards skip this path and answer through fromPlatform.
 */
import { isDay } from '../../../base/core/common/calendar';
import { numberOf, type TradeRow, textOf } from '../../../base/core/common/trade/row';
import { PB_LBM } from '../../../base/core/common/vocabulary/function-ids';
import { heldRows } from '../../common/holding-reports';
import { projectIds } from '../../common/seed-projects';
import { fromPlatform, type Handlers, type Reply, refuse, texts } from '../calls';
import type { Firm } from '../firm';
import type { Session } from '../logins';

interface Asked {
  readonly ids: readonly number[];
  /**
   * 0 when no product is named. The asset query then wants an orgid instead, and heldToday lets
   * every account through.
   */
  readonly fundid: number;
  readonly from: string;
  readonly to: string;
  readonly params: TradeRow;
}

/** What products are worth and were worth, and what else the home page shows. */
export const homeHandlers: Handlers = {
  ...overviewOf(PB_LBM.FUND_OVERVIEW_ASSET_INFO, 1, ({ overview }, { ids, fundid, params }) =>
    textOf(params['orgid']) || fundid ? { sets: [overview.products(ids, fundid)] } : refuse(-1, '缺少机构编号orgid'),
  ),
  ...overviewOf(PB_LBM.FUND_OVERVIEW_ASSET_FLOW, 2, ({ overview }, { ids, fundid, from, to }) =>
    ofDays(from, to, () => [overview.flow(ids, fundid, from, to)]),
  ),
  ...overviewOf(PB_LBM.FUND_OVERVIEW_ASSET_DIRECTION, 3, ({ overview }, { ids, fundid, from, to }) =>
    ofDays(from, to, () => [overview.trend(ids, fundid, from, to)]),
  ),
  ...overviewOf(PB_LBM.FUND_OVERVIEW_INDEX_BENCHMARK_DIRECTION, 4, ({ overview }, { from, to, params }) => {
    const { markets, stkcode } = texts(params['stock_params'], 'markets', 'stkcode');
    // Bad days and an index that isn't found both end as undefined, so one refusal below covers
    // them and names everything that was asked.
    const rows = isDay(from) && isDay(to) ? overview.index(markets, stkcode, from, to) : undefined;
    return rows ? { sets: [rows] } : refuse(-1, `没有该指数或日期：${markets} ${stkcode} ${from}-${to}`);
  }),
  ...overviewOf(PB_LBM.FUND_OVERVIEW_HOLD_DETAIL, 5, (firm, { ids, fundid }) => ({
    sets: [ids.flatMap((id) => heldToday(firm, id, fundid))],
  })),
  ...overviewOf(PB_LBM.FUND_OVERVIEW_PROJECT_ASSET, 6, ({ overview }, { ids, fundid }) => ({
    sets: [overview.units(ids, fundid)],
  })),

  [PB_LBM.HOME_QUERY_BANNERS]: (_call, { contentDesk }) => fromPlatform('', contentDesk.shown),

  /** All cards by category, or with `querytype` 1 those that the user likes. */
  [PB_LBM.HOME_OPER_QUERY]({ params, session }, { functionCards }) {
    const { querytype } = texts(params.body, 'querytype');
    return fromPlatform('', querytype === '1' ? functionCards.likedBy(session.user.uid) : functionCards.categories);
  },
  [PB_LBM.HOME_OPER_MANAGE]({ params, session }, { functionCards }) {
    const { parentId, minorId, mark } = texts(params.body, 'parentId', 'minorId', 'mark');
    // What like returns is passed on as the message of the answer. A mark other than '1' takes the
    // card off the user's liked ones.
    return fromPlatform(functionCards.like(session.user.uid, parentId, minorId, mark === '1'));
  },
};

/** What an account of the product holds, whatever schemes it belongs to. */
function heldToday(firm: Firm, projectid: number, product: number): TradeRow[] {
  const { exchange } = firm;
  // With a product given, an account that is missing from the exchange yields undefined here,
  // which differs from the product, so it adds no rows.
  if (product && exchange.accounts.get(projectid)?.project.fundid !== product) return [];
  return heldRows(firm, projectid, exchange.moment().date).flatMap((row) => {
    // Rows of schemes are left out because they are parts of what the account's own rows already
    // tell; adding them would count the same holding twice. Rows with nothing left are dropped
    // too.
    if (row['schemeid'] || !row['holdqty']) return [];
    // The page reads these figures under other names. The old names stay in the row as well, since
    // the whole row is spread before the new ones.
    const { cost: holdcost, floatprofit_d: floatprofit, dayreturn: pricechange } = row;
    const { stktype } = exchange.security({ market: textOf(row['market']), stkcode: textOf(row['stkcode']) });
    return [{ ...row, stktype, holdcost, floatprofit, pricechange }];
  });
}

/**
 * Gives a table with a single entry, so that its result can be spread among the handlers. A
 * querytype that doesn't fit the function number is refused before any figure is worked out.
 */
function overviewOf(funcid: number, querytype: number, answer: (firm: Firm, asked: Asked) => Reply): Handlers {
  return {
    [funcid]({ params, session }: { params: TradeRow; session: Session }, firm: Firm) {
      if (numberOf(params['querytype']) !== querytype) return refuse(-1, `querytype应为${querytype}`);
      const { begin_date: from, end_date: to } = texts(params, 'begin_date', 'end_date');
      const ids = projectIds(session.user.projects);
      return answer(firm, { ids, fundid: numberOf(params['fundid']) || 0, from, to, params });
    },
  };
}

/**
 * The sets come as a function so that nothing is computed for a refused period. Comparing the days
 * as text is enough once both are known to be days, and a period of one day is allowed.
 */
const ofDays = (from: string, to: string, sets: () => NonNullable<Reply['sets']>): Reply =>
  isDay(from) && isDay(to) && from <= to ? { sets: sets() } : refuse(-1, `日期有误：${from}-${to}`);
