import {
  ANSWER_LIMIT,
  allPages,
  type Clock,
  concurrency,
  errorOf,
  isRecord,
  type LbmAnswer,
  NOT_SENT,
  PB_LBM,
  processLog,
  raceTimeout,
  reasonIn,
  recordsIn,
  TIMED_OUT,
  type TradeRow,
  textOf,
} from '@ob/trade';

// The way to the lender's platform, which the back end passes calls on to. Nothing here rejects.

const system_id = PB_LBM.SECURITIESLENDING_SYSTEM_ID;
/** Milliseconds for a call, and for many that are sent together. */
const LIMIT = 120_000;
const PAGE = 1000;
const MOST_PAGES = 1002;
/** Calls that change something. */
const AT_ONCE = 20;
/** Groups of clients that are asked for together. */
const GROUPS_AT_ONCE = 5;

export type Method = 'GET' | 'POST' | 'PUT';

export interface LendingRequest {
  readonly system_id: number;
  readonly interface_id: number;
  readonly method: Method;
  readonly url_params?: TradeRow;
  readonly body?: unknown;
}

/** A call as it was sent. */
export interface SentCall {
  /** Missing when it couldn't be made. */
  readonly msgID?: string;
  readonly data: { readonly jparams: unknown };
}

export interface LendingAnswer {
  readonly code?: unknown;
  readonly message?: unknown;
  readonly data?: unknown;
}

export interface LendingResult {
  readonly _req: SentCall;
  readonly errcode: number;
  readonly errmsg: string;
  /** What the platform says. Empty when that can't be read. */
  readonly res: LendingAnswer;
  /** It never left this machine. */
  readonly isUnsent?: boolean | undefined;
}

type Answered = (request: SentCall, answer: LbmAnswer) => void;
interface CallLimits {
  readonly timeout: number;
  readonly replyOnTimeout: boolean;
  readonly isQuery?: boolean;
  readonly givesUpAfter?: number;
}

export interface Connection {
  readonly clock: Clock;
  callConnector(funcid: number, params: LendingRequest, answered: Answered, limits: CallLimits): unknown;
  /** By way of the main query system. */
  callObop(
    request: Omit<LendingRequest, 'url_params'>,
    answered: Answered,
    timeout: number,
    replyOnTimeout: boolean,
  ): unknown;
  showMessage(title: string, text: string): void;
}

/** What became of something that was to be changed. Unknown: it may have been taken, and isn't sent again by itself. */
export interface LendingOutcome {
  readonly state: 'done' | 'refused' | 'unknown';
  readonly reason: string;
}

const UNHEARD = '接口超时，申请可能已受理，请核对申请明细后再操作';
const UNREADABLE = '应答内容无法识别，申请可能已受理，请核对申请明细后再操作';

export function outcomeOf({ errcode, errmsg, res }: Omit<LendingResult, '_req'>): LendingOutcome {
  if (errcode === TIMED_OUT) return { state: 'unknown', reason: UNHEARD };
  if (errcode) return { state: 'refused', reason: reasonIn(errmsg) || `错误码${errcode}` };
  const code = textOf(res.code).trim();
  if (!code) return { state: 'unknown', reason: UNREADABLE };
  if (Number(code) === 0) return { state: 'done', reason: '' };
  return { state: 'refused', reason: textOf(res.message) || `错误码${code}` };
}

/** Why a question has no answer, or ''. */
export function faultOf(result: LendingResult): string {
  const { state, reason } = outcomeOf(result);
  if (state === 'unknown') return result.errmsg || '应答内容无法识别';
  return reason;
}

function resultOf(_req: SentCall, answer: LbmAnswer): LendingResult {
  const { errcode, errmsg } = errorOf(answer) ?? { errcode: 0, errmsg: '' };
  const { data, isUnsent } = answer;
  if (errcode || !data) return { _req, errcode, errmsg, res: errcode ? answer : {}, isUnsent };
  try {
    const res: unknown = JSON.parse(textOf(isRecord(data) ? data['data'] : data));
    return { _req, errcode, errmsg, res: isRecord(res) ? res : {} };
  } catch (error) {
    return { _req, errcode, errmsg: String(error), res: {} };
  }
}

export interface PagedQuestion {
  readonly interface_id: number;
  readonly params?: TradeRow;
  readonly method?: Method;
}

/** All rows, or the reason why they are not all here: then there are none. */
export interface LendingRows {
  readonly rows: readonly TradeRow[];
  /** The same by question. */
  readonly parts: readonly (readonly TradeRow[])[];
  readonly fault: string;
  /** The question never left this machine. */
  readonly isUnsent?: boolean;
}

export class LendingConnector {
  /** What the user has been told of each question since it was answered last. */
  private readonly faults = new Map<number, string>();

  constructor(protected readonly connection: Connection) {}

  callLendingConnector(
    interface_id: number,
    { url_params, body }: Pick<LendingRequest, 'url_params' | 'body'> = {},
    method: Method = 'GET',
  ): Promise<LendingResult> {
    const call = { system_id, interface_id, method, ...(url_params && { url_params }), ...(body ? { body } : {}) };
    // what was to be changed and hasn't left in time never does
    const kind = method === 'GET' ? { isQuery: true } : { givesUpAfter: ANSWER_LIMIT };
    return new Promise((resolve) => {
      const answered: Answered = (request, answer) => resolve(resultOf(request, answer));
      try {
        this.connection.callConnector(interface_id, call, answered, { timeout: LIMIT, replyOnTimeout: true, ...kind });
      } catch (error) {
        processLog.error('[PBTrade][securitiesLending]', interface_id, error);
        const failed = { errcode: NOT_SENT, errmsg: String(error), res: {}, isUnsent: true };
        resolve({ _req: { data: { jparams: call } }, ...failed });
      }
    });
  }

  /** The last page's result with the rows of all, or the failed page's. */
  async fetchAllLendingPages(question: PagedQuestion): Promise<LendingResult> {
    const { result, fault } = await this.readPages(question);
    this.tell(question.interface_id, fault);
    return result;
  }

  /** The same for several questions that are one to the user: he hears of their first fault once, and gets no part of them. */
  async fetchEach(questions: readonly PagedQuestion[], atOnce = GROUPS_AT_ONCE): Promise<LendingRows> {
    const answer = await this.readEach(questions, atOnce);
    const [first] = questions;
    // the list says it itself: a box with "未发送" beside an application would be read as if that hadn't left
    if (first && !answer.isUnsent) this.tell(first.interface_id, answer.fault);
    return answer;
  }

  /** The same, where the user hears of a fault from who asks. */
  protected async readEach(questions: readonly PagedQuestion[], atOnce = GROUPS_AT_ONCE): Promise<LendingRows> {
    const read = await concurrency(
      questions.map((question) => () => this.readPages(question)),
      atOnce,
    );
    const failed = read.find((one) => one.fault);
    const fault = failed?.fault ?? '';
    const parts = fault ? questions.map(() => []) : read.map(({ result }) => contentOf(result));
    return { rows: parts.flat(), parts, fault, isUnsent: failed?.result.isUnsent === true };
  }

  /** Lists that ask by themselves stop nobody again and again with the same. */
  private tell(interface_id: number, fault: string): void {
    if (fault && fault !== this.faults.get(interface_id)) this.connection.showMessage('提示', fault);
    this.faults.set(interface_id, fault);
  }

  private async readPages(question: PagedQuestion): Promise<{ result: LendingResult; fault: string }> {
    const { interface_id, params = {}, method = 'GET' } = question;
    let result!: LendingResult;
    let count = 0;
    const { rows, missing } = await allPages<number>(
      async (page = 0) => {
        const values = { ...params, page, size: PAGE };
        result = await this.callLendingConnector(
          interface_id,
          method === 'GET' ? { url_params: values } : { body: values },
          method,
        );
        const fault = faultOf(result);
        if (fault) throw new Error(fault);
        const content = contentOf(result);
        count += content.length;
        const { totalPages, totalElements }: TradeRow = isRecord(result.res.data) ? result.res.data : {};
        const isLast = content.length < PAGE || count === Number(totalElements) || Number(totalPages) <= page;
        if (isLast && count < Number(totalElements)) {
          throw new Error(`共${textOf(totalElements)}条，只查询到${count}条，请重新查询`);
        }
        return { rows: content, next: isLast ? undefined : page + 1 };
      },
      { most: MOST_PAGES },
    );
    if (!missing) return { result: withContent(result, rows), fault: '' };
    const errcode = result.errcode || Number(result.res.code) || NOT_SENT;
    return { result: { ...result, errcode, errmsg: missing }, fault: missing };
  }

  /**
   * Twenty at a time, in their order. After two minutes what was answered keeps its answer, what has left is unknown, and
   * nothing more leaves.
   */
  protected async sendEach<T>(
    items: readonly T[],
    send: (item: T) => Promise<LendingResult>,
    heard?: (index: number, result: LendingResult) => void,
  ): Promise<LendingResult[]> {
    const results: LendingResult[] = items.map((item) => ({
      ...{ _req: { data: { jparams: { body: item } } }, errcode: NOT_SENT, errmsg: '超出等待时间，未发送', res: {} },
      isUnsent: true,
    }));
    let isOver = false;
    const tasks = items.map((item, index) => async () => {
      if (isOver) return;
      const { errmsg: _, isUnsent: __, ...sent } = results[index]!;
      results[index] = { ...sent, errcode: TIMED_OUT, errmsg: '接口超时' };
      const result = await send(item);
      if (isOver) return;
      results[index] = result;
      heard?.(index, result);
    });
    await raceTimeout(concurrency(tasks, AT_ONCE), LIMIT, () => {}, this.connection.clock);
    isOver = true;
    return results;
  }

  /** Of an answer inside an answer. An empty list when there is none. */
  protected callPacked(interface_id: number, body: readonly TradeRow[]): Promise<TradeRow[]> {
    return new Promise((resolve) => {
      const answered: Answered = (request, answer) => {
        const { errcode, errmsg, res } = resultOf(request, answer);
        const inner = safeJson(res.data);
        const isTold = errcode === 0 && [told(res, 'errorCode'), told(inner, 'code')].every((code) => code === '0');
        if (!isTold) processLog.error('[PBTrade][securitiesLending]', interface_id, 'no answer:', errcode, errmsg);
        resolve(isTold ? recordsIn(inner['data']) : []);
      };
      try {
        this.connection.callObop({ system_id, interface_id, method: 'POST', body }, answered, LIMIT, true);
      } catch (error) {
        processLog.error('[PBTrade][securitiesLending]', interface_id, error);
        resolve([]);
      }
    });
  }
}

const told = (answer: object, field: string) => textOf((answer as TradeRow)[field]);

function safeJson(text: unknown): TradeRow {
  try {
    const value: unknown = JSON.parse(textOf(text));
    return isRecord(value) ? value : {};
  } catch {
    return {};
  }
}

/** The rows of a page, or of an answer without pages. */
export function contentOf({ res: { data } }: Pick<LendingResult, 'res'>): TradeRow[] {
  const rows = isRecord(data) ? data['content'] : data;
  return recordsIn(rows);
}

const withContent = (result: LendingResult, content: readonly TradeRow[]): LendingResult => ({
  ...result,
  res: { ...result.res, data: { ...(isRecord(result.res.data) && result.res.data), content } },
});

export const chunksOf = <T>(items: readonly T[], size: number): T[][] =>
  Array.from({ length: Math.ceil(items.length / size) }, (_, at) => items.slice(at * size, (at + 1) * size));
