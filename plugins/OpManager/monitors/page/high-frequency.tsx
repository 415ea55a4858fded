/*
 * Draws the high-frequency settings on one module-wide desk, so input outlives the component.
 */
import { highFrequency } from '../common/indicators';
import { MonitorDesk, MonitorScreen } from './monitor-screen';

const highFrequencyMonitorStore = new MonitorDesk(highFrequency);

export default function HighFrequencyTradeMonitor() {
  return <MonitorScreen desk={highFrequencyMonitorStore} />;
}
