/*
 * Shows dividends and bonus shares as two tabs of one page, both described by `rollovers`.
 */
import { QueryTabs } from '../../page/query-tabs';
import { bonusShares, dividends } from '../common/rollovers';

const tabs = [
  { label: '股基分红', describe: dividends },
  { label: '股票送股', describe: bonusShares },
];

export default function DividendsPage() {
  return <QueryTabs id="dividends" label="分红送股" tabs={tabs} />;
}
