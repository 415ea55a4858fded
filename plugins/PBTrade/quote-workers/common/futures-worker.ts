import {
  type CenterName,
  type Clock,
  isRecord,
  type OpenSocket,
  type Port,
  processLog,
  readFirmSettings,
  type StationConfig,
  safeJSONParse,
  TradeSites,
  textOf,
} from '@ob/trade';
import { FuturesSites } from './futures-sites';
import { runOnPorts } from './worker-ports';

export interface FuturesWorkerHost {
  readonly clock: Clock;
  readonly openSocket: OpenSocket;
  readonly port: Port;
  /** Says where the firm's sites are, with what the window tells at the start. */
  readonly env: Readonly<Record<string, string | undefined>>;
}

/** What the firm sends on its own, and its answers to subscriptions. */
const relayed = new Set(['qxpb.sub', 'qxpb.pub']);

/** The window's worker for quotes of futures. It passes on what the sites push; the window reads it. */
export function runFuturesWorker({ clock, openSocket, port, env }: FuturesWorkerHost): void {
  runOnPorts(port, (told, ports) => {
    const post = (type: string, payload: unknown) => {
      for (const one of ports) one.postMessage({ type, payload });
    };
    const settings = Object.fromEntries(Object.entries(told).map(([name, value]) => [name, textOf(value)]));
    const { sites: table } = readFirmSettings({ ...env, ...settings });
    const opened = new FuturesSites({ clock, openSocket, sites: new TradeSites(table) });
    opened.onMessage(({ topic, data }) => relayed.has(textOf(topic)) && post(textOf(topic), data));
    opened.onStateChange((state) => post('stateChange', state));
    processLog.info('期货行情.就绪');
    return (request) => obey(opened, request);
  });
}

function obey(sites: FuturesSites, request: Readonly<Record<string, unknown>>): void {
  const { action, data, site, requestCenterName, station } = request;
  switch (action) {
    case 'send': {
      const frame = typeof data === 'string' ? safeJSONParse(data) : data;
      if (isRecord(frame)) sites.send(frame);
      return processLog.info('期货行情.订阅', frame);
    }
    case 'manualSetConnect':
      processLog.info('期货行情.手动连接', data);
      return sites.manualSetConnect(Number(data));
    case 'reconnect':
      processLog.info('期货行情.重连');
      return sites.reconnect();
    case 'initConnection':
      processLog.info('期货行情.初始化');
      return sites.initConnection(
        textOf(data),
        textOf(site),
        textOf(requestCenterName) as CenterName,
        station as StationConfig | undefined,
      );
  }
}
