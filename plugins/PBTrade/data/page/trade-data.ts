import { env } from '@ob/common';
import { agentChannel, api, CacheStore, host, MsgManager, User } from '@ob/renderer';
import { isRecord, PB_LBM, processLog, SYS_PARAMS, systemClock, toDataset } from '@ob/trade';
import { AgentLine } from '../common/agent-line';
import { CalcFlow } from '../common/calc-flow';
import { type PushedRows, TradeCacheStore } from '../common/trade-cache-store';

// The trading window's records and what is worked out of them: one of each, for as long as the page lives.

export const tradeCacheStore = new TradeCacheStore(CacheStore, env);

export const calcFlow = new CalcFlow({
  clock: systemClock,
  cache: tradeCacheStore,
  instructionProjects: User.VELTA_INSTR_PROJECT_ID_MAP,
  mustRestart: () => processLog.error('[calcFlow] the calculations stand still'),
});
tradeCacheStore.feed(calcFlow);

const line = new AgentLine({
  channel: agentChannel,
  session: () => ({
    startTime: env['APP_START_SN'],
    login: host.loginInfo.getTradeLogin(),
    isT0User: User.isT0User(),
    isSimpleTradeUser: User.isSimpleTradeUser(),
    assetCount: User.PB_CANTRADEPID.length,
    isLoaded: false,
    checkInterval: Number(CacheStore.sysParamValue(SYS_PARAMS.CHECK_MSG_INTERVAL)) || 0,
    longestSilence: Number(CacheStore.sysParamValue(SYS_PARAMS.MAX_CHECK_MSG_RECVTIME)) || 0,
  }),
  securities: () => CacheStore.stockInfo.values(),
  reloading: () => User.VELTA_PID_DATA_RELOAD,
  loadMissing(rows) {
    const reportsno = toDataset(
      ['recvid', 'lastsno'],
      rows.map(({ recvid, lastsno }) => [recvid, lastsno]),
    );
    api.callPBBiz(PB_LBM.FIXED_MSG_LOAD, { reportsno });
  },
  validInterval: (now, interval) => calcFlow.validInterval(now, interval),
  report: (info) => processLog.info('[REPORT_STAT]', info),
});

/** Begins to take pushes. Once, when the plugin is loaded. */
export function startTradeData(): void {
  const owned = host.pluginStore.ownedBy('PBTrade');
  for (const part of [calcFlow, line]) owned.add(part);
  owned.add(
    MsgManager.addDataHandler(MsgManager.dataType.FINAL, (message) => {
      if (isRecord(message) && Array.isArray(message['data']))
        tradeCacheStore.receive(message as unknown as PushedRows);
    }),
  );
  calcFlow.runInstrCalcInterval();
  line.ready();
}
