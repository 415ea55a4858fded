import { Button, Modal } from '@ob/ui';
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

export const TradeRulesButton = ({ rules }: { rules: TradeRules }) => (
  <Button kind="link" tabIndex={-1} onClick={() => showTradeRules(rules)}>
    交易规则
  </Button>
);
