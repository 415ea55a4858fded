import { add, div, mul, round, sub } from '../../../base/core/common/decimal';
import { countersMarkets } from '../../../base/core/common/trade/markets';
import type { TradeRow } from '../../../base/core/common/trade/row';
import { accountBusiFlag, ftPositionType, marketType } from '../../../base/core/common/vocabulary/codes';
import { bsFlagConst as f } from '../../../base/core/common/vocabulary/trade-types';
import { exchangeRateOf, isBond } from '../bonds/terms';
import { type Securities, type Security, standardBonds, standardOf } from '../securities';
import type { Account } from './account';
import type { HoldingRow, InstrLine } from './rows';
import { pledgedOf, recount, releasable, USABLE } from './standard-bonds';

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
  if (qty > pledgedOf(account.holding(security, ftPositionType.Long))) return '可出库数量不足';
  const free = Math.floor(releasable(account, security) / unit) * unit;
  return qty > free ? `标准券已用于融资，最多可出库${free}张` : '';
}

/** Gives the holdings that have changed. */
export function pledge(securities: Securities, account: Account, security: Security, line: InstrLine): HoldingRow[] {
  const qty = line.bsflag === f.ZQRZ ? line.qty : -line.qty;
  const holding = account.holding(security, ftPositionType.Long);
  const impawn_qty = add(pledgedOf(holding), qty);
  Object.assign(holding, { impawn_qty, impawn_out_avl: impawn_qty, sellable: sub(holding.sellable, qty) });
  if (qty > 0) holding.pledgedtoday = add(holding.pledgedtoday, qty);
  else holding.releasedtoday = sub(holding.releasedtoday, qty);
  return [holding, recount(securities, account, security.market)];
}

/** What an account has in pledge, as the counters list it. */
export function pledgePool(securities: Securities, account: Account): TradeRow[] {
  return [...account.holdings.values()].flatMap((holding) => {
    const { projectid, market, stkcode, schemeid, pledgedtoday, releasedtoday } = holding;
    const [pledged, bond] = [pledgedOf(holding), securities.get(market, stkcode)!];
    if (schemeid || !(pledged || releasedtoday)) return [];
    const standard = account.holding(standardOf(market)!, ftPositionType.Long);
    const rate = exchangeRateOf(bond);
    return [
      {
        ...{
          projectid,
          market,
          exchange_type: countersMarkets.get(market),
          stock_code: stkcode,
          stock_name: bond.name,
        },
        ...{ store_amount: sub(add(pledged, releasedtoday), pledgedtoday), pre_in_amount: pledgedtoday },
        ...{ pre_out_amount: releasedtoday, pre_impawn_amount: mul(pledged, rate), pre_impawn_rate: rate },
        ...{
          bond_level: 'Z',
          issue_main_grade: 'Z',
          cred_bond_conc_ratio: 0,
          single_conc_ratio: 0,
          main_conc_ratio: 0,
        },
        // standard bonds that are free, and what of this bond can be taken back
        ...{ enable_amount: Math.floor(div(standard.sellable, USABLE)), transmit_amount: releasable(account, bond) },
        usage_rate: standard.stkholdqty ? round(div(Number(standard['bzq_rz_qty']), standard.stkholdqty), 4) : 0,
      },
    ];
  });
}
