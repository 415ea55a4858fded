/*
 * Derives a contract row from the match alone: the term read out of the security's name gives the
 * due date, and that date with amount and rate gives the interest and the sum to clear.
 */
import { div } from '../../../base/core/common/decimal';
import { isRepoTrade } from '../../../base/core/common/trade/flags';
import type { TradeRow } from '../../../base/core/common/trade/row';
import { buybackContractStatus } from '../../../base/core/common/vocabulary/codes';
import { costOf, daysLater } from '../agreements/interest';

/** The contract that a repo on an exchange leaves behind: its rate is in percent, as it was traded. Nothing of other matches. */
export function repoContractOf(match: TradeRow): (TradeRow & { projectid: number }) | undefined {
  if (!isRepoTrade(String(match.bsflag))) return undefined;
  const { kid, projectid, fundid, market, stkcode, stkid, stkname, bsflag, trddate, matchtime, matchsno } = match;
  const [matchqty, matchprice, amount, begun] = [match.matchqty, match.matchprice, match.matchamt, trddate].map(Number);
  // The first run of digits in the name is the term in days, so a name with "007" in it gives 7. A
  // name without digits counts as one day.
  const days = Number(/\d+/.exec(String(stkname))?.[0] ?? 1);
  const due = daysLater(begun!, days);
  // The traded price is the rate in percent: 1.85 goes in as 0.0185.
  const { interest, total } = costOf({ amount: amount!, rate: div(matchprice!, 100), begun: begun!, due });
  return {
    ...{ kid: `repo_${kid}`, projectid: Number(projectid), fundid, market, stkcode, stkid, stkname, bsflag, trddate },
    ...{ matchtime, matchqty, matchprice, matchamt: amount, bb_intr: interest, clearamt: total, bb_days: days },
    ...{ bb_matchdate: due, bb_status: buybackContractStatus.notYetDue, trdmatchid: String(matchsno) },
  };
}
