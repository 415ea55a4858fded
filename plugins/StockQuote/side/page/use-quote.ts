import { StockRealtime } from '@ob/renderer';
import type { QuoteRecord } from '@ob/trade';
import { useEffect, useState } from 'react';

export interface Quoted {
  quote?: QuoteRecord;
  /** Why no price comes: the last one is old. */
  failure?: string;
}

/** The live quote of a security, for a component that shows the same one as long as it is there. */
export function useQuote(market: string, code: string): Quoted {
  const [quoted, setQuoted] = useState<Quoted>({});
  useEffect(() => {
    const live = new StockRealtime();
    live.onUpdate((quote) => !Array.isArray(quote) && setQuoted({ quote }));
    live.onFailure((error) => error && setQuoted(({ quote }) => ({ ...(quote && { quote }), failure: error.text })));
    live.set(market, code);
    return () => live.dispose();
  }, [market, code]);
  return quoted;
}
