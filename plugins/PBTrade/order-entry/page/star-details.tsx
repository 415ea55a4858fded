/*
 * Shows a foldable list of figures from the order's quote. Whether it is open is kept by the
 * parent, which `onToggle` tells of a click. For a security of another kind the list keeps its
 * rows, but each shows a dash.
 */
import { Dict, formatMoneyDefault, numberOf, prepAmount, textOf, volumeOf } from '@ob/trade';
import { observer } from 'mobx-react-lite';
import type { OrderModel } from '../common/order-model';
import './star-details.css';

export interface StarDetailsProps {
  order: OrderModel;
  isOpen: boolean;
  onToggle(): void;
}

/** What a quote tells only of the STAR market, ChiNext and depositary receipts. */
export const StarDetails = observer(function StarDetails({ order, isOpen, onToggle }: StarDetailsProps) {
  const { quote, security, stock, decimals } = order;
  // Undefined while no security is chosen, which counts as another kind.
  const isKind = security && (security.isSTI() || security.isChiNext() || security.isCDR());
  const known = isKind ? quote : undefined;
  // Zero counts as not known: a volume of 0 is shown as a dash, not as 0.
  const number = (value: unknown, write: (value: unknown) => string) => (known && numberOf(value) ? write(value) : '-');
  // Only undefined gives the dash; another falsy value, such as false or 0, is an answer and gives
  // `no`.
  const either = (value: unknown, yes: string, no: string) => (value === undefined ? '-' : value ? yes : no);
  // `noprofit` says the opposite of its title, so its truthy text is the one for no profit.
  const figures = [
    ['交易状态', (known && Dict.markStatus[textOf(known['marketstatus'])]) ?? '-'],
    ['均价', number(known?.avgprice, (value) => formatMoneyDefault(value, decimals))],
    ['成交量', number(known?.['volume'], (value) => volumeOf(numberOf(value)).display)],
    ['成交额', number(known?.['amount'], (value) => prepAmount(Math.round(numberOf(value))).display)],
    ['同股同权', either(known?.['weightedVotingRights'], '是', '否')],
    ['是否盈利', either(known?.['noprofit'], '未盈利', '已盈利')],
  ];
  return (
    <section className="star-details">
      <button type="button" aria-expanded={isOpen} tabIndex={-1} onClick={onToggle}>
        其他参数
        {isKind && stock && (
          <span>
            {stock.name} {stock.stkcode}
          </span>
        )}
      </button>
      {isOpen && (
        <dl>
          {figures.map(([title, value]) => (
            <div key={title}>
              <dt>{title}</dt>
              <dd>{value}</dd>
            </div>
          ))}
        </dl>
      )}
    </section>
  );
});
