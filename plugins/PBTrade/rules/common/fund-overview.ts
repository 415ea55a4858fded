import { type Callback, errorOf, type LbmAnswer, type TradeRow } from '@ob/trade';

const AT_ONCE = 3;
/** Orders, matches, holdings and money. */
const ALL_RECORDS = 15;

/**
 * Brings the records of accounts up to date with their counters, three accounts at a time. `callback` hears the first
 * success of each three: then there is something new to show.
 */
export async function queryFundAuthority(
  syncData: (params: TradeRow, callback: Callback) => void,
  fundAccounts: readonly unknown[],
  callback: (answer: LbmAnswer) => void,
): Promise<void> {
  for (let start = 0; start < fundAccounts.length; start += AT_ONCE) {
    let isTold = false;
    const group = fundAccounts.slice(start, start + AT_ONCE).map(
      (fundacct) =>
        new Promise<void>((resolve) =>
          syncData({ fundacct, datafilter: ALL_RECORDS }, (error, answer) => {
            if (answer && !error && !errorOf(answer) && !isTold) {
              isTold = true;
              callback(answer);
            }
            resolve();
          }),
        ),
    );
    await Promise.all(group);
  }
}
