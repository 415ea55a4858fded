/*
 * Shows the risk log in a list panel and keeps its form.
 */
import { ListPanel } from '@ob/ui';
import { useEffect } from 'react';
import { keepForm } from '../../page/kept-form';
import { loadRiskRules, queryPage } from '../../page/query-host';
import { riskLog } from '../common/risk-log';

export default function RiskLogPage() {
  const page = queryPage('riskLog', riskLog);
  keepForm(page, 'Query_RiskLog_Params');
  // void drops the result, because an effect may return only a cleanup function.
  useEffect(() => void loadRiskRules(), []);
  return <ListPanel page={page} />;
}
