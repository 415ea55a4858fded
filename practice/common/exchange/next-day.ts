import { add, mul, sub } from '../../../base/core/common/decimal';
import type { TradeRow } from '../../../base/core/common/trade/row';
import { isStockOptionStkType } from '../../../base/core/common/trade/security-kinds';
import { buybackContractStatus } from '../../../base/core/common/vocabulary/codes';
import { openDay } from '../agreements/interest';
import type { Prices } from '../prices';
import { type Securities, type Security, underlyings } from '../securities';
import { type Account, money } from './account';
import { type Deal, dealOf, isLong } from './deals';
import { isOfFutures } from './futures';
import { repoContractOf } from './repo-contracts';
import type { HoldingRow } from './rows';

// What an account has when the next day begins.

export interface NextDay {
  /** As 20261231: the day that is over, and the one that begins. */
  over: number;
  today: number;
  securities: Securities;
  prices: Prices;
}

/** What an option pays to who exercises it, a unit. */
export function exercisedFor({ market, contract }: Security, { securities, prices }: Omit<NextDay, 'over' | 'today'>) {
  const fund = securities.get(market, underlyings[market] ?? '');
  if (!fund || !contract?.strike) return 0;
  const gain = sub(prices.quote(fund).last, contract.strike);
  return Math.max(0, contract.isCall ? gain : -gain);
}

/** Contracts whose last day is over are settled, what was bought can be sold, and what a day counts begins at nothing. */
export function carryOver(account: Account, day: NextDay): void {
  for (const holding of [...account.holdings.values()]) {
    const security = day.securities.get(holding.market, holding.stkcode)!;
    const { expires } = security.contract ?? {};
    if (expires && Number(expires) <= day.over) expire(account, holding, security, day);
    else if (holding.stkholdqty || holding.schemeid || Number(holding['bzq_rz_qty'])) begin(holding, security);
    else account.holdings.delete(holding.kid);
  }
}

function begin(holding: HoldingRow, { close, multiplier }: Security): void {
  const { stkholdqty, settling } = holding;
  Object.assign(holding, {
    ...{ sellable: add(holding.sellable, settling), settling: 0, received: 0, earlier: stkholdqty, earlierfrozen: 0 },
    ...{ baseqty: stkholdqty, basecost: money(mul(stkholdqty, close, multiplier)), lastprofit: 0 },
    ...{ buyqty: 0, buybal: 0, saleqty: 0, salebal: 0 },
  });
}

/** What a scheme has of it is in the whole. */
function expire(account: Account, holding: HoldingRow, security: Security, day: NextDay): void {
  const { direction, stkholdqty: qty, schemeid, hedgeflag, secuid } = holding;
  if (qty && !schemeid && (isOfFutures(security) || isStockOptionStkType(security.stktype))) {
    const price = isOfFutures(security) ? day.prices.quote(security).last : exercisedFor(security, day);
    const closing: Deal = { side: isLong(direction) ? 'sell' : 'buy', direction, opens: false, kind: 'exercise' };
    account.settle(closing, security, qty, price, { hedgeflag, secuid });
  }
  account.holdings.delete(holding.kid);
}

/** Repos of an exchange that run. */
export class RunningRepos {
  private readonly contracts = new Map<string, TradeRow & { projectid: number }>();

  rows(): Iterable<TradeRow & { projectid: number }> {
    return this.contracts.values();
  }

  /** Of the day that is over. */
  keep(matches: Iterable<TradeRow>): void {
    for (const match of matches) {
      const contract = repoContractOf(match);
      if (contract) this.contracts.set(String(contract.kid), contract);
    }
  }

  /** Money comes back with its interest on the day on which a contract ends, or the next one that is traded on. */
  settle(accounts: ReadonlyMap<number, Account>, { today, securities }: NextDay): void {
    for (const [kid, contract] of this.contracts) {
      if (contract['bb_status'] === buybackContractStatus.wasDue) this.contracts.delete(kid);
      else if (openDay(Number(contract['bb_matchdate'])) <= today) {
        const account = accounts.get(contract.projectid)!;
        const security = securities.get(String(contract['market']), String(contract['stkcode']))!;
        const [amount, interest, qty] = ['matchamt', 'bb_intr', 'matchqty'].map((name) => Number(contract[name]));
        account.endRepo(dealOf(String(contract['bsflag']))!, security, {
          qty: qty!,
          amount: amount!,
          interest: interest!,
        });
        contract['bb_status'] = buybackContractStatus.wasDue;
      }
    }
  }
}
