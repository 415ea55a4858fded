import {
  type BusinessType,
  PBDicts as F,
  isConvertibleBond,
  marketType,
  numberOf,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { action, computed, makeObservable, observable, observableRef } from 'mobx';
import type { NewIssues } from '../../data/common/new-issues';
import type { AccountSelection } from '../../order-entry/common/contracts';
import type { IpoRules } from '../../rules/common/ipo';
import type { OrderRow, SelectedAccount } from '../../rules/common/order-form';
import type { Subscribed } from './subscribed';

// What a user fills in to subscribe to new issues: which of today's, how much of each, and for whom.

export type IssueKind = Extract<BusinessType, 'ipo' | 'ipo_bond'>;

/** What the issues of a tab are called. */
export const issueWords: Readonly<Record<IssueKind, string>> = { ipo: '新股', ipo_bond: '新债' };

export const isNewBond = ({ stktype }: TradeRow): boolean => isConvertibleBond(textOf(stktype));

export interface IssueDeskHost {
  readonly issues: Pick<NewIssues, 'today'>;
  readonly accounts: Pick<AccountSelection, 'accounts'>;
  readonly rules: Pick<IpoRules, 'calcOrderData'>;
  readonly subscribed: Pick<Subscribed, 'stateOf' | 'look'>;
}

type Check = readonly [isOff: (issue: TradeRow) => boolean, text: string];

const isBeijing = ({ market }: TradeRow) => market === marketType.NT;
const isNoMultiple = ({ applyqty }: TradeRow, unit: number) => !numberOf(applyqty) || numberOf(applyqty) % unit !== 0;

/** Each is held against all ticked issues before the next one. */
const checks: Readonly<Record<IssueKind, readonly Check[]>> = {
  ipo: [
    [({ applyqty }) => !textOf(applyqty), '请输入需要申购的数量。'],
    [(issue) => isBeijing(issue) && isNoMultiple(issue, 100), '北交所代码新股申购需为100股或其整数倍。'],
    [(issue) => !isBeijing(issue) && isNoMultiple(issue, 500), '沪深代码新股申购需为500股或其整数倍。'],
  ],
  ipo_bond: [[(issue) => isNoMultiple(issue, 10), '申购数量需为10张整数倍，请输入正确的证券数量']],
};

const quotas = [F.FN_EX_LIMIT_QTY_SH, F.FN_EX_LIMIT_QTY_SZ];

/** What isn't known yet is no 0: the firm has the last word. */
const hasQuota = ({ asset: { detail = {} } }: SelectedAccount) =>
  quotas.some((field) => detail[field] === undefined || numberOf(detail[field]) > 0);

export interface Plan {
  /** One for each account and issue. Those that can't go out say why. */
  readonly rows: readonly OrderRow[];
  /** How many of the ticked accounts get nothing. */
  readonly left: number;
}

export class IssueDesk {
  /** By `linkstkid`. */
  ticked: ReadonlySet<string> = new Set();
  private readonly typed = observable.map<string, string>();
  /** Balances, quotas and the day's records have changed so often. */
  private changes = 0;

  constructor(
    readonly kind: IssueKind,
    private readonly host: IssueDeskHost,
  ) {
    makeObservable<this, 'changes'>(this, {
      ...{ ticked: observableRef, changes: observableRef, rows: computed },
      ...{ tick: action, changeQty: action, renew: action },
    });
  }

  get word(): string {
    return issueWords[this.kind];
  }

  /** Today's of this kind. Nothing until the firm has told them. */
  get rows(): readonly TradeRow[] | undefined {
    const isOwn = (issue: TradeRow) => isNewBond(issue) === (this.kind === 'ipo_bond');
    return this.host.issues.today?.filter(isOwn).map((issue) => ({ ...issue, kid: textOf(issue['linkstkid']) }));
  }

  tick(kids: Iterable<string>): void {
    this.ticked = new Set(kids);
  }

  /** As typed. In Beijing the money decides, so nothing is proposed there. */
  qtyOf(kid: unknown): string {
    const issue = this.issue(kid);
    return this.typed.get(textOf(kid)) ?? (isBeijing(issue) ? '' : textOf(issue['applyqtymax']));
  }

  changeQty(kid: unknown, text: string): void {
    const digits = text.replace(/\D/g, '');
    const most = textOf(this.issue(kid)['applyqtymax']);
    const isTooMuch = most !== '' && numberOf(digits) > numberOf(most);
    const before = this.qtyOf(kid);
    // one more key does nothing; of a number from elsewhere the one before mustn't take the place
    if (isTooMuch && before && digits.startsWith(before)) return;
    this.typed.set(textOf(kid), isTooMuch ? '' : digits);
  }

  private issue(kid: unknown): TradeRow {
    return this.rows?.find((issue) => issue['kid'] === kid) ?? {};
  }

  /** The ticked issues with their quantities. */
  get ipoInstrInput(): readonly TradeRow[] {
    const chosen = (this.rows ?? []).filter(({ kid }) => this.ticked.has(textOf(kid)));
    return chosen.map((issue) => ({ ...issue, applyqty: this.qtyOf(issue['kid']) }));
  }

  /** What is wrong with the quantities, or ''. */
  get tip(): string {
    const issues = this.ipoInstrInput;
    return checks[this.kind].find(([isOff]) => issues.some(isOff))?.[1] ?? '';
  }

  /** Something has changed that a plan rests on, and that isn't chosen here. */
  renew = (): void => {
    this.changes++;
  };

  /** What subscribing would come to now. */
  plan(): Plan {
    void this.changes;
    const { rules, accounts, subscribed } = this.host;
    const stocks = this.ipoInstrInput;
    const isLimited = this.kind === 'ipo' && !stocks.some(isBeijing);
    const funds = isLimited ? accounts.accounts.filter(hasQuota) : accounts.accounts;
    const issues = new Map(stocks.map((issue) => [`${issue['market']}:${issue['stkcode']}`, issue]));
    subscribed.look();
    const rows = rules.calcOrderData({ funds, stocks }).map((row) => {
      const { applyqty, applyqtymax: most } = issues.get(`${row.market}:${row.stkcode}`)!;
      const note = row.qty < numberOf(applyqty) ? `可用额度不足，减为${row.qty}` : '';
      return { ...row, most, note, ...subscribed.stateOf(row) };
    });
    const served = new Set(rows.map(({ projectid }) => projectid));
    return { rows, left: accounts.accounts.filter(({ asset }) => !served.has(asset.projectid)).length };
  }
}
