/*
 * Explains in a popup how a hedge would be ordered, without ordering anything. stepsOf turns the
 * form's values into sentences, and for the leg that follows the other also into a table of its
 * split; HedgeSteps and SplitTable only lay these out. The steps are worked out once, when the
 * popup is opened.
 */
import { formatMoneyDefault, hedgeRulesPriority, LangUtil } from '@ob/trade';
import { Popup } from '@ob/ui';
import type { ReactNode } from 'react';
import { hedgeTermsOf } from '../common/hedge-form';
import type { HedgeOrder } from '../common/hedge-order';
import { calcSplitRules, displaySplitRules } from '../common/hedge-split';
import { getHedgeModeBasisTips, getHedgeUnit } from '../common/hedge-texts';

const { Stock, Meanwhile } = hedgeRulesPriority;
/**
 * Four are enough: stepsOf gives three steps at the most, one for the basis and one for each leg.
 */
const numerals = ['一', '二', '三', '四'];

/** Step by step, how a hedge would be ordered. */
export function explainHedge(hedge: HedgeOrder): void {
  Popup.show({
    ...{ title: '期现单试算', className: 'HedgeCalcCheckTips', modal: true, style: { width: 520 } },
    ...{ buttons: [LangUtil.Lang('Save')], onBtnClick: () => true },
    content: <HedgeSteps {...stepsOf(hedge)} />,
  });
}

interface Step {
  readonly content: string;
  /** How it is ordered piece by piece. */
  readonly table?: readonly (readonly [string, string])[];
}

/** What the form says now: the popup stays as it is while prices move. */
function stepsOf(hedge: HedgeOrder): { steps: readonly Step[] } {
  const { values, isClosing, stocks, futuresSummary, stockUnitText } = hedge;
  const terms = hedgeTermsOf(values);
  const { basisTips, strategyTips } = getHedgeModeBasisTips(terms, futuresSummary.name);
  const { count, money } = stocks.summary;
  // A hedge of a single security is named after it, any other after the scheme of its stock
  // account.
  const name = values.code ? `「${values.code.name}」` : `「${hedge.stockAccount.schemename}」`;
  // The two legs go opposite ways: opening buys the stocks and sells futures, closing sells the
  // stocks and buys the futures back.
  const shares = `${isClosing ? '卖出' : '买入'}${name}${values.stkNum}${stockUnitText}，共${count}只证券，约${formatMoneyDefault(money)}元`;
  const lots = `${isClosing ? '买入平仓' : '卖出开仓'}${futuresSummary.name} ${futuresSummary.num}手，合约价值${formatMoneyDefault(futuresSummary.count)}元`;
  const begin = basisTips ? [{ content: basisTips }] : [];
  // Both legs go out together, so they share one step and there is no split to show.
  if (terms.priority === Meanwhile) {
    return { steps: [...begin, { content: `${strategyTips}：${shares}；${lots}。` }] };
  }
  const isStockFirst = terms.priority === Stock;
  const rule = calcSplitRules({ terms, stockNum: values.stkNum, lots: futuresSummary.num });
  // The table is about the leg that comes second. With stocks first that is the futures, counted
  // in 手; otherwise it is the stocks, in the unit of the hedge's terms.
  const table = displaySplitRules(rule, isStockFirst ? '手' : getHedgeUnit(terms));
  const [first, second] = isStockFirst ? [shares, lots] : [lots, shares];
  return { steps: [...begin, { content: `${first}。` }, { content: `${strategyTips}${second}。`, table }] };
}

function HedgeSteps({ steps }: { steps: readonly Step[] }): ReactNode {
  return (
    <ol className="hedge-steps">
      {steps.map(({ content, table }, index) => (
        <li key={content}>
          {steps.length > 1 && <span className="step">第{numerals[index]}步</span>}
          <p>{content}</p>
          {table && <SplitTable rows={table} />}
        </li>
      ))}
    </ol>
  );
}

/**
 * The first row is the head of the table, so there must be at least one row.
 */
function SplitTable({ rows: [head, ...rows] }: { rows: readonly (readonly [string, string])[] }) {
  return (
    <div className="split">
      <table>
        <thead>
          <tr>
            {head!.map((text) => (
              <th key={text}>{text}</th>
            ))}
          </tr>
        </thead>
        <tbody>
          {rows.map(([step, quantity]) => (
            <tr key={step}>
              <td>{step}</td>
              <td>{quantity}</td>
            </tr>
          ))}
        </tbody>
      </table>
    </div>
  );
}
