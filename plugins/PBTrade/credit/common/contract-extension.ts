import {
  ANSWER_LIMIT,
  type CameSince,
  concurrency,
  DONE_SINCE,
  type Doubt,
  PBDicts as F,
  isRecord,
  numberOf,
  PB_LBM,
  processLog,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { makeAutoObservable } from 'mobx';
import { isUnpaid } from '../../rules/common/credit-calc';
import { fateOf, type SentAnswers } from '../../rules/common/sent-answers';

// Contracts that end later than they were to. The counter says for how many months at most, and takes each contract by
// itself.

export interface ExtensionHost {
  /** Resolves to what the other system answers, or to the error that says why nothing came. */
  callConnector(call: {
    system_id: number;
    interface_id: number;
    method?: string;
    params: TradeRow;
    givesUpAfter?: number;
  }): Promise<unknown>;
  /** What has been applied for: a contract that is extended twice ends so much later. */
  readonly sent: Pick<SentAnswers, 'doubtAbout' | 'note'>;
}

/** What became of a contract's application. `unknown`: it may have been taken. */
export interface ExtensionOutcome {
  readonly contract: TradeRow;
  readonly type: 'success' | 'fail' | 'unknown';
  readonly msg: string;
}

const states = { success: 'done', fail: 'refused', unknown: 'unknown' } as const;

const LOG = '[MarginContractExtend]';
const NO_ACCOUNT = '请选择账户';
const REFUSED = '非常抱歉，您的信用账户暂时不满足融资融券负债自助展期条件，如需展期，请联系您的开户营业部处理';
const UNKNOWN = '未收到应答，申请可能已受理，请核对后再操作';
const AT_ONCE = 5;
const system_id = PB_LBM.QUERY_BONDS_JIN_DEV_SYSTEM;

/** The first record of an answer, which says whether the counter agrees. */
function toldBy(answer: unknown): TradeRow | undefined {
  const [first] = isRecord(answer) && Array.isArray(answer['data']) ? answer['data'] : [];
  return isRecord(first) && textOf(first['error_no']) !== '' ? first : undefined;
}

const keyOf = (contract: TradeRow) => [contract[F.FN_PROJECTID], contract[F.FN_CONTRACT_SNO]].map(textOf).join();

/** That the counter may have taken an application for some of them already. */
export const doubtOfExtensions = (sent: ExtensionHost['sent'], contracts: readonly TradeRow[]): Doubt<TradeRow> =>
  sent.doubtAbout(
    contracts,
    keyOf,
    (sent) => `${sent.length}条合约此前的展期申请${fateOf(sent)}，请先核对到期日。确定再次申请展期？`,
  );

const agrees = (told: TradeRow | undefined) => told !== undefined && numberOf(told['error_no']) === 0;

export class ContractExtension {
  isLoading = true;
  /** Months. */
  allowance = 0;
  extendMonth = 0;
  message = '';

  constructor(
    private readonly host: ExtensionHost,
    private readonly account: TradeRow | undefined,
    readonly contracts: readonly TradeRow[],
  ) {
    makeAutoObservable<this, 'host' | 'account'>(this, { host: false, account: false, contracts: false });
  }

  get canApply(): boolean {
    return !this.isLoading && this.extendMonth > 0;
  }

  get terms(): readonly { value: number; label: string }[] {
    return Array.from({ length: this.allowance }, (_, at) => ({ value: at + 1, label: `${at + 1}个月` }));
  }

  choose(months: number): void {
    this.extendMonth = months;
  }

  /** Asks for how long the account may extend. */
  async load(): Promise<void> {
    if (!this.account) return this.loaded(0, NO_ACCOUNT);
    const call = { system_id, interface_id: PB_LBM.QUERY_BONDS_JIN_DEV_RIGHT, params: this.client };
    const answer = await this.host.callConnector(call).catch((error: unknown) => String(error));
    const told = toldBy(answer);
    const months = agrees(told) ? Math.max(0, Math.trunc(numberOf(told!['zqqx'])) || 0) : 0;
    const result = months ? ['成功, zqqx=', months] : ['失败, ', JSON.stringify(answer)];
    processLog.info(`${LOG}[查询客户展期准入条件] `, ...result);
    this.loaded(months, months ? '' : REFUSED);
  }

  /** One application a contract, each sent once, and none for what has turned out to be taken since its user was asked. */
  async apply(cameSince: CameSince<TradeRow> = () => []): Promise<ExtensionOutcome[]> {
    const zqqx = this.extendMonth;
    this.setIsLoading(true);
    const came = new Set(cameSince(this.contracts));
    const applications = this.contracts.map((contract) => async (): Promise<ExtensionOutcome> => {
      if (came.has(contract)) return { contract, type: 'fail', msg: DONE_SINCE };
      const applying = this.applyFor(contract, zqqx);
      // from when it leaves nobody knows what becomes of it, also on a page that comes next
      const answering = applying.then(({ type, msg }) => ({ row: contract, state: states[type], reason: msg }));
      this.host.sent.note(keyOf(contract), '', answering);
      return applying;
    });
    const outcomes = await concurrency(applications, AT_ONCE);
    this.setIsLoading(false);
    return outcomes;
  }

  private async applyFor(contract: TradeRow, zqqx: number): Promise<ExtensionOutcome> {
    const params = { ...this.client, hybh: textOf(contract[F.FN_CONTRACT_SNO]), zqqx };
    const interface_id = PB_LBM.QUERY_BONDS_JIN_DEV_DOORDER;
    const call = { system_id, interface_id, method: 'POST', params, givesUpAfter: ANSWER_LIMIT };
    processLog.info(`${LOG}[展期申请]`, params);
    const answer = await this.host.callConnector(call).catch((error: unknown) => String(error));
    const told = toldBy(answer);
    processLog.info(`${LOG}[展期应答]`, params.hybh, told ?? answer);
    if (isRecord(answer) && answer['isUnsent']) return { contract, type: 'fail', msg: textOf(answer['errmsg']) };
    if (!told) return { contract, type: 'unknown', msg: UNKNOWN };
    return { contract, type: agrees(told) ? 'success' : 'fail', msg: textOf(told['error_info']) };
  }

  setIsLoading(isLoading: boolean): void {
    this.isLoading = isLoading;
  }

  private get client() {
    return { khh: textOf(this.account?.['custid']), zjzh: textOf(this.account?.['exfundacct']) };
  }

  private loaded(months: number, message: string): void {
    this.allowance = months;
    this.extendMonth = months;
    this.message = message;
    this.isLoading = false;
  }
}

/** Why these contracts can't be extended together, or ''. */
export function extensionFault(contracts: readonly TradeRow[]): string {
  if (!contracts.length) return '请勾选需要展期的合约';
  if (new Set(contracts.map((row) => textOf(row[F.FN_PROJECTID]))).size > 1) return '请勾选同一账户的合约';
  return contracts.every(isUnpaid) ? '' : '已了结的合约不能展期';
}

export interface ExtensionSummary {
  readonly icon: 'success' | 'error' | 'warning';
  readonly text: string;
}

export function summaryOf(outcomes: readonly ExtensionOutcome[]): ExtensionSummary {
  const count = (wanted: ExtensionOutcome['type']) => outcomes.filter(({ type }) => type === wanted).length;
  const [total, success, fail, unknown] = [outcomes.length, count('success'), count('fail'), count('unknown')];
  const begun = '两融合约展期申请已提交 ';
  if (success === total) return { icon: 'success', text: `${begun}${total} 条成功` };
  if (fail === total) return { icon: 'error', text: `${begun}${total} 条失败` };
  const rest = unknown ? `，${unknown} 条结果未知` : '';
  return { icon: 'warning', text: `${begun}${success} 条成功，${fail} 条失败${rest}。` };
}
