import { api, systemDict } from '@ob/renderer';
import { Constants, fundDicts, getDatasetValue, PB_LBM, systemClock, type TradeRow, textOf, toldOf } from '@ob/trade';
import { observable, runInAction } from 'mobx';
import { dayLists } from '../../data/page/day-lists';
import { tradeCacheStore } from '../../data/page/trade-data';
import { tradeRequestService } from '../../data/page/trade-requests';
import type { FundDesk } from '../common/fund-issue';

// What issuers of listed funds offer, as the firm tells it. Each is asked for when a form first reads it.

const answers = observable.map<string, readonly TradeRow[]>({}, { deep: false });
const asked = new Set<string>();

export const nameIn = (item: string, code: unknown): string => systemDict.nameOf(item, textOf(code));

// what a fund consists of, and how much of it is taken, is of the day
dayLists.add(async () => {
  asked.clear();
  runInAction(() => answers.clear());
});

/** After a question that failed. */
const PAUSE = 5000;

/** What is known of it. A question that failed is asked again for who reads it later. */
function told(key: string, ask: () => Promise<readonly TradeRow[]>): readonly TradeRow[] | undefined {
  const known = answers.get(key);
  if (!known && !asked.has(key)) {
    asked.add(key);
    void ask()
      .catch(() => [])
      .then((rows) => {
        if (rows.length) runInAction(() => answers.set(key, rows));
        else systemClock.after(PAUSE, () => asked.delete(key));
      });
  }
  return known;
}

export const fundIssuers: FundDesk = {
  ways: ({ market, stkcode }) =>
    tradeCacheStore.getETFBaseInfo(market, stkcode).map((way) => ({
      ...way,
      wayname: nameIn(fundDicts.channels, way['chaneltype']),
    })),
  constituents({ market, stkcode }, chaneltype) {
    const ask = () => tradeRequestService.queryETFDetail({ market, stkcode, chaneltype });
    const rows = told(`${market}:${stkcode}:${chaneltype}`, ask);
    // money stands among the shares
    return rows?.filter((row) => textOf(row['stkcode']) !== Constants.ETFSpecial.REDEMPTION_CASH);
  },
  lof({ market, stkcode }) {
    const ask = () => api.callLBMAsync(PB_LBM.SECURITIESINFO_ALLFIELDFUND_QUERY, { market, stkcode });
    const limits = told(`${market}:${stkcode}:limits`, async () => toldOf(await ask()).data)?.[0];
    const known = told('lof', lofInfo)?.find((row) => row['stkcode'] === stkcode && row['market'] === market);
    return (known || limits) && { ...known, ...limits };
  },
};

/** Lists of all funds of a kind. They reject with the firm's reason. */
export const etfInfo = () => listOf(tradeRequestService.queryETFBaseInfo, { trdid: '0' });
export const lofInfo = () => listOf(tradeRequestService.queryLOFBaseInfo, {});

function listOf(ask: typeof tradeRequestService.queryETFBaseInfo, params: TradeRow): Promise<TradeRow[]> {
  return new Promise((resolve, reject) =>
    ask(params, (error, answer) =>
      error || !answer ? reject(new Error(error?.errmsg || '没有应答')) : resolve(getDatasetValue(answer, 0)),
    ),
  );
}
