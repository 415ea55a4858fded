/*
 * Adds up matched and wanted amounts for each account from the instructions, then turns them into
 * ratios. Accounts are walked once to build their rows and to sum net purchases and net assets by
 * fund; a second walk puts the fund's ratio on each row.
 */
import { add, div, round, sub } from '../../../base/core/common/decimal';
import type { TradeRow } from '../../../base/core/common/trade/row';
import { isStock } from '../base-info/securities';
import type { Securities } from '../securities';
import type { Account } from './account';
import { dealOf } from './deals';
import { isWanted } from './instr-notes';
import type { InstrRow } from './rows';

/**
 * Rounded to four decimals, so 1 of 3 gives 0.3333; a whole of zero gives 0 instead of a division
 * by zero.
 */
const ratio = (part: number, whole: number) => (whole ? round(div(part, whole), 4) : 0);

/** How far today's tasks of accounts have come: purchases and sales of shares, bonds and funds at the exchanges. */
export function taskProgress(
  accounts: Iterable<Account>,
  instrs: Iterable<InstrRow>,
  securities: Securities,
): TradeRow[] {
  const tasks = new Map<number, { buy: [number, number]; sell: [number, number] }>();
  for (const instr of instrs) {
    const { projectid, bsflag, market, stkcode, instramt, matchamt } = instr;
    const [deal, security] = [dealOf(bsflag), securities.get(market, stkcode)];
    if (deal?.kind !== 'trade' || !security || !isStock(security)) continue;
    const task = tasks.get(projectid) ?? { buy: [0, 0], sell: [0, 0] };
    tasks.set(projectid, task);
    // of what was taken back or refused only the matched part was a task
    const wanted = isWanted(instr) ? Number(instramt) : matchamt;
    // Each pair holds the matched amount first and the wanted one second, and the deal's side
    // picks which pair grows.
    const [matched, all] = task[deal.side];
    task[deal.side] = [add(matched, matchamt), add(all, wanted)];
  }
  const funds = new Map<unknown, { balance: number; netasset: number }>();
  const rows = [...accounts].flatMap((account) => {
    const { projectid, projectname, fundid, fundname } = account.project;
    const task = tasks.get(projectid);
    // An account without a task gets no row, and its net assets don't enter the fund's sum.
    if (!task) return [];
    const [[buyMatchamt, buyTaskamt], [sellMatchamt, sellTaskamt]] = [task.buy, task.sell];
    const [bsMatchamt, bsTaskamt] = [add(buyMatchamt, sellMatchamt), add(buyTaskamt, sellTaskamt)];
    // Purchases less sales, so an account that sold more than it bought has a negative ratio.
    const [balance, netasset] = [sub(buyMatchamt, sellMatchamt), Number(account.assetRow().netasset)];
    const fund = funds.get(fundid) ?? { balance: 0, netasset: 0 };
    funds.set(fundid, { balance: add(fund.balance, balance), netasset: add(fund.netasset, netasset) });
    return [
      {
        ...{ projectid, projectname, fundid, fundname, buyMatchamt, buyTaskamt, sellMatchamt, sellTaskamt },
        ...{ bsMatchamt, bsTaskamt, buyTaskProgress: ratio(buyMatchamt, buyTaskamt) },
        ...{ sellTaskProgress: ratio(sellMatchamt, sellTaskamt), bsTaskProgress: ratio(bsMatchamt, bsTaskamt) },
        bsAssetRatio: ratio(balance, netasset),
      },
    ];
  });
  // A fund's sums are complete only after its last account. Net purchases of 300 and -100 on net
  // assets of 1000 and 3000 give the fund 200 / 4000 = 0.05, which is not the mean of the two
  // accounts' ratios.
  return rows.map((row) => {
    const { balance, netasset } = funds.get(row.fundid)!;
    return { ...row, fundData: { bsAssetRatio: ratio(balance, netasset) } };
  });
}
