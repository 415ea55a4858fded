import { CLOSE_POSITION_AMOUNTTYPE, calcMinUtil, ISSUE_TRADETYPE, numberOf, opTypeConst } from '@ob/trade';
import { Button, FormRow, Select } from '@ob/ui';
import { observer } from 'mobx-react-lite';
import type { AlgoSelectionStore } from '../../algorithms/common/algo-store';
import { AlgorithmParams, algoPrices } from '../../algorithms/page/algorithm-field';
import { ChaseField } from '../../algorithms/page/chase-field';
import type { Confirmation } from '../../confirm-popups/common/confirmation';
import type { PriceParamStore } from '../../confirm-popups/common/price-params';
import { PriceParams } from '../../confirm-popups/page/price-params';
import type { IssueTerms } from '../common/issue-terms';
import './issue-panel.css';

const amountTypes = [
  { value: CLOSE_POSITION_AMOUNTTYPE.expireTotalAmount, label: '到期总数量' },
  { value: CLOSE_POSITION_AMOUNTTYPE.contractExpiredAmount, label: '合约到期数量' },
  { value: CLOSE_POSITION_AMOUNTTYPE.specialGapsAmount, label: '专项缺口数量' },
];

interface IssueHeaderProps {
  terms: IssueTerms;
  prices: PriceParamStore;
  confirmation: Confirmation;
}

/** Beside the title: how the orders go out, and of short positions how much is closed. */
export const IssueHeader = observer(function IssueHeader({ terms, prices, confirmation }: IssueHeaderProps) {
  const sales = confirmation.lines.filter(({ row }) => row['opType'] === opTypeConst.Sale);
  const cutOdd = () => {
    for (const line of sales) {
      const { qty, buyunit } = line.row;
      confirmation.edit(line, 'qty', String(calcMinUtil(numberOf(qty), numberOf(buyunit) || 1)));
      confirmation.typedIn(line);
    }
  };
  return (
    <div className="issue-header">
      {terms.amountType && (
        <label>
          平仓数量
          <Select
            aria-label="平仓数量"
            options={amountTypes}
            value={terms.amountType}
            onChange={(type) => {
              confirmation.untype('qty');
              terms.take(type);
            }}
          />
        </label>
      )}
      <label>
        交易参数
        <Select
          aria-label="交易参数"
          options={terms.offered}
          value={terms.tradeType}
          onChange={(type) => terms.choose(type)}
        />
      </label>
      {terms.tradeType === ISSUE_TRADETYPE.common && <PriceParams store={prices} />}
      {sales.length > 0 && (
        <Button size="s" onClick={cutOdd}>
          卖出零股取整
        </Button>
      )}
    </div>
  );
});

interface IssueParamsProps {
  terms: IssueTerms;
  selection: AlgoSelectionStore;
}

/** Above the rows: what an algorithm, or an automatic chase, has to know. */
export const IssueParams = observer(function IssueParams({ terms, selection }: IssueParamsProps) {
  const { chase, algorithms: store } = selection;
  if (terms.tradeType === ISSUE_TRADETYPE.common) return null;
  if (terms.tradeType === ISSUE_TRADETYPE.autoOrder) {
    return <div className="issue-params">{chase && <ChaseField store={chase} />}</div>;
  }
  const offered = store.algoTypeArr.filter(({ key }) => key).map(({ key, text }) => ({ value: key, label: text }));
  return (
    <div className="issue-params">
      <FormRow group label="算法">
        <Select
          aria-label="算法"
          options={offered}
          value={store.algoType}
          onChange={(algoType) => selection.choose(algoType)}
        />
        <Select
          aria-label="执行价格"
          options={algoPrices}
          value={store.priceMode}
          onChange={(mode) => selection.setPriceMode(mode)}
        />
      </FormRow>
      <AlgorithmParams store={store} />
    </div>
  );
});
