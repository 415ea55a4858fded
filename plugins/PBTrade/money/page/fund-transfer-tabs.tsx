/*
 * Moves money between the counters of an account, with one tab for each direction. The tabs choose
 * a transfer type, and each type gets a panel with an allocation object of its own. That object
 * holds the choices, balances, password and result; the panel opens it when shown, passes on what
 * the user does, and makes it leave when hidden or unmounted.
 */
import { FundTransferType } from '@ob/trade';
import { Button, FormRow, NumberField, RadioGroup, Select, TabStrip } from '@ob/ui';
import { observer } from 'mobx-react-lite';
import { useEffect, useRef, useState } from 'react';
import { shownAmount } from '../common/amounts';
import type { TransferType } from '../common/fund-allocation';
import { onEnter } from './bank-transfer-panel';
import { KeptPassword } from './kept-password';
import { createAllocation } from './money-host';
import { Tip } from './tip';
import './money.css';

/**
 * The strip gets the selected tab as its value and the code looks it up by position, so each id
 * has to equal its index.
 */
const tabs = [
  { id: 0, label: '资金划入', transferType: FundTransferType.in },
  { id: 1, label: '资金划出', transferType: FundTransferType.out },
] as const;

/** Money from one counter of an account to another. */
export function FundTransferTabs({ cache, isShown }: { cache?: { tabIdx?: number }; isShown?: boolean }) {
  // The cache gives the starting tab only; later changes of it aren't followed.
  const [tab, setTab] = useState(cache?.tabIdx ?? 0);
  // An index outside the list, such as 2, falls back to the first tab. The type is also the key of
  // the panel, so changing tabs mounts a new one and drops what was typed in the other.
  const { label, transferType } = tabs[tab] ?? tabs[0];
  return (
    <div className="FundTransfer">
      <TabStrip label="资金划拨" tabs={tabs} value={tab} onChange={setTab}>
        <AtpFundTransferPanel key={transferType} {...{ label, transferType, isShown }} />
      </TabStrip>
    </div>
  );
}

export interface AtpFundTransferPanelProps {
  transferType: TransferType;
  label: string;
  isShown?: boolean | undefined;
}

export const AtpFundTransferPanel = observer(function AtpFundTransferPanel(props: AtpFundTransferPanelProps) {
  const { transferType, label, isShown = true } = props;
  // Made once, for the type of the first draw. A panel given another type later would keep the old
  // allocation, which is why whoever draws it has to change its key.
  const [allocation] = useState(() => createAllocation(transferType));
  const fields = { amount: useRef<HTMLInputElement>(null), password: useRef<HTMLInputElement>(null) };
  // Follows isShown, so coming back to a hidden panel opens the same allocation again, without
  // making a new one.
  useEffect(() => {
    if (!isShown) return;
    void allocation.open();
    // One function for both adding and removing; a new arrow at removal would leave the listener
    // on the document.
    const hide = () => allocation.hideTip();
    // before the click that chooses an account shows it
    document.addEventListener('click', hide, true);
    // The true has to be repeated here: the browser tells capturing listeners from others and
    // wouldn't find this one without it.
    return () => {
      document.removeEventListener('click', hide, true);
      allocation.leave();
    };
  }, [allocation, isShown]);
  // doTransfer names the input that needs the user, if there is one. Button and Enter both come
  // through here.
  const send = () => {
    const at = allocation.doTransfer();
    if (at) fields[at].current?.focus();
  };
  // getEnableBalance gives the name of a balance, not an amount, so the figure is looked up under
  // it. It is read on each draw and follows the chosen counterpart and fresh balances.
  const available = allocation.balances[allocation.getEnableBalance()];
  return (
    <section className="money-panel" aria-label={label}>
      <div className="setting-rows">
        <FormRow label="产品账户">
          <Select
            placeholder="请选择产品账户"
            options={allocation.options}
            value={allocation.projectid}
            onChange={(projectid) => void allocation.selectedIndex(projectid)}
          />
        </FormRow>
        <FormRow label={transferType === FundTransferType.in ? '转出方' : '转入方'} group>
          <RadioGroup
            joined
            label="对方"
            options={allocation.counterparts}
            value={allocation.accountType}
            onChange={(counterpart) => void allocation.chooseCounterpart(counterpart)}
          />
          {allocation.isShowTip && (
            <span className="centres">双中心账户：上海、深圳中心的资金分别使用，请确认划拨的对方</span>
          )}
        </FormRow>
        <div className="sides">
          {(['left', 'right'] as const).map((side) => (
            <dl key={side} aria-label={side === 'left' ? '交易账户' : '对方'}>
              {allocation.getDetail(side).map((item) => (
                <div key={item.label}>
                  <dt>{item.label}</dt>
                  <dd>{item.text}</dd>
                </div>
              ))}
            </dl>
          ))}
        </div>
        <FormRow label="划转金额">
          <NumberField
            ref={fields.amount}
            className="amount"
            decimals={2}
            value={allocation.amount}
            onChange={(amount) => allocation.changeAmount(amount)}
            unit="元"
          />
          <span className="beside">可划转 {shownAmount(available)}</span>
        </FormRow>
        <FormRow label="交易密码">
          <KeptPassword
            field={fields.password}
            value={allocation.password}
            onType={(text) => allocation.typePassword(text)}
            onKeyDown={onEnter(send)}
          />
          <Button kind="main" busy={allocation.isRunning} onClick={send}>
            {allocation.isRunning ? '划转中' : '划转'}
          </Button>
        </FormRow>
        <Tip text={allocation.tip} isSuccess={allocation.isSuccess} />
      </div>
    </section>
  );
});
