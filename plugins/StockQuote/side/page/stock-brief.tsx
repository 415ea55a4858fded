import { CodeList } from '@ob/renderer';
import type { QuoteRecord } from '@ob/trade';
import { useEffect, useState } from 'react';
import { briefOf } from '../common/brief';
import { useQuote } from './use-quote';
import './side.css';

export interface StockBriefPanelProps {
  market: string;
  code: string;
}

/** The company behind a security: what it is worth, and what it does. */
export function StockBriefPanel({ market, code }: StockBriefPanelProps) {
  return code ? <LiveBrief key={`${market}:${code}`} {...{ market, code }} /> : null;
}

function LiveBrief({ market, code }: StockBriefPanelProps) {
  const { quote, failure } = useQuote(market, code);
  return <Brief {...{ market, code, quote }} isOld={Boolean(failure)} />;
}

interface BriefProps extends StockBriefPanelProps {
  quote: QuoteRecord | undefined;
  isOld: boolean;
}

/** For those who watch the security already. */
export function Brief({ market, code, quote, isOld }: BriefProps) {
  const [industry, setIndustry] = useState(() => CodeList.get(market, code)?.industry_name);
  useEffect(() => {
    let isLeft = false;
    if (!industry) CodeList.getFromSearch(market, code).then((found) => isLeft || setIndustry(found?.industry_name));
    return () => {
      isLeft = true;
    };
  }, [market, code, industry]);
  return (
    <dl className="stock-brief" data-stale={isOld}>
      {/* a price may come before the rest is known */}
      {quote?.name &&
        briefOf(quote, industry).map(([name, text]) => (
          <div key={name}>
            <dt>{name}</dt>
            <dd>{text}</dd>
          </div>
        ))}
    </dl>
  );
}
