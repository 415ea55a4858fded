import type { QuotedStock } from '@ob/trade';
import { indices } from '../common/indices';
import { rankings } from '../common/rankings';
import { QuotePanel } from './quote-panel';
import { RankPanel } from './rank-panel';
import './market.css';

/** The market's indices side by side. Each place can show any of them. */
export function SynthesisQuote() {
  return (
    <div className="quote-board">
      <div>
        {indices.map(({ code }, at) => (
          <QuotePanel key={code} stocks={indices} defaultStock={at} />
        ))}
      </div>
    </div>
  );
}

export interface SynthesisRankProps {
  chosen?: QuotedStock | undefined;
  onChoose?(stock: QuotedStock): void;
}

/** Which shares move most today, by several measures. */
export function SynthesisRank(props: SynthesisRankProps) {
  return (
    <div className="rank-board">
      {rankings.map((ranking) => (
        <RankPanel key={ranking.title} {...ranking} {...props} />
      ))}
    </div>
  );
}
