import { CodeList } from '@ob/renderer';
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
  return code ? <Brief key={`${market}:${code}`} {...{ market, code }} /> : null;
}

function Brief({ market, code }: StockBriefPanelProps) {
  const { quote, failure } = useQuote(market, code);
  const [industry, setIndustry] = useState(() => CodeList.get(market, code)?.industry_name);
  useEffect(() => {
    let isLeft = false;
    if (!industry) CodeList.getFromSearch(market, code).then((found) => isLeft || setIndustry(found?.industry_name));
    return () => {
      isLeft = true;
    };
  }, [market, code, industry]);
  return (
    <dl className="stock-brief" data-stale={Boolean(failure)}>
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
