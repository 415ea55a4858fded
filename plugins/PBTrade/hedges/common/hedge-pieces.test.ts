/*
 * Checks how a hedge is cut into pieces and how those pieces are counted once they leave. The
 * table tests send both legs through `splitHedge` and take all that is due, so each expected list
 * is one leg's pieces in their order. The later tests follow a piece that is taken and put back,
 * the words told when a hedge ends short, and the price of a piece.
 */
import { PBDicts as F, PriceMode, PriceType, price_amend_val, type TradeCache, type TradeRow } from '@ob/trade';
import { expect, it } from 'vitest';
import { HedgeManager } from './hedge-manager';
import { ALL, type HedgeMatch, splitHedge } from './hedge-pieces';
import type { HedgeProgress, LegProgress, WatchedHedge } from './hedge-progress';
import type { HedgeParams } from './hedge-types';
import { pricedPiece } from './piece-price';

const [BUY, SALE] = ['0B', '0S'];
/**
 * `FN_KID` is also the key under which `splitHedge` returns the leg, so `quantities` finds its
 * results under 's' and 'f'.
 */
const leg = (FN_KID: string, isFtMarket: boolean, rows: [qty: number, bsflag: string][]) => ({
  ...{ isFtMarket, FN_KID },
  data: Object.fromEntries(rows.map(([instrqty, bsflag], index) => [`${FN_KID}_${index}`, { instrqty, bsflag }])),
});

function quantities(
  terms: Partial<HedgeParams>,
  lots: number,
  shares: [number, string][],
  stock = { buyunit: 100, minbuyqty: 100 },
) {
  // Only the first futures row is used by `splitHedge`, so one row with all the lots is enough.
  const match: HedgeMatch = { s: leg('s', false, shares), f: leg('f', true, [[lots, '1W']]) };
  const pieces = splitHedge(match, terms as HedgeParams, () => stock as never);
  // Taking counts the pieces as gone, so each leg is taken just once here. Rows of one piece are
  // joined by commas.
  const of = (name: string) =>
    pieces[name]!.take(ALL).map((piece) => piece.map((row: TradeRow) => row[F.FN_EX_EXEC_ORDERQTY]).join());
  return [of('s'), of('f')];
}

const [byPart, byMoney, byBasket] = ['1', '2', '0'];

// Where steps do not divide evenly, the last piece takes the rest: 10 lots by 2 end as 2, 2, 2, 4.
// By basket, 1000 shares in 4 baskets want 250 a step, cut to 200, and 400 remain. Of 1050 sold by
// quarters, 262 are wanted, and the odd 50 leave with the first 200.
it.each<[string, Partial<HedgeParams>, number, [number, string][], string[], string[]]>([
  ['both at once', { priority: '2', ftQty: '', stkQty: 0 }, 10, [[1050, SALE]], ['1050'], ['10']],
  [
    'shares first, by part',
    { priority: '0', stkUnit: byPart, stkQty: 0.3, ftQty: 2 },
    10,
    [[900, BUY]],
    ['900'],
    ['2', '2', '2', '4'],
  ],
  [
    'shares first, by money',
    { priority: '0', stkUnit: byMoney, stkQty: 5, ftQty: 2 },
    9,
    [[900, BUY]],
    ['900'],
    ['2', '2', '2', '2', '1'],
  ],
  [
    'futures first, by basket',
    { priority: '1', stkUnit: byBasket, stkQty: 1, ftQty: 2, stkOrderQty: 4 },
    10,
    [
      [800, BUY],
      [1000, BUY],
    ],
    ['200,200', '200,200', '200,200', '200,400'],
    ['10'],
  ],
  [
    'odd shares go out once',
    { priority: '1', stkUnit: byPart, stkQty: 0.25, ftQty: 1 },
    4,
    [[1050, SALE]],
    ['250', '200', '200', '400'],
    ['4'],
  ],
])('%s', (_name, terms, lots, shares, stockPieces, futuresPieces) => {
  expect(quantities(terms, lots, shares)).toEqual([stockPieces, futuresPieces]);
});

// 700 × 0.3 wants 210. After two of them 280 are left, and another 210 would leave 70, below the
// minimum of 200, so the 280 stay together. 500 × 0.3 is 150, itself too few, so all 500 go in one
// order.
it.each([
  [BUY, 700, ['210', '210', '280']],
  [SALE, 700, ['210', '210', '280']],
  [SALE, 500, ['500']],
])(
  'no part of an order in STAR shares (%s) is too small for the exchange, and none is lost: %s',
  (flag, qty, parts) => {
    // With the minimum above the unit, `orderable` skips its odd-share branch for sales, so both
    // directions give the same parts.
    const star = { buyunit: 1, minbuyqty: 200 };
    const terms = { priority: '1', stkUnit: '1', stkQty: 0.3, ftQty: 1 };
    expect(quantities(terms, 9, [[qty, flag]], star)[0]).toEqual(parts);
  },
);

it('what was ordered by hand before a piece leaves counts with it, and is not ordered behind it', () => {
  const match: HedgeMatch = { s: leg('s', false, [[400, BUY]]), f: leg('f', true, [[3, '1W']]) };
  const terms = { priority: '2', ftQty: '', stkQty: 0 } as unknown as HedgeParams;
  // 100 of the 400 are already ordered, so the first take may order only 300.
  const record = { instrqty: 400, orderqty: 100 };
  const { s: shares } = splitHedge(
    match,
    terms,
    () => undefined,
    () => record,
  );
  const take = () => shares!.take(ALL);
  const piece = take();
  expect(piece.flat().map((row) => row[F.FN_LIMITQTY])).toEqual([300]);
  // its order is in no record yet
  expect(take()).toEqual([]);
  // The count falls from 400 back to the 100 of the record, which makes the same 300 due again.
  shares!.putBack(piece.flat());
  expect(take()).toEqual(piece);
});

it.each([
  [0.5, '部分成交，其余不再下单'],
  // as when the day ends
  [0, '没有成交，不再下单'],
])('a hedge that ends with %s of its shares says so', (part, reason) => {
  // Requests without a reason leave `false` here, and only the last entry is compared.
  const told: unknown[] = [];
  const manager = new HedgeManager((_topic, request) => told.push('reason' in request && request.reason));
  const hedgeparams = { priority: '2', status: 4 } as HedgeParams;
  const leg: LegProgress = { part: 0, most: 0, qty: 0, amount: 0, isResting: false, isOver: true };
  manager.addHedgeInstr({ hedgeuuid: 'a', hedgeparams, stock: {}, futures: {} } as WatchedHedge);
  manager.follow([{ hedgeuuid: 'a', status: 4, stock: { ...leg, part }, futures: leg, isOut: true } as HedgeProgress]);
  expect(told.at(-1)).toBe(reason);
});

// Both legs follow 4000 with a rate of 0.01: the share's price becomes 4000 × 1.01 = 4040, while
// market 'F' stays at 4000.
it('moves no futures by how far their shares go from the price that they follow', () => {
  const cache = { quote: () => ({ lastprice: 4000 }), stock: () => ({ priceunit: 0.2 }) } as unknown as TradeCache;
  const priceOf = (market: string) => {
    const follows = { pricemode: PriceMode.FOLLOW_PRICE, pricetype: PriceType.LAST_PRICE, offset: 0.01 };
    const leg = { ...follows, market, stkcode: 'X', bsflag: '0B', offsettype: price_amend_val.RATE_CTRL };
    return pricedPiece(cache, leg).row[F.FN_EX_EXEC_ORDERPRICE];
  };
  expect([priceOf('1'), priceOf('F')]).toEqual([4040, 4000]);
});
