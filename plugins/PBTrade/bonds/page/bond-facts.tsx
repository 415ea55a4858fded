import { bondFacts, type TradeRow } from '@ob/trade';
import { observer } from 'mobx-react-lite';
import { tradeCacheStore } from '../../data/page/trade-data';
import type { OrderModel } from '../../order-entry/common/order-model';
import '../../order-entry/page/star-details.css';

/** What is to be known of the form's bond. */
export const BondFacts = observer(function BondFacts({ order }: { order: OrderModel }) {
  const { stock } = order;
  const bond = stock && tradeCacheStore.bond(stock.market, stock.stkcode);
  const facts = bond ? bondFacts(bond as TradeRow) : [];
  if (!facts.length) return null;
  return (
    <section className="star-details fund-facts" aria-label="债券信息">
      <dl>
        {facts.map(([caption, text]) => (
          <div key={caption}>
            <dt>{caption}</dt>
            <dd>{text}</dd>
          </div>
        ))}
      </dl>
    </section>
  );
});
