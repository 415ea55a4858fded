import type { Channel, Ipc } from '../../../shell/common/types';
import type { CacheStore as Cache } from '../../backend/common/base-info/cache-store';
import type { WindowInfo } from '../../backend/common/base-info/window-info';
import { PUSH_CHANNELS } from '../../backend/common/envelope';
import type { CodeList as Codes } from '../../backend/common/quote/code-list';
import type { QuoteSub as Quotes } from '../../backend/common/quote/quote-sub';
import { StockRealtime as Realtime } from '../../backend/common/quote/stock-realtime';
import type { ResultNotices } from '../../backend/common/result-notices';
import type { XCServerManager as ServerSwitch } from '../../host/common/server-switch';
import type { Session } from './session';

// Screens and plugins import these. They are there as soon as the trading window's page has begun.

/** Securities, accounts, parameters and what else the firm told at the login. */
export let CacheStore: Cache;
/** Finds sectors and indices too, at the quote service. */
export let CodeList: Codes;
/** Live quotes by instrument, from whichever level serves them best. */
export let QuoteSub: Quotes;
/** Whoever subscribes to the pushes hands it the answer: after a change of the server their numbers start there. */
export let XCServerManager: ServerSwitch;
/** Between the trading window and the push sides; see `AgentMessage`. */
export let agentChannel: Channel;
let info: WindowInfo;

/** The live quote of the security that a panel shows, or of a fixed list of them. */
export class StockRealtime extends Realtime {
  constructor(type?: Realtime['type'], ids?: Realtime['ids']) {
    super(info.quotes, info.futuresQuotes, type, ids);
  }
}

/** Says in the notice centre what became of a call that was made for these records. */
export const sendMsgToNotice: ResultNotices['sendMsgToNotice'] = (...args) => info.notices.sendMsgToNotice(...args);

/** Once, by the trading window's page. */
export function offerMarket(session: Session, quotes: Quotes, ipc: Ipc): void {
  info = session.info;
  agentChannel = ipc.channel(PUSH_CHANNELS.agent);
  CacheStore = info.cache;
  CodeList = info.codeList;
  QuoteSub = quotes;
  XCServerManager = session.serverSwitch;
}
