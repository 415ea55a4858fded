/*
 * Lists the orders that strategies wanted today, together with their state. It loads nothing
 * itself but observes ordersOfToday, so it redraws when the rows or the fault there change.
 */
import { observer } from 'mobx-react-lite';
import { tradeCacheStore } from '../../data/page/trade-data';
import { remindedOrder } from '../common/reverse-repo-orders';
import { ordersOfToday } from './reverse-repo-desk';

/**
 * Follows the order of the cells below, seven of each, so a column has to be changed in both
 * places.
 */
const titles = ['触发时间', '产品/账户', '代码', '方向', '价格', '金额(万元)', '状态'];

/** What strategies wanted lent today, and what has become of it. */
export const ReverseRepoTipsTable = observer(function ReverseRepoTipsTable() {
  // Before any rows are there, the table shows its head alone. A fault is put above the table and
  // doesn't hide rows that are already known.
  const { rows = [], fault } = ordersOfToday;
  const orders = rows.map((row) => remindedOrder(row, tradeCacheStore));
  return (
    <>
      {fault && <p className="fault">{fault}，请刷新</p>}
      <table>
        <thead>
          <tr>
            {titles.map((title) => (
              <th key={title}>{title}</th>
            ))}
          </tr>
        </thead>
        <tbody>
          {orders.map(({ key, isOfAlgorithm, time, account, stkcode, side, price, amount, state, fault: failure }) => (
            <tr key={key}>
              <td>
                {isOfAlgorithm && <i>算 </i>}
                {time}
              </td>
              <td title={account}>{account}</td>
              <td>{stkcode}</td>
              <td>{side}</td>
              <td>{price}</td>
              <td>{amount}</td>
              <td title={failure} className={failure && 'fault'}>
                {state}
              </td>
            </tr>
          ))}
        </tbody>
      </table>
    </>
  );
});
