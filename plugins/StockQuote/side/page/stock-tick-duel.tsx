import { type QuoteTick, StockTick } from '@ob/charts';
import { AppDispatcher, Events } from '@ob/renderer';
import { useEffect, useState } from 'react';
import { joinTrades } from '../common/trades';
import { StockTickDuelAll } from './stock-tick-duel-all';
import { TradeTable } from './trade-table';
import { useQuote } from './use-quote';

export interface StockTickDuelProps {
  market: string;
  code: string;
  name: string;
  /** The close before, 0 until it is known. Who doesn't tell it leaves it to the panel. */
  lastClose?: number;
  displayTitle?: boolean;
  /** Gets the row that is clicked, which has `data-price`, and the price that stood there when it was pressed. */
  syncPrice?(row: HTMLElement, price: string): void;
}

/** The latest trades. */
export function StockTickDuel(props: StockTickDuelProps) {
  return <LatestTrades key={`${props.market}:${props.code}`} {...props} />;
}

function LatestTrades({ market, code, name, lastClose: given, displayTitle, syncPrice }: StockTickDuelProps) {
  const { quote } = useQuote(given === undefined ? market : '', code);
  const lastClose = given ?? quote?.closeprice.value ?? 0;
  const [trades, setTrades] = useState<readonly QuoteTick[]>([]);
  const [failure, setFailure] = useState('');
  useEffect(() => {
    const ticks = new StockTick();
    ticks.onUpdate((heard) => {
      setFailure('');
      setTrades((listed) => joinTrades(listed, heard));
    });
    ticks.onFailure(setFailure);
    ticks.set(market, code);
    return () => ticks.destroy();
  }, [market, code]);
  const openAll = () =>
    AppDispatcher.handleViewAction({
      ...{ type: Events.ShowExtraLayer, component: StockTickDuelAll },
      props: { market, code, lastClose, stockname: name, newLayer: true },
    });
  return (
    <TradeTable
      {...{ market, code, trades, lastClose, displayTitle, syncPrice }}
      onDoubleClick={openAll}
      isOld={Boolean(failure)}
      title={failure ? `行情中断：${failure}` : '双击查看全部成交明细'}
    />
  );
}
