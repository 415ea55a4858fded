/*
 * Puts the market page together: tabs on top, the boards or one list below, and the chosen stock
 * beside them. The open tab and the chosen stock are state of MarketView. Lists and rank panels
 * report a choice through the same setter, so it survives a change of tab and also reaches the key
 * wizard in the header.
 */
import { host, useShortcuts } from '@ob/renderer';
import { isDetailKey, openStockDetail, type QuotedStock, textOf } from '@ob/trade';
import { Button, TabStrip } from '@ob/ui';
import { type KeyboardEvent, useState } from 'react';
import { marketLists } from '../../lists/common/market-lists';
import { MarketListView } from '../../lists/page/market-list';
import { KeyWizard } from '../../search/page/key-wizard';
import { StockSide } from '../../side/page/stock-side';
import { StockTimeSeriesWrap } from '../../side/page/time-series-wrap';
import { useQuote } from '../../side/page/use-quote';
import { SynthesisQuote, SynthesisRank } from './boards';
import './market.css';

const BOARDS = 'boards';
const tabs = [{ id: BOARDS, label: '综合' }, ...marketLists.map(({ id, title }) => ({ id, label: title }))];

export interface MarketViewProps {
  /** Which list is open to begin with. Without: the indices, and the shares that move most. */
  begin?: string;
  close?(): void;
}

/**
 * The whole market: its indices, the shares that move most and its lists, and beside them the security that is chosen. Over
 * the window it can be closed.
 */
export function MarketView({ begin = BOARDS, close }: MarketViewProps) {
  const [tab, setTab] = useState(begin);
  const [chosen, setChosen] = useState<QuotedStock>();
  // The hook has to run on every render, so without a close handler it gets an empty set of
  // shortcuts.
  useShortcuts(close ? { [textOf(host.prefs.getPref('shortcuts')['back'])]: close } : {});
  const press = (event: KeyboardEvent) => isDetailKey(event.nativeEvent) && openStockDetail(chosen);
  // The boards' id belongs to no list, so nothing is found and the boards are drawn. An unknown id
  // in begin ends the same way.
  const list = marketLists.find(({ id }) => id === tab);
  return (
    <div className="market-view" onKeyDown={press}>
      <header>
        {close && (
          <Button size="s" onClick={close}>
            ‹ 返回 <kbd>Esc</kbd>
          </Button>
        )}
        <TabStrip label="行情列表" tabs={tabs} value={tab} onChange={setTab} />
        <span className="hint">双击或 Enter 查看走势</span>
        <KeyWizard shown={chosen} />
      </header>
      <div className="market-parts">
        <div>
          {list ? (
            <MarketListView key={tab} {...{ list, chosen }} takesKeys={tab === begin} onChoose={setChosen} />
          ) : (
            <>
              <SynthesisQuote />
              <SynthesisRank chosen={chosen} onChoose={setChosen} />
            </>
          )}
        </div>
        {chosen && <ChosenStock key={`${chosen.market}:${chosen.code}`} {...chosen} />}
      </div>
    </div>
  );
}

/**
 * The caller's key joins market and code, so another stock mounts this afresh. The code alone
 * would not do: sh:000001 and sz:000001 are different securities.
 */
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
