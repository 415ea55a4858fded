import { QueryTabs } from '../../page/query-tabs';
import { futuresSchemes, futuresTotal } from '../common/futures-holdings';

const tabs = [
  { label: '总仓', describe: futuresTotal },
  { label: '组合仓', describe: futuresSchemes },
];

export default function FuturesHoldingsPage() {
  return <QueryTabs id="futuresHoldings" label="期货持仓" tabs={tabs} />;
}
