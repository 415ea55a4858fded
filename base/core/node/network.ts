import { execFileSync } from 'node:child_process';
import { type NetworkInterfaceInfo, networkInterfaces } from 'node:os';
import iconv from 'iconv-lite';
import { type AdapterRecord, choosePhysical, parseAdapterListing } from '../common/network-adapters';
import { processLog } from '../common/process-log';

/** The adapters as Windows lists them; nothing on other systems. Throws when the listing fails. */
export function getNetworkInfoByExec(): AdapterRecord[] | undefined {
  if (process.platform !== 'win32') return undefined;
  const stdout = iconv.decode(execFileSync('ipconfig', ['/all'], { windowsHide: true }), 'gbk').trim();
  processLog.info(`[exec]cmd: ipconfig /all. stdout:\n${stdout}`);
  const records = parseAdapterListing(stdout);
  processLog.debug('[exec]cmd: ipconfig /all. getNetworkInfoByExec:', records);
  return records;
}

/** The addresses of the machine's physical adapters. Who needs one takes the first. */
export function getNetworkInfoByOS(family: 'IPv4' | 'IPv6' = 'IPv4'): NetworkInterfaceInfo[] {
  const interfaces = networkInterfaces();
  processLog.info(`[networkInterfaces] ${JSON.stringify(interfaces)}`);
  const addresses = Object.entries(interfaces).flatMap(([name, entries]) =>
    process.platform === 'win32' || /^[we]/.test(name) ? (entries ?? []) : [],
  );
  const chosen = choosePhysical(addresses, family, getNetworkInfoByExec, (error) =>
    processLog.error('[getNetworkInfoByExec]err', error),
  );
  processLog.debug('[getNetworkInfoByOS]', chosen);
  return chosen;
}
