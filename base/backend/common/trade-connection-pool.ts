import type { Clock } from '../../core/common/clock';
import { type Disposable, Emitter } from '../../core/common/lifecycle';
import { processLog } from '../../core/common/process-log';
import type { OpenSocket } from '../../core/common/socket';
import type { CenterName } from '../../core/common/vocabulary/enums';
import { SYS_PARAMS } from '../../core/common/vocabulary/sys-params';
import type { TradeSites } from '../../core/common/vocabulary/trade-sites';
import type { TransportState } from './envelope';
import type { PushSide, PushSides, SideReport } from './push-sides';
import { chooseSite, PATIENCE } from './site-choice';
import { type LinkHost, SiteLink } from './site-link';
import { MISSED_HEARTBEATS } from './transport';

export interface PoolHost {
  readonly clock: Clock;
  readonly openSocket: OpenSocket;
  readonly sites: Pick<TradeSites, 'getTradeSites' | 'getCurrentCentre' | 'isAutoPreferredSelect'>;
  readonly pushSides: PushSides;
  /** GET_TRADE_URL */
  readonly env: Readonly<Record<string, string | undefined>>;
  /** A system parameter's value, once they are loaded. */
  sysParam(id: number): unknown;
  /** To the login flow and the login window. */
  tellLogin(action: 'LoginError' | 'PreLoginCheck', param: unknown): void;
  /** To the push sides, who read it like data of their own. */
  forward(data: string | Uint8Array): void;
}

export interface SiteGroup {
  readonly name: string;
  /** The address of the links; calls and pushes travel on its twin that ends in "msg". */
  readonly server: string;
  readonly isManulSelect: boolean;
  /** The first is the main one: it decides what becomes of the site. */
  readonly links: SiteLink[];
}

export interface PushState extends TransportState {
  side: PushSide;
}

const MOST_WAITING = 100;
/** Sites that answer within this time of each other are compared. */
const CHOICE_DELAY = 50;
const CONNECT_DELAY = 10;
/** How long a site that was silent comes after the others, also when the user asked for it. */
const STEP_BACK = 300_000;

/**
 * The trading window's connections to the trade sites of one data centre. They carry heartbeats: by them one site is
 * chosen and watched. The push sides connect to that site too, and all calls travel on their connections.
 */
export class TradeConnectionPool implements Disposable {
  groups: SiteGroup[] = [];
  /** -1 while no site is in use. */
  activeIndex = -1;
  centerName: CenterName = 'northCentre';
  private site = '';
  private serverPeriod = 0;
  private preferred = 0;
  private walk: Disposable | undefined;
  private plannedChoice: Disposable | undefined;
  private plannedConnect: Disposable | undefined;
  private loginWaits = false;
  private robin = 0;
  private waiting: (Uint8Array | { topic: string; data: unknown })[] = [];
  private readonly connected = new Emitter<PushState>();
  private readonly reconnected = new Emitter<PushState>();
  private readonly closed = new Emitter<void>();
  private readonly messages = new Emitter<unknown>();
  private readonly changed = new Emitter<void>();
  /** A push side is connected for the first time. */
  readonly onConnected = this.connected.event;
  readonly onReconnected = this.reconnected.event;
  /** The site in use was lost; another one will be chosen. */
  readonly onClosed = this.closed.event;
  /** What no heartbeat and nobody else took. */
  readonly onMessage = this.messages.event;
  /** Another site is in use, or none. */
  readonly onSiteChange = this.changed.event;
  private readonly listening: Disposable;
  private readonly linkHost: LinkHost;

  constructor(private readonly host: PoolHost) {
    this.listening = host.pushSides.onReport((report) => this.pushSideReported(report));
    this.linkHost = {
      clock: host.clock,
      openSocket: host.openSocket,
      serverPeriod: () => this.readServerPeriod(),
      onMeasured: () => this.calculateSpeed(),
      onForward: (data) => host.forward(data),
      onMessage: (message) => this.messages.fire(message),
      onEnd: (link) => this.linkEnded(link),
      onRetry: () => this.connect(),
    };
  }

  /** Connects anew. The login hears once whether it can go on; a site that is merely out of reach does not stop it. */
  initConnection(userId: string, site: string | null): void {
    processLog.info(`[initConnection] userId:${userId} site:${site}`);
    this.site = site ?? '';
    this.loginWaits = false;
    this.reset();
    this.initGroup();
    this.loginWaits = true;
    this.connect();
  }

  initGroup(): void {
    const { sites } = this.host;
    for (const { links } of this.groups) for (const link of links) link.dispose();
    this.centerName = sites.getCurrentCentre() ?? 'northCentre';
    processLog.info(`initGroup 选择中心：${this.centerName}`);
    this.groups = sites.getTradeSites(this.centerName, this.site).map((entry) => {
      const server = `${entry.HOST}:${entry.PORT}${entry.PATH ?? ''}/req`;
      const links = [new SiteLink(server, true, this.linkHost)];
      return { name: entry.NAME, server, isManulSelect: entry.isManulSelect ?? false, links };
    });
    processLog.info('initGroup', this.groups.map(({ name, server }) => `${name} ${server}`).join(', '));
  }

  /** Gives every site this many links. */
  createConnectPool(count: number): void {
    processLog.info(`当前用户需创建${count}个连接`);
    for (const { server, links } of this.groups) {
      while (links.length < count) links.push(new SiteLink(server, false, this.linkHost));
    }
    this.connect();
  }

  /** Opens every link that is neither open nor opening. */
  connect(): void {
    this.plannedConnect?.dispose();
    this.plannedConnect = this.host.clock.after(CONNECT_DELAY, () => {
      for (const { links } of this.groups) for (const link of links) link.connect();
    });
  }

  /** Closes everything and forgets the active site. The links come back by themselves. */
  reset(): void {
    processLog.info('reset,关闭所有站点连接');
    this.setConnect(-1);
    for (const { links } of this.groups) for (const link of links) link.end('reset');
  }

  /** Uses a site, if its main link is open; -1 uses none. */
  setConnect(index: number): void {
    const group = this.groups[index];
    if (index >= 0 && !group?.links[0]?.isOpen) return;
    this.activeIndex = group ? index : -1;
    this.stopWalk();
    if (group) this.host.pushSides.connect(pushAddress(group));
    else this.host.pushSides.disconnect();
    this.changed.fire();
    this.answerLogin();
  }

  /** The user's own change of site while the terminal runs. */
  manualSetConnect(index: number): void {
    processLog.warn('人工切换站点', this.groups[index]?.name);
    this.setConnect(index);
  }

  getServer(): SiteGroup | undefined {
    return this.groups[this.activeIndex];
  }

  isManulSelect(): boolean {
    return this.groups.some((group) => group.isManulSelect);
  }

  /** Sends on a link of the active site, not by way of the push side. Without a site it waits for one. */
  localSend(data: Uint8Array | { topic: string; data: unknown }, doNotQueue = false): void {
    if (this.activeIndex >= 0) {
      const bytes = data instanceof Uint8Array ? data : JSON.stringify({ topic: data.topic, data: data.data });
      return this.robinSend(this.activeIndex, bytes);
    }
    if (doNotQueue) return;
    this.waiting.push(data);
    if (this.waiting.length <= MOST_WAITING) return;
    this.waiting.shift();
    processLog.warn('[localSend] 消息缓存队列已满，剔除最旧的请求');
  }

  /** Sends on the given link, or on the site's next one that is open. */
  robinSend(index: number, data: string | Uint8Array, link = -1): void {
    const group = this.groups[index];
    if (!group) return;
    if (link >= 0) {
      if (group.links[link]?.send(data)) return;
    } else {
      for (const _ of group.links) if (group.links[this.robin++ % group.links.length]?.send(data)) return;
    }
    processLog.error(`站点${group.server}没有有效连接`);
  }

  printDelay(): void {
    const group = this.getServer();
    const main = group?.links[0];
    if (!group || !main) return;
    const { isOpen, delay, serverDelay } = main;
    processLog.info('网络状态: ', { 站点: group.server, 连接: isOpen, 延迟: `${delay}ms`, 后端: `${serverDelay}ms` });
  }

  dispose(): void {
    this.listening.dispose();
    this.stopWalk();
    this.plannedChoice?.dispose();
    this.plannedConnect?.dispose();
    for (const { links } of this.groups) for (const link of links) link.dispose();
    this.groups = [];
  }

  /** Chooses a site as soon as the news have settled, unless one is in use. */
  private calculateSpeed(): void {
    this.plannedChoice?.dispose();
    this.plannedChoice = this.host.clock.after(CHOICE_DELAY, () => this.choose());
  }

  private choose(): void {
    if (this.activeIndex >= 0) return;
    const { clock } = this.host;
    const byOrder = this.isByOrder();
    const sites = this.groups.map(({ name, isManulSelect, links: [main] }) => {
      const { isOpen, serverDelay, attempts, firstAttempt, silentAt } = main!;
      const wasSilent = clock.passed() - silentAt < STEP_BACK;
      return { name, isManulSelect, isOpen, serverDelay, attempts, firstAttempt, wasSilent };
    });
    const index = chooseSite(sites, clock.passed(), byOrder ? this.preferred % sites.length : undefined);
    if (index !== undefined) return this.setConnect(index);
    if (!sites.some((site) => site.isOpen && site.serverDelay !== -1)) return;
    // somebody could be used, but another one is waited for: nothing else may happen that would end the wait
    this.walk ??= clock.every(byOrder ? 1000 : PATIENCE, () => {
      if (byOrder) this.preferred++;
      this.choose();
    });
  }

  /** Whether the sites' order decides, not their speed. */
  private isByOrder(): boolean {
    const { env, sites } = this.host;
    return !this.isManulSelect() && !env['GET_TRADE_URL'] && !sites.isAutoPreferredSelect(this.centerName);
  }

  private stopWalk(): void {
    this.walk?.dispose();
    this.walk = undefined;
    this.preferred = 0;
  }

  private readServerPeriod(): number {
    if (this.serverPeriod > 0) return this.serverPeriod;
    const seconds = Number.parseInt(String(this.host.sysParam(SYS_PARAMS.CHECK_SPEED_PING_DUTATION)), 10);
    if (seconds > 0) this.serverPeriod = seconds * 1000;
    return this.serverPeriod;
  }

  private linkEnded(link: SiteLink): void {
    if (link === this.getServer()?.links[0]) {
      processLog.info(`active站点 ${link.url} 主连接关闭，重新计算新站点`);
      this.setConnect(-1);
      for (const { links } of this.groups) links[0]!.attempts = 0;
      this.closed.fire();
    }
    if (link.isMain && this.activeIndex < 0) this.calculateSpeed();
    this.answerLogin();
  }

  private pushSideReported({ side, report: { type, payload } }: SideReport): void {
    if (type === 'READY' || type === 'RECONNECTED') {
      const waiting = this.waiting;
      this.waiting = [];
      for (const data of waiting) this.localSend(data);
      (type === 'READY' ? this.connected : this.reconnected).fire({ ...payload, side });
      return this.printDelay();
    }
    const group = this.getServer();
    if (!group || payload?.url !== pushAddress(group)) return;
    // its heartbeats may be answered here all the same
    const isSilent = type === 'ERROR' || payload.missedHeartbeats >= MISSED_HEARTBEATS;
    if (isSilent) group.links[0]!.silentAt = this.host.clock.passed();
    processLog.warn(`worker站点 ${payload.url} 关闭引起main连接关闭，重新连接`);
    for (const link of group.links) if (link.isOpen) link.end('推送连接已断开');
  }

  /** A login waits until a site is in use or every site has failed once. */
  private answerLogin(): void {
    if (!this.loginWaits || !this.groups.length) return;
    const isSettled = this.activeIndex >= 0 || this.groups.every(({ links: [main] }) => main!.hasEnded);
    if (!isSettled) return;
    this.loginWaits = false;
    const { name, server, links } = this.getServer() ?? this.groups[0]!;
    if (!links[0]!.isUnusable) return this.host.tellLogin('PreLoginCheck', {});
    this.host.tellLogin('LoginError', `交易站点{${name || server}}连接失败，请重新进行站点设置。`);
  }
}

function pushAddress({ server }: SiteGroup): string {
  return server.replace(/req$/, 'msg');
}
