/*
 * Holds the fixed help texts for hedge orders and shows them as a list of terms in a modal popup.
 */
import { LangUtil } from '@ob/trade';
import { Popup } from '@ob/ui';

const { Lang } = LangUtil;
/**
 * Pairs of term and text, shown in this order. The term is also the React key, so no two entries
 * may share one.
 */
const explained = [
  ['多空开仓', '买入篮子或ETF的成分股，同时卖出开仓股指期货。两腿归入同一个期现组合。'],
  ['多空平仓', '卖出组合内的现货，同时买入平仓该组合的股指期货空头。'],
  ['先现后期', '先下达全部现货；现货每成交达到设定的比例或金额，下达设定手数的期货。'],
  ['先期后现', '先下达全部期货；期货每成交达到设定的手数，下达设定比例或篮数的现货。'],
  ['同时期现', '现货与期货同时下达。'],
  ['期现差值', '勾选后，合约的期现差值达到设定条件才开始下单。'],
  ['自动追单', '现货未成交的部分按设定的间隔、次数和价格重新委托。'],
  [
    '终止',
    '期现单由下单的终端执行，需审批的由最后通过现货的终端执行，该终端退出登录即终止。需停止时，在基差监控或对冲监控中勾选并终止；撤单只撤回所选的一腿。',
  ],
  ['试算', '按当前参数列出下单的步骤和每步的数量，不会下单。'],
] as const;

/**
 * Both buttons just close the popup: the handler looks at neither and returns true.
 */
export function showActionExplain(): void {
  Popup.show({
    ...{ title: '期现功能说明', className: 'Hedge-Action-Explain', modal: true, style: { width: 560 } },
    ...{ buttons: [Lang('Save'), Lang('Abort')], onBtnClick: () => true },
    content: (
      <dl className="hedge-explain">
        {explained.map(([term, text]) => (
          <div key={term}>
            <dt>{term}</dt>
            <dd>{text}</dd>
          </div>
        ))}
      </dl>
    ),
  });
}
