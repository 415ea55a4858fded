/*
 * Shows stock holdings under three tabs, each with a list description of its own: whole accounts,
 * schemes and short holdings.
 */
import { QueryTabs } from '../../page/query-tabs';
import { stockSchemes, stockShorts, stockTotal } from '../common/stock-holdings';

const tabs = [
  { label: '总仓', describe: stockTotal },
  { label: '组合仓', describe: stockSchemes },
  { label: '空头仓', describe: stockShorts },
];

export default function StockHoldingsPage() {
  return <QueryTabs id="stockHoldings" label="现货持仓" tabs={tabs} />;
}
