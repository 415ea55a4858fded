import {
  type Callback,
  errorOf,
  getFundStkTypeStr,
  type LbmAnswer,
  type SecurityKind,
  type TradeRow,
  textOf,
} from '@ob/trade';

// For the overview of what a product owns.

const colours: Readonly<Record<SecurityKind, string>> = {
  A股: '#2761dd',
  港股: '#588ee9',
  基金: '#f03869',
  期货: '#87c01e',
  债券: '#45fb48',
  期权: '#b963ee',
  其他: '#077b84',
};

/** What kind of security a holding is, and how its share is drawn. */
export function fundStkTypeOf({ stktype, market, stkcode }: TradeRow): { text: SecurityKind; color: string } {
  const text = getFundStkTypeStr(textOf(stktype), textOf(market), textOf(stkcode));
  return { text, color: colours[text] };
}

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
