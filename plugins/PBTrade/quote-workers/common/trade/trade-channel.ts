import {
  type AccessBody,
  BondProSubCmd,
  CMD,
  ConnectStatus,
  encodeBlock,
  InfoGetSubCmd,
  LoginSubCmd as Login,
  packAccessBody,
  parseAccessBody,
  QuoteResult,
  TokenSubCmd,
  type TradeCodec,
  VerifyCodeSubCmd as Verify,
} from '@ob/quotes';
import { type Clock, DisposableStore, formatDate, isRecord, numberOf, processLog, textOf } from '@ob/trade';
import { type Answer, type Connect, failure, type Header } from '../connect';
import type { QuoteSdkConfigStore } from '../settings';
import type { QuoteSite, WebConnect } from '../web-connect';
import type { SessionCore, SessionGroup, SessionInfo } from './session-group';

// Trade requests of the quote client: each says for which sessions it is, goes out at once or not at all, and has one answer.

export type Params = Readonly<Record<string, unknown>>;

/** What a request is sent on. */
export interface TradeLine {
  send(header: Header, body: Uint8Array, listener: (answer: Answer) => void): number;
}

export interface TradeHost {
  readonly clock: Pick<Clock, 'now' | 'passed'>;
  readonly connect: Connect;
  readonly codec: TradeCodec;
  readonly settings: QuoteSdkConfigStore;
  readonly sessions: SessionGroup;
  genClientSeq(): number;
}

export type Request = (params: Params, line?: TradeLine, sessions?: SessionCore) => Promise<Answer>;
export type PostStep = (params: Params, answer: Answer) => Answer | Promise<Answer>;

/** A request that came to nothing. `answer` is there where the server has said so. */
export class TradeFailure extends Error {
  constructor(
    message: string,
    readonly answer?: Answer,
  ) {
    super(message);
  }
}

const LOCKED = 'session locked';
/** After a check of its token the session rests. */
const CHECKING = 1500;
const CREDIT_OR_ORDINARY = '*';

/** These are asked before anybody is logged in, or about that. */
const withoutSession = new Set(
  (
    [
      [CMD.TRADE_LOGIN, Login.UserLogin],
      [CMD.TRADE_LOGIN, Login.AskLoginCode],
      [CMD.CLIENT_INFO_GET, InfoGetSubCmd.FBRQry],
      [CMD.GET_VERIFY_CODE, Verify.GetVerifyCode],
      [CMD.GET_VERIFY_CODE, Verify.CheckVerifyCode],
      [CMD.GET_VERIFY_CODE, Verify.TestNetwork],
      [CMD.TRADE_TOKEN, TokenSubCmd.CheckToken],
      [CMD.BONDPRO, BondProSubCmd.Login],
    ] as const
  ).map((pair) => pair.join()),
);

const overResults = new Set<number>([QuoteResult.RET_NOLOGIN, QuoteResult.RET_SESSIONERR, QuoteResult.RET_NOSESSION]);

export class TradeChannel {
  private isStarted = false;
  private readonly owned = new DisposableStore();

  constructor(readonly host: TradeHost) {}

  init(site: readonly QuoteSite[]): Promise<void> {
    if (this.isStarted) throw new Error('trade already inited!');
    this.isStarted = true;
    const { connect, sessions } = this.host;
    const ready = connect.init(site, {
      business: 'trade',
      speedTracker: (connection, started) => this.speedTracker(connection, started),
    });
    this.owned.add(
      connect.onReconnected(async () => {
        try {
          await sessions.checkToken();
        } catch (error) {
          processLog.warn('[trade] the token could not be checked', error);
        }
        sessions.setCheckTime(true);
      }),
    );
    sessions.nudge();
    return ready;
  }

  /** `selector` names the accounts whose sessions go along: "0", "7", "*" for all and "" for none. */
  buildHandler(
    cmd: number,
    subcmd: number,
    requestType: string,
    answerType: string,
    selector: (params: Params) => string = () => CREDIT_OR_ORDINARY,
    postStep?: PostStep,
  ): Request {
    return async (params, line = this.host.connect, sessions) => {
      const { codec, clock } = this.host;
      const about = `cmd: 0x${cmd.toString(16)}, subcmd: ${subcmd}`;
      const stamp = () => `stamp: ${formatDate('yyyy-MM-dd hh:mm:ss', new Date(clock.now()))}`;
      // values may be passwords, sessions or tokens
      processLog.debug(`[novra3] >>> ${about}, ${stamp()}, ${requestType} params >>>:`, Object.keys(params).join());
      try {
        const body = codec.encode(requestType, params);
        this.mayGo(cmd, subcmd);
        const session = codec.encode('AccessSessionArray', this.sessionList(selector(params), sessions));
        const answered = await this.send(line, { cmd, subcmd }, { session, body });
        const answer = codec.decode(answerType, answered.body);
        const { data, error } = answer;
        const length = Array.isArray(data) ? ` length: ${data.length},` : '';
        processLog.debug(`[novra3] <<< ${about}, ${answerType},${length} ${stamp()}, data <<<:`, codeOf(error));
        if (codeOf(error)) throw new TradeFailure(textOf(Object(error).msg) || `${codeOf(error)}`, answer);
        return (await postStep?.(params, answer)) ?? answer;
      } catch (error) {
        processLog.debug(`[novra3] <<< ${about}, ${answerType}, ${stamp()}, error <<<:`, (error as Error).message);
        throw error;
      }
    };
  }

  dispose(): void {
    this.owned.dispose();
    this.host.connect.dispose();
  }

  /** Throws when the session has to be looked at first. */
  private mayGo(cmd: number, subcmd: number): void {
    const { sessions, clock } = this.host;
    const needsSession = !withoutSession.has([cmd, subcmd].join());
    const isChecking = clock.passed() - sessions.getCheckTime() < CHECKING;
    if (needsSession && (sessions.isLocked() || isChecking)) throw new TradeFailure(LOCKED);
    const isRefresh = cmd === CMD.TRADE_TOKEN && subcmd === TokenSubCmd.RefreshToken;
    if (!isRefresh && sessions.isLogin('0')) sessions.nudge();
  }

  private sessionList(selected: string, sessions = this.host.sessions.getSessionCore()) {
    const isMeant = (assetProp: string) => selected === CREDIT_OR_ORDINARY || selected.includes(assetProp);
    return {
      opStation: textOf(this.host.settings.get('tradeOpStation')),
      sessions: selected ? [...sessions].filter(([assetProp]) => isMeant(assetProp)).map(([, info]) => info) : [],
    };
  }

  private send(line: TradeLine, header: Header, body: AccessBody): Promise<AccessBody> {
    return new Promise((resolve, reject) => {
      line.send(header, packAccessBody(body), (answer) => {
        const { error, body } = answer;
        if (isRecord(error)) return this.fail(textOf(error['text']), numberOf(error['code']), reject);
        try {
          const answered = parseAccessBody(body as Uint8Array);
          this.takeSessions(answered.session);
          resolve(answered);
        } catch (error) {
          reject(error);
        }
      });
    });
  }

  /** Somebody else may take care of it: then the caller hears no more. */
  private fail(text: string, code: number, reject: (error: TradeFailure) => void): void {
    const { settings, sessions } = this.host;
    const handler = settings.get('tradeErrorHandler');
    if (typeof handler === 'function' && handler(text, code) === true) return;
    reject(new TradeFailure(text));
    if (overResults.has(code)) sessions.timeoutSession();
  }

  private takeSessions(bytes: Uint8Array): void {
    if (!bytes.length) return;
    const { codec, sessions } = this.host;
    const told = codec.decode('AccessSessionArray', bytes)['sessions'] as SessionInfo[];
    processLog.debug(`Got ${told.length} sessions`);
    for (const info of told) sessions.setSessionCore(info.clientAccount, info.assetProp, info);
  }

  private async speedTracker(connection: WebConnect, started: number): Promise<number> {
    const test = this.buildHandler(
      ...([CMD.GET_VERIFY_CODE, Verify.TestNetwork, 'TestNetworkRequest', 'TestNetworkResponse'] as const),
      () => '',
    );
    try {
      await test({}, lineOf(connection, this.host.genClientSeq));
    } catch (error) {
      processLog.debug('speed test fail:', (error as Error).message);
      throw error;
    }
    return Math.floor((this.host.clock.passed() - started) / 2);
  }
}

const codeOf = (error: unknown): number => (isRecord(error) ? numberOf(error['code']) : 0);

/** One connection by itself, which may not be the one that all others use. */
function lineOf(connection: WebConnect, genClientSeq: () => number): TradeLine {
  return {
    send({ cmd: command, subcmd: subCommand = 0, flag = 0 }, body, listener) {
      const clientSeq = genClientSeq();
      const waiting = new DisposableStore();
      const answer = (told: Answer) => {
        waiting.dispose();
        listener(told);
      };
      const lose = () => answer(failure(QuoteResult.RET_NETERR));
      const isMine = (header: { clientSeq: number }) => header.clientSeq === clientSeq;
      waiting.add(connection.onData(({ header, body }) => isMine(header) && answer({ body })));
      waiting.add(
        connection.onError(({ header, text }) => isMine(header) && answer({ error: { code: header.result, text } })),
      );
      waiting.add(connection.onStatus((status) => status === ConnectStatus.CLOSED && lose()));
      if (!connection.send(encodeBlock({ command, subCommand, clientSeq, result: 0, flag }, body))) lose();
      return clientSeq;
    },
  };
}
