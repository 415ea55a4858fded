import {
  type Asset,
  AtpTransDirection,
  answerTo,
  asset_path_type,
  errorOf,
  FundTransferType,
  getRowValue,
  marketType,
  numberOf,
  PB_LBM,
  type TradeRow,
  textOf,
  toFixed,
} from '@ob/trade';
import { action, computed, makeObservable, observableRef } from 'mobx';
import { changeAmount, digitsOf, formatTransferAmount, shownAmount, toldAmount } from './amounts';
import { accountLabel } from './bank-transfer';
import { type Balance, detailItems } from './fund-details';
import {
  JustTold,
  type MoneyHost,
  type MoneyNotice,
  moveMoney,
  type Notify,
  Running,
  type Told,
} from './secret-request';

// Moves money of one account between its counters: UF20 and the one where it trades, or the two centres that ATP has.

export type Centre = 'atpsh' | 'atpsz';
export type Counterpart = 'uf20' | Centre;
export type TransferType = (typeof FundTransferType)[keyof typeof FundTransferType];

export interface FundAllocationHost extends MoneyHost {
  /** Those that the user may trade, without futures. */
  accounts(): readonly Asset[];
  /** Where the terminal trades now. */
  tradingCentre(): Centre;
  /** The accounts' cards at the exchanges; nothing until they are known. */
  holders(): readonly TradeRow[];
  /** Whether the user wants to be told about accounts with two centres. */
  wantsTip(): Promise<boolean>;
  /** Something that has to be read. */
  say(text: string): void;
  readonly notify: Notify;
}

const { uft, ATP, hts } = asset_path_type;
const counters = new Set<string>([uft, ATP, hts]);
const cities: Readonly<Record<Centre, string>> = { atpsh: '上海', atpsz: '深圳' };
const markets: Readonly<Record<Centre, string>> = { atpsh: marketType.sh, atpsz: marketType.sz };
const TIP_TIME = 3000;
const DOUBT = '资金划转超时，请与柜台管理员确认资金划转是否成功';
const otherOf = (centre: Centre): Centre => (centre === 'atpsh' ? 'atpsz' : 'atpsh');

export class FundAllocation {
  projectid = '';
  accountType: Counterpart = 'uf20';
  amount = '';
  password = '';
  tip = '';
  isSuccess = false;
  isShowTip = false;
  /** Nothing until the firm has told them. */
  balances: Partial<Record<Balance, number>> = {};
  private hasTip = false;
  private loads = 0;
  private attempts = 0;
  private isOpen = true;
  private readonly justTold: JustTold;

  /** `transfers`: those of the whole window, whichever panel began them. */
  constructor(
    readonly transferType: TransferType,
    private readonly host: FundAllocationHost,
    private readonly transfers = new Running(),
  ) {
    this.justTold = new JustTold(host.clock);
    makeObservable<this, 'showBalances' | 'told' | 'hideTip'>(this, {
      ...{ projectid: observableRef, accountType: observableRef, amount: observableRef, password: observableRef },
      ...{ tip: observableRef, isSuccess: observableRef, isShowTip: observableRef },
      ...{ balances: observableRef, options: computed },
      ...{ selectedIndex: action, chooseCounterpart: action, changeAmount: action, typePassword: action },
      ...{ doTransfer: action, leave: action, showBalances: action, told: action, hideTip: action },
    });
  }

  /** A transfer is under way. Nothing that is typed meanwhile ends that. */
  get isRunning(): boolean {
    return this.transfers.isRunning;
  }

  async open(): Promise<void> {
    this.isOpen = true;
    // of the account that was chosen before its user looked at something else
    void this.getFundInfo();
    this.hasTip = await this.host.wantsTip();
  }

  /** Nobody sees it any more. */
  leave(): void {
    this.password = '';
    this.balances = {};
    this.isShowTip = false;
    this.tip = '';
    this.isOpen = false;
  }

  private reset(): void {
    this.projectid = '';
    this.accountType = 'uf20';
    this.amount = '';
    this.password = '';
    this.balances = {};
    this.isShowTip = false;
  }

  get options(): readonly { value: string; label: string }[] {
    const own = this.host.accounts().filter(({ pathtype }) => counters.has(pathtype));
    return own.map((account) => ({ value: textOf(account.projectid), label: accountLabel(account) }));
  }

  get account(): Asset | undefined {
    return this.host.accounts().find(({ projectid }) => textOf(projectid) === this.projectid);
  }

  /** Read anew each time: accounts get a second centre while the terminal runs. */
  get isDoubleCenter(): boolean {
    const { account } = this;
    return Boolean(account?.isATPAsset()) && textOf(account?.['is_multi_partitions']) === '1';
  }

  get isCreditAsset(): boolean {
    return this.account?.isCreditAsset() ?? false;
  }

  get isCreditUftAndUF20(): boolean {
    return this.isCreditAsset && Boolean(this.account?.isUFTAsset());
  }

  get isCreditATPAsset(): boolean {
    return this.isCreditAsset && Boolean(this.account?.isATPAsset());
  }

  get counterparts(): readonly { value: Counterpart; label: string }[] {
    const other = otherOf(this.host.tradingCentre());
    const uf20 = { value: 'uf20', label: 'UF20柜台' } as const;
    return this.isDoubleCenter ? [uf20, { value: other, label: `ATP${cities[other]}中心` }] : [uf20];
  }

  private get isIn(): boolean {
    return this.transferType === FundTransferType.in;
  }

  getAtpTransDirection(): string {
    if (!this.isDoubleCenter) return AtpTransDirection.SINGLE_PARTITIONS;
    const isShenzhen = this.host.tradingCentre() === 'atpsz';
    if (this.accountType !== 'uf20') {
      return this.isIn === isShenzhen
        ? AtpTransDirection.ATP_SHANGHAI_TO_SHENZHEN
        : AtpTransDirection.ATP_SHENZHEN_TO_ATP_SHANGHAI;
    }
    if (this.isIn) return isShenzhen ? AtpTransDirection.UF20_TO_ATP_SHENZHEN : AtpTransDirection.UF20_TO_ATP_SHENGHAI;
    return isShenzhen ? AtpTransDirection.ATP_SHENEN_TO_UF20 : AtpTransDirection.ATP_SHANGHAI_TO_UF20;
  }

  /** Which balance the money is taken from. */
  getEnableBalance(): Balance {
    const centre = this.host.tradingCentre();
    if (this.isIn) {
      if (this.accountType !== 'uf20') return `enable_balance_${otherOf(centre)}`;
      return this.isCreditUftAndUF20 ? 'fetch_balance_uf20' : 'enable_balance_uf20';
    }
    if (this.isDoubleCenter) return `enable_balance_${centre}`;
    return this.isCreditUftAndUF20 || this.isCreditATPAsset ? 'fetch_balance_uft' : 'enable_balance_uft';
  }

  /** The account's own side, or the other one: each balance with its caption. */
  getDetail(side: 'left' | 'right'): readonly { label: string; text: string }[] {
    const { account } = this;
    const own = this.isDoubleCenter
      ? this.host.tradingCentre()
      : account?.isATPAsset()
        ? 'ATP'
        : account?.isHTSAsset()
          ? 'hts'
          : 'uft';
    return detailItems[side === 'left' ? own : this.accountType].map(({ label, key }) => {
      if (key === 'projectName') return { label, text: textOf(account?.['exfundacct']) || '--' };
      return { label, text: shownAmount(this.balances[key]) };
    });
  }

  async selectedIndex(projectid: string): Promise<void> {
    this.projectid = projectid;
    this.accountType = 'uf20';
    this.amount = '';
    this.password = '';
    this.balances = {};
    this.isShowTip = this.isDoubleCenter && this.hasTip;
    if (this.isShowTip) this.host.clock.after(TIP_TIME, () => this.hideTip());
    this.hasStkholder();
    await this.getFundInfo();
  }

  hideTip(): void {
    this.isShowTip = false;
  }

  async chooseCounterpart(counterpart: Counterpart): Promise<void> {
    this.accountType = counterpart;
    await this.getFundInfo();
  }

  /** Whether the account has a card at the exchange of each centre. Says which one is missing. */
  hasStkholder(): { current: boolean; another: boolean } {
    const holders = this.host.holders();
    const present = { current: true, another: true };
    if (!this.isDoubleCenter || !holders.length) return present;
    const centre = this.host.tradingCentre();
    const has = (of: Centre) =>
      holders.some((row) => textOf(row['projectid']) === this.projectid && row['market'] === markets[of]);
    const found = { current: has(centre), another: has(otherOf(centre)) };
    if (found.current && found.another) return found;
    const which = found.current ? `另一节点的${cities[otherOf(centre)]}` : `当前节点的${cities[centre]}`;
    this.host.say(`当前ATP帐户为双中心，但未维护${which}股东号，请联系运营人员`);
    return found;
  }

  /** What comes after another account was chosen is no concern of that one. */
  async getFundInfo(keepsTip = false): Promise<void> {
    const { account } = this;
    if (!account) return;
    const load = ++this.loads;
    const ask = this.host.commonRquest(PB_LBM.AVAIL_FUND_QUERY, { isQuery: true });
    const params = { fundacct: account.fundacct, atp_trans_direction: this.getAtpTransDirection() };
    const answer = await answerTo((callback) => ask(params, callback));
    if (load !== this.loads || this.account?.projectid !== account.projectid) return;
    const error = errorOf(answer);
    this.showBalances(error ? undefined : getRowValue(answer, 0, 0), error?.errmsg ?? '', keepsTip);
  }

  private showBalances(row: TradeRow | undefined, errmsg: string, keepsTip: boolean): void {
    const fault = `资金查询失败：${errmsg || '柜台没有应答'}`;
    if (!row && keepsTip) {
      this.balances = {};
      this.tip = [this.tip, fault].filter(Boolean).join('；');
      return;
    }
    if (!row) this.reset();
    if (!keepsTip) {
      this.tip = row ? '' : fault;
      this.isSuccess = false;
    }
    if (row) this.balances = Object.fromEntries(Object.entries(row).map(([name, value]) => [name, toldAmount(value)]));
  }

  changeAmount(text: string): void {
    this.justTold.type();
    this.amount = changeAmount(text);
  }

  typePassword(text: string): void {
    this.justTold.type();
    this.password = digitsOf(text);
  }

  /** Says what is missing, or sends it. */
  doTransfer(): 'amount' | 'password' | undefined {
    if (this.isRunning || this.justTold.leavesPress()) return undefined;
    const { account, amount, password, transferType } = this;
    this.isSuccess = false;
    this.tip = '';
    if (!account) {
      this.tip = '请选中需资金划拨的产品账户';
      return undefined;
    }
    if (!(numberOf(amount) > 0)) {
      this.tip = '请输入所需划转资金';
      return 'amount';
    }
    if (!password) {
      this.tip = '请输入账户交易密码';
      return 'password';
    }
    const attempt = ++this.attempts;
    this.password = '';
    const atp_trans_direction = this.getAtpTransDirection();
    const params = (trade_password: string) => ({
      ...{ fundacct: account.fundacct, trans_direction: transferType, occur_balance: toFixed(amount, 2) },
      ...{ trade_password, atp_trans_direction },
    });
    const caption = this.isIn ? '资金划入' : '资金划出';
    const about = `${caption} ${formatTransferAmount(amount)}元，${accountLabel(account)}`;
    const request = { funcid: PB_LBM.FUND_TRANSFER, passwords: [password], params };
    void moveMoney(this.host, this.transfers, about, request, (told) =>
      this.told(told, { account, about, attempt, password }),
    );
    return undefined;
  }

  private told(told: Told, sent: { account: Asset; about: string; attempt: number; password: string }) {
    const { account, about, attempt, password } = sent;
    const { kind, text } = outcomeOf(told);
    // it may have been read anew meanwhile
    const isChosen = this.isOpen && this.account?.projectid === account.projectid;
    if (isChosen && attempt === this.attempts) {
      this.isSuccess = kind === 'done';
      this.tip = text;
      this.justTold.tell();
      // who wasn't successful doesn't type it once more
      if (kind !== 'done') this.password ||= password;
      else if (this.password === password) this.password = '';
      void this.getFundInfo(true);
      return kind;
    }
    // whoever looks at something else by now, or has sent another one, has to know which it was
    if (isChosen) void this.getFundInfo(true);
    this.host.notify({ kind, text, about });
    return kind;
  }
}

function outcomeOf(told: Told): Omit<MoneyNotice, 'about'> {
  if (told.state === 'done') return { kind: 'done', text: '资金划转成功' };
  if (told.state === 'unknown') return { kind: 'warn', text: DOUBT };
  return { kind: 'error', text: told.errmsg || '资金划转失败' };
}
