import type { TradeRow } from '../../../base/core/common/trade/row';
import { textOf } from '../../../base/core/common/trade/row';
import { marketType, match_type_const as matchType } from '../../../base/core/common/vocabulary/codes';
import { bsFlagConst as f } from '../../../base/core/common/vocabulary/trade-types';
import { mannerOf, type Participant } from '../bonds/participants';
import { answeredBy, numberOfAgreement } from './agreed-terms';
import { dealOf } from './deals';
import type { Floor } from './floor';
import type { OrderRow } from './rows';

// Shenzhen lets both sides of a platform trade take it back, if they agree on that too.

/** One side of a trade, and whom it was with. */
interface Side {
  order: OrderRow;
  match: TradeRow;
  other: Side | Participant;
}

const asked: Readonly<Record<string, string>> = { [f.XQBJYJCSB]: 'buy', [f.XQSJYJCSB]: 'sell' };
/** What confirms which of them. */
const confirms: Readonly<Record<string, string>> = { [f.XQBJYJCQR]: f.XQBJYJCSB, [f.XQSJYJCQR]: f.XQSJYJCSB };
const ANSWER_STEPS = 2;

export const isReleaseAnswer = (bsflag: string): boolean => bsflag in confirms || bsflag === f.XQJYJCJJ;
/** Says no to what another account has declared, or answers its wish to take a trade back. */
export const isAnswer = (bsflag: string): boolean => bsflag === f.XSWTJJ || isReleaseAnswer(bsflag);

export class Releases {
  private readonly sides = new Map<string, Side>();
  private readonly steps = new Map<OrderRow, number>();

  constructor(private readonly floor: Floor) {}

  /** A trade of which both sides are known. Without a second match its partner is no account of this firm. */
  note(first: { order: OrderRow; match: TradeRow }, second: { order: OrderRow; match: TradeRow } | Participant): void {
    if (first.order.market !== marketType.sz) return;
    const side = first as Side;
    side.other = 'match' in second ? Object.assign(second, { other: side }) : second;
    for (const one of bothOf(side)) {
      this.sides.set(textOf(one.match['business_id']), one);
    }
  }

  /** Why a trade can't be taken back, or ''. */
  refusal(terms: TradeRow): string {
    const wanted = asked[textOf(terms.bsflag)];
    if (!wanted) return '';
    const id = textOf(terms['orig_business_id']);
    if (!id) return '请输入原成交编号';
    const side = this.sides.get(id);
    if (side?.order.projectid !== Number(terms.projectid)) return `原成交编号不存在：${id}`;
    // one that has just come isn't marked yet
    const isAsked = this.waiting().some((order) => bothOf(side).includes(this.sideOf(order)));
    if (isAsked || side.match['matchtype'] !== matchType.match) return `该成交已解除或正在解除：${id}`;
    if (side.order.stkcode !== terms.stkcode) return '证券代码与原成交不符';
    if (dealOf(side.order.bsflag)!.side !== wanted) return '业务类别与原成交方向不符';
    const { matchqty } = side.match;
    return Number(terms.instrqty) === matchqty ? '' : `数量与原成交不符：成交为${matchqty}张`;
  }

  /** Partners outside answer after a second, accounts of this firm when they want to. */
  work(): void {
    for (const order of this.waiting()) {
      const side = this.sideOf(order);
      this.mark(side, matchType.tradeWillCancel);
      const steps = (this.steps.get(order) ?? 0) + 1;
      this.steps.set(order, steps);
      if ('match' in side.other || steps < ANSWER_STEPS) continue;
      const manner = mannerOf(side.other);
      if (manner !== 'waits') this.answer(order, manner === 'takes', side.other.companyname);
    }
    // who has taken his wish back keeps the trade
    for (const order of this.steps.keys()) {
      if (this.floor.isWaiting(order)) continue;
      this.steps.delete(order);
      const side = this.sideOf(order);
      if (side.match['matchtype'] === matchType.tradeWillCancel) this.mark(side, matchType.match);
    }
  }

  /** What an account is asked to let go, of a bond and with a number. */
  askedOf(projectid: number, { stkcode, number }: { stkcode: string; number?: string }): OrderRow[] {
    return this.waiting().filter((order) => {
      const { other } = this.sideOf(order);
      const isHis = 'match' in other && other.order.projectid === projectid && order.stkcode === stkcode;
      return isHis && (number === undefined || numberOfAgreement(order) === number);
    });
  }

  /** An account says yes or no. Gives why it can't, or ''. */
  answerBy(terms: TradeRow, name: string): string {
    const id = answeredBy(terms);
    const own = this.askedOf(Number(terms.projectid), { stkcode: textOf(terms.stkcode) });
    const order = own.find(({ ordersno }) => String(ordersno) === id);
    if (!order) return id ? `解除申报不存在或已撤销：${id}` : '请输入解除申报编号';
    const bsflag = textOf(terms.bsflag);
    if (bsflag !== f.XQJYJCJJ && confirms[bsflag] !== order.bsflag) return '业务类别与解除申报不符';
    this.answer(order, bsflag !== f.XQJYJCJJ, name);
    return '';
  }

  private answer(order: OrderRow, isTaken: boolean, name: string): void {
    const side = this.sideOf(order);
    const sides = bothOf(side);
    this.steps.delete(order);
    const isThere = sides.every((one) => this.floor.canUndo(one.order, one.match));
    if (!isTaken || !isThere) {
      this.mark(side, matchType.match);
      return this.floor.reject(order, isTaken ? '买方持有数量不足，不能解除' : `对方已拒绝解除：${name}`);
    }
    for (const one of sides) this.floor.undo(one.order, one.match);
    this.floor.finish(order);
  }

  private mark(side: Side, type: string): void {
    for (const one of bothOf(side)) this.floor.markMatch(one.match, type);
  }

  private sideOf(order: OrderRow): Side {
    return this.sides.get(textOf(order['orig_business_id']))!;
  }

  private waiting(): OrderRow[] {
    return this.floor.requested((bsflag) => bsflag in asked);
  }
}

/** Of a trade with somebody outside there is one. */
const bothOf = (side: Side): Side[] => ('match' in side.other ? [side, side.other] : [side]);
