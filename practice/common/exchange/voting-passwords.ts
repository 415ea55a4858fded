import { bsFlagConst } from '../../../base/core/common/vocabulary/trade-types';
import { passwordService } from '../securities';
import type { Asked } from './admission';

/** The exchange makes a password valid by the number that it gave, at price 1, and void at price 2. Why it won't, or ''. */
export function passwordRefusal({ line: { bsflag, price, qty }, security }: Asked): string {
  const isAsked = bsflag === bsFlagConst.MMFWJH;
  if (isAsked !== (security === passwordService)) return '密码服务的证券代码或业务类别有误';
  if (!isAsked) return '';
  if (price === 1) return qty > 0 && qty < 10_000 ? '' : '激活校验码有误';
  return price === 2 && qty > 1 ? '' : '密码服务的操作有误';
}
