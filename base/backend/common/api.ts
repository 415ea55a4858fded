import { concurrency } from '../../core/common/async';
import type { Clock } from '../../core/common/clock';
import { errorOf, formatDataset, getDatasetValue, toDataset } from '../../core/common/dataset';
import type { Disposable, DisposableStore } from '../../core/common/lifecycle';
import { processLog } from '../../core/common/process-log';
import { isRecord, type TradeRow } from '../../core/common/trade/row';
import { PB_LBM, PB_MSG } from '../../core/common/vocabulary/function-ids';
import {
  type AnswerCallback,
  type ConnectorRequest,
  type LbmAnswer,
  type LbmResult,
  TIMED_OUT,
  timeoutText,
} from './calls';
import { type ClientLogRow, clientLogParams } from './client-log';
import type { MsgManager } from './msg-manager';
import { PBUtil } from './pb-util';
import { CALL_TYPE, type CommonParams } from './session-record';

export interface ApiHost {
  readonly clock: Clock;
  /** CLIENT_IDENTIFICATION, CONTENT_VERSION, CONTAINER_VERSION, APP_CATEGORY */
  readonly env: Readonly<Record<string, string | undefined>>;
  readonly messages: MsgManager;
  readonly isWindows: boolean;
  /** By the server's clock, in milliseconds. */
  serverTime(): number;
  showMessage(title: string, text: string): void;
  /** Makes sure that a security is known by name. */
  loadSecurity?(market: unknown, code: unknown): Promise<unknown>;
}

export interface LbmOptions {
  method?: string;
  /** Shows an error to the user. */
  alertErr?: boolean;
  /** Milliseconds until the call counts as failed. 50 or less waits without a limit. */
  timeout?: number;
  /** "removeRaw" also drops the tables from the raw answer. */
  formatData?: boolean | 'removeRaw';
  /** The records of an only table come by themselves. */
  tryUpOneDataset?: boolean;
  /** Tables without rows keep their place. */
  keepDatasetWithEmpty?: boolean;
  /** Common parameters that differ from the session's in this call. */
  gparams?: Partial<CommonParams>;
  /** It changes nothing at the firm, and is asked again when the line is lost before the answer. */
  isQuery?: boolean;
  /** Milliseconds after which the caller's own caller is told, when that is sooner than `timeout`. Later it isn't sent. */
  givesUpAfter?: number;
  /** The id that the caller has given it. */
  msgID?: string;
  /** Called with every answer, before the promise settles with the first. */
  callback?: (result: LbmResult) => void;
  /** For calls whose answers go on: `callback` gets them until this store is disposed. */
  stream?: DisposableStore;
}

/** A call that the back end forwards to another system's HTTP interface. */
export interface ConnectorParams {
  system_id: number | string;
  interface_id: number | string;
  interface_path?: string;
  method?: string;
  headers?: Record<string, string>;
  url_params?: unknown;
  body?: unknown;
  timeout?: number;
}

export interface RegisterAnswer {
  errorCode: string;
  errorMsg: unknown;
  data?: unknown;
  msgId?: string;
}

type RowsCallback = (error: LbmAnswer | null, rows?: TradeRow[]) => void;

const SHORTEST_TIMEOUT = 50;
const PASSWORD_CHECK = 15_000;
/** The login's own parameters: there is no session yet, and the password travels in the call. */
export const beforeLogin: Partial<CommonParams> = {
  ...{ g_reqmsgid: '-1', g_sysid: 0, g_menuid: 0, g_funcid: 0, g_userid: 0, g_orifuncid: 0, g_chkuserid: 0 },
  ...{ g_checksno: 0, g_userpwd: 'x', g_userway: '', g_stationaddr: '', g_sessionid: '', g_qxstr: '' },
  ...{ g_confirmaction: '0', g_confirmlevel: '3', g_apptype: 'I' },
};

/**
 * How windows and plugins talk to the back end. Nothing here rejects: an error is the result's `errcode`, which is -1
 * when the call was not sent and -109999 when no answer came in time. Plugins derive classes of their own from it.
 */
export class Api {
  readonly PBUtil = PBUtil;
  readonly config = { PB_LBM, PB_MSG };
  /** What a call of `callLBMAsync` does unless it says otherwise. */
  callBizAsyncOptions: LbmOptions = {
    ...{ method: CALL_TYPE.ASYNC_SEND, alertErr: false, timeout: 60_000 },
    ...{ formatData: true, tryUpOneDataset: true, keepDatasetWithEmpty: false },
  };
  private readonly startedAt: number;

  constructor(protected readonly host: ApiHost) {
    this.startedAt = host.clock.passed();
  }

  /** "bindUserMenu": the user's menus are known. */
  on<T = unknown>(event: string, listener: (value: T) => void): Disposable {
    return this.host.messages.on(event, listener);
  }

  async callLBMAsync(funcid: number | string, params: unknown = {}, options: LbmOptions = {}): Promise<LbmResult> {
    const given = Object.entries(options).filter(([, value]) => value !== undefined);
    const settings: LbmOptions = { ...this.callBizAsyncOptions, ...Object.fromEntries(given) };
    const { method, gparams, timeout = -1, stream, alertErr, isQuery, msgID } = settings;
    const givesUpAfter = settings.givesUpAfter ?? limitOf(timeout);
    const limits = { callType: method, gparams, timeout, givesUpAfter, stream, isQuery, msgID };
    const call = (answered: AnswerCallback) => this.host.messages.callBiz(funcid, params, answered, limits);
    const result = await this.withLimit('callLBMAsync', funcid, timeout, call, (request, answer) =>
      resultOf(funcid, request, answer, settings),
    );
    if (alertErr && result.errcode) {
      this.host.showMessage('提示', result.errmsg || `[errorcode: ${result.errcode}]`);
    }
    return result;
  }

  /** The name that administration pages use. */
  callBizAsync(funcid: number | string, params?: unknown, options?: LbmOptions): Promise<LbmResult> {
    return this.callLBMAsync(funcid, params, options);
  }

  callLBM(funcid: number | string, params?: unknown, callback?: AnswerCallback, timeout?: number): ConnectorRequest {
    return this.host.messages.callBiz(funcid, params ?? {}, callback, { timeout });
  }

  callPBBiz(funcid: number | string, params?: unknown, callback?: AnswerCallback): ConnectorRequest {
    return this.callLBM(funcid, params, callback);
  }

  callPBBizWithGparams(
    funcid: number | string,
    params: unknown,
    callback: AnswerCallback | undefined,
    gparams: Partial<CommonParams>,
  ): ConnectorRequest {
    return this.host.messages.callBiz(funcid, params, callback, { gparams });
  }

  commonRquest(funcid: number | string) {
    return (params?: unknown, callback?: AnswerCallback) => this.callPBBiz(funcid, params, callback);
  }

  /** The answer's records, none when it is an error. */
  async qryCache(
    funcid: number | string,
    params?: unknown,
    callback?: (request: ConnectorRequest, records: LbmResult['data'], answer: LbmAnswer) => void,
  ): Promise<LbmResult['data']> {
    const { req, data, jdata, errcode, errmsg } = await this.callLBMAsync(funcid, params, { isQuery: true });
    if (errcode) processLog.warn('[qryCache] 查询失败', funcid, errcode, errmsg);
    if (req && jdata) callback?.(req, data, jdata);
    return data;
  }

  callConnector(
    funcid: number | string,
    params: ConnectorParams,
    callback?: AnswerCallback,
    timeout?: number,
    replyOnTimeout?: boolean,
  ): ConnectorRequest {
    return this.host.messages.callConnector(funcid, params, callback, { timeout, replyOnTimeout });
  }

  /**
   * What the other system answered; on an error the back end's answer, or the result that says that none came. `callback` hears of the
   * one that comes after that, too.
   */
  callConnectorAsync(
    given: ConnectorParams &
      Pick<LbmOptions, 'givesUpAfter'> & { params?: unknown; callback?: (answer: unknown) => void },
  ): Promise<unknown> {
    const { interface_id, system_id, method = 'GET', params = {}, timeout = 120_000, callback } = given;
    const body: ConnectorParams = { system_id, interface_id, method, body: params, url_params: params };
    const limits = { timeout, givesUpAfter: given.givesUpAfter ?? limitOf(timeout) };
    const call = (answered: AnswerCallback) =>
      this.host.messages.callConnector(Number(interface_id), body, answered, limits);
    const read = (answer: LbmAnswer): unknown => {
      if (errorOf(answer) || !answer.data) return answer;
      const { value, error } = bodyOf(answer);
      return error ? { ...answer, errcode: -1, errmsg: 'json解析报错，请检查', isUnreadable: true } : value;
    };
    return this.withLimit('callConnectorAsync', interface_id, timeout, call, (_request, answer): unknown => {
      const told = read(answer);
      callback?.(told);
      return told;
    });
  }

  /** By way of the main query system. */
  callObop(
    request: Omit<ConnectorParams, 'timeout'> & Record<string, unknown>,
    callback?: AnswerCallback,
    timeout = 120_000,
    replyOnTimeout = false,
  ): ConnectorRequest {
    const { system_id, interface_id, url_params, body, ...more } = request;
    const forwarded = { systemId: system_id, interfaceId: interface_id, urlParam: url_params };
    const params: ConnectorParams = {
      system_id: PB_LBM.MAIN_QUERY_SYSTEM,
      interface_id: PB_LBM.MAIN_QUERY_SYSTEM_INTERFACE,
      method: 'POST',
      headers: { 'Content-Type': 'application/json' },
      body: { ...forwarded, body: JSON.stringify(body), ...more },
    };
    return this.callConnector(PB_LBM.MAIN_QUERY_SYSTEM_INTERFACE, params, callback, timeout, replyOnTimeout);
  }

  /** Asks the registration system for an account that is not registered yet. The caller may give up after a while. */
  doRegister(custid: string, pwd: string, givesUpAfter?: number): Promise<RegisterAnswer> {
    const params: ConnectorParams = {
      system_id: PB_LBM.USER_AUTO_REGISTER_SYSTEM,
      interface_id: PB_LBM.USER_AUTO_REGISTER,
      method: 'POST',
      body: { custid, pwd },
    };
    return new Promise((resolve) => {
      const answered: AnswerCallback = (_request, answer) => {
        const fault = errorOf(answer);
        const { value, error } = fault || !answer.data ? { error: fault?.errmsg ?? '' } : bodyOf(answer);
        if (error === undefined) resolve(value as RegisterAnswer);
        else resolve({ data: [], msgId: answer.reqmsgid, errorCode: '-1', errorMsg: error });
      };
      this.host.messages.callConnector(PB_LBM.USER_AUTO_REGISTER, params, answered, { givesUpAfter });
    });
  }

  pbPreLoginCheck(
    account: string,
    pwd: string,
    mac: string,
    hdd: string,
    checkflags: string,
    callback: RowsCallback,
  ): void {
    const params = this.loginParams(account, { pwd, mac, hdd, checkflags });
    this.callPBBizWithGparams(PB_LBM.USER_PRE_LOGIN_CHECK, params, rowsTo(callback), beforeLogin);
  }

  /** Of the pre-login check and of the login. They go with the common parameters `beforeLogin`. */
  loginParams<T extends object>(account: string, secrets: T) {
    const { CLIENT_IDENTIFICATION: qsid = '', CONTENT_VERSION: version = '' } = this.host.env;
    const who = this.isUseUid(account) ? { uid: account } : { ucode: account };
    return { ...secrets, qsid, version, ...who };
  }

  /** Why the firm doesn't take a password for the account's, or "". A session that there is goes on. */
  async passwordFault(account: string, secrets: Readonly<Record<'pwd' | 'mac' | 'hdd', string>>): Promise<string> {
    const params = this.loginParams(account, { ...secrets, checkflags: '0' });
    const limits = { gparams: beforeLogin, timeout: PASSWORD_CHECK, isQuery: true };
    const { errcode, errmsg } = await this.callLBMAsync(PB_LBM.USER_PRE_LOGIN_CHECK, params, limits);
    if (errcode === TIMED_OUT) return '交易站点没有应答，请稍后重试';
    return errcode ? errmsg || `密码未通过校验[${errcode}]` : '';
  }

  modifyPwd(oldpwd: string, newpwd: string, callback: RowsCallback): void {
    const { messages } = this.host;
    const answered = rowsTo((error, rows) => {
      if (rows?.[0]) messages.bindPBGParams({ g_userpwd: String(rows[0]['newpwd'] ?? '') });
      callback(error, rows);
    });
    this.callLBM(PB_LBM.MODIFY_PWD, { uid: messages.user.PB_GPARAMS.g_userid, oldpwd, newpwd }, answered);
  }

  queryClientVersion(callback: (error: LbmAnswer | null, answer?: LbmAnswer) => void): ConnectorRequest {
    const { env, isWindows } = this.host;
    const params = {
      app_category: env['APP_CATEGORY'],
      app_type: 'I',
      container_version: env['CONTAINER_VERSION'],
      content_version: env['CONTENT_VERSION'],
      os_type: isWindows ? 'W' : 'L',
    };
    return this.callLBM(PB_LBM.QUERY_CLIENT_VERSION, params, (_request, answer) =>
      errorOf(answer) ? callback(answer) : callback(null, answer),
    );
  }

  /** Writes rows, or an error's text, into the back end's log store. Rows that lack something are left out. */
  writeOBLog(rows: string | readonly ClientLogRow[], type?: string): void {
    const { clock, env, messages } = this.host;
    const params = clientLogParams(rows, type, {
      user: messages.user,
      now: this.host.serverTime(),
      secondsRunning: Math.floor((clock.passed() - this.startedAt) / 1000),
      contentVersion: env['CONTENT_VERSION'] ?? '',
    });
    if (params) this.callLBM(PB_LBM.OB_LOGDETAIL_WRITE, params);
  }

  /** Quotes of all that the projects hold. */
  async queryHoldQryQuote(projects: readonly (number | string)[]): Promise<TradeRow[]> {
    if (!projects.length) processLog.info('[批量查询持仓证券行情]', '入参数组为空');
    const chunks = Array.from({ length: Math.ceil(projects.length / 20) }, (_, index) =>
      projects.slice(index * 20, index * 20 + 20),
    );
    const answers = await concurrency(
      chunks.map((chunk) => () => {
        const projectidpack = toDataset(
          ['projectid'],
          chunk.map((id) => [id]),
        );
        return this.qryCache(PB_LBM.QUERY_HOLDQRY_QUOTE, { projectidpack });
      }),
      10,
    );
    const quotes = answers.flat(2).filter(({ market }) => typeof market === 'string' && market.trim());
    for (const quote of quotes) {
      quote['code'] = quote['stkcode'];
      quote['onlylastprice'] = quote['lastprice'];
      quote['lastprice'] ||= quote['closeprice'];
      quote['roc'] = `${(Number(quote['pricechange']) * 100).toFixed(2)}%`;
    }
    await Promise.all(quotes.map(({ market, code }) => this.host.loadSecurity?.(market, code)));
    return quotes;
  }

  async queryQuote(securities: readonly { market: string; stkcode: string }[]): Promise<TradeRow[]> {
    if (!securities.length) return [];
    const rows = securities.map(({ market, stkcode }) => [market, stkcode]);
    const answer = await this.qryCache(PB_LBM.QUERY_QUOTE, { stkpack: toDataset(['market', 'stkcode'], rows) });
    return answer.flat();
  }

  /** The page on show goes along with every call. */
  setCurrentMenuID(menuid: number): void {
    this.host.messages.bindPBGParams({ g_third_menuid: menuid });
  }

  /** A user's number, as against a user's code: it fits the 32 bits that the back end has for it. */
  isUseUid(account: string): boolean {
    return /^\d{1,10}$/.test(account) && Number(account) < 2 ** 32;
  }

  private withLimit<T>(
    name: string,
    funcid: number | string,
    timeout: number,
    call: (answered: AnswerCallback) => ConnectorRequest,
    read: (request: ConnectorRequest, answer: LbmAnswer) => T,
  ): Promise<T | LbmResult> {
    return new Promise((resolve) => {
      let timer: Disposable | undefined;
      let isAnswered = false;
      const req = call((request, answer) => {
        isAnswered = true;
        timer?.dispose();
        resolve(read(request, answer));
      });
      // a page takes longer to start a timer than to send: the call goes first
      if (isAnswered || timeout <= SHORTEST_TIMEOUT) return;
      timer = this.host.clock.after(timeout, () => {
        const errmsg = timeoutText(funcid);
        processLog.error('[PBAgent]', `${name} timeout[${timeout}]:`, errmsg, req.msgID);
        resolve({ req, jdata: null, data: [], funcid, errcode: TIMED_OUT, errmsg });
      });
    });
  }
}

function limitOf(timeout: number): number | undefined {
  return timeout > SHORTEST_TIMEOUT ? timeout : undefined;
}

function resultOf(
  funcid: number | string,
  req: ConnectorRequest,
  jdata: LbmAnswer,
  { formatData, tryUpOneDataset, keepDatasetWithEmpty, callback }: LbmOptions,
): LbmResult {
  const data = formatData ? formatDataset(jdata, tryUpOneDataset, keepDatasetWithEmpty) : [];
  const { errcode, errmsg } = errorOf(jdata) ?? { errcode: 0, errmsg: '' };
  const result: LbmResult = { req, jdata, data: data as LbmResult['data'], funcid, errcode, errmsg };
  if (formatData === 'removeRaw' && data.length) {
    delete jdata.data;
    delete jdata.results;
  }
  try {
    callback?.(result);
  } catch (error) {
    processLog.error('[PBAgent] the caller failed at its answer', funcid, req.msgID, error);
  }
  return result;
}

/** Another system's answer is a JSON text inside the back end's own. */
function bodyOf({ data }: LbmAnswer): { value?: unknown; error?: unknown } {
  try {
    return { value: JSON.parse(String(isRecord(data) ? data['data'] : data)) };
  } catch (error) {
    return { error };
  }
}

function rowsTo(callback: RowsCallback): AnswerCallback {
  return (_request, answer) => (errorOf(answer) ? callback(answer) : callback(null, getDatasetValue(answer, 0)));
}
