/*
 * Shows the lender's demands and extensions as two tabs, each with the function that describes its
 * list.
 */
import { QueryTabs } from '../../page/query-tabs';
import { demandApplications, extensionApplications } from '../common/lender-applications';

const tabs = [
  { label: '券源申请', describe: demandApplications },
  { label: '展期申请', describe: extensionApplications },
];

export default function ApplicationsPage() {
  return <QueryTabs id="lendingApplications" label="融券申请" tabs={tabs} />;
}
