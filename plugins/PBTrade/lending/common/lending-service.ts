import {
  applyDetailStatus,
  createOBLogSno,
  type Day,
  type Doubt,
  type KeptDoubts,
  obLogType,
  PB_LBM,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { fateOf, SentAnswers } from '../../rules/common/sent-answers';
import {
  type Connection,
  chunksOf,
  contentOf,
  LendingConnector,
  type LendingOutcome,
  type LendingResult,
  type LendingRows,
  outcomeOf,
} from './connector';
import { openStatuses, REPEATED, UNHEARD } from './demands';

// What the lender can be asked and told. Every change leaves a row in the firm's log, whatever came of it.

/** So many clients at most in one question. */
const CLIENTS = 50;
const CLIENTS_TO_EXTEND = 10;

export const lendingLogKinds = {
  new_demand: 'new_demand',
  modify_demand: 'modify_demand',
  delete_demand: 'delete_demand',
  extend_contract: 'extend_contract',
  source_apply_batch: 'source_apply_batch',
} as const;

export interface LendingDuration {
  /** A standard one's own name, or "OTHERS". */
  readonly durationType: string;
  readonly durationNum: number | string;
  /** A fraction. */
  readonly rate: number;
}

/** What the lender is asked for. Which fields are '' and which are null depends on who sends it. */
export interface LendingDemand extends TradeRow {
  id?: string | number;
  clientId: string;
  demandCode: string;
  demandNum: string | number;
  leastNum: string | number;
  demandDurationList: readonly LendingDuration[];
  /** As 2026-12-31. */
  beginDate: string;
  lastBeginDate: string | null;
  orderChannel: string;
}

export interface LogRow {
  type: string;
  id: string;
  projectid: string | number;
  sno: string;
  info: string;
  diy1: string;
  diy2?: unknown;
  diy3?: unknown;
  diy4?: string;
}

export interface LendingHost extends Connection {
  writeLogBatch(rows: LogRow[]): void;
  /** The account of a client, by its number. */
  accountOf(clientId: string): { readonly projectid?: unknown } | undefined;
  newId(): string;
  readonly kept?: KeptDoubts;
}

export interface Reason {
  readonly id?: string;
  readonly failReason: string;
  readonly state: LendingOutcome['state'];
}

/** What became of several things that were sent together, in their order. */
export interface LendingSummary {
  readonly total: number;
  readonly success: number;
  readonly fail: number;
  /** Nobody knows yet: neither a success nor a failure. */
  readonly unknown: number;
  readonly failReason: readonly Reason[];
}

export function summaryOf(reasons: readonly Reason[]): LendingSummary {
  const count = (state: Reason['state']) => reasons.filter((one) => one.state === state).length;
  const [success, fail, unknown] = [count('done'), count('refused'), count('unknown')];
  return { total: reasons.length, success, fail, unknown, failReason: reasons };
}

const reasonOf = (outcome: LendingOutcome, id?: string): Reason => ({
  ...{ failReason: outcome.reason, state: outcome.state },
  ...(id !== undefined && { id }),
});

const keyOf = ({ clientId, demandCode, demandNum, demandDurationList }: LendingDemand): string =>
  [clientId, demandCode, demandNum, ...demandDurationList.map(({ durationNum }) => durationNum)].join();

const extensionKeyOf = ({ clientId, compactId }: TradeRow): string => ['展期', clientId, compactId].join();

const demandQuestions = (clientIds: readonly string[], params: TradeRow) =>
  chunksOf(clientIds, CLIENTS).map((group) => ({
    interface_id: PB_LBM.SECURITIESLENDING_DEMANDGET,
    params: { sort: 'createdDate,id,desc', demandType: 'BORROW', ...params, clientId: group.join() },
  }));

export class LendingService extends LendingConnector {
  private readonly sent: SentAnswers;

  constructor(private readonly host: LendingHost) {
    super(host);
    this.sent = new SentAnswers(host.kept);
  }

  /**
   * That the lender may have the same already, as nobody knows what became of it, or as it has arrived since this was asked, which what
   * he says may not tell yet; or ''. He may have granted it since.
   */
  doubtAbout(demands: readonly LendingDemand[]): () => string {
    const keys = demands.map(keyOf);
    const before = keys.map((key) => this.sent.countDone(key));
    return () =>
      keys.some((key, at) => this.sent.countDone(key) > before[at]!)
        ? REPEATED
        : this.sent.doubtAbout(demands, keyOf, () => UNHEARD).text;
  }

  private apply(demand: LendingDemand): Promise<LendingResult> {
    const request = { url_params: { clientId: demand.clientId }, body: demand };
    const answering = this.callLendingConnector(PB_LBM.SECURITIESLENDING_DEMANDPOST, request, 'POST');
    this.note(keyOf(demand), demand, answering);
    return answering;
  }

  /** From when it leaves nobody knows what becomes of it, also on a page that comes next. */
  private note(key: string, row: object, answering: Promise<LendingResult>): void {
    const sent = { ...row };
    this.sent.note(
      key,
      '',
      answering.then((result) => ({ row: sent, ...outcomeOf(result) })),
    );
  }

  /** A new application, or with an id a change of one. */
  async submitLendingDemand(demand: LendingDemand): Promise<Omit<LendingResult, '_req'>> {
    const isChange = textOf(demand.id) !== '';
    const request = { url_params: { clientId: demand.clientId }, body: demand };
    const { _req, ...result } = await (isChange
      ? this.callLendingConnector(PB_LBM.SECURITIESLENDING_DEMANDPUT, request, 'PUT')
      : this.apply(demand));
    this.log([
      {
        ...{ id: this.host.newId(), projectid: this.projectOf(demand.clientId), sno: textOf(_req.msgID) },
        ...{ info: JSON.stringify(demand), diy4: JSON.stringify(result) },
        diy1: isChange ? lendingLogKinds.modify_demand : lendingLogKinds.new_demand,
        ...{ diy2: demand.demandCode, diy3: demand.demandNum },
      },
    ]);
    return result;
  }

  /** Each is sent by itself, so that each has its own answer. `heard` is told of it at once. */
  async submitLendingDemandBatch(
    demands: readonly LendingDemand[],
    heard?: (index: number, outcome: LendingOutcome) => void,
  ): Promise<{ res: { data: LendingSummary } }> {
    const results = await this.sendEach(
      demands,
      (demand) => this.apply(demand),
      (index, result) => heard?.(index, outcomeOf(result)),
    );
    const data = summaryOf(results.map((result) => reasonOf(outcomeOf(result))));
    const now = this.host.clock.now();
    this.log(
      demands.map((demand, at) => ({
        ...{ id: `${demand.clientId}_${now}`, projectid: '0', sno: createOBLogSno(new Date(now)) },
        ...{ info: JSON.stringify(demand), diy1: lendingLogKinds.source_apply_batch },
        ...{ diy2: demand.demandCode, diy3: demand.demandNum },
        diy4: JSON.stringify({ failReason: data.failReason[at]!.failReason }),
      })),
    );
    return { res: { data } };
  }

  async repealLendingDemand({ clientId, id }: { clientId: string; id: unknown }): Promise<LendingResult> {
    const result = await this.callLendingConnector(
      PB_LBM.SECURITIESLENDING_DEMANDDELETE_SINGLE,
      { url_params: { clientId, id } },
      'PUT',
    );
    const { _req, ...told } = result;
    this.log([
      {
        ...{ id: this.host.newId(), projectid: this.projectOf(clientId), sno: textOf(_req.msgID) },
        ...{ info: JSON.stringify(_req.data.jparams), diy1: lendingLogKinds.delete_demand },
        diy4: JSON.stringify(told),
      },
    ]);
    return result;
  }

  /** A group of clients that fails leaves no part of the list. */
  queryDemands(clientIds: readonly string[], params: TradeRow): Promise<LendingRows> {
    return this.fetchEach(demandQuestions(clientIds, params));
  }

  /**
   * What the lender has and hasn't answered yet, before more is asked for. A box that says that this question never left
   * would be read as if the application hadn't. `today`: with what he has granted of today's.
   */
  queryOpenDemands(clientIds: readonly string[], params: TradeRow = {}, today?: Day): Promise<LendingRows> {
    const open = demandQuestions(clientIds, { ...params, status: openStatuses.join() });
    // the open ones again: one that is granted between two questions would be in neither answer
    const status = [...openStatuses, applyDetailStatus.SUCCESS].join();
    const ofToday = today ? demandQuestions(clientIds, { ...params, status, createdDateBeg: today }) : [];
    return this.readEach([...open, ...ofToday]);
  }

  /** What clients have asked to be extended. The platform tells it of one at a time. */
  queryExtensions(clientIds: readonly string[]): Promise<LendingRows> {
    const interface_id = PB_LBM.SECURITIESLENDING_EXT_APPLY;
    const questions = clientIds.map((clientId) => ({ interface_id, params: { clientId, sort: 'id,desc' } }));
    return this.fetchEach(questions, CLIENTS_TO_EXTEND);
  }

  /** How the contracts of clients stand: which may be extended, and what became of the last wish. */
  queryCompactExtendInfo(clients: readonly { readonly clientid: string }[]): Promise<LendingRows> {
    const questions = chunksOf(clients, CLIENTS_TO_EXTEND).map((group) => ({
      interface_id: PB_LBM.REFCASHCOMPACT_EXTEND_QUERY_GET,
      params: { clientId: group.map(({ clientid }) => clientid).join() },
    }));
    return this.fetchEach(questions);
  }

  /** None when any part of the answer is missing or refused. */
  queryExtendRates({ body }: { body: readonly TradeRow[] }): Promise<TradeRow[]> {
    return this.callPacked(PB_LBM.REFCASHCOMPACT_EXTEND_RATE, body);
  }

  /** That the lender may have been asked for some of these already. */
  doubtAboutExtensions(contracts: readonly TradeRow[]): Doubt<TradeRow> {
    const tell = (sent: readonly string[]) =>
      `${sent.length}条合约此前的展期申请${fateOf(sent)}，请先核对，确认是否继续?`;
    return this.sent.doubtAbout(contracts, extensionKeyOf, tell);
  }

  async submitContractExtensions(contracts: readonly TradeRow[]): Promise<LendingSummary> {
    const results = await this.sendEach(contracts, (contract) => {
      const request = { url_params: { clientId: contract['clientId'] }, body: contract };
      const answering = this.callLendingConnector(PB_LBM.SECURITIESLENDING_CONTRACT_EXTEND, request, 'POST');
      this.note(extensionKeyOf(contract), contract, answering);
      return answering;
    });
    const summary = summaryOf(
      results.map((result, at) => reasonOf(outcomeOf(result), textOf(contracts[at]!['compactId']))),
    );
    const now = this.host.clock.now();
    this.log(
      contracts.map((contract, at) => {
        const { _req, isUnsent } = results[at]!;
        // one that was still under way when time was up has left, though its number isn't known here
        const sno = textOf(_req.msgID) || (isUnsent ? '' : createOBLogSno(new Date(now)));
        return {
          ...{ id: `${textOf(contract['compactId'])}_${now}`, projectid: textOf(contract['projectid']) || '0' },
          ...{ sno, info: JSON.stringify(contract) },
          ...{ diy1: lendingLogKinds.extend_contract, diy2: contract['demandCode'], diy3: contract['demandNum'] },
          diy4: JSON.stringify({ failReason: summary.failReason[at]!.failReason }),
        };
      }),
    );
    return summary;
  }

  /** `duration`: days, several by commas. */
  queryLendingRates(params: { clientId: string; stockCode: string; duration: string }): Promise<LendingResult> {
    return this.callLendingConnector(PB_LBM.SECURITIESLENDING_RATE, { url_params: params });
  }

  queryBorrowerWhiteList({ client }: { client: string }): Promise<LendingResult> {
    return this.callLendingConnector(PB_LBM.SECURITIESLENDING_BORROWERQUERY, { url_params: { client } });
  }

  queryLendingIndustries({ size }: { size?: number } = {}): Promise<LendingResult> {
    return this.callLendingConnector(PB_LBM.SECURITIESLENDING_INDT, { url_params: { page: 0, ...(size && { size }) } });
  }

  /** Between which quantities one can be given as the least that would do. Nothing when nobody says it. */
  async queryLeastRange(clientId: string, stockCode: string): Promise<{ min: number; max: number } | undefined> {
    const url_params = { clientId, stockCode };
    const result = await this.callLendingConnector(PB_LBM.SECURITIESLENDING_LEAST_NUM_RANGE, { url_params });
    const { min, max } = Object(result.res.data) as TradeRow;
    const range = { min: Number(min), max: Number(max) };
    return outcomeOf(result).state === 'done' && range.min >= 0 && range.max > 0 ? range : undefined;
  }

  /** Where applications come from, by their codes. */
  async queryChannels(): Promise<ReadonlyMap<string, string>> {
    const rows = contentOf(await this.callLendingConnector(PB_LBM.SECURITIESLENDING_DICT));
    return new Map(rows.map(({ dictCode, dictName }) => [textOf(dictCode), textOf(dictName)]));
  }

  private projectOf(clientId: string): string {
    return textOf(this.host.accountOf(clientId)?.projectid) || '0';
  }

  private log(rows: readonly Omit<LogRow, 'type'>[]): void {
    // without a number of its own it never was sent
    const sent = rows.filter(({ sno }) => sno).map((row) => ({ type: obLogType.SECURITIESLENDING, ...row }));
    if (sent.length) this.host.writeLogBatch(sent);
  }
}
