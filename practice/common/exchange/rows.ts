import type { TradeRow } from '../../../base/core/common/trade/row';

// The exchange keeps its records as they are pushed. These are the fields that it counts with; the others are for the
// terminal to show.

export interface InstrRow extends TradeRow {
  kid: string;
  instrsno: number;
  projectid: number;
  market: string;
  stkcode: string;
  stkid: string;
  bsflag: string;
  schemeid: number;
  instrprice: number;
  instrqty: number;
  instrstkstatus: string;
  /** All that was ordered and not cancelled, and what of it was matched. */
  orderqty: number;
  matchqty: number;
  matchamt: number;
  order_counts: number;
  instrfrozen_bal: number;
  instrfrozen_qty: number;
}

export interface OrderRow extends TradeRow {
  kid: string;
  ordersno: number;
  instrsno: number;
  projectid: number;
  market: string;
  stkcode: string;
  bsflag: string;
  schemeid: number;
  orderprice: number;
  orderqty: number;
  matchqty: number;
  matchamt: number;
  cancelqty: number;
  orderstatus: string;
  orderfrozen_bal: number;
}

export interface HoldingRow extends TradeRow {
  kid: string;
  fundid: number;
  projectid: number;
  stkid: string;
  market: string;
  stkcode: string;
  direction: string;
  /** 0: all that the account has of it. Others: what of that belongs to a scheme. */
  schemeid: number;
  /** What a scheme wants to have. */
  targetqty: number;
  stkholdqty: number;
  /** What of it could be sold if nothing were frozen. Not pushed: `t0stkavl` tells what is left. */
  sellable: number;
  /** Bought today, and can be sold from the next day on. */
  settling: number;
  /** Of ETFs: frozen to go back to the issuer, which takes what was bought today first. */
  redeeming: number;
  /** Came from an issuer today: it can be sold, but not go back there. */
  received: number;
  /** Of shares below options: kept for calls, and of that what calls stand for by now. */
  locked: number;
  covering: number;
  /** Of it, lots of earlier days, and what of these is frozen. */
  earlier: number;
  earlierfrozen: number;
  costprice: number;
  buyqty: number;
  buybal: number;
  saleqty: number;
  salebal: number;
  lastprofit: number;
  instrfrozen_qty: number;
  orderfrozen_qty: number;
  /** Of bonds: waits to go back to who issued it. */
  putback: number;
}

export type Topic =
  | 'instr'
  | 'order'
  | 'match'
  | 'advice'
  | 'stkhold'
  | 'asset'
  | 'credit.contract'
  | 'credit.cash.private'
  | 'bbcontract';

/** A record as it was when it changed. */
export interface Change {
  topic: Topic;
  projectid: number;
  row: TradeRow;
}

/** One security of an instruction, as the terminal asked for it. */
export interface InstrLine {
  projectid: number;
  market: string;
  stkcode: string;
  bsflag: string;
  pricemode: string;
  price: number;
  qty: number;
  /** Instead of a quantity. */
  amount: number;
  /** The scheme that it trades for. */
  schemeid?: number;
  /** Where it brings the scheme: its target from then on. */
  target?: number;
  /** Who shall handle it next; 0 leaves that to the firm. */
  next?: number;
  /** The instruction that ended too early, and whose rest this one orders. */
  madeUp?: { instrsno: number; stkid: string } | undefined;
  /** `avlcheckflag`: what it isn't held against before it is taken. Its orders are, all the same. */
  unchecked?: string;
  /** For what purpose futures are traded. */
  hedgeflag?: string;
  /** Goes into the record as it stands. */
  more: TradeRow;
}

/** How an order is priced: by mode, and by what that mode follows. */
export interface PriceChoice {
  pricemode: string;
  pricetype?: unknown;
  price?: number;
  /** How far from what it follows: in yuan, or of type "1" as a part of it. */
  offset?: unknown;
  offsettype?: unknown;
}

export interface Trader {
  uid: number;
  name: string;
}

/** What became of one line: its number, or why there is none. */
export interface Outcome {
  instrsno?: number;
  ordersno?: number;
  errmsg: string;
}
