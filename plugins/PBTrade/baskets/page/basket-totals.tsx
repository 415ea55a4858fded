/*
 * Adds up the preview's totals and shows them beside the form. Each total belongs to one account
 * and scheme, so one account can have several of them. Counts and amounts are sums over the
 * totals, whereas accounts are counted once each. As an observer it draws itself again when the
 * totals change.
 */
import { add, formatMoneyDefault, formatQty } from '@ob/trade';
import { observer } from 'mobx-react-lite';
import type { OrderModel } from '../../order-entry/common/order-model';
import { NO_SCHEME } from '../../rules/common/schemes';
import { previewOf } from '../common/basket-orders';

/** What the basket comes to for all accounts, beside its form. */
export const BasketTotals = observer(function BasketTotals({ order }: { order: OrderModel }) {
  const totals = previewOf(order)?.totals ?? [];
  // A security counts once for every total it is in: two accounts with 50 securities each give
  // 100. Without totals the sum is 0.
  const sum = (
    field: 'stkNum' | 'selectedStkNum' | 'stopStkNum' | 'dailyLimit' | 'downLimit' | 'buyMoney' | 'saleMoney',
  ) => add(0, ...totals.map((total) => total[field]));
  // If one account has two schemes and another has one, this shows 2 accounts and 3 combinations.
  // The line for combinations appears only when at least one total has a scheme.
  const counts = [
    ['账户', new Set(totals.map(({ tab }) => tab.asset.projectid)).size],
    ...(totals.some(({ tab }) => tab.schemeid !== NO_SCHEME) ? [['组合', totals.length] as const] : []),
    ['证券', sum('stkNum')],
    ['将下达', sum('selectedStkNum')],
    ['停牌', sum('stopStkNum')],
    ['涨停', sum('dailyLimit')],
    ['跌停', sum('downLimit')],
  ] as const;
  const amounts = [
    ['买入金额', sum('buyMoney')],
    ['卖出金额', sum('saleMoney')],
  ] as const;
  // An account short of cash in two schemes still counts as one.
  const lacking = new Set(totals.filter((total) => total.lacking > 0).map(({ tab }) => tab.asset.projectid)).size;
  return (
    <section className="basket-totals tm-section" aria-label="篮子汇总">
      <header>
        <b>篮子汇总</b>
      </header>
      <dl>
        {counts.map(([label, value]) => (
          <div key={label}>
            <dt>{label}</dt>
            <dd>{formatQty(value)}</dd>
          </div>
        ))}
        {amounts.map(([label, value]) => (
          <div key={label}>
            <dt>{label}</dt>
            <dd>{formatMoneyDefault(value)}</dd>
          </div>
        ))}
      </dl>
      {lacking > 0 && <p className="fault">{lacking}个账户可用资金不足</p>}
    </section>
  );
});
