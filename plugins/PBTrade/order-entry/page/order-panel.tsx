import type { BusinessType } from '@ob/trade';
import { Empty, type FormControls, Icon, RadioGroup, TabStrip, ToolTip } from '@ob/ui';
import { observer } from 'mobx-react-lite';
import type { ReactNode } from 'react';
import { menuCaption } from '../../data/page/user';
import type { OrderTabStore } from '../common/order-tabs';
import { OrderForm } from './order-form';
import { StarDetails } from './star-details';
import './order-panel.css';

export interface OrderPanelProps {
  tabs: OrderTabStore;
  isShown?: boolean;
  onOpen(type: BusinessType): void;
  /** Above the form's button. */
  children?: ReactNode;
  controls?: FormControls | undefined;
  /** Behind the tabs. */
  tools?: ReactNode;
  /** Below the form: what else there is to know of its security. */
  details?: ReactNode;
}

/** The order form with its tabs. */
export const OrderPanel = observer(function OrderPanel(props: OrderPanelProps) {
  const { tabs, isShown = true, onOpen, children, controls, tools, details } = props;
  const { store, forms, tabIndex, headerListEnum } = tabs;
  const current = headerListEnum.find(({ type }) => type === tabIndex);
  return (
    <section className="order-panel" aria-label="下单">
      <header className={forms.length && !store.business.buttons ? store.side.theme : undefined}>
        <TabStrip
          className="as-segments"
          label="业务"
          tabs={headerListEnum.map(({ type, menuid }) => ({ id: type, label: menuCaption(menuid) }))}
          value={tabIndex ?? headerListEnum[0]!.type}
          onChange={onOpen}
        />
        {tools}
        <button
          type="button"
          className="show-book"
          tabIndex={-1}
          aria-pressed={tabs.showFlag}
          onClick={() => tabs.toggleShow()}
        >
          盘口
        </button>
      </header>
      {forms.length > 1 && (
        <div className="order-forms">
          <RadioGroup
            joined
            label="交易方式"
            options={forms.map(({ isFixedPriceMode }, value) => ({
              value,
              label: isFixedPriceMode ? '盘后定价' : '竞价交易',
            }))}
            value={forms.indexOf(store.business)}
            onChange={(index) => tabs.open(tabIndex, index)}
          />
          {store.business.isFixedPriceMode && (
            <ToolTip title={afterHours}>
              <Icon name="info" size={14} />
            </ToolTip>
          )}
        </div>
      )}
      {forms.length > 0 ? (
        <OrderForm key={store.business.type + forms.indexOf(store.business)} order={store} {...{ isShown, controls }}>
          {children}
        </OrderForm>
      ) : current ? (
        <Empty
          title={`「${menuCaption(current.menuid)}」尚未开放`}
          hint="此终端还没有该业务的下单功能，将在后续版本中提供。"
        />
      ) : (
        <Empty title="没有可用的下单业务" hint="请联系您的客户经理开通。" />
      )}
      {forms.length > 0 && details}
      {forms.length > 0 && tabIndex === 'instr_sti' && (
        <StarDetails order={store} isOpen={tabs.showFlagStib} onToggle={() => tabs.toggleShowStib()} />
      )}
    </section>
  );
});

const afterHours =
  '盘后定价：15:05至15:30以当日收盘价成交；买入申报价低于收盘价、卖出申报价高于收盘价的委托无效，单笔不超过100万股';
