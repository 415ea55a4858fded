import { CLOSE_POSITION_AMOUNTTYPE, ManualClock, marketType, PBDicts, PriceMode, type TradeRow } from '@ob/trade';
import { expect, test, vi } from 'vitest';
import { Confirmation } from '../../confirm-popups/common/confirmation';
import { IssueTerms } from './issue-terms';

const quotes = { quote: () => ({ lastprice: 10, maxrisevalue: 12, maxdownvalue: 8 }) };
const cache = {
  ...quotes,
  stock: () => ({ precision: 2, buyunit: 100 }),
  bond: () => undefined,
  getHKExchangeRate: () => ({ buy: 1, sale: 1 }),
};

const tryRow = vi.fn(async () => ({ errcode: -1, errmsg: '' }));

async function typed(market: string, price: string, amountType = ''): Promise<unknown> {
  const terms = new IssueTerms({
    ...{ quotes, cache, nextProcessor: () => '' },
    prices: { applied: (row: TradeRow) => row, faultOf: () => '', warningOf: () => '', choice: '' },
    selection: { setTradeSubType() {}, choose() {}, algorithms: { permissionInit: false } },
  } as never);
  terms.take(amountType);
  const row = {
    market,
    stkcode: '600000',
    opType: 'Buy',
    pricemode: PriceMode.LIMIT_PRICE,
    price: 10,
    qty: 100,
    buyunit: 100,
    minbuyqty: 100,
  };
  const clock = new ManualClock(0);
  const confirmation = new Confirmation([{ ...row, [PBDicts.FN_EX_SHORT_EXPIRE_QTY]: 100 }], {
    clock,
    cache,
    terms,
    tryRow,
  } as never);
  const [line] = confirmation.lines;
  confirmation.edit(line!, 'price', price);
  tryRow.mockClear();
  // nothing new is to be tried when he leaves it once more
  for (let left = 0; left < 2; left++) confirmation.typedIn(line!);
  expect(tryRow).toHaveBeenCalledOnce();
  // the click that has led out of the field agrees to no other price, however fast the trial was
  await vi.waitFor(() => expect(confirmation.trial).toBe('fail'));
  const kept = line!.row['price'];
  expect(confirmation.refusal).toBe(kept === Number(price) ? '' : '价格已改为涨跌停价，请核对');
  clock.advance(500);
  expect(confirmation.refusal).toBe('');
  return kept;
}

test.each([
  ['a short position is closed within the limits of the day', marketType.sh, '12.34', 12],
  ['also at the lower one', marketType.sh, '7.9', 8],
  ['what keeps to them stays as it is', marketType.sh, '11.5', 11.5],
  ['Hong Kong has none', marketType.ggt, '12.34', 12.34],
])('%s', async (_name, market, price, expected) => {
  expect(await typed(market, price, CLOSE_POSITION_AMOUNTTYPE.expireTotalAmount)).toBe(expected);
});

test('what is made up goes out as it is typed', async () => {
  expect(await typed(marketType.sh, '12.34')).toBe(12.34);
});
