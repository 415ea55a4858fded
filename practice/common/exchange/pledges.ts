import { add, mul, sub } from '../../../base/core/common/decimal';
import { accountBusiFlag, ftPositionType } from '../../../base/core/common/vocabulary/codes';
import { bsFlagConst as f } from '../../../base/core/common/vocabulary/trade-types';
import { exchangeRateRow } from '../base-info/account-data';
import { isBond } from '../base-info/securities';
import { type Securities, type Security, standardBonds } from '../securities';
import type { Account } from './account';
import type { HoldingRow, InstrLine } from './rows';

// Bonds that are pledged to count as standard bonds: they stay their owner's, who can't sell them meanwhile.

export const isPledge = (bsflag: string): boolean => bsflag === f.ZQRZ || bsflag === f.ZQCZ;

const pledgedOf = ({ impawn_qty = 0 }: HoldingRow) => Number(impawn_qty);

/** Why bonds can't be pledged, or taken back, or ''. */
export function pledgeRefusal(line: InstrLine, account: Account | undefined, security: Security | undefined): string {
  const { bsflag, qty } = line;
  if (account?.project.busiflag !== accountBusiFlag.stock) return '资产单元不支持质押业务';
  if (!security || !isBond(security) || isStandard(security)) return '该证券不能质押';
  if (!(qty > 0) || qty % security.unit) return `数量须为${security.unit}的整数倍`;
  if (bsflag === f.ZQRZ) return qty > account.sellable(security, ftPositionType.Long) ? '可用数量不足' : '';
  return qty > pledgedOf(account.holding(security, ftPositionType.Long)) ? '可出库数量不足' : '';
}

/** Gives the holdings that have changed. */
export function pledge(securities: Securities, account: Account, security: Security, line: InstrLine): HoldingRow[] {
  const qty = line.bsflag === f.ZQRZ ? line.qty : -line.qty;
  const holding = account.holding(security, ftPositionType.Long);
  const impawn_qty = add(pledgedOf(holding), qty);
  Object.assign(holding, { impawn_qty, impawn_out_avl: impawn_qty, sellable: sub(holding.sellable, qty) });
  const { code } = standardBonds.find(({ market }) => market === security.market)!;
  const standard = account.holding(securities.get(security.market, code)!, ftPositionType.Long);
  const counted = Math.trunc(mul(qty, Number(exchangeRateRow(security)['exchrate'])));
  Object.assign(standard, { bzq_rz_qty: 0, stkholdqty: Math.max(0, add(standard.stkholdqty, counted)) });
  standard.sellable = standard.stkholdqty;
  return [holding, standard];
}

const isStandard = (security: Security) => standardBonds.some(({ code }) => code === security.code);
