/*
 * Shows futures holdings under two tabs, whole accounts and schemes, with one call of
 * useSecurities for both.
 */
import { QueryTabs } from '../../page/query-tabs';
import { useSecurities } from '../../page/use-securities';
import { futuresSchemes, futuresTotal } from '../common/futures-holdings';

/**
 * Made once outside the component, so each render passes the same array.
 */
const tabs = [
  { label: '总仓', describe: futuresTotal },
  { label: '组合仓', describe: futuresSchemes },
];

export default function FuturesHoldingsPage() {
  useSecurities('futures');
  return <QueryTabs id="futuresHoldings" label="期货持仓" tabs={tabs} />;
}
