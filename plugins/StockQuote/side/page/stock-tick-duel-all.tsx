import { type QuoteTick, StockTick } from '@ob/charts';
import { useShortcuts } from '@ob/renderer';
import { Button, Empty, Veil } from '@ob/ui';
import { useEffect, useRef, useState } from 'react';
import { TradeTable } from './trade-table';

export interface StockTickDuelAllProps {
  market: string;
  code: string;
  stockname: string;
  lastClose: number;
  close(): void;
}

const COLUMNS = 4;
const ROW = 23;

interface Page {
  from: number;
  trades: readonly QuoteTick[];
}

/** All trades of the day, the newest first, by pages that fill the window. */
export function StockTickDuelAll({ market, code, stockname, lastClose, close }: StockTickDuelAllProps) {
  const [rows, setRows] = useState(0);
  const [from, setFrom] = useState(0);
  const [page, setPage] = useState<Page>();
  const [failure, setFailure] = useState('');
  const element = useRef<HTMLDivElement>(null);
  const count = rows * COLUMNS;
  useEffect(() => {
    const size = new ResizeObserver(([entry]) =>
      setRows(Math.max(1, Math.floor((entry?.contentRect.height ?? 0) / ROW) - 1)),
    );
    size.observe(element.current!);
    return () => size.disconnect();
  }, []);
  useEffect(() => {
    if (!count) return;
    const ticks = new StockTick();
    ticks.onUpdate((trades) => {
      setFailure('');
      setPage({ from, trades });
    });
    ticks.onFailure(setFailure);
    ticks.set(market, code, undefined, count, from, false);
    return () => ticks.destroy();
  }, [market, code, from, count]);
  const isLast = !page || page.trades.length < count;
  const newer = () => setFrom(Math.max(0, from - count));
  const older = () => page?.from === from && !isLast && setFrom(from + count);
  useShortcuts({ esc: close, up: newer, pageup: newer, left: newer, down: older, pagedown: older, right: older });
  const columns = Array.from({ length: COLUMNS }, (_, at) => {
    const first = at * rows;
    return { first, trades: page?.trades.slice(first, first + rows) ?? [] };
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
        <Button size="s" disabled={!from} onClick={newer}>
          上翻
        </Button>
        <Button size="s" disabled={isLast} onClick={older}>
          下翻
        </Button>
      </header>
      <Veil stale={failure && `行情中断：${failure}`}>
        <div ref={element} className="columns">
          {page && !page.trades.length && <Empty title={from ? '没有更早的成交' : '今天没有成交'} />}
          {columns.map(
            ({ first, trades }) =>
              trades.length > 0 && <TradeTable key={first} {...{ market, code, trades, lastClose }} displayTitle />,
          )}
        </div>
      </Veil>
    </div>
  );
}
