/*
 * Shows the high-frequency indicators to read, without settings or row buttons.
 */
import { highFrequency } from '../common/indicators';
import { MonitorOverview } from './monitor-screen';

export default function HighFrequencyTradeQuery() {
  return <MonitorOverview kind={highFrequency} />;
}
