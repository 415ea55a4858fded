import {
  type CenterName,
  type Clock,
  chooseSite,
  type Disposable,
  Emitter,
  isRecord,
  type LinkHost,
  type OpenSocket,
  onWaking,
  processLog,
  SiteLink,
  type StationConfig,
  type TradeSites,
  textOf,
} from '@ob/trade';

export interface FuturesSitesHost {
  readonly clock: Clock;
  readonly openSocket: OpenSocket;
  readonly sites: TradeSites;
}

interface Site {
  readonly name: string;
  readonly isManulSelect: boolean;
  readonly link: SiteLink;
}

/** What the window hears whenever it changes. */
export interface FuturesSitesState {
  /** -1 for none. */
  active_index: number;
  siteInfo: { name: string; isOpen: boolean; time: number }[];
}

/** A site that takes connections and says nothing is given up after ten seconds: so long may prices stand still. */
const BEATS = { every: 5000, missed: 3 };
const MOST_WAITING = 100;

/**
 * The worker's lines to the trade sites of one data centre, one a site. The fastest carries the quotes and the others stand
 * by. A site that is lost is tried again for as long as it takes, and what was subscribed to there is gone.
 */
export class FuturesSites implements Disposable {
  private group: Site[] = [];
  private activeIndex = -1;
  private waiting: string[] = [];
  private readonly messages = new Emitter<Readonly<Record<string, unknown>>>();
  private readonly states = new Emitter<FuturesSitesState>();
  readonly onMessage = this.messages.event;
  readonly onStateChange = this.states.event;
  private readonly links: LinkHost;
  private waking: Disposable | undefined;

  constructor(private readonly host: FuturesSitesHost) {
    this.links = {
      ...{ clock: host.clock, openSocket: host.openSocket, beats: BEATS },
      serverPeriod: () => 0,
      onMeasured: () => this.choose(),
      onForward() {},
      onMessage: (message) => isRecord(message) && message['topic'] && this.messages.fire(message),
      onEnd: (link) => this.ended(link),
      onRetry: () => this.connect(),
    };
  }

  get state(): FuturesSitesState {
    const siteInfo = this.group.map(({ name, link }) => ({ name, isOpen: link.isOpen, time: link.delay }));
    return { active_index: this.activeIndex, siteInfo };
  }

  /** `site` is the login window's setting, `station` what the content server says of the firm's sites. */
  initConnection(account: string, site: string | null, requested: CenterName, station?: StationConfig): void {
    const { sites } = this.host;
    this.dispose();
    sites.setCdnStationConfig(station);
    const centre = sites.chooseCentre(account, requested);
    processLog.info('期货行情初始化开始,站点:', centre);
    this.group = sites.getTradeSites(centre, site).map(({ NAME, HOST, PORT, PATH = '', isManulSelect = false }) => {
      const link = new SiteLink(`${HOST}:${PORT}${PATH}/msg`, false, this.links);
      return { name: NAME, isManulSelect, link };
    });
    this.connect();
    this.waking = onWaking(this.host.clock, () => this.reconnect());
    this.tell();
  }

  /** Subscriptions that nothing can carry yet wait. */
  send({ topic, data }: Readonly<Record<string, unknown>>): void {
    const frame = JSON.stringify({ topic, data });
    if (this.group[this.activeIndex]?.link.send(frame)) return;
    this.waiting.push(frame);
    if (this.waiting.length > MOST_WAITING) this.waiting.shift();
  }

  manualSetConnect(index: number): void {
    if (this.group[index]?.link.isOpen) this.use(index);
  }

  /** Ends all lines. They come back by themselves. */
  reconnect(): void {
    for (const { link } of this.group) link.end('重连');
  }

  dispose(): void {
    this.waking?.dispose();
    for (const { link } of this.group) link.dispose();
    this.group = [];
    this.activeIndex = -1;
  }

  private connect(): void {
    for (const { link } of this.group) link.connect();
  }

  private choose(): void {
    if (this.activeIndex >= 0) return this.tell();
    const now = this.host.clock.passed();
    const states = this.group.map(({ name, isManulSelect, link }) => ({
      ...{ name, isManulSelect, isOpen: link.isOpen, attempts: link.attempts, firstAttempt: link.firstAttempt },
      ...{ serverDelay: link.delay, wasSilent: false },
    }));
    const index = chooseSite(states, now);
    if (index !== undefined) this.use(index);
  }

  private use(index: number): void {
    if (index === this.activeIndex) return;
    this.activeIndex = index;
    const { name, link } = this.group[index] as Site;
    processLog.info('[FTQuote] 行情站点已连接', textOf(name), link.url, link.delay);
    for (const site of this.group) site.link.attempts = 0;
    for (const frame of this.waiting.splice(0)) link.send(frame);
    this.tell();
  }

  private ended(link: SiteLink): void {
    if (this.group[this.activeIndex]?.link === link) this.activeIndex = -1;
    this.choose();
    this.tell();
  }

  private tell(): void {
    this.states.fire(this.state);
  }
}
