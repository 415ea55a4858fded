import { IPC_EVENTS } from '../../base/core/common/ipc-events';
import { UsageStats } from '../../base/core/common/usage-stats';
import type { BridgeGlobals } from './bridge';

/** Pages of a test have no terminal around them. */
const { OB } = globalThis as unknown as Partial<BridgeGlobals>;

/** Goes by way of the main process, and only where NOVRA_USAGE_SERVER names a server. */
export const sensorsStat = new UsageStats({
  send: OB?.env['NOVRA_USAGE_SERVER'] ? (event) => OB.ipc.send(IPC_EVENTS.usage.track, event) : undefined,
  hash: () => location.hash,
});
