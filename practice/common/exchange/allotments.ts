import { mul } from '../../../base/core/common/decimal';
import { ftPositionType } from '../../../base/core/common/vocabulary/codes';
import { bsFlagConst } from '../../../base/core/common/vocabulary/trade-types';
import { allotments, type Security } from '../securities';
import type { Account } from './account';
import type { InstrLine } from './rows';

// Who holds shares may have some of what their company issues. He pays for as much of it as he wants; it is listed later.

export const isAllotmentPaid = (bsflag: string): boolean => bsflag === bsFlagConst.PGJK;

/** Why it can't be paid for, or ''. */
export function allotmentRefusal(
  line: InstrLine,
  account: Account | undefined,
  security: Security | undefined,
): string {
  const { qty, price } = line;
  if (!account) return '资产单元不存在';
  if (!security || !allotments.includes(security)) return '该证券不在配售缴款期';
  if (price !== security.close) return `配售价格应为${security.close}`;
  if (!(qty > 0) || qty % security.unit) return `数量须为${security.unit}的整数倍`;
  if (qty > account.sellable(security, ftPositionType.Long)) return '可配售数量不足';
  return mul(qty, price) > account.available ? '可用资金不足' : '';
}
