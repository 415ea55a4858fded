import { add, sub } from '../../../base/core/common/decimal';
import { accountBusiFlag, ftPositionType, marketType } from '../../../base/core/common/vocabulary/codes';
import { bsFlagConst as f } from '../../../base/core/common/vocabulary/trade-types';
import { isBond } from '../bonds/terms';
import { type Security, standardBonds, standardOf } from '../securities';
import type { Account } from './account';
import type { HoldingRow, InstrLine } from './rows';
import { pledgedOf, recount, releasable } from './standard-bonds';

// Bonds that are pledged to count as standard bonds: they stay their owner's, who can't sell them meanwhile.

export const isPledge = (bsflag: string): boolean => bsflag === f.ZQRZ || bsflag === f.ZQCZ;

/** Why bonds can't be pledged, or taken back, or ''. */
export function pledgeRefusal(line: InstrLine, account: Account | undefined, security: Security | undefined): string {
  const { bsflag, qty } = line;
  if (account?.project.busiflag !== accountBusiFlag.stock) return '资产单元不支持质押业务';
  if (!security || !isBond(security) || standardBonds.includes(security)) return '该证券不能质押';
  if (!standardOf(security.market)) return '该市场不支持债券质押';
  const unit = security.market === marketType.sh ? security.unit : 1;
  if (!(qty > 0) || qty % unit) return `数量须为${unit}的整数倍`;
  if (bsflag === f.ZQRZ) return qty > account.sellable(security, ftPositionType.Long) ? '可用数量不足' : '';
  // who asks for what isn't there leaves nothing in the books
  const held = account.holdings.get(account.noHolding(security, ftPositionType.Long).kid);
  if (!held || qty > pledgedOf(held)) return '可出库数量不足';
  const free = Math.floor(releasable(account, security) / unit) * unit;
  return qty > free ? `标准券已用于融资，最多可出库${free}张` : '';
}

/** Gives the holdings that have changed. */
export function pledge(account: Account, security: Security, line: InstrLine): HoldingRow[] {
  const qty = line.bsflag === f.ZQRZ ? line.qty : -line.qty;
  const holding = account.holding(security, ftPositionType.Long);
  const impawn_qty = add(pledgedOf(holding), qty);
  Object.assign(holding, { impawn_qty, impawn_out_avl: impawn_qty, sellable: sub(holding.sellable, qty) });
  return [holding, recount(account, security.market)];
}
