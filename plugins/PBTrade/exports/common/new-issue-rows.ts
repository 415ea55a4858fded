/*
 * Makes the lines of the file of new shares: one for each pair of an A-share issue and an account
 * of the two kinds that has the file ticked. The amount is the smaller of the issue's own maximum
 * and the account's limit, which comes from its money in one market and from its quotas in the
 * others. Until the issues are told there are no lines.
 */
import {
  accountBusiFlag,
  calcMinUtil,
  div,
  PBDicts as F,
  isAGpStkType,
  marketType,
  numberOf,
  plainRow,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { cellsOf } from './export-columns';
import { accountsWith } from './export-kinds';
import type { LiveExportInit } from './live-exports';

const cells = cellsOf('newstk', false);
const kinds = new Set<string>([accountBusiFlag.stock, accountBusiFlag.credit]);
const LOT = 100;

/** How much of each of today's new shares each account may ask for. */
export function newIssueLines(init: LiveExportInit, moneyOf: (projectid: unknown) => number): string[] {
  const issues = (init.ipoInfo ?? []).filter((issue) =>
    isAGpStkType(textOf(issue['stktype']), textOf(issue['market'])),
  );
  return accountsWith('newstk', init)
    .filter(({ busiflag }) => kinds.has(textOf(busiflag)))
    .flatMap((account) =>
      issues.map((issue) => {
        // A maximum that is no number counts as 0; as NaN it would make the amount NaN too.
        const most = numberOf(issue[F.FN_IPO_MAX_QTY]) || 0;
        const amount = Math.min(most, limitOf(init, account, issue, moneyOf));
        return plainRow(cells({ ...issue, projectid: account['projectid'], [F.FN_IPO_MAX_AMT]: amount }));
      }),
    );
}

function limitOf(
  { secuidDatasAll }: LiveExportInit,
  account: TradeRow,
  issue: TradeRow,
  moneyOf: (projectid: unknown) => number,
): number {
  const market = textOf(issue['market']);
  if (market === marketType.NT) {
    const price = numberOf(issue[F.FN_IPO_LOWER_PRICE]) || 0;
    // Without a price nothing is divided, and the limit is 0.
    return price ? calcMinUtil(div(moneyOf(account['projectid']), price), LOT) : 0;
  }
  const isOf = (quota: TradeRow) =>
    textOf(quota['projectid']) === textOf(account['projectid']) &&
    textOf(quota['market']) === market &&
    Boolean(quota['isStar']) === Boolean(issue['isStar']);
  // Quotas add up: 3000 and 2000 give 5000, which a maximum of 4000 then cuts to 4000. No matching
  // quota gives 0.
  return secuidDatasAll.filter(isOf).reduce((sum, { limitqty }) => sum + (numberOf(limitqty) || 0), 0);
}
