import type { SystemDict } from '../../../shared/common/system-dict';
import type { Channel, Ipc } from '../../../shell/common/types';
import type { CacheStore as Cache } from '../../backend/common/base-info/cache-store';
import type { WindowInfo } from '../../backend/common/base-info/window-info';
import type { CheckConnectorSubStatus } from '../../backend/common/connector-sub';
import { PUSH_CHANNELS } from '../../backend/common/envelope';
import type { CodeList as Codes } from '../../backend/common/quote/code-list';
import type { QuoteSub as Quotes } from '../../backend/common/quote/quote-sub';
import { StockRealtime as Realtime } from '../../backend/common/quote/stock-realtime';
import type { ResultNotices } from '../../backend/common/result-notices';
import type { Channels } from '../../backend/common/worker-channels';
import type { XCServerManager as ServerSwitch } from '../../host/common/server-switch';
import { LocalGateway } from '../common/local-gateway';

// Screens and plugins import these. They are there as soon as the page of the trading window or of a view has begun.

/** What they are made of. A view has its window's by way of the line between them. */
export interface Market {
  readonly info: Pick<WindowInfo, 'cache' | 'codeList' | 'notices'> & {
    readonly quotes: Pick<WindowInfo['quotes'], 'send' | 'on'>;
    readonly futuresQuotes: Pick<WindowInfo['futuresQuotes'], 'subscribe'>;
  };
  readonly dict: SystemDict;
  readonly serverSwitch: ServerSwitch;
  readonly subscription?: CheckConnectorSubStatus;
  readonly backend?: { readonly channels: Channels };
}

/** Securities, accounts, parameters and what else the firm told at the login. */
export let CacheStore: Cache;
/** What the firm calls its codes: `systemDict.order_status['8']`. */
export let systemDict: SystemDict;
/** Finds sectors and indices too, at the quote service. */
export let CodeList: Codes;
/** Live quotes by instrument, from whichever level serves them best. */
export let QuoteSub: Quotes;
/** To the workers of the second level's sources. None in a view, which has its quotes from the window. */
export let level2Channels: Pick<Channels, 'l2quote' | 'amaL2Quote'>;
/** What else the quote service can tell: requests by their type, and answers by theirs. */
export let quoteLine: Market['info']['quotes'];
/** Whoever subscribes to the pushes hands it the answer: after a change of the server their numbers start there. */
export let XCServerManager: ServerSwitch;
/** Whether the day's records are there, and the one who asks for them. None in a view, which has no records. */
export let recordLoads: CheckConnectorSubStatus | undefined;
/** Serves other programs of this machine. The trading window tells it what it may. */
export let localGateway: LocalGateway;
/** Between the trading window and the push sides; see `AgentMessage`. */
export let agentChannel: Channel;
let info: Market['info'];

/** The live quote of the security that a panel shows, or of a fixed list of them. */
export class StockRealtime extends Realtime {
  constructor(type?: Realtime['type'], ids?: Realtime['ids']) {
    super(info.quotes, info.futuresQuotes, type, ids);
  }
}

/** Says in the notice centre what became of a call that was made for these records. */
export const sendMsgToNotice: ResultNotices['sendMsgToNotice'] = (...args) => info.notices.sendMsgToNotice(...args);

/** Once, before anything is drawn. */
export function offerMarket(market: Market, quotes: Quotes, ipc: Ipc): void {
  info = market.info;
  agentChannel = ipc.channel(PUSH_CHANNELS.agent);
  CacheStore = info.cache;
  systemDict = market.dict;
  CodeList = info.codeList;
  QuoteSub = quotes;
  quoteLine = info.quotes;
  if (market.backend) level2Channels = market.backend.channels;
  XCServerManager = market.serverSwitch;
  recordLoads = market.subscription;
  localGateway = new LocalGateway(ipc);
}
