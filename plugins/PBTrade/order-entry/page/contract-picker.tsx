/*
 * Lets the user say whether an order names the credit contracts it gives back, and tick them in a
 * list that folds. Both components work on a contract selection store: the selector gets it from
 * the order, the picker is handed it. They share its selected contracts and its showFlag, so the
 * button beside the radio group opens the list that the picker draws.
 */
import { ContractWay, formatMoneyDefault } from '@ob/trade';
import { type ControlProps, classes, Icon, ListPanel, RadioGroup, ToolTip } from '@ob/ui';
import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { contractsOf } from '../common/contract-orders';
import type { CreditContractSelectStore } from '../common/contract-selection';
import type { OrderModel } from '../common/order-model';
import './contract-picker.css';

const ways = [
  { value: ContractWay.notSpecify, label: '不指定' },
  { value: ContractWay.specify, label: '指定' },
];

type SelectorProps = ControlProps<string> & { order: OrderModel };

/** Whether an order names the contracts that it gives back, and how many it names. */
export const ContractWaySelector = observer(function ContractWaySelector({ order, value, ...field }: SelectorProps) {
  // The store is looked up only once contracts are to be specified; otherwise there is no count
  // and no button. That button can open the list but never folds it, as it toggles only while
  // showFlag is false. Folding is left to the picker's header.
  const store = value === ContractWay.specify ? contractsOf(order) : undefined;
  return (
    <span className="contract-way">
      <RadioGroup
        {...field}
        label={field['aria-label']}
        value={value}
        options={ways}
        disabled={field.disabled || field.readOnly}
      />
      {store && (
        <button
          type="button"
          className={classes('chosen', field.invalid && 'error')}
          onClick={() => store.showFlag || store.toggleShow()}
        >
          已选 {store.selected.length} 条
        </button>
      )}
    </span>
  );
});

/** The contracts that an order can give back. What is ticked here goes with it. */
export const ContractPicker = observer(function ContractPicker({
  store,
}: {
  store: CreditContractSelectStore;
  height?: number | undefined;
}) {
  // State and not a ref: the span exists only after the list has opened, and setting it renders
  // again so that ListPanel receives the element. Folding unmounts the span and sets this back to
  // null.
  const [toolbar, setToolbar] = useState<HTMLElement | null>(null);
  const { isBuy, selected, showFlag } = store;
  // The same flag picks the total in the header: a quantity without decimals when isBuy is true,
  // otherwise an amount with two.
  const title = isBuy ? '融券指定合约信息' : '融资指定合约信息';
  return (
    <section className="contract-picker tm-section" aria-label={title}>
      <header>
        <button type="button" aria-expanded={showFlag} onClick={() => store.toggleShow()}>
          <Icon name="down" size={14} />
          <b>{title}</b>
        </button>
        <span className="count">
          (已选 <i>{selected.length}</i> 条合约，
          {isBuy ? (
            <>
              未归还总数量：<i>{formatMoneyDefault(store.unrepaidContractQty, 0)}</i>{' '}
              <ToolTip title="所选合约未归还数量之和。不足一个交易单位的部分按一个单位买入。">
                <Icon name="info" size={12} />
              </ToolTip>
            </>
          ) : (
            <>
              未归还总金额：<i>{formatMoneyDefault(store.totalUnrepaidContractAmt, 2)}</i> 元
            </>
          )}
          )
        </span>
        {showFlag && <span ref={setToolbar} className="list-toolbar" />}
      </header>
      {showFlag && <ListPanel key={store.opType} page={store.page} ticks={store.ticks} toolbar={toolbar} />}
    </section>
  );
});
