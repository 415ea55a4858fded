/*
 * Shows bank transfers in two tabs, one for the flows of money and one for the orders behind them.
 */
import { QueryTabs } from '../../page/query-tabs';
import { transferOrders } from '../../trades/common/transfer-orders';
import { bankTransfers } from '../common/money-flows';

const tabs = [
  { label: '流水', describe: bankTransfers },
  { label: '委托', describe: transferOrders },
];

export default function BankTransfersPage() {
  return <QueryTabs id="bankTransfers" label="银证转账" tabs={tabs} />;
}
