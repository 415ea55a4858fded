/*
 * Shows the column beside the charts: the best price levels, a small chart of the day if hasChart
 * is set, and the latest trades. An index has no levels. The quote comes from the caller and
 * serves the levels as well as the trades, which get the previous close from it. A failure marks
 * the column as old but removes nothing.
 */
import { IntradayPanel, isIndexCode } from '@ob/charts';
import { classes } from '@ob/ui';
import { StockTickDuel } from '../../side/page/stock-tick-duel';
import { StockTickFive } from '../../side/page/stock-tick-five';
import type { Quoted } from '../../side/page/use-quote';

interface StockSideProps {
  market: string;
  code: string;
  name: string;
  quoted: Quoted;
  /** The day's chart stands here when it isn't the large one. */
  hasChart: boolean;
}

export function StockSide({ market, code, name, quoted: { quote, failure }, hasChart }: StockSideProps) {
  // Only the sign counts, for the colour: above 0 is up, below is down, and 0 stays plain. The
  // text is the quote's own.
  const surplus = quote?.cittthan.value ?? 0;
  return (
    <aside className={classes('stock-side', failure && 'old')}>
      {!isIndexCode(market, code) && (
        <section aria-label="五档盘口" className="levels">
          <header>
            <b>五档</b>
            {quote && (
              <span>
                委比{' '}
                <span className={surplus ? (surplus > 0 ? 'up' : 'down') : undefined}>{quote.cittthan.display}</span>
              </span>
            )}
          </header>
          <StockTickFive {...{ market, code }} stock={quote} />
        </section>
      )}
      {hasChart && (
        <section aria-label="分时" className="day">
          <header>
            <b>分时</b>
            <kbd>Enter</kbd>
          </header>
          <IntradayPanel {...{ market, code, name }} type="little" isSmall />
        </section>
      )}
      <section aria-label="成交明细" className="trades">
        <StockTickDuel {...{ market, code, name }} lastClose={quote?.closeprice.value ?? 0} displayTitle />
      </section>
    </aside>
  );
}
