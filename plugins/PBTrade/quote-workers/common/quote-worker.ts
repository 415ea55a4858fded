import { type MarketCodes, type QuoteCodec, QuoteResult } from '@ob/quotes';
import {
  type Disposable,
  isRecord,
  type OpenSocket,
  type Port,
  processLog,
  safeJSONParse,
  type TradeRow,
  textOf,
  type WorkerStart,
} from '@ob/trade';
import { type CodeMap, codeMapOf, exchangeIn, isSameDay, listedExchanges, readCodeMap, writeCodeMap } from './code-map';
import { Connect, failure } from './connect';
import {
  AuthQuote,
  CapFlowKind,
  CapFlowNg,
  CodeListKind,
  CodeSearch,
  KLine,
  QuantityPrice,
  RT,
  RTBatch,
  Tick,
  TS,
} from './kinds';
import { Machine, type MachineKind, type Props, type QuoteClient } from './machine';
import { ChangeChart, MultiRank, NsCapFlow, OptRank, Rank, RiseFall } from './market-kinds';
import { Outbox, type OutboxHost, PICTURE } from './outbox';
import { AlertGet, AlertReq, Auth, GroupMeta, ResortGroup, Sync } from './own-kinds';
import { setServicePhone } from './results';
import { QuoteSdkConfigStore } from './settings';
import { quoteSites } from './sites';
import { SubManager } from './sub-manager';
import { clientSeqs } from './topics';
import type { QuoteSite } from './web-connect';
import { runOnPorts } from './worker-ports';

export interface QuoteWorkerHost extends OutboxHost {
  readonly openSocket: OpenSocket;
  readonly codec: QuoteCodec;
  readonly port: Port;
  /** The list of codes that outlives this run. */
  readonly file: {
    /** When it was written; nothing when there is none. */
    written(path: string): number | undefined;
    read(path: string): string;
    write(path: string, text: string): void;
  };
}

/** What windows ask for: "<kind>-request", answered on "<kind>-response-<id>". */
const requests: Readonly<Record<string, MachineKind>> = {
  rt: RT,
  rtbatch: RTBatch,
  tick: Tick,
  kline: KLine,
  ts: TS,
  capflow: CapFlowKind,
  capflowng: CapFlowNg,
  qprice: QuantityPrice,
  codesearch: CodeSearch,
  optionrank: OptRank,
  rank: Rank,
  multirank: MultiRank,
  risefall: RiseFall,
  changechart: ChangeChart,
  nscapflow: NsCapFlow,
  sync: Sync,
  groupmeta: GroupMeta,
  resortgroup: ResortGroup,
  alertreq: AlertReq,
  alertget: AlertGet,
};

/** How the terminal is known to the quote servers. */
const SOFTWARE_VERSION = 1;
const DEVICE_TYPE = 1;
/** A line that says nothing is given up after twice this: prices must not stand still unnoticed for a minute. */
const HEARTBEAT = 5000;
const WAIT_WITH_FILE = 2000;
const WAIT_WITHOUT_FILE = 7000;
const AUTH_TIMEOUT = 10_000;
const AUTH_HK_CONNECT = 4;
const SITE_LOG = 300_000;
const NO_CODES = failure(QuoteResult.RET_TIMEOUT, '代码表未加载');

/** The window's worker for level-1 quotes. It begins with READY, and answers on all ports that it was given. */
export function runQuoteWorker(host: QuoteWorkerHost): void {
  runOnPorts(host.port, (start, ports) => {
    const worker = new QuoteWorker(host, ports, start);
    return (request) => worker.request(request);
  });
}

interface User {
  uid: string;
  /** For quotes of the Hong Kong connect. */
  isAuthorised: boolean;
  asked?: { machine: Machine; result: Promise<number> };
}

class QuoteWorker {
  private readonly client: QuoteClient;
  private readonly sites: readonly QuoteSite[];
  /** For what the user keeps at the quote servers. */
  private own: Connect | undefined;
  private signingIn: Machine | undefined;
  private readonly outbox: Outbox;
  private readonly machines = new Map<string, Machine>();
  private codes: CodeMap | undefined;
  /** Requests that need the list of codes, by their id. */
  private readonly pending = new Map<string, { answer: string; run(): void }>();
  private hasNoCodes = false;
  private watching: Disposable | undefined;
  private user: User = { uid: '', isAuthorised: false };

  constructor(
    private readonly host: QuoteWorkerHost,
    ports: readonly Port[],
    start: WorkerStart,
  ) {
    const { clock, openSocket, codec } = host;
    const settings = new QuoteSdkConfigStore();
    settings.set({ softwareVer: SOFTWARE_VERSION, deviceType: DEVICE_TYPE, hearbeatInterval: HEARTBEAT });
    const lines = { clock, openSocket, settings, genClientSeq: clientSeqs() };
    const connect = new Connect(lines, codec);
    const own = () => this.own ?? this.openOwn(new Connect(lines, codec));
    this.client = { connect, own, settings, clock, subs: new SubManager(connect) };
    this.sites = quoteSites(start);
    this.outbox = new Outbox(host, ports, Number(start['delayTime']) || PICTURE);
    if (start['NOVRA_SERVICE_PHONE']) setServicePhone(textOf(start['NOVRA_SERVICE_PHONE']));
    // another site knows nothing of the user's rights, and hears of them before it is asked for anything
    connect.onReconnected(() => void (this.user.uid && this.authGGT(this.user.uid, true)));
    void this.start(start);
  }

  request({ type, payload }: TradeRow): void {
    const fields = typeof payload === 'string' ? safeJSONParse(payload) : (payload ?? {});
    if (!isRecord(fields)) return processLog.error('[quote] a request that cannot be read', type, payload);
    const id = textOf(fields['id']);
    switch (type) {
      case 'sdk-destroy':
        return this.end(id);
      case 'begin-day':
        for (const machine of this.machines.values()) machine.beginDay();
        return;
      case 'site-authggt':
        return void this.authGGT(fields['uid']);
      case 'site-info-request':
        return this.tellSites();
      case 'site-info-watch':
        this.watching ??= this.client.connect.onStateChange(() => this.tellSites());
        return;
      case 'site-info-unwatch':
        this.watching?.dispose();
        this.watching = undefined;
        return;
    }
    const name = textOf(type).replace(/-request$/, '');
    const kind = Object.hasOwn(requests, name) ? requests[name] : undefined;
    if (!kind || !id) return processLog.error('[quote] unknown request', type, payload);
    this.ask(`${name}-response-${id}`, id, kind, fields);
  }

  private ask(answer: string, id: string, kind: MachineKind, fields: Props): void {
    this.end(id);
    // `pb`: the caller knows the market as traders do
    if (fields['pb'] && !this.codes) {
      this.pending.set(id, { answer, run: () => this.ask(answer, id, kind, fields) });
      if (this.hasNoCodes) this.outbox.post(answer, NO_CODES);
      return;
    }
    const exchange = exchangeIn(fields['pb'] ? this.codes : undefined, fields['exchange'], fields['code']);
    const machine = new Machine(this.client, kind, { subscribe: true, ...fields, ...(exchange ? { exchange } : {}) });
    this.machines.set(id, machine);
    machine.onData((data) => {
      this.outbox.post(answer, data, kind.latest);
      if (!machine.isLasting) this.end(id);
    });
    machine.request();
  }

  private end(id: string): void {
    this.pending.delete(id);
    this.machines.get(id)?.dispose();
    this.machines.delete(id);
  }

  /** The list of codes comes from the servers, or from the last run when they are slow. */
  private async start(start: WorkerStart): Promise<void> {
    const { clock, file } = this.host;
    const path = start.codeListUpdatePath;
    const hasFile = file.written(path) !== undefined;
    clock.after(hasFile ? WAIT_WITH_FILE : WAIT_WITHOUT_FILE, () => {
      if (!this.codes) this.readFile(path);
    });
    if (!this.sites.length) processLog.error('[quote] 没有可用的行情站点');
    await this.client.connect.init(this.sites);
    if (Number(start.uid)) void this.authGGT(start.uid);
    clock.every(SITE_LOG, () => this.logSites());
    this.takeCodes(codeMapOf(await this.loadCodes()));
    const written = file.written(path);
    if (written !== undefined && isSameDay(written, clock.now())) return;
    try {
      if (this.codes) file.write(path, writeCodeMap(this.codes));
    } catch (error) {
      processLog.error('[quote] the list of codes was not stored', path, error);
    }
  }

  /** Asks until there is an answer. */
  private loadCodes(): Promise<readonly MarketCodes[]> {
    const { client, host } = this;
    return new Promise((resolve) => {
      const machine = new Machine(client, CodeListKind, { markets: listedExchanges });
      machine.onData((answer) => {
        const { lists, error } = answer as { lists?: readonly MarketCodes[]; error?: unknown };
        if (lists) return resolve(lists);
        processLog.warn('[quote] 代码表加载失败', error);
        host.clock.after(client.settings.number('reconnectInterval'), () => machine.request());
      });
      machine.request();
    });
  }

  private readFile(path: string): void {
    let codes: CodeMap | undefined;
    try {
      if (this.host.file.written(path) !== undefined) codes = readCodeMap(this.host.file.read(path));
    } catch (error) {
      processLog.error('[quote] the list of codes could not be read', path, error);
    }
    if (codes) this.takeCodes(codes);
    else {
      this.hasNoCodes = true;
      this.outbox.post('ERROR');
      for (const { answer } of this.pending.values()) this.outbox.post(answer, NO_CODES);
    }
  }

  /** Also for a list that comes late: what has waited until then runs. */
  private takeCodes(codes: CodeMap): void {
    this.codes = codes;
    const pending = [...this.pending.values()];
    this.pending.clear();
    for (const { run } of pending) run();
  }

  /** The user's right to quotes of the Hong Kong connect: 0, an error code, or below 0 when there was no answer. */
  private authGGT(given: unknown, force = false): Promise<number> {
    const uid = textOf(given);
    if (Number(uid) && uid !== this.user.uid) {
      this.user = { uid, isAuthorised: false };
      if (this.own) this.signIn();
    }
    const { user } = this;
    processLog.info('[quote] authGGT request:', user.uid);
    if (user.isAuthorised && !force) return Promise.resolve(0);
    // the window asks when it begins, and so does this worker
    if (user.asked && !force) return user.asked.result;
    // it may still wait for a line
    user.asked?.machine.dispose();
    const machine = new Machine(this.client, AuthQuote, { id: user.uid, account: user.uid, subcmd: AUTH_HK_CONNECT });
    const result = new Promise<number>((resolve) => {
      const end = (code: number) => {
        if (user.asked?.machine === machine) user.asked = undefined;
        resolve(code);
      };
      const timer = this.host.clock.after(AUTH_TIMEOUT, () => end(-2));
      machine.onData((answer) => {
        timer.dispose();
        machine.dispose();
        const { error } = answer as { error?: { code: number } };
        if (!error) return end(-1);
        user.isAuthorised = error.code === 0;
        processLog.info('[quote] authGGT response:', user.uid, answer);
        this.outbox.post('site-authggt', answer);
        end(error.code);
      });
    });
    user.asked = { machine, result };
    machine.request();
    return result;
  }

  /** When it is first needed. Whoever answers on it has to know the user before anything else is asked. */
  private openOwn(own: Connect): Connect {
    this.own = own;
    own.onReconnected(() => this.signIn());
    this.signIn();
    void own.init(this.sites);
    return own;
  }

  private signIn(): void {
    this.signingIn?.dispose();
    const machine = new Machine(this.client, Auth, { account: this.user.uid });
    machine.onData((answer) => {
      const { error } = answer as { error?: { code: number } };
      if (error?.code) processLog.warn('[quote] 自选股服务登录失败', this.user.uid, error);
    });
    this.signingIn = machine.request();
  }

  private tellSites(): void {
    this.outbox.post('site-info-response', this.client.connect.getState());
  }

  private logSites(): void {
    for (const [index, { name, time, status, isActive }] of this.client.connect.getState().siteInfo.entries()) {
      processLog.info(`[quote] [sites-log-record] quote-site-info-${index}: ${name} ${time} ${status} ${isActive}`);
    }
  }
}
