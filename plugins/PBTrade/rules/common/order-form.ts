import type {
  Account,
  ExchangeRate,
  Numeric,
  OptionContract,
  Security,
  TradeCache,
  TradeRow,
  ValidationSummary,
} from '@ob/trade';

// What order forms hand to the rules, and what they get back.

/** The value of an order form. Numbers may come as texts, and what a business has no field for is missing. */
export interface OrderInput {
  readonly market?: string;
  readonly stkcode?: string;
  readonly stkName?: string;
  readonly stkType?: string;
  readonly stktype?: string;
  readonly price?: Numeric;
  /** What was typed: shares, money or a percentage, as `numType` says. */
  readonly num?: Numeric;
  readonly numType?: string;
  readonly opType?: string;
  readonly bsflag?: string;
  readonly priceMode?: string;
  readonly priceType?: string;
  readonly priceTypeSH?: string;
  readonly priceTypeSZ?: string;
  readonly priceTypeNT?: string;
  /** The day's limits. */
  readonly raiseLimitPrice?: Numeric;
  readonly downLimitPrice?: Numeric;
  readonly funds?: readonly SelectedAccount[];
  /** "1": the accounts share the quantity. Else each gets it. */
  readonly fundMode?: string;
  /** Options: all of it at once, or nothing. */
  readonly isFOK?: boolean;
  /** Options: the user has large orders split. */
  readonly isSplit?: boolean;
  /** Trades after hours at the closing price. */
  readonly isFixedPriceMode?: boolean;
  /** The way in which an ETF is bought from its issuer or given back. */
  readonly chaneltype?: unknown;
  /** What the ETF consists of, where its basket changes hands. */
  readonly datas?: readonly TradeRow[];
  readonly paramStore?: AlgoSelection;
  /** On credit: from everybody's pool, or from what the firm keeps for the account. */
  readonly cashType?: string;
  /** What is left of the contracts that were chosen for a return, or for a repayment. */
  readonly unrepaidContractQty?: Numeric;
  readonly totalUnrepaidContractAmt?: Numeric;
  /** These contracts themselves. Each account gives back its own. */
  readonly specifyContractList?: readonly TradeRow[] | undefined;
  /** What the counters say of accounts whose contracts they keep to themselves, by project. */
  readonly counted?: ReadonlyMap<string, CountedReturn>;
}

/** What isn't there was not told yet. */
export interface CountedReturn {
  /** Securities that are to be given back, and money that is. */
  readonly owed?: number | undefined;
  readonly debt?: number | undefined;
  /** What orders had brought for it when the counter was asked, as far as that was known. */
  readonly done?: number | undefined;
  /** The most that the account can order. */
  readonly most?: number | undefined;
  /** Why the counter doesn't say what is owed. */
  readonly fault?: string | undefined;
}

/** An account that is ticked for the form. */
export interface SelectedAccount {
  readonly asset: Account;
  /** Its part of a shared quantity. */
  readonly rate?: Numeric;
  /** What the counter lets it lend its standard bonds for. */
  readonly maxNum?: Numeric;
  /** Which of its shareholder cards. */
  readonly secuidInfo?: ShareholderCard;
}

export interface ShareholderCard {
  readonly secuid: string;
  readonly market: string;
  /** "main": the account's first one in its market. */
  readonly mainflag?: unknown;
}

/** The algorithm or automatic chase that was chosen for the orders. */
export interface AlgoSelection {
  /** "QXAlgo" or "AutoOrder"; nothing for ordinary orders. */
  readonly selectType?: string;
  /** Its parameters, with what is wrong with them. */
  readonly selectStore?: {
    readonly error?: unknown;
    readonly errorMsg?: string;
    /** The same as `selectType`. Only algorithms have an `algoType`. */
    readonly type?: string;
    readonly algoType?: string;
    readonly currentAlgoName?: string;
    readonly priceMode?: string;
    readonly priceType?: string;
    /** The field of the request that its parameters go into. */
    readonly orderName?: string;
    readonly value?: unknown;
    /** What was chosen, in words. */
    readonly items?: readonly { readonly label: string; readonly value: string }[];
  };
  readonly isQXAlgo?: boolean;
  /** Hears how much the form orders. */
  setInstrQty?(qty: number): void;
}

/** How a confirmation prices its rows. */
export interface PriceSetting {
  readonly priceMode?: string;
  readonly priceType?: string;
}

/** Reads of the trade cache that order rules need beside those of single records. */
export interface RulesCache extends TradeCache {
  getAsset(): readonly Account[];
  getInstr(): ReadonlyMap<string, TradeRow>;
  /** These, and what was sent and is not among them yet. */
  placedInstrs(): Iterable<TradeRow>;
  /** The firm's day, as its records have it. */
  today?(): string;
  getStkhold(): ReadonlyMap<string, TradeRow>;
  /** Some of these may be missing. */
  lacksRecords?(projectid: unknown): boolean;
  /** Everything that an account holds, and of one security. */
  holdingsIn(projectid: unknown): readonly TradeRow[];
  holdingsOf(projectid: unknown, market: string, stkcode: string): readonly TradeRow[];
  getStockOption(market: string, stkcode: string): OptionContract | undefined;
  getOptionMarginRate(): number;
  /** Agreements on algorithms that accounts have to sign again. */
  getAgreementResignList(): readonly TradeRow[];
  getHKExchangeRate(market?: string): ExchangeRate;
  /** The accounts' shareholder cards. */
  getStkholder?(): readonly TradeRow[];
  getCreditContract(): ReadonlyMap<string, TradeRow>;
  /** What the firm keeps of a security to lend it to this account alone. */
  getCreditPrivate(projectid: unknown, market: string, stkcode: string): TradeRow | undefined;
  /** What can be borrowed from everybody's pool of a counter. */
  getCreditCashPublicByMarketCode(pathtype: string, market: string, stkcode: string): TradeRow | undefined;
}

/** A form together with what is known of its security. */
export interface OrderForm {
  readonly input: OrderInput;
  readonly cache: RulesCache;
  readonly security: Security | undefined;
  /** The shareholder card that is traded on, where accounts have several. */
  readonly secuid?: string | undefined;
}

/** Whether a form may be sent. Callers accept it when `result` or `shouldDoOrder` holds, and show `errMsg` in any case. */
export interface InputResult {
  result: boolean;
  /** The field at fault. */
  errField: string;
  errMsg: string;
  /** What was found is a warning. */
  shouldDoOrder?: boolean;
}

export interface Availability {
  /** -1: not worked out, as there are several accounts. Kinds in per cent have 100. */
  numAvail: number;
  /** For the empty quantity box. */
  placeholder: string;
  /** What the user has to know of it. */
  checkTips?: string;
}

/** What a form comes to for one account. */
export interface OrderRow extends TradeRow {
  projectid: unknown;
  market: string;
  stkcode: string;
  bsflag: string;
  pricemode: string;
  pricetype: string;
  price: number;
  qty: number;
  money: number;
  /** What the user has to know of it before it goes out. */
  remark: string;
}

export function createValidateResponse(result = true, errField = '', errMsg = ''): InputResult {
  return { result, errField, errMsg };
}

/** For callers of rows, which say `errorMsg` where forms say `errMsg`. */
export function rowResultOf(summary: ValidationSummary): InputResult & ValidationSummary {
  const { hasError, errorField, errorMsg } = summary;
  return { ...createValidateResponse(!hasError, errorField, errorMsg), ...summary };
}
