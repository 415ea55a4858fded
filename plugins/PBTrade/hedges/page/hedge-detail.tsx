/*
 * Shows one hedge in a modal popup: a list of labelled facts, then the hedge's story, which is
 * given its id and project. The popup gets the row as it was when opened, and no code here
 * subscribes to later changes of it. The agreed terms sit in a nested record of the row, and
 * ruleOf turns them into one sentence about which leg leads.
 */
import { Constants, PBDicts as F, isRecord, LangUtil, type TradeRow, textOf } from '@ob/trade';
import { Popup } from '@ob/ui';
import { HedgeStory } from './hedge-story';
import './hedge-control.css';

const { hedgeRulesPriority, hedgeRulesStkUnitCn } = Constants;

/** What was agreed on for a hedge, and its story. */
export function openHedgeDetail(row: TradeRow): void {
  Popup.show({
    ...{ title: '详细信息', modal: true, className: 'InstrStockQry-InstrParamDetail', style: { width: 720 } },
    ...{ buttons: [LangUtil.Lang('Save')], content: <HedgeDetail row={row} />, onBtnClick: () => true },
  });
}

function HedgeDetail({ row }: { row: TradeRow }) {
  const terms = row[F.FN_HEDGEPARAMS];
  // Terms that aren't a record become an empty one, so ruleOf can take its fields apart without a
  // check of its own.
  const params: TradeRow = isRecord(terms) ? terms : {};
  const facts = [
    ['类型', row[F.FN_EX_FT_BSFLAG]],
    ['状态', row[F.FN_EX_ALGOSTATUS_S]],
    ['现货账户', row[F.FN_EX_STOCK_ACCOUNT]],
    ['期货账户', row[F.FN_EX_FT_ACCOUNT]],
    ['现货', `${textOf(row[F.FN_BASTKETNAME])} ${textOf(row['stockQtyStr'])}`],
    ['期货', `${textOf(row[F.FN_EX_CONTRACT_NAME])} ${textOf(row[F.FN_EX_FT_QTY])}手`],
    ['现货价格', row['stockPriceStr']],
    ['期货价格', row['ftPriceStr']],
    ['期现差条件', row[F.FN_EX_HEDGE_BASIS]],
    ['联动规则', ruleOf(params)],
  ];
  return (
    <div className="hedge-detail">
      <dl>
        {facts.map(([name, value]) => (
          <div key={textOf(name)}>
            <dt>{textOf(name)}</dt>
            <dd>{textOf(value) || '-'}</dd>
          </div>
        ))}
      </dl>
      <HedgeStory uuid={textOf(row[F.FN_KID])} projectid={row[F.FN_EX_HEDGE_STOCK_PROJECTID]} />
    </div>
  );
}

function ruleOf({ priority, stkUnit, stkQty, ftQty }: TradeRow): string {
  const unit = textOf((hedgeRulesStkUnitCn as Readonly<Record<string, string>>)[textOf(stkUnit)]);
  // With a percent unit the quantity is a fraction: 0.125 becomes 1250, then 12.5, and reads
  // 12.5%. Rounding before the division by 100 leaves two decimals at most.
  const step = `${unit === '%' ? Math.round(Number(stkQty) * 10_000) / 100 : textOf(stkQty)}${unit}`;
  if (priority === hedgeRulesPriority.Stock) return `先现后期：现货每成交${step}，期货下单${ftQty}手`;
  if (priority === hedgeRulesPriority.Futures) return `先期后现：期货每成交${ftQty}手，现货下单${step}`;
  return '同时期现';
}
