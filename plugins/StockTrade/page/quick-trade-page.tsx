import { type PluginPage, PluginPart } from '@ob/renderer';
import { type QuotedStock, quotedStock } from '@ob/trade';
import { Empty, StockInput } from '@ob/ui';
import { useEffect, useRef, useState } from 'react';
import './quick-trade-page.css';

/** One security after another, from its code on. */
export const QuickTradePage: PluginPage = ({ isShown }) => {
  const [stock, setStock] = useState<QuotedStock>();
  /** What becomes of it is told in its form, which has to stay until then. */
  const [isSending, setSending] = useState(false);
  const root = useRef<HTMLDivElement>(null);
  useEffect(() => {
    if (isShown) root.current?.querySelector('input')?.focus();
  }, [isShown]);
  return (
    <div ref={root} className="quick-trade-page">
      <header>
        <b>快速交易</b>
        <StockInput
          aria-label="证券代码"
          width={220}
          disabled={isSending}
          // nothing is chosen while another one is typed, and the form of the last one goes
          onInputStock={(chosen) => setStock(chosen.stkcode ? quotedStock(chosen) : undefined)}
        />
      </header>
      {stock ? (
        <PluginPart
          key={`${stock.market}:${stock.code}`}
          part="PBTrade:QuickOrder"
          {...{ ...stock, isShown }}
          onSending={setSending}
        />
      ) : (
        <Empty title="输入代码、简称或拼音，开始下单" />
      )}
    </div>
  );
};
