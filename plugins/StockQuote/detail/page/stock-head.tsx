/*
 * Shows the name of a security, its price and change, and a strip of the day's figures, next to
 * the way back, the search and the button for the own list. Without a quote the price and the
 * figures are left out. A failure marks the head as old and tells its reason in the title, while a
 * quote that is still there stays visible. Prices are coloured by comparison with the close of the
 * day before.
 */
import { LangUtil, type QuoteRecord, type QuoteValue } from '@ob/trade';
import { Button, classes, priceLook } from '@ob/ui';
import { useOwnKey, useOwnMark } from '../../own/page/own-stocks';
import { KeyWizard } from '../../search/page/key-wizard';
import { signed } from '../../side/common/signed';
import { StockMarks } from '../../side/page/stock-marks';
import type { Quoted } from '../../side/page/use-quote';

interface StockHeadProps {
  market: string;
  code: string;
  name: string;
  quoted: Quoted;
  close(): void;
}

const { Lang } = LangUtil;

/**
 * The third place marks a price that is to be coloured. The previous close goes without it, being
 * itself what the others are compared with; volumes and ratios have no such comparison.
 */
type Fact = readonly [name: string, value: QuoteValue | undefined, isPrice?: boolean];

/** In pairs: those that don't fit are left out. */
function factsOf(quote: QuoteRecord): readonly (readonly [Fact, Fact])[] {
  // Only an index is expected to bring rfstat, and it alone decides which third pair is shown.
  const { rfstat } = quote;
  // Gives a bare number the shape of a quoted value, so the members of an index pass through the
  // same markup as prices.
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
  const own = useOwnMark({ market, code, name });
  const ownKey = useOwnKey(own);
  // What look compares with: at a close of 10, a high of 10.5 is judged as 10.5 against 10. Where
  // nothing has been traded today the price shown is this close too, so 10 meets 10 and there is
  // no move to colour.
  const before = quote?.closeprice.value ?? 0;
  const look = (value: QuoteValue | undefined) => priceLook(value?.value ?? 0, before);
  // what isn't traded today has the price of the day before
  const price = quote?.now.value ? quote.now : quote?.closeprice;
  return (
    <header className={classes('stock-head', failure && 'old')} title={failure && `行情中断：${failure}`}>
      <Button size="s" onClick={close}>
        ‹ 返回 <kbd>Esc</kbd>
      </Button>
      <h2>
        {name || quote?.name || '--'}
        <StockMarks {...{ market, code }} credit={quote?.credit} />
      </h2>
      {quote && (
        <>
          <b className={classes('price', look(price))}>{price?.display}</b>
          {quote.stop ? (
            <span className="tm-tag error">停牌</span>
          ) : (
            <span className={classes('change', look(price))}>
              <span>{signed(quote.rise)}</span>
              <span>{signed(quote.risepercent)}</span>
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
      <KeyWizard />
      {own && (
        <Button size="s" className="own" hotkey={ownKey} onClick={own.change}>
          {Lang(own.isOwn ? 'Delete' : 'Add')}
        </Button>
      )}
    </header>
  );
}
