import type { QuoteRecord, QuoteValue } from '@ob/trade';
import { Button, classes, priceLook } from '@ob/ui';
import type { Quoted } from '../../side/page/use-quote';

interface StockHeadProps {
  market: string;
  code: string;
  name: string;
  quoted: Quoted;
  close(): void;
}

const markets: Readonly<Record<string, string>> = {
  sh: '沪',
  sz: '深',
  ggt: '港股通(沪)',
  szgt: '港股通(深)',
  NT: '北',
  sect: '板块',
};

type Fact = readonly [name: string, value: QuoteValue | undefined, isPrice?: boolean];

/** In pairs: those that don't fit are left out. */
function factsOf(quote: QuoteRecord): readonly (readonly [Fact, Fact])[] {
  const { rfstat } = quote;
  const count = (value: number): QuoteValue => ({ display: String(value), value, origin: value });
  return [
    [
      ['今开', quote.openprice, true],
      ['昨收', quote.closeprice],
    ],
    [
      ['最高', quote.high, true],
      ['最低', quote.low, true],
    ],
    // an index has members instead of limits
    rfstat
      ? [
          ['上涨', count(rfstat.rise)],
          ['下跌', count(rfstat.fall)],
        ]
      : [
          ['涨停', quote.opt_upper_limit, true],
          ['跌停', quote.opt_low_limit, true],
        ],
    [
      ['成交量', quote.volume],
      ['成交额', quote.amount],
    ],
    [
      ['换手', quote.handover],
      ['振幅', quote.amplitude],
    ],
    [
      ['量比', quote.volumerate],
      ['市盈', quote.pe],
    ],
  ];
}

/** The security, its price and what the day has done. */
export function StockHead({ market, code, name, quoted: { quote, failure }, close }: StockHeadProps) {
  const before = quote?.closeprice.value ?? 0;
  const look = (value: QuoteValue | undefined) => priceLook(value?.value ?? 0, before);
  // what isn't traded today has the price of the day before
  const price = quote?.now.value ? quote.now : quote?.closeprice;
  return (
    <header className={classes('stock-head', failure && 'old')}>
      <Button size="s" onClick={close}>
        ‹ 返回 <kbd>Esc</kbd>
      </Button>
      <h2>
        {name || quote?.name || '--'}
        <small>
          {code}
          <span>{markets[market] ?? market}</span>
          {Boolean(quote?.credit) && <span title="融资融券标的">R</span>}
        </small>
      </h2>
      {quote && (
        <>
          <b className={classes('price', look(price))}>{price?.display}</b>
          {quote.stop ? (
            <span className="tm-tag error">停牌</span>
          ) : (
            <span className={classes('change', look(price))}>
              <span>{quote.rise.display}</span>
              <span>{quote.risepercent.display}</span>
            </span>
          )}
          <dl>
            {factsOf(quote).map((pair) => (
              <div key={pair[0][0]}>
                {pair.map(([title, value, isPrice]) => (
                  <span key={title}>
                    <dt>{title}</dt>
                    <dd className={isPrice ? look(value) : undefined}>{value?.value ? value.display : '--'}</dd>
                  </span>
                ))}
              </div>
            ))}
          </dl>
        </>
      )}
    </header>
  );
}
