import { env } from '@ob/common';
import { atQuit, startTaskWorkers } from '@ob/renderer';
import { WK_SUBTOPIC } from '@ob/trade';

// What futures brokers want to know of this machine. The add-on that tells it runs in a thread of its own, on Windows alone.

const { GetSystemInfo, CloseAddon } = WK_SUBTOPIC.WKNodeCtp;
const workers = startTaskWorkers({ WKNodeCtp: { program: 'node-ctp', description: '启动CTP信息上报线程' } });
let hasAsked = false;

/** Nothing where there is no add-on. */
export const readSystemInfo =
  navigator.userAgent.includes('Windows') && !env['NOVRA_NO_ADDON']
    ? () => {
        if (!hasAsked) atQuit(async () => void (await workers.ask('WKNodeCtp', CloseAddon, {})));
        hasAsked = true;
        workers.send('WKNodeCtp', GetSystemInfo, {});
      }
    : undefined;

export const onSystemInfo = (listener: (report: unknown) => void) => workers.on(GetSystemInfo, listener);
