import type { BusinessType } from '@ob/trade';
import { Button, Modal } from '@ob/ui';
import { useEffect } from 'react';
import './trade-rules.css';

/** What the exchanges ask of a business. */
export interface TradeRules {
  readonly title: string;
  /** Headings, each with the lines below it. */
  readonly parts: readonly (readonly [heading: string, ...lines: readonly string[]])[];
}

/** Opens them beside the form, where a click anywhere closes them. */
export function showTradeRules({ title, parts }: TradeRules): void {
  Modal.explain({
    ...{ title, style: { width: 460 } },
    content: (
      <div className="trade-rules">
        {parts.map(([heading, ...lines]) => (
          <section key={heading}>
            <h3>{heading}</h3>
            {lines.map((line) => (
              <p key={line}>{line}</p>
            ))}
          </section>
        ))}
      </div>
    ),
  });
}

const CHANNEL = 'ViewNewBondNewRule';

/** Opens them from elsewhere on the page, or from another window. */
export function viewTradeRules(businessType: BusinessType): void {
  const channel = new BroadcastChannel(CHANNEL);
  channel.postMessage({ businessType });
  channel.close();
}

interface TradeRulesButtonProps {
  rules: TradeRules;
  /** Whoever asks for the rules of this business is shown them as well. */
  businessType?: BusinessType;
}

export function TradeRulesButton({ rules, businessType }: TradeRulesButtonProps) {
  useEffect(() => {
    if (!businessType) return;
    const channel = new BroadcastChannel(CHANNEL);
    channel.onmessage = ({ data }) => Object(data).businessType === businessType && showTradeRules(rules);
    return () => channel.close();
  }, [rules, businessType]);
  return (
    <Button kind="link" tabIndex={-1} title="交易规则" onClick={() => showTradeRules(rules)}>
      规则
    </Button>
  );
}
