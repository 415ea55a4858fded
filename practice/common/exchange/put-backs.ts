/*
 * Checks and then carries out three bond instructions: handing bonds back, withdrawing that, and
 * converting them into shares. `putBackRefusal` has to answer '' before `putBack` runs, because
 * `putBack` looks up the bond, its shares and its conversion price with `!` and checks nothing
 * again. Handing back and withdrawing only shift quantity within the long holding; a conversion
 * goes through the account, which is given both securities and the cash left over.
 */
import { add, div, mul, sub } from '../../../base/core/common/decimal';
import { accountBusiFlag, ftPositionType, marketType } from '../../../base/core/common/vocabulary/codes';
import { bsFlagConst as f } from '../../../base/core/common/vocabulary/trade-types';
import { bondBehind, conversionPriceOf, putBackPriceOf, sharesOf } from '../bonds/put-options';
import { FACE } from '../bonds/terms';
import type { Securities, Security } from '../securities';
import type { Account } from './account';
import type { HoldingRow, InstrLine } from './rows';

// Bonds that go back to who issued them are kept for that until they are paid for, after the day, and can be had back
// until then. Those that become shares do so at once.

const names: Readonly<Record<string, string>> = { [f.ZQHS]: '回售', [f.ZQHSCX]: '回售撤单', [f.ZQZG]: '转股' };
export const isPutBack = (bsflag: string): boolean => bsflag in names;

/** Why not, or ''. */
export function putBackRefusal(
  { market, stkcode, bsflag, qty, price }: InstrLine,
  account: Account | undefined,
  securities: Securities,
): string {
  const name = names[bsflag]!;
  if (account?.project.busiflag !== accountBusiFlag.stock) return `资产单元不支持债券${name}`;
  const bond = bondBehind(securities, securities.get(market, stkcode));
  if (!bond) return `证券代码不存在：${stkcode}`;
  const today = bsflag === f.ZQZG ? conversionPriceOf(bond) : putBackPriceOf(bond);
  if (today === undefined) return bsflag === f.ZQZG ? `该债券不能转股：${stkcode}` : `该债券不在回售期：${stkcode}`;
  const unit = market === marketType.sh || bsflag === f.ZQHSCX ? 10 : 1;
  // Shanghai, and a withdrawal in either market, count in tens: there 15 leaves 5 over and is
  // refused, while 20 passes. The negated comparison also refuses NaN.
  if (!(qty > 0) || qty % unit) return `${name}数量须为${unit}张的整数倍`;
  const holding = account.holding(bond, ftPositionType.Long);
  // A withdrawal is limited by what waits in `putback`, not by what can be sold, and it leaves
  // before its price is compared.
  if (bsflag === f.ZQHSCX) return qty > holding.putback ? `可撤销回售数量不足，最多${holding.putback}张` : '';
  if (price !== today) return `${name}价格不正确：应为${today}`;
  const free = account.sellable(bond, ftPositionType.Long);
  return qty > free ? `可用数量不足，最多可${name}${free}张` : '';
}

/** Gives the holdings that have changed. */
export function putBack(line: InstrLine, account: Account, securities: Securities): HoldingRow[] {
  const { market, stkcode, bsflag, qty } = line;
  const bond = bondBehind(securities, securities.get(market, stkcode))!;
  const holding = account.holding(bond, ftPositionType.Long);
  if (bsflag === f.ZQZG) return convert(account, bond, sharesOf(securities, bond)!, qty);
  // The two fields move by opposite amounts, so their sum stays the same: handing back 30 of 100
  // sellable gives `putback` 30 and `sellable` 70, and withdrawing 30 restores both.
  const change = bsflag === f.ZQHS ? qty : -qty;
  holding.putback = add(holding.putback, change);
  holding.sellable = sub(holding.sellable, change);
  return [holding];
}

/** What makes no whole share is paid. */
function convert(account: Account, bond: Security, share: Security, qty: number): HoldingRow[] {
  const [face, price] = [mul(qty, FACE), conversionPriceOf(bond)!];
  // A face of 1000 at a price of 12 gives 83 whole shares worth 996, and the remaining 4 goes to
  // the account as money.
  const shares = Math.floor(div(face, price));
  account.convert({ bond, qty }, { share, shares, price }, sub(face, mul(shares, price)));
  return [bond, share].map((one) => account.holding(one, ftPositionType.Long));
}
