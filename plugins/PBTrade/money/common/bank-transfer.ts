import {
  type Asset,
  answerTo,
  BankTransferDirection,
  concurrency,
  Dict,
  errorOf,
  getDatasetValue,
  getRowValue,
  hasDataSet,
  type LbmAnswer,
  larger,
  largerEq,
  numberOf,
  PB_LBM,
  type TradeRow,
  textOf,
  toFixed,
} from '@ob/trade';
import { action, computed, makeObservable, observableRef } from 'mobx';
import { changeAmount, digitsOf, formatTransferAmount, toldAmount } from './amounts';
import {
  askWithSecret,
  JustTold,
  type MoneyHost,
  type MoneyNotice,
  moveMoney,
  type Notify,
  Running,
  type Told,
} from './secret-request';

// Moves money between a fund account and a bank, and asks what is there. Only the firm moves it: what it hasn't told is
// unknown, and whoever presses twice has pressed once.

export interface BankEntry {
  readonly id: string;
  readonly bankName: string;
  readonly bankNo: string;
  /** As its counter knows the account: several asset units may share one. */
  readonly fundAccount: string;
  readonly fund: Asset;
}

export interface BankTransferHost extends MoneyHost {
  /** Those that the user may trade, without futures. */
  accounts(): readonly Asset[];
  readonly notify: Notify;
}

const { toSecurities, toBank } = BankTransferDirection;
export const directions = [
  { value: toSecurities, label: '银行转证券' },
  { value: toBank, label: '证券转银行' },
] as const;
export type Direction = (typeof directions)[number]['value'];

/** As the firm takes it for "not yet", not for "no". */
const PENDING = 60314006;
const MOST = 10_000_000_000;
const SHORTEST_PASSWORD = 6;
const AT_ONCE = 20;
const INCOMPLETE = '请填入完整的信息';
const TOO_MUCH = '输入金额过大,请重新输入';
const OVER = '转出金额大于账户最大可转金额，请确认';
const INTO_ATP = '资金将转入到ATP对应的UF20柜台，需手工将资金从UF20划拨到ATP';
const OUT_OF_ATP = '需提前将资金从ATP划拨到UF20，再从UF20转出到银行';

export const accountLabel = ({ exfundacct, fundname, projectname }: Asset): string =>
  `${textOf(exfundacct)} ${fundname}/${projectname}`;
const selectedText = ({ exfundacct, fundacctfullname }: Asset) => `${textOf(exfundacct)}-${textOf(fundacctfullname)}`;
const idOf = ({ projectid }: Asset) => textOf(projectid);
const optionsOf = (accounts: readonly Asset[]) => {
  const unique = new Map(accounts.map((account) => [idOf(account), account]));
  return [...unique].map(([value, account]) => ({ value, label: accountLabel(account) }));
};

export class BankTransfer {
  entries: readonly BankEntry[] = [];
  isLoading = false;
  /** Of so many accounts nobody has told the banks. */
  missing = 0;

  direction: Direction = toSecurities;
  entryId = '';
  projectid = '';
  amount = '0.00';
  password = '';
  tip = '';
  /** What can leave the account; nothing until the firm has told it. */
  fetchable: number | undefined;

  queried = '';
  queryPassword = '';
  queryTip = '';
  isQuerySuccess = false;
  balance: number | undefined;
  currency = '人民币';
  private readonly querying = new Running();
  private readonly justTold: JustTold;
  private isAmountTyped = false;
  /** How often another account was chosen, or the panel left: a password is typed for what stands there. */
  private turns = 0;
  private loads = 0;
  private queries = 0;
  private balances = 0;

  /** `transfers`: those of the whole window, whichever panel began them. */
  constructor(
    private readonly host: BankTransferHost,
    private readonly transfers = new Running(),
  ) {
    this.justTold = new JustTold(host.clock);
    const fields = [
      'entries',
      'isLoading',
      'missing',
      'direction',
      'entryId',
      'projectid',
      'amount',
      'password',
    ] as const;
    const more = ['tip', 'fetchable', 'queried', 'queryPassword', 'queryTip', 'isQuerySuccess'] as const;
    const observed = [...fields, ...more, 'balance', 'currency'] as const;
    makeObservable<this, 'toldBalance' | 'showEntries' | 'showFetchable' | 'putBack'>(this, {
      ...(Object.fromEntries(observed.map((name) => [name, observableRef])) as Record<
        (typeof observed)[number],
        typeof observableRef
      >),
      ...{ banks: computed, products: computed, account: computed, entry: computed, refusal: computed },
      ...{ load: action, leave: action, turn: action, chooseBank: action, chooseProduct: action },
      ...{ changeAmount: action, takeAll: action, typePassword: action, clickTransfer: action },
      ...{ chooseQueried: action, typeQueryPassword: action, queryBankAcount: action },
      ...{ toldBalance: action, showEntries: action, showFetchable: action, putBack: action },
    });
  }

  /** A transfer is under way. Nothing that is typed meanwhile ends that. */
  get isRunning(): boolean {
    return this.transfers.isRunning;
  }

  get isQuerying(): boolean {
    return this.querying.isRunning;
  }

  /** Those whose banks are to be known. */
  get accountIds(): string {
    return this.host.accounts().map(idOf).join();
  }

  /** Whose banks are they? Asked each time that the panel opens, and when accounts come or go. */
  async load(): Promise<void> {
    const load = ++this.loads;
    this.isLoading = !this.entries.length;
    this.missing = 0;
    // what was chosen before its user looked at something else
    this.fetchable = undefined;
    if (this.direction === toBank) void this.askFetchable(true);
    const ask = this.host.commonRquest(PB_LBM.ACCOUNT_BANK_QUERY, { isQuery: true });
    const questions = this.host.accounts().map((fund) => async () => {
      const answer = await answerTo((callback) => ask({ fundacct: fund.fundacct }, callback));
      return errorOf(answer) ? undefined : getDatasetValue(answer, 0).map((row) => entryOf(row, fund));
    });
    const answers = await concurrency(questions, AT_ONCE);
    if (load === this.loads) this.showEntries(answers);
  }

  private showEntries(answers: readonly (readonly BankEntry[] | undefined)[]): void {
    this.isLoading = false;
    this.missing = answers.filter((answer) => !answer).length;
    this.entries = answers.flatMap((answer) => answer ?? []);
  }

  /** Nobody sees it any more: passwords don't wait for the next one, and a balance is none of later. */
  leave(): void {
    this.forget();
    this.queries++;
    this.queryPassword = '';
    this.queryTip = '';
    this.balance = undefined;
    this.fetchable = undefined;
  }

  get banks(): readonly { value: string; label: string }[] {
    const { entries, direction, account } = this;
    const own = direction === toSecurities ? entries : entries.filter((entry) => isOf(entry, account));
    return own.map(bankOption);
  }

  get products(): readonly { value: string; label: string }[] {
    if (this.direction === toBank) return optionsOf(this.host.accounts());
    const { entry } = this;
    return entry ? optionsOf(this.sharing(entry)) : [];
  }

  get entry(): BankEntry | undefined {
    return this.entries.find(({ id }) => id === this.entryId);
  }

  get account(): Asset | undefined {
    return this.host.accounts().find((one) => idOf(one) === this.projectid);
  }

  get selectedFund(): string {
    return this.account ? selectedText(this.account) : '';
  }

  /** Of a bank entry: whose money it may be. */
  private sharing({ fundAccount, bankNo }: BankEntry): Asset[] {
    return this.entries.flatMap((one) => (one.fundAccount === fundAccount && one.bankNo === bankNo ? [one.fund] : []));
  }

  turn(direction: Direction): void {
    this.direction = direction;
    this.entryId = '';
    this.projectid = '';
    this.fetchable = undefined;
    // what is still to come is of an account that isn't chosen any more
    this.balances++;
    this.forget();
    this.tip = '';
    this.amount = direction === toSecurities ? '0.00' : '0';
  }

  chooseBank(id: string): void {
    const isOther = id !== this.entryId;
    this.entryId = id;
    if (this.direction === toBank) return;
    this.tip = '';
    if (isOther) {
      this.projectid = '';
      this.amount = '0.00';
      this.forget();
    }
    const [only, ...others] = this.products;
    if (only && !others.length) this.chooseProduct(only.value);
  }

  chooseProduct(projectid: string): void {
    const isOther = projectid !== this.projectid;
    this.projectid = projectid;
    const isATP = this.account?.isATPAsset() ?? false;
    if (this.direction === toSecurities) {
      this.tip = isATP ? INTO_ATP : '';
      return;
    }
    this.tip = isATP ? OUT_OF_ATP : '';
    if (isOther) {
      this.entryId = '';
      this.forget();
      const [only, ...others] = this.banks;
      if (only && !others.length) this.entryId = only.value;
    }
    this.fetchable = undefined;
    this.amount = '0.00';
    this.isAmountTyped = false;
    void this.askFetchable(true);
  }

  /** What comes after another account was chosen is no concern of that one, and the latest question counts. */
  private async askFetchable(isProposed = false): Promise<void> {
    const { account } = this;
    const question = ++this.balances;
    if (!account) return;
    const ask = this.host.commonRquest(PB_LBM.ACCOUNT_QUICK_QUERY, { isQuery: true });
    const answer = await answerTo((callback) => ask({ fundacct: account.fundacct }, callback));
    if (question === this.balances) this.showFetchable(answer, isProposed);
  }

  private showFetchable(answer: LbmAnswer, isProposed: boolean): void {
    const error = errorOf(answer);
    this.fetchable = error ? undefined : toldAmount(getRowValue(answer, 0, 0)['fetch_balance']);
    if (this.fetchable === undefined) this.tip = `可转余额查询失败：${error?.errmsg || '没有余额'}，请重新选择产品`;
    else if (this.isAmountTyped) this.tip = this.amountFault || this.tip;
    else if (isProposed) this.amount = toFixed(this.fetchable, 2);
  }

  changeAmount(text: string): void {
    this.isAmountTyped = true;
    this.amount = changeAmount(text);
    this.tip = this.amountFault;
  }

  takeAll(): void {
    if (this.fetchable !== undefined) this.changeAmount(toFixed(this.fetchable, 2));
  }

  /** The longest that there is of this direction. */
  get longestPassword(): number {
    return this.direction === toSecurities ? 6 : 8;
  }

  typePassword(text: string): void {
    const digits = digitsOf(text);
    if (digits.length > this.longestPassword) return;
    this.password = digits;
    if (digits.length >= SHORTEST_PASSWORD && numberOf(this.amount) > 0) this.tip = this.amountFault;
  }

  private get amountFault(): string {
    if (largerEq(this.amount, MOST)) return TOO_MUCH;
    return this.direction === toBank && this.fetchable !== undefined && larger(this.amount, this.fetchable) ? OVER : '';
  }

  private forget(): void {
    this.password = '';
    this.turns++;
  }

  /** Who wasn't successful doesn't type it once more. */
  private putBack(password: string, isDone: boolean): void {
    if (!isDone) this.password ||= password;
    else if (this.password === password) this.password = '';
  }

  /** What keeps it from being sent, and where that is to be mended. */
  get refusal(): { text: string; at?: 'amount' | 'password' } | undefined {
    if (!(numberOf(this.amount) > 0)) return { text: INCOMPLETE, at: 'amount' };
    const fault = this.amountFault;
    if (fault) return { text: fault, at: 'amount' };
    if (this.password.length < SHORTEST_PASSWORD) return { text: INCOMPLETE, at: 'password' };
    if (!this.account || !this.entry) return { text: INCOMPLETE };
    if (this.direction === toBank && this.fetchable === undefined) return { text: '可转余额未知，请重新选择产品' };
    return undefined;
  }

  /** Says what is missing, or sends it. */
  clickTransfer(): 'amount' | 'password' | undefined {
    if (this.isRunning) return undefined;
    const { refusal, account, entry, direction, password, amount, turns } = this;
    if (refusal || !account || !entry) {
      this.tip = refusal?.text ?? INCOMPLETE;
      return refusal?.at;
    }
    this.password = '';
    this.tip = '';
    const caption = directions.find(({ value }) => value === direction)!.label;
    const about = `${caption} ${formatTransferAmount(amount)}元，${entry.bankName}，${accountLabel(account)}`;
    const isIn = direction === toSecurities;
    const params = (secret: string) => ({
      ...{ fundacct: account.fundacct, bank_no: entry.bankNo, transfer_direction: direction },
      ...{ occur_balance: toFixed(amount, 2), bank_password: isIn ? secret : '', fund_password: isIn ? '' : secret },
    });
    let takeBack: (() => void) | undefined;
    const request = { funcid: PB_LBM.FUND_TRANSFER_ACCOUNTS, passwords: [password], params };
    void moveMoney(this.host, this.transfers, about, request, (told) => {
      // an answer ends the doubt about it
      takeBack?.();
      const outcome = outcomeOf(told, caption);
      takeBack = this.host.notify({ ...outcome, about });
      if (turns === this.turns) this.putBack(password, outcome.kind === 'done');
      // what can leave the account may be less now
      if (this.direction === toBank) void this.askFetchable();
      return outcome.kind;
    });
    return undefined;
  }

  chooseQueried(id: string): void {
    this.queryTip = '';
    if (id === this.queried) return;
    this.queried = id;
    this.balance = undefined;
    this.queryPassword = '';
  }

  typeQueryPassword(text: string): void {
    this.justTold.type();
    this.queryPassword = digitsOf(text).slice(0, SHORTEST_PASSWORD);
  }

  /** What a bank has. The misspelt name is the system's own. */
  queryBankAcount(): 'password' | undefined {
    if (this.isQuerying || this.justTold.leavesPress()) return undefined;
    const entry = this.entries.find(({ id }) => id === this.queried);
    const password = this.queryPassword;
    this.isQuerySuccess = false;
    if (!entry || password.length < SHORTEST_PASSWORD) {
      this.queryTip = INCOMPLETE;
      return entry && 'password';
    }
    const end = this.querying.begin();
    const query = ++this.queries;
    this.queryPassword = '';
    this.queryTip = '';
    const params = (bank_password: string) => ({ fundacct: entry.fund.fundacct, bank_no: entry.bankNo, bank_password });
    askWithSecret(this.host, { funcid: PB_LBM.ACCOUNT_AMOUNT_QUERY, passwords: [password], params }, (told) => {
      end();
      // a late one is older than what was asked since
      if (query === this.queries) this.toldBalance(told, entry, password);
    });
    return undefined;
  }

  private toldBalance(told: Told, { id }: BankEntry, password: string): void {
    if (id !== this.queried) return;
    this.justTold.tell();
    const isTold = told.state === 'done' && hasDataSet(told.answer, 0);
    const row = isTold ? getRowValue(told.answer, 0, 0) : {};
    this.balance = toldAmount(row['bank_balance']);
    this.isQuerySuccess = this.balance !== undefined;
    if (!this.isQuerySuccess) this.queryPassword ||= password;
    if (this.isQuerySuccess) {
      const currencies: Readonly<Record<string, string>> = Dict.money_type;
      this.currency = currencies[textOf(row['money_type'])] ?? textOf(row['money_type']);
      this.queryTip = '余额查询成功';
    } else if ('errmsg' in told) this.queryTip = told.errmsg || '余额查询失败';
    else this.queryTip = '银行查询超时，请重新尝试';
  }
}

function outcomeOf(told: Told, caption: string): Omit<MoneyNotice, 'about'> {
  if (told.state === 'unknown' || (told.state === 'done' && !told.answer.data && !told.answer.results)) {
    return { kind: 'warn', text: `银证转账超时，请与柜台管理员确认资金${caption}是否成功` };
  }
  if (told.state === 'done') return { kind: 'done', text: '银证转账成功' };
  if (told.state === 'unsent') return { kind: 'error', text: told.errmsg };
  const kind = told.errcode === PENDING ? 'warn' : 'error';
  return { kind, text: told.errmsg || `银证转账失败[${told.errcode}]` };
}

const isOf = ({ fund }: BankEntry, account: Asset | undefined) => fund.fundacct === account?.fundacct;

export const bankOption = ({ id, bankName, fund }: BankEntry) => ({
  ...{ value: id, label: `${bankName}/${idOf(fund)}`, detail: `${fund.fundname}/${fund.projectname}` },
});

/** An account may have several banks, and a bank several accounts: only all of it names the entry. */
function entryOf({ bank_name, bank_no, fund_account }: TradeRow, fund: Asset): BankEntry {
  const [bankNo, fundAccount] = [textOf(bank_no), textOf(fund_account)];
  return { id: `${idOf(fund)}:${fundAccount}:${bankNo}`, bankName: textOf(bank_name), bankNo, fundAccount, fund };
}
