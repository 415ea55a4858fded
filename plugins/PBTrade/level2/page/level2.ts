import { AppDispatcher, CacheStore, host, level2Channels, serverClock } from '@ob/renderer';
import {
  ActionTypes,
  isRecord,
  type Level2Source,
  quoteSubKeys,
  recordsIn,
  SYS_PARAMS,
  safeJSONParse,
  systemClock,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { MessageApi } from '@ob/ui';
import { ScreenLogin, SourceLogin } from '../common/login';
import { type Level2Channel, Level2MsgCenter } from '../common/msg-center';
import { quoteEngineOf } from '../common/quote-engine';
import { chooseSource, L2QuoteSub } from '../common/sub-hub';

// The second quote level in the trading window: its sources, the logins to them, and the hubs by which screens subscribe.

/** The firm says who the user is at a source, or once for all of them. */
function accountOf(parameter: number): { account: string; pwd: string } | undefined {
  for (const id of [parameter, SYS_PARAMS.LEVEL2_LOGININFO]) {
    const told = safeJSONParse(CacheStore.secretParam(id) || 'null');
    if (isRecord(told) && told['account']) return { account: textOf(told['account']), pwd: textOf(told['pwd']) };
  }
  return undefined;
}

function listIn(parameter: typeof SYS_PARAMS.LV2PLUS_WS_ADDRESS | typeof SYS_PARAMS.AMA_UMSINFO): TradeRow[] {
  const told = safeJSONParse(CacheStore.sysParamValue(parameter) || 'null');
  const list = isRecord(told) ? told['site'] : told;
  return recordsIn(list);
}

const accounts: Readonly<Record<Level2Source, () => TradeRow | undefined>> = {
  plus() {
    const [account, sites] = [accountOf(SYS_PARAMS.LV2PLUS_LOGININFO), listIn(SYS_PARAMS.LV2PLUS_WS_ADDRESS)];
    return account && sites.length ? { ...account, sites } : undefined;
  },
  ama() {
    const [account, servers] = [accountOf(SYS_PARAMS.AMA_USERINFO), listIn(SYS_PARAMS.AMA_UMSINFO)];
    return account && servers.length ? { ...account, servers, timeDiff: serverClock.timeDiff } : undefined;
  },
};

function sourceOf(source: Level2Source, channel: Level2Channel) {
  const center = new Level2MsgCenter(source, channel);
  return { center, login: new SourceLogin({ clock: systemClock, center, account: accounts[source] }) };
}

const plus = sourceOf('plus', level2Channels.l2quote);
const ama = sourceOf('ama', level2Channels.amaL2Quote);

const parameters = {
  isInit: () => Object.keys(CacheStore.data.sysParam).length > 0,
  usesMds: () => false,
};
/** Of the screen with both sources. */
export const level2Login = new ScreenLogin([plus.login, ama.login], parameters);
/** Of the one with the exchanges' feed alone. */
export const level2AmaLogin = new ScreenLogin([ama.login], parameters);

const showError = (content: string) => MessageApi.show({ type: 'error', content, onlyShowOne: true, max: 3 });

/** Where everybody subscribes who doesn't want one source. */
export const l2QuoteSub = new L2QuoteSub({
  groups: { ama: ama.center, plus: plus.center },
  choose(request) {
    const { szL2Source, shL2Source } = host.prefs.getPref(quoteSubKeys.Plus.panelStorKey);
    return chooseSource(request, { szL2Source: textOf(szL2Source), shL2Source: textOf(shL2Source) });
  },
  login(source) {
    // to both, but whoever wants one doesn't wait for the other
    void level2Login.login();
    return (source === 'plus' ? plus : ama).login.login();
  },
  showError,
});
export const amaL2QuoteSub = new L2QuoteSub({
  groups: { ama: ama.center },
  choose: () => 'ama',
  login: () => ama.login.login(),
  showError,
});

/** Between these two times of day the exchanges have an opening price to find, unless they say that they trade. */
const [OPENING, OPEN] = [9 * 60 + 15, 9 * 60 + 30];

export function isOpeningAuction(market: string): boolean {
  const now = serverClock.now();
  const minutes = now.getHours() * 60 + now.getMinutes();
  return minutes >= OPENING && minutes < OPEN && !CacheStore.isContinuousAuction(market);
}

/** Once, by the plugin's root. */
export function startLevel2(): void {
  const { l2QuoteSubKey, l2QuoteSubPlusKey } = quoteSubKeys;
  const engineHost = { clock: systemClock, isOpeningAuction };
  host.pluginStore.register({ id: l2QuoteSubPlusKey }, { getInstance: () => quoteEngineOf(l2QuoteSub, engineHost) });
  host.pluginStore.register({ id: l2QuoteSubKey }, { getInstance: () => quoteEngineOf(amaL2QuoteSub, engineHost) });
  for (const [login, type] of [
    [level2Login, ActionTypes.CHANGE_L2PLUS_LOGINSTATUS],
    [level2AmaLogin, ActionTypes.CHANGE_LV2_LOGINSTATUS],
  ] as const) {
    let isLogin = false;
    const listening = login.onChange(() => {
      if (login.hasLogin === isLogin) return;
      isLogin = login.hasLogin;
      AppDispatcher.handleViewAction({ type, data: { isLogin } });
    });
    host.pluginStore.ownedBy('PBTrade').add(listening);
  }
}
