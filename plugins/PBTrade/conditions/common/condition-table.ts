import {
  bsFlagConst,
  type ConditionKind,
  ConditionOffsetType,
  Deci,
  isBlankValue,
  isBondStkType,
  isBuyBackStkType,
  isHKMarket,
  PriceMode,
  PriceType,
  parseStkid,
  type Security,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { action, makeObservable, observableRef } from 'mobx';
import { conditionWordsOf } from './condition-requests';
import type { ConditionWords } from './condition-row';
import {
  BASKET,
  type ConditionCache,
  getAllowedBsFlags,
  getPriceChoices,
  hasProtectivePrice,
  SINGLE,
} from './condition-values';

// The orders that a user writes by hand, all for one condition. Whatever he changes, the rest of the order follows: it never
// has a side, a price mode or a price type that its security doesn't have.

export interface EditedOrder extends TradeRow {
  readonly kid: string;
  readonly projectid: string;
  readonly instr_type: string;
  /** The code with its market's letters, or the number of a basket. */
  readonly stkid: string;
  readonly stkcode: string;
  readonly market: string;
  readonly stkname: string;
  readonly bsflag: string;
  readonly price_mode: string;
  readonly price_type: string;
  readonly price: string;
  readonly qty: string;
  readonly amt: string;
  /** Of a followed price: how far from it, with its sign. */
  readonly offsettype: string;
  readonly offset: string;
}

/** A security or a basket as it was chosen. */
export interface ChosenStock {
  readonly stkid: string;
  readonly stkcode: string;
  readonly market: string;
  readonly stkname: string;
}

export interface ConditionTableHost {
  readonly cache: ConditionCache;
  /** Those that the user may place condition orders for, in the order of the choice. */
  accounts(): readonly string[];
}

const { RQMC, ZQMR } = bsFlagConst;
const { MARKET_PRICE, LIMIT_PRICE, FOLLOW_PRICE } = PriceMode;
const NO_PRICE = '0.00';
const nothing: ChosenStock = { stkid: '', stkcode: '', market: '', stkname: '' };
const noOffset = { offsettype: ConditionOffsetType.num, offset: NO_PRICE } as const;

export class ConditionTable {
  rows: readonly EditedOrder[] = [];
  /** What all of them wait for, and whose price: without one each order waits for its own security. */
  kind: ConditionKind = 'LAST';
  formula = '';
  /** The orders that have had a security, by `kid`: while another one is typed none stands there. */
  private readonly dealt = new Set<string>();

  constructor(private readonly host: ConditionTableHost) {
    makeObservable(this, {
      ...{ rows: observableRef, kind: observableRef, formula: observableRef },
      ...{ save: action, addOrder: action, remove: action, setStkInfo: action, open: action },
    });
  }

  get isTPAMT(): boolean {
    return this.kind === 'TPAMT';
  }

  get isTPDOWN(): boolean {
    return this.kind === 'TPDOWN';
  }

  /** Who waits for a limit trades the security that stands there. */
  get isAtLimit(): boolean {
    return this.isTPAMT || this.isTPDOWN;
  }

  addOrder(): void {
    const order: EditedOrder = {
      kid: `Order_Cdt_${Math.random().toFixed(8)}`,
      projectid: this.host.accounts()[0] ?? '',
      ...{ instr_type: SINGLE, ...nothing, bsflag: ZQMR, price_mode: LIMIT_PRICE, price_type: '' },
      ...{ price: '', qty: '', amt: '', ...noOffset },
    };
    this.rows = [...this.rows, this.isAtLimit ? this.atLimit(order) : order];
  }

  /** One that is there, to be written anew. */
  open(order: TradeRow): void {
    const { offset_type, offset_vol, ...words } = conditionWordsOf(order) as Record<string, unknown>;
    const said = Object.fromEntries(Object.entries(words).map(([field, word]) => [field, textOf(word)]));
    this.rows = [
      {
        ...{ ...nothing, ...said, ...parseStkid(said['stkid'] ?? '') },
        ...{ kid: textOf(order['kid']), stkname: textOf(order['stkname']) },
        ...(offset_type ? { offsettype: textOf(offset_type), offset: textOf(offset_vol) } : noOffset),
      } as EditedOrder,
    ];
  }

  remove(kid: string): void {
    this.rows = this.rows.filter((row) => row.kid !== kid);
  }

  save(index: number, row: EditedOrder): void {
    this.rows = this.rows.with(index, row);
  }

  handleChangeAsset(projectid: string, index: number, row: EditedOrder): void {
    if (projectid === row.projectid) return;
    const other = { ...row, projectid, ...(!this.isAtLimit && nothing) };
    this.save(index, this.withDefaultFlag(other));
  }

  handleChangeInstrType(index: number, row: EditedOrder, instr_type: string): void {
    if (instr_type === row.instr_type) return;
    const other = this.withDefaultFlag({ ...row, ...nothing, instr_type, qty: '' });
    this.save(
      index,
      this.handleChangePriceMode(index, other, instr_type === BASKET ? FOLLOW_PRICE : LIMIT_PRICE, true),
    );
  }

  /** `isSilent`: the row comes back, and nothing is kept. */
  handleChangeBsFlag(index: number, row: EditedOrder, bsflag: string, isSilent = false): EditedOrder {
    let other: EditedOrder = { ...row, bsflag };
    if (bsflag === RQMC && row.price_mode === MARKET_PRICE) {
      other = { ...other, price_mode: FOLLOW_PRICE, price_type: PriceType.LAST_PRICE, price: NO_PRICE, ...noOffset };
    }
    const { PriceTypeFollowArr } = this.pricesOf(other);
    const isFollowed = PriceTypeFollowArr.some(({ value }) => value === other.price_type);
    if (other.price_mode === FOLLOW_PRICE && !isFollowed) other = { ...other, price_type: PriceType.LAST_PRICE };
    if (!isSilent) this.save(index, other);
    return other;
  }

  handleChangeStock(index: number, stock: ChosenStock, row: EditedOrder, extra: Partial<EditedOrder> = {}): void {
    const [before, now] = [this.securityOf(row), this.securityOf(stock)];
    const hadOne = before !== undefined || this.dealt.has(row.kid);
    if (before ?? now) this.dealt.add(row.kid);
    const decimals = now?.precision ?? 2;
    const price = now ? formatPriceText(row.price, { decimals }) : row.price;
    let other: EditedOrder = { ...row, ...stock, ...extra, price };
    const [from, to] = [kindOf(before), kindOf(now)];
    if (from !== to) {
      const areBonds = isBondKind(from) && isBondKind(to);
      const mode = this.isTPDOWN ? FOLLOW_PRICE : LIMIT_PRICE;
      if (!areBonds) other = this.handleChangePriceMode(index, other, mode, true);
      // the price of a share is no rate of a repo
      if (hadOne && !areBonds) other = { ...other, price: NO_PRICE };
      other = this.withDefaultFlag(other);
    }
    const { PriceTypeMarketArr } = this.pricesOf(other);
    const isKnown = PriceTypeMarketArr.some(({ value }) => value === other.price_type);
    if (other.price_mode === MARKET_PRICE && !isKnown) {
      other = { ...other, price_type: PriceTypeMarketArr[0]?.value ?? '' };
    }
    this.save(index, other);
  }

  handleChangePriceMode(index: number, row: EditedOrder, price_mode: string, isSilent = false): EditedOrder {
    if (price_mode === row.price_mode) return row;
    const { PriceTypeMarketArr, PriceTypeFollowArr } = this.pricesOf(row);
    const types = { [MARKET_PRICE]: PriceTypeMarketArr, [FOLLOW_PRICE]: PriceTypeFollowArr }[price_mode];
    const other = { ...row, price_mode, price_type: types?.[0]?.value ?? '', price: NO_PRICE, ...noOffset };
    if (!isSilent) this.save(index, other);
    return other;
  }

  /**
   * Another condition: orders at a limit are for the security that it names, and lose it with the name. `isSettled`: rows that
   * have gone out stay as they went.
   */
  setStkInfo(kind: ConditionKind, formula: string, isSettled = (_row: EditedOrder) => false): void {
    const before = { isAtLimit: this.isAtLimit, formula: this.formula };
    Object.assign(this, { kind, formula });
    const isLeft = before.isAtLimit && before.formula !== '' && !(this.isAtLimit && formula);
    this.rows = this.rows.map((old) => {
      if (isSettled(old)) return old;
      const row = isLeft ? { ...old, ...nothing } : old;
      if (this.isAtLimit) return this.atLimit(row);
      return before.isAtLimit ? { ...this.withDefaultFlag(row), amt: '' } : old;
    });
  }

  /** It says a price itself: a limit, or how far a market order may go where its exchange wants that. */
  isPriced(row: EditedOrder): boolean {
    const security = row.price_mode === MARKET_PRICE ? this.securityOf(row) : undefined;
    return row.price_mode === LIMIT_PRICE || (security !== undefined && hasProtectivePrice(this.host.cache, security));
  }

  /** What is sent of a row, in the words of a sheet. */
  wordsOf(row: EditedOrder): ConditionWords {
    const { projectid, instr_type, stkid, bsflag, price_mode, price_type, price, qty, amt } = row;
    const hasOffset = price_mode === FOLLOW_PRICE && Number(row.offset) !== 0 && !isBlankValue(row.offset);
    return {
      ...{ projectid, instr_type, stkid, bsflag, price_mode, price_type },
      ...{ offset_type: hasOffset ? row.offsettype : '', offset_vol: hasOffset ? row.offset : '' },
      ...{ price: this.isPriced(row) ? price : '', qty: this.isTPAMT ? '' : qty, amt: this.isTPAMT ? amt : '' },
    };
  }

  flagsOf(row: EditedOrder) {
    return getAllowedBsFlags(this.host.cache, row, this).BsFlagArr;
  }

  pricesOf(row: EditedOrder) {
    return getPriceChoices(this.host.cache, row, this.isTPDOWN);
  }

  securityOf({ market, stkcode }: Pick<ChosenStock, 'market' | 'stkcode'>): Security | undefined {
    return stkcode ? this.host.cache.stock(market, stkcode) : undefined;
  }

  private withDefaultFlag(row: EditedOrder): EditedOrder {
    const { defaultBsFlag } = getAllowedBsFlags(this.host.cache, row, this);
    return this.handleChangeBsFlag(0, row, defaultBsFlag.value, true);
  }

  private atLimit(row: EditedOrder): EditedOrder {
    const id = parseStkid(this.formula);
    const security = id && (this.securityOf(id) as TradeRow | undefined);
    const stock = id && { stkid: this.formula, ...id, stkname: textOf(security?.['stkname']) };
    const single = row.instr_type === SINGLE ? row : { ...row, ...nothing };
    const own = this.withDefaultFlag({ ...single, instr_type: SINGLE, ...stock });
    const isKnown = row.price_mode === FOLLOW_PRICE && row.price_type;
    return this.isTPDOWN
      ? {
          ...own,
          price_mode: FOLLOW_PRICE,
          price_type: isKnown ? own.price_type : PriceType.LAST_PRICE,
          amt: '',
          ...noOffset,
        }
      : { ...own, price_mode: LIMIT_PRICE, price_type: '', qty: '', ...noOffset };
  }
}

type Kind = 'repo' | 'bond' | 'sti' | 'hk' | 'other';
const isBondKind = (kind: Kind) => kind === 'repo' || kind === 'bond';

/** Securities of one kind are ordered alike. */
function kindOf(security: Security | undefined): Kind {
  if (!security) return 'other';
  if (isBuyBackStkType(security.stktype)) return 'repo';
  if (isBondStkType(security.stktype, security.stkcode)) return 'bond';
  if (isHKMarket(security.market)) return 'hk';
  return security.isSTI() ? 'sti' : 'other';
}

export interface PriceTextRules {
  readonly decimals?: number;
  readonly hasSign?: boolean;
  /** How many figures stand before the point at most. */
  readonly figures?: number;
}

/** What of a typed text is a price. */
export function formatPriceText(
  text: string,
  { decimals = 2, hasSign = false, figures = 5 }: PriceTextRules = {},
): string {
  const sign = hasSign ? '[+-]?' : '';
  const price = new RegExp(`^${sign}(?:0|[1-9]\\d{0,${figures - 1}})?(?:(?<=\\d)\\.\\d*)?$`);
  let left = text;
  while (!price.test(left)) left = left.slice(0, -1).replace(/[^\d+.-]/g, '');
  const point = left.indexOf('.');
  return point < 0 ? left : left.slice(0, decimals ? point + 1 + decimals : point);
}

export const formatQuantityText = (text: string): string => text.replace(/\D/g, '').replace(/^0+/, '');

/** An offset with its sign. */
export const signedOffset = (size: string, direction: '+' | '-'): string => {
  const value = new Deci(size).abs();
  return direction === '-' && !value.eq(0) ? `-${size.replace(/^-/, '')}` : size.replace(/^-/, '');
};
