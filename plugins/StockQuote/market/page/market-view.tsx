import { host, useShortcuts } from '@ob/renderer';
import { isDetailKey, openStockDetail, type QuotedStock, textOf } from '@ob/trade';
import { Button } from '@ob/ui';
import { type KeyboardEvent, useState } from 'react';
import { StockSide } from '../../side/page/stock-side';
import { StockTimeSeriesWrap } from '../../side/page/time-series-wrap';
import { useQuote } from '../../side/page/use-quote';
import { SynthesisQuote, SynthesisRank } from './boards';
import './market.css';

/**
 * The whole market: its indices, the shares that move most, and beside them the one that is chosen. Over the window it can
 * be closed.
 */
export function MarketView({ close }: { close?(): void }) {
  const [chosen, setChosen] = useState<QuotedStock>();
  useShortcuts(close ? { [textOf(host.prefs.getPref('shortcuts')['back'])]: close } : {});
  const press = (event: KeyboardEvent) => isDetailKey(event.nativeEvent) && openStockDetail(chosen);
  return (
    <div className="market-view" onKeyDown={press}>
      <header>
        {close && (
          <Button size="s" onClick={close}>
            ‹ 返回 <kbd>Esc</kbd>
          </Button>
        )}
        <b>大盘行情</b>
        <span className="hint">单击选中　双击或 Enter 查看走势</span>
      </header>
      <div className="market-parts">
        <div>
          <SynthesisQuote />
          <SynthesisRank chosen={chosen} onChoose={setChosen} />
        </div>
        {chosen && <ChosenStock key={`${chosen.market}:${chosen.code}`} {...chosen} />}
      </div>
    </div>
  );
}

function ChosenStock(stock: QuotedStock) {
  const quoted = useQuote(stock.market, stock.code);
  return (
    <StockSide {...stock} quoted={quoted} hasChart={false}>
      <section aria-label="分时" className="day">
        <StockTimeSeriesWrap {...stock} />
      </section>
    </StockSide>
  );
}
