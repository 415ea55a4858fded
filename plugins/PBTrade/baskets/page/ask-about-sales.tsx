/*
 * Puts the sales that a rebalancing would cause before the user and resolves to the answer. The
 * sold amounts are added up over the accounts, each account gets a line with its name from the
 * trade cache, and the whole goes into one dialog. With no sales it resolves to true at once and
 * no dialog opens, so callers can ask without checking first.
 */
import { accountNameOf, add, formatMoneyDefault, textOf } from '@ob/trade';
import { confirm } from '@ob/ui';
import { tradeCacheStore } from '../../data/page/trade-data';
import type { SoldOf } from '../common/cash-rebalancing';

/** Whether the user means to sell that much. It is asked each time, also by who has turned confirmations off. */
export async function askAboutSales(accounts: readonly SoldOf[]): Promise<boolean> {
  if (!accounts.length) return true;
  const count = accounts.reduce((sum, { names }) => sum + names.length, 0);
  const money = add(0, ...accounts.map((one) => one.money));
  const message = (
    <span className="basket-sales">
      <span>
        按“资金”调仓，目标只按可用资金计算，不含已有持仓。本次将从{accounts.length}个账户卖出{count}笔证券，约
        <b>{formatMoneyDefault(money)}元</b>：
      </span>
      <span className="accounts">
        {accounts.map((one) => (
          <span key={textOf(one.projectid)}>
            <span>{accountNameOf(tradeCacheStore.asset(one.projectid))}</span>
            <span>{soldText(one)}</span>
            <b>{formatMoneyDefault(one.money)}元</b>
          </span>
        ))}
      </span>
      <span>如果目标应包含持仓市值，请取消后改选“净资产”。</span>
    </span>
  );
  return confirm({ title: '调仓卖出确认', message, confirmText: '继续卖出', comesByItself: true });
}

/**
 * With three names a, b and c the text reads “a、b等3笔”: the number counts all names, not just those
 * left out. One or two names are written out without a number.
 */
const NAMED = 2;
const soldText = ({ names }: SoldOf) =>
  `${names.slice(0, NAMED).join('、')}${names.length > NAMED ? `等${names.length}笔` : ''}`;
