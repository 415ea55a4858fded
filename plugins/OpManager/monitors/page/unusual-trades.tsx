/*
 * Shows the monitor screen on one desk, made at import and kept between mounts.
 */
import { unusualTrades } from '../common/indicators';
import { MonitorDesk, MonitorScreen } from './monitor-screen';

const tradeMonitorStore = new MonitorDesk(unusualTrades);

export default function TradeMonitor() {
  return <MonitorScreen desk={tradeMonitorStore} />;
}
