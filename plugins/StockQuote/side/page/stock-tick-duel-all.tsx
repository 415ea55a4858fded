import { useShortcuts } from '@ob/renderer';
import { Button, Empty, Veil } from '@ob/ui';
import { useEffect, useRef, useState } from 'react';
import { TradeTable } from './trade-table';
import { useAllTrades } from './use-all-trades';
import './all-trades.css';

export interface StockTickDuelAllProps {
  market: string;
  code: string;
  stockname: string;
  lastClose: number;
  close(): void;
}

const COLUMNS = 4;
const ROW = 23;

/** All trades of the day, the newest first, by pages that fill the window. A page stands still while new ones come. */
export function StockTickDuelAll({ market, code, stockname, lastClose, close }: StockTickDuelAllProps) {
  const [rows, setRows] = useState(0);
  const [from, setFrom] = useState(0);
  const [turn, setTurn] = useState(0);
  const element = useRef<HTMLDivElement>(null);
  const count = rows * COLUMNS;
  useEffect(() => {
    const size = new ResizeObserver(([entry]) =>
      setRows(Math.max(1, Math.floor((entry?.contentRect.height ?? 0) / ROW) - 1)),
    );
    size.observe(element.current!);
    return () => size.disconnect();
  }, []);
  const { held, fresh, isWhole, newest, failure } = useAllTrades(market, code, count && from + count, turn);
  const page = held.slice(from, from + count);
  const isLast = isWhole && held.length <= from + count;
  const showNewest = () => {
    setFrom(0);
    setTurn(turn + 1);
  };
  const newer = () => {
    if (from) setFrom(Math.max(0, from - count));
    else if (fresh) showNewest();
  };
  // the next page begins where this one ends, which has to be there
  const older = () => page.length === count && !isLast && setFrom(from + count);
  useShortcuts({
    ...{ esc: close, up: newer, pageup: newer, left: newer, down: older, pagedown: older, right: older },
    home: showNewest,
  });
  const columns = Array.from({ length: COLUMNS }, (_, at) => {
    const first = at * rows;
    return { first, trades: page.slice(first, first + rows) };
  });
  return (
    <div className="all-trades">
      <header>
        <Button size="s" onClick={close}>
          ‹ 返回 <kbd>Esc</kbd>
        </Button>
        <b>{stockname || '--'}</b>
        <span>{code}</span>
        <span>成交明细</span>
        <span className="hint">Up/PageUp/Left：上翻　Down/PageDown/Right：下翻</span>
        {fresh > 0 && (
          <Button size="s" className="fresh" hotkey="Home" onClick={showNewest}>
            {fresh} 笔新成交
          </Button>
        )}
        <Button size="s" disabled={!from && !fresh} onClick={newer}>
          上翻
        </Button>
        <Button size="s" disabled={isLast} onClick={older}>
          下翻
        </Button>
      </header>
      <Veil loading={!page.length && !isWhole && !failure} stale={failure && `行情中断：${failure}`}>
        <div ref={element} className="columns">
          {isWhole && !newest && <Empty title="今天没有成交" />}
          {from > 0 && isWhole && !page.length && <Empty title="没有更早的成交" />}
          {columns.map(
            ({ first, trades }) =>
              trades.length > 0 && <TradeTable key={first} {...{ market, code, trades, lastClose }} displayTitle />,
          )}
        </div>
      </Veil>
    </div>
  );
}
