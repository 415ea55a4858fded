/*
 * Tests a transfer step by step and returns the first reason against it. Both accounts and the
 * security must be there before anything is read from them, so those checks have to stay in front.
 */
import { accountBusiFlag } from '../../../base/core/common/vocabulary/codes';
import { bsFlagConst } from '../../../base/core/common/vocabulary/trade-types';
import { isCollateral } from '../base-info/account-data';
import { clientOf } from '../base-info/accounts';
import type { Security } from '../securities';
import type { Account } from './account';
import type { InstrLine } from './rows';

// Collateral that a client moves between his account for shares and the one on credit.

const { DBPHR, DBPHC } = bsFlagConst;
export const isTransfer = (bsflag: string): boolean => bsflag === DBPHR || bsflag === DBPHC;

/** Why it can't be moved, or ''. */
export function transferRefusal(
  { bsflag, qty }: InstrLine,
  from: Account | undefined,
  to: Account | undefined,
  security: Security | undefined,
): string {
  if (!from || !to) return '资产单元不存在';
  if (!security) return '证券代码不存在';
  const { stock, credit } = accountBusiFlag;
  // DBPHR moves from the share account to the one on credit; whatever else comes in is taken as
  // the way back.
  const [source, target] = bsflag === DBPHR ? [stock, credit] : [credit, stock];
  const isPair = from.project.busiflag === source && to.project.busiflag === target;
  if (!isPair || clientOf(from.project) !== clientOf(to.project)) return '两个账户不属于同一客户的普通账户和信用账户';
  // Only the way into credit asks for collateral.
  if (bsflag === DBPHR && !isCollateral(security)) return '证券不是担保品';
  if (!(qty > 0)) return '指令数量必须大于0';
  // Moving exactly what is sellable passes.
  return from.sellable(security, 'B') < qty ? '可用数量不足' : '';
}
