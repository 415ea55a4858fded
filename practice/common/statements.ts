import type { Clock } from '../../base/core/common/clock';
import { formatDate } from '../../base/core/common/date';
import { numberOf, type TradeRow, textOf } from '../../base/core/common/trade/row';
import { signAgreement } from '../../base/core/common/vocabulary/codes';
import { clientOf, fundAccountOf } from './base-info/accounts';
import type { Account } from './exchange/account';
import type { Project } from './seed-projects';

// Statements of accounts: the firm makes a file for whoever has signed that he knows what it is worth, within some seconds. One in
// ten fails. Their figures are those of the books now, whatever day they are of.

const TYPES = ['pdf', 'excel'];

/** Two of three customers have signed before the day. */
export const hasSignedBefore = (agree_id: string, custid: string): boolean =>
  agree_id === signAgreement.accountAssetStament && Number(custid) % 3 !== 0;

interface Made {
  readonly pty_id: string;
  readonly fileType: string;
  readonly assetDate: string;
  readonly readyAt: number;
  readonly isFaulty: boolean;
}

export interface Statement {
  readonly title: string;
  readonly customer: string;
  /** Lines of texts and numbers, the first of which is a header. */
  readonly lines: readonly (readonly (string | number)[])[];
}

/** Numbers begin anew with each start of the firm, but not with those of the last one. */
const firstNumber = (clock: Pick<Clock, 'now'>) => Math.floor(clock.now() / 1000) * 10;

export class Statements {
  /** Milliseconds that a file takes at least. */
  making = 4000;
  private readonly files = new Map<string, Made>();
  private last: number;

  constructor(
    private readonly clock: Pick<Clock, 'now' | 'passed'>,
    private readonly accounts: ReadonlyMap<number, Account>,
  ) {
    this.last = firstNumber(clock);
  }

  /** The number of the application, or why it is refused. */
  apply({ pty_id, fileType, assetDate }: TradeRow, isSigned: boolean): { applyId: number } | string {
    const [first = '', last = ''] = textOf(assetDate).split('-');
    const today = formatDate('yyyyMMdd', new Date(this.clock.now()));
    if (!TYPES.includes(textOf(fileType))) return `fileType有误：${textOf(fileType)}`;
    if (!(/^\d{8}$/.test(first) && /^\d{8}$/.test(last) && first <= last)) return `assetDate有误：${textOf(assetDate)}`;
    if (last >= today) return '当日对账单次日生成';
    if (!isSigned) return '客户未签署T+1对账单风险揭示书';
    const applyId = ++this.last;
    this.files.set(String(applyId), {
      ...{ pty_id: textOf(pty_id), fileType: textOf(fileType), assetDate: textOf(assetDate) },
      readyAt: this.clock.passed() + this.making * (1 + (applyId % 5) / 8),
      isFaulty: applyId % 10 === 0,
    });
    return { applyId };
  }

  statesOf(applyIds: readonly unknown[]): TradeRow[] {
    return applyIds.flatMap((applyId) => {
      const file = this.files.get(textOf(applyId));
      return file ? [{ applyId, status: this.stateOf(file) }] : [];
    });
  }

  /** What was made, or why nothing can be had. */
  find(applyId: unknown): Made | string {
    const file = this.files.get(textOf(applyId));
    if (!file) return '申请编号不存在';
    return this.stateOf(file) === 'generated' ? file : '对账单尚未生成';
  }

  contentOf({ pty_id, assetDate }: Pick<Made, 'pty_id' | 'assetDate'>): Statement {
    const lines = this.accountsOf(pty_id).flatMap((account): (string | number)[][] => {
      const number = fundAccountOf(account.project);
      const money = ['资金', '', '', numberOf(account.assetRow()['ext_fund_balance'])] as const;
      const holdings = [...account.holdings.values()].filter(({ schemeid, stkholdqty }) => !schemeid && stkholdqty);
      return [
        [number, ...money],
        ...holdings.map((holding) => {
          const { stkname, stkcode, stkholdqty, stkmktvalue } = account.holdingRow(holding);
          return [number, textOf(stkname), textOf(stkcode), numberOf(stkholdqty), numberOf(stkmktvalue)];
        }),
      ];
    });
    return {
      ...{ title: `对账单 ${assetDate.replace('-', '至')}`, customer: `${pty_id} ${this.nameOf(pty_id)}` },
      lines: [['资金账户', '名称', '代码', '数量', '金额'], ...lines],
    };
  }

  accountsOf(custid: string): Account[] {
    return [...this.accounts.values()].filter(({ project }) => clientOf(project) === custid);
  }

  nameOf(custid: string): string {
    const project: Project | undefined = this.accountsOf(custid)[0]?.project;
    return project ? `${project.fundname}私募证券投资基金` : '';
  }

  private stateOf({ readyAt, isFaulty }: Made): string {
    if (this.clock.passed() < readyAt) return 'generating';
    return isFaulty ? 'generate_fail' : 'generated';
  }
}
