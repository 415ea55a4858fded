import { div, mul, sub } from '../../../base/core/common/decimal';
import { buildStkid } from '../../../base/core/common/trade/markets';
import {
  accountBusiFlag,
  ftPositionType,
  marketType,
  StockOptionHoldDirection,
} from '../../../base/core/common/vocabulary/codes';
import { bsFlagConst as f } from '../../../base/core/common/vocabulary/trade-types';
import { type Securities, type Security, underlyings } from '../securities';
import { coveringProject, type Project } from '../seed-projects';
import type { Account } from './account';
import { isWanted } from './instr-notes';
import type { HoldingRow, InstrLine, InstrRow } from './rows';

// Calls that are written against shares of the fund which their client has. In Shanghai these shares are locked first and
// set free later, in Shenzhen both happen by itself with the calls.

export const isLocking = (bsflag: string): boolean => bsflag === f.ZQSD || bsflag === f.ZQJS;
export const isCovered = (bsflag: string): boolean => bsflag === f.GGQQBK || bsflag === f.GGQQBP;

export interface CoversHost {
  readonly accounts: ReadonlyMap<number, Account>;
  readonly securities: Securities;
  instrs(): Iterable<InstrRow>;
}

export class Covers {
  constructor(private readonly host: CoversHost) {}

  /** What the client of an account for options has of the fund below a market's options. */
  holdingFor(project: Project, market: string): { account: Account; holding: HoldingRow } | undefined {
    const account = this.host.accounts.get(coveringProject(project));
    const fund = this.host.securities.get(market, underlyings[market] ?? '');
    if (project.busiflag !== accountBusiFlag.derivative || !account || !fund) return undefined;
    return { account, holding: account.holding(fund, ftPositionType.Long) };
  }

  /** Why calls can't be written, or ''. */
  refusal(project: Project, option: Security, qty: number): string {
    if (!option.contract?.isCall) return '备兑开仓仅限认购期权';
    const found = this.holdingFor(project, option.market);
    const free = found ? coverable(found.holding) : 0;
    const most = Math.floor(div(Math.max(0, free), option.multiplier));
    return qty > most ? `备兑证券不足，最多可备兑开仓${most}张` : '';
  }

  /** Why shares can't be locked or set free, or ''. Both are asked for by the account for options. */
  lockRefusal(line: InstrLine): string {
    const { projectid, market, stkcode, bsflag, qty, more } = line;
    const account = this.host.accounts.get(projectid);
    if (!account) return '资产单元不存在';
    if (market !== marketType.sh) return '深圳期权不支持手工锁仓、解锁';
    if (stkcode !== underlyings[market]) return '证券不是期权标的';
    const found = this.holdingFor(account.project, market);
    if (!found) return '资产单元没有期权业务';
    if (Number(more['targetprojectid']) !== found.account.project.projectid) return '证券账户与期权账户不属于同一客户';
    if (!(qty > 0)) return '指令数量必须大于0';
    const { lockable, unlockable } = lockedOf(found.holding);
    if (bsflag === f.ZQSD) return qty > lockable ? `可锁定数量不足，最多${lockable}` : '';
    return qty > unlockable ? `可解锁数量不足，最多${unlockable}` : '';
  }

  /** Gives what has changed. */
  lock({ projectid, market, bsflag, qty }: InstrLine) {
    const found = this.holdingFor(this.host.accounts.get(projectid)!.project, market)!;
    found.holding.locked = sub(found.holding.locked, bsflag === f.ZQSD ? -qty : qty);
    return found;
  }

  /** After a covered order, deal or cancel: what calls stand for, and those that are on their way. */
  recount({ project, holdings }: Account, market: string) {
    const found = this.holdingFor(project, market);
    if (!found) return undefined;
    let covering = 0;
    for (const one of holdings.values()) {
      if (one.market === market && one.direction === StockOptionHoldDirection.cover)
        covering += this.sharesIn(one, one.stkholdqty);
    }
    for (const instr of this.host.instrs()) {
      const isMeant = instr.projectid === project.projectid && instr.market === market && instr.bsflag === f.GGQQBK;
      if (isMeant && isWanted(instr)) {
        covering += this.sharesIn(instr, sub(instr.instrqty, instr.matchqty));
      }
    }
    const { holding } = found;
    if (market === marketType.sz) holding.locked = covering;
    holding.covering = covering;
    return found;
  }

  private sharesIn({ market, stkcode }: HoldingRow | InstrRow, qty: number): number {
    return mul(qty, this.host.securities.get(market, stkcode)!.multiplier);
  }
}

/** Of the shares below options: how many can be locked, and how many that are locked cover nothing. */
export function lockedOf(holding: HoldingRow): { lockable: number; unlockable: number } {
  const { sellable, instrfrozen_qty, orderfrozen_qty, locked, covering } = holding;
  return {
    lockable: Math.max(0, sub(sellable, instrfrozen_qty, orderfrozen_qty, locked)),
    unlockable: sub(locked, covering),
  };
}

function coverable(holding: HoldingRow): number {
  const { lockable, unlockable } = lockedOf(holding);
  return holding.market === marketType.sh ? unlockable : lockable;
}

export const isUnderlying = ({ market, stkid }: HoldingRow): boolean =>
  market in underlyings && stkid === buildStkid(market, underlyings[market]!);
