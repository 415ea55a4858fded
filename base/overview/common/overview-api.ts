import type { Ask, Told } from '../../backend/common/ask';
import { type TradeRow, textOf } from '../../core/common/trade/row';
import { getFundStkTypeStr, type SecurityKind } from '../../core/common/trade/security-kinds';
import { marketType } from '../../core/common/vocabulary/codes';
import { PB_LBM } from '../../core/common/vocabulary/function-ids';
import { PBDicts } from '../../core/common/vocabulary/pbdicts';

export const QueryType = { assets: 1, flow: 2, direction: 3, benchmark: 4, holdings: 5, units: 6 } as const;
export type QueryType = (typeof QueryType)[keyof typeof QueryType];

const functions: Readonly<Record<QueryType, number>> = {
  [QueryType.assets]: PB_LBM.FUND_OVERVIEW_ASSET_INFO,
  [QueryType.flow]: PB_LBM.FUND_OVERVIEW_ASSET_FLOW,
  [QueryType.direction]: PB_LBM.FUND_OVERVIEW_ASSET_DIRECTION,
  [QueryType.benchmark]: PB_LBM.FUND_OVERVIEW_INDEX_BENCHMARK_DIRECTION,
  [QueryType.holdings]: PB_LBM.FUND_OVERVIEW_HOLD_DETAIL,
  [QueryType.units]: PB_LBM.FUND_OVERVIEW_PROJECT_ASSET,
};

const styles: Readonly<Record<SecurityKind, string>> = {
  A股: 'stk-asset-text',
  港股: 'stk-asset-hk-text',
  基金: 'fund-asset-text',
  期货: 'ft-asset-text',
  债券: 'bond-asset-text',
  期权: 'opt-asset-text',
  其他: 'other-asset-text',
};

/** So many accounts are asked about at once. */
const TOGETHER = 3;

/** What the firm knows of products and of their days. */
export class FundOverviewApi {
  constructor(private readonly ask: Ask) {}

  /** The whole list. Without a product: of all. */
  queryFundOverview(fundid: unknown, querytype: QueryType, extra: object = {}): Promise<Told> {
    const whole = { current_page: 1, page_size: -1, begin_date: 0, end_date: 0 };
    return this.ask(functions[querytype], { querytype, ...whole, fundid, ...extra });
  }

  /** Has the counters tell the firm of the accounts, until the first of them has: answers whether one did. */
  async queryFundAuthority(fundAccounts: readonly unknown[]): Promise<boolean> {
    for (let at = 0; at < fundAccounts.length; at += TOGETHER) {
      const asked = fundAccounts.slice(at, at + TOGETHER);
      const answers = asked.map((fundacct) => this.ask(PB_LBM.DATA_SYNC, { fundacct, datafilter: 15 }));
      if ((await Promise.race(answers)).errcode === 0) return true;
    }
    return false;
  }

  /** The kind of asset that a holding is, and its style. */
  getFundStkTypeStr(holding: TradeRow): readonly [SecurityKind, string] {
    const [market, stktype, code] = [PBDicts.FN_MARKET, PBDicts.FN_STKTYPE, PBDicts.FN_STKCODE].map((field) =>
      textOf(holding[field]),
    ) as [string, string, string];
    const isOverTheCounter = market === marketType.CW;
    const kind = isOverTheCounter ? '基金' : getFundStkTypeStr(stktype, market, code);
    return [kind, styles[kind]];
  }
}
