import { isIndexCode } from '@ob/charts';
import { host, useShortcuts } from '@ob/renderer';
import { textOf } from '@ob/trade';
import { classes, TabStrip } from '@ob/ui';
import { type ReactNode, useState } from 'react';
import { Brief } from './stock-brief';
import { StockTickDuel } from './stock-tick-duel';
import { StockTickFive } from './stock-tick-five';
import { StockTimeSeriesWrap } from './time-series-wrap';
import type { Quoted } from './use-quote';
import './side.css';

interface StockSideProps {
  market: string;
  code: string;
  name: string;
  quoted: Quoted;
  /** The day's chart stands here when it isn't the large one. */
  hasChart: boolean;
  /** Above all else. */
  children?: ReactNode;
}

type Page = 'trades' | 'brief';

/** What stands beside the charts of a security. */
export function StockSide({ market, code, name, quoted: { quote, failure }, hasChart, children }: StockSideProps) {
  const [page, setPage] = useState<Page>('trades');
  const briefKey = textOf(host.prefs.getPref('shortcuts')['stock_info']);
  useShortcuts({ [briefKey]: () => setPage(page === 'brief' ? 'trades' : 'brief') });
  const surplus = quote?.cittthan.value ?? 0;
  return (
    <aside className={classes('stock-side', failure && 'old')} title={failure && `行情中断：${failure}`}>
      {children}
      {!isIndexCode(market, code) && market !== 'sect' && (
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
          <StockTimeSeriesWrap {...{ market, code, name }} isWidget />
        </section>
      )}
      <section aria-label="成交明细" className="trades">
        <TabStrip
          label="成交与简况"
          tabs={[
            { id: 'trades', label: '成交明细' },
            { id: 'brief', name: '个股简况', label: <BriefLabel hotkey={briefKey} /> },
          ]}
          value={page}
          onChange={setPage}
        />
        {page === 'trades' ? (
          <StockTickDuel {...{ market, code, name }} lastClose={quote?.closeprice.value ?? 0} displayTitle />
        ) : (
          <Brief {...{ market, code, quote }} isOld={Boolean(failure)} />
        )}
      </section>
    </aside>
  );
}

const BriefLabel = ({ hotkey }: { hotkey: string }) => (
  <>
    个股简况 <kbd>{hotkey}</kbd>
  </>
);
