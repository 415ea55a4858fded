/*
 * Works out which declarations of preferred shares can still be confirmed, and checks a
 * confirmation against them. declaredPreferred joins open orders aimed at the projects' seats with
 * two standing offers of a partner and leaves out those already confirmed. confirmationRefusal
 * searches that same list for one project, so what is offered and what is accepted can't drift
 * apart. Nothing is stored: each call reads the orders anew.
 */
import type { TradeRow } from '../../../base/core/common/trade/row';
import { textOf } from '../../../base/core/common/trade/row';
import { stkType_const as kind, marketType, order_status_const } from '../../../base/core/common/vocabulary/codes';
import { bsFlagConst } from '../../../base/core/common/vocabulary/trade-types';
import { outsiders, seatOf } from '../bonds/participants';
import type { Securities } from '../securities';
import type { Project } from '../seed-projects';
import { numberOfAgreement } from './agreed-terms';
import type { Books } from './books';
import type { OrderRow } from './rows';

// Preferred shares of the third board: what others have declared to the seats of accounts, and wait to have confirmed.

const { HBQRMR, HBQRMC, QRWTMR, QRWTMC } = bsFlagConst;
const { parisRevoke, completeRevoke, wasteOrder } = order_status_const;
/**
 * Orders in these states count neither as declarations nor as confirmations, so revoking a
 * confirmation makes its declaration available again.
 */
const ended = new Set<string>([parisRevoke, completeRevoke, wasteOrder]);

/** What a partner has declared to every seat under these numbers: he sells, and he buys. */
const standing = [
  { number: '8801', own: HBQRMR, price: 101.5, qty: 500 },
  { number: '8802', own: HBQRMC, price: 99.5, qty: 300 },
] as const;

/** `bsflag` is the side of who confirms. */
export function declaredPreferred(
  books: Pick<Books, 'orders' | 'accounts'>,
  securities: Securities,
  projects: readonly Project[],
  without?: OrderRow,
): TradeRow[] {
  const seats = new Map(projects.map((project) => [seatOf(project, marketType.NT), project]));
  // `without` keeps an order from being taken for an earlier confirmation of the declaration it
  // confirms itself.
  const orders = [...books.orders.values()].filter((order) => order.market === marketType.NT && order !== without);
  // Seat and number identify a declaration here, and a confirmation by whichever account takes it
  // off the list for everyone.
  const isConfirmed = (seat: string, number: string) =>
    orders.some(
      (order) =>
        (order.bsflag === QRWTMR || order.bsflag === QRWTMC) &&
        textOf(order['targetseat']) === seat &&
        numberOfAgreement(order) === number &&
        !ended.has(textOf(order.orderstatus)),
    );
  const waiting = orders.filter(
    (order) =>
      (order.bsflag === HBQRMR || order.bsflag === HBQRMC) &&
      seats.has(textOf(order['targetseat'])) &&
      !ended.has(textOf(order.orderstatus)) &&
      order.matchqty < order.orderqty,
  );
  const own = waiting.map((order) => {
    const { project } = books.accounts.get(order.projectid)!;
    // Turned round for the reader: an order with HBQRMR is listed as HBQRMC. The seat in the row
    // is the declarer's, where a confirmation has to go, not the order's own targetseat.
    const bsflag = order.bsflag === HBQRMR ? HBQRMC : HBQRMR;
    const { stkcode, orderprice, orderqty } = order;
    return { stkcode, bsflag, orderprice, num: orderqty, ...bySeat(order, seatOf(project, marketType.NT)) };
  });
  const [first] = securities.of(({ market, stktype }) => market === marketType.NT && stktype === kind.fgkyxg);
  const [partner] = outsiders.filter(({ market }) => market === marketType.NT);
  // Without such a security, a partner on this market or a project, the standing offers are left
  // out; the ! marks below rely on it.
  const others = first && partner && projects.length ? standing : [];
  return [
    ...own,
    ...others.map(({ number, own: bsflag, price: orderprice, qty: num }) => ({
      ...{ stkcode: first!.code, bsflag, orderprice, num, contactsno: number, targetseat: partner!.seat },
      ...{ targetname: partner!.companyname, ordertime: 93_000 },
    })),
  ]
    .filter(({ targetseat, contactsno }) => !isConfirmed(targetseat, contactsno))
    .map((row) => ({ ...row, market: marketType.NT, stkname: securities.get(marketType.NT, row.stkcode)?.name }));
}

const confirmations: readonly unknown[] = [QRWTMR, QRWTMC];

/** Why an account can't confirm what these terms say, or ''. A declaration is confirmed once, as a whole. `order`: theirs. */
export function confirmationRefusal(
  terms: TradeRow,
  [books, securities, project]: [Pick<Books, 'orders' | 'accounts'>, Securities, Project],
  order?: OrderRow,
): string {
  // Terms of another kind aren't judged here and pass.
  if (!confirmations.includes(terms.bsflag)) return '';
  const number = numberOfAgreement(terms);
  const declared = declaredPreferred(books, securities, [project], order).find(
    ({ stkcode, targetseat, contactsno }) =>
      stkcode === terms.stkcode && targetseat === terms.targetseat && contactsno === number,
  );
  if (!declared) return `对方申报已成交、变更或撤销：${number}`;
  // Both sides are the confirmer's already: 8801 is listed as HBQRMR, so it takes QRWTMR, at
  // exactly 101.5 and for 500, not for a part.
  if ((declared.bsflag === HBQRMC) !== (terms.bsflag === QRWTMC)) return '买卖方向与对方申报不符';
  if (Number(terms.instrprice) !== declared.orderprice) return `价格与对方申报不符：申报为${declared.orderprice}`;
  return Number(terms.instrqty) === declared.num ? '' : `数量与对方申报不符：申报为${declared.num}股`;
}

const bySeat = (order: OrderRow, targetseat: string) => ({
  ...{ contactsno: numberOfAgreement(order), targetseat, targetname: '本公司', ordertime: Number(order.ordertime) },
});
