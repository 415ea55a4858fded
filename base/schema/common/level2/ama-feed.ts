// The add-on that brings the exchanges' second-level data. It is no part of the terminal: a module of Node, named by the
// setting NOVRA_AMA_FEED, that exports `openAmaFeed`.

/** What it reports. Their numbers begin at 1. */
export const amaEvents = [
  'kUMSConnectSuccess',
  'kUMSConnectFailed',
  'kUMSLogonSuccess',
  'kUMSLogonFailed',
  'kUMSHeartbeatTimeout',
  'kChannelRDMAInitSuccess',
  'kChannelRDMAInitFailed',
  'kChannelEXAInitSuccess',
  'kChannelEXAInitFailed',
  'kChannelPCAPInitSuccess',
  'kChannelPCAPInitFailed',
  'kCTPDASStreamStart',
  'kCTPDASStreamFinished',
  'kSzseBinaryDASStreamStart',
  'kSzseBinaryDASStreamFinished',
  'kSseLDDSDASStreamStart',
  'kSseLDDSDASStreamFinished',
  'kChannelAMIInitSuccess',
  'kChannelAMIInitFailed',
  'kChannelTCPInitSuccess',
  'kChannelTCPInitFailed',
  'kChannelTCPConnectSuccess',
  'kChannelTCPConnectFailed',
  'kChannelTCPLogonSuccess',
  'kChannelTCPLogonFailed',
  'kChannelTCPSessionClosed',
  'kChannelTCPHeartbeatTimeout',
  'kChannelTCPMarketDataDegrade',
  'kChannelTCPMarketDataUpgrade',
  'kSourceMasterSlaveChanged',
  'kSFSEngineInitSuccess',
  'kSzseOrderBookRejoinSuccess',
  'kSzseOrderBookRejoinFailed',
  'kSseOrderBookRejoinSuccess',
  'kSseOrderBookRejoinFailed',
  'kOrderBookRejonConnectFailed',
  'kIncompleteData',
  'kOrderBookLogonSuccess',
  'kOrderBookLogonFailed',
  'kDerivedDataLogonSuccess',
  'kDerivedDataLogonFailed',
  'kChannelFPGAInitSuccess',
  'kChannelFPGAInitFailed',
] as const;
export type AmaEvent = (typeof amaEvents)[number];

export const AmaEventCode = Object.fromEntries(amaEvents.map((name, at) => [name, at + 1])) as Readonly<
  Record<AmaEvent, number>
>;

/** Where it logs in, and with what. */
export interface AmaServer {
  ServerIp: string;
  ServerPort: number;
  UserName?: string;
  Password?: string;
  [more: string]: unknown;
}

export interface AmaStart {
  UMSInfo: AmaServer[];
  /** It writes a log of its own. */
  LogPath?: string;
  [more: string]: unknown;
}

/** Of the order-book stream a record has what has changed, but always all levels; of the other one it is whole. */
export type AmaStream = 'book' | 'snapshot';

/** Records are JSON texts or objects. Prices are in millionths of a yuan, quantities in hundredths. */
export interface AmaListener {
  onEvent(code: number, text?: string): void;
  onTick(record: unknown): void;
  onOrder(record: unknown, stream: AmaStream): void;
}

/**
 * It says by events when its line is lost, silent or incomplete, and when it is there again. After that it brings each
 * security that is followed once whole.
 */
export interface AmaFeed {
  start(config: AmaStart, listener: AmaListener): void;
  /** Exchange 1 is Shanghai, 2 Shenzhen. A book that is followed comes whole first. */
  subscribe(kind: 'tick' | 'order', exchId: number, code: string): void;
  unsubscribe(kind: 'tick' | 'order', exchId: number, code: string): void;
  stop(): void;
}

export interface AmaAddOn {
  openAmaFeed(): AmaFeed;
}
