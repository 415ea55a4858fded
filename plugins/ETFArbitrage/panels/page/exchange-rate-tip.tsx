/*
 * Connects one ExchangeRateTip to the clocks, the cached Hong Kong rate, the trade calendar and a
 * popup, and runs it while a component that uses the hook is mounted. A change of constituents
 * makes the tip look at the current ETF, and the user's tick travels back to it through the
 * promise of tell.
 */
import { CacheStore, firmClock, firmToday, serverClock } from '@ob/renderer';
import { hongKongRateDay, isTradeDay } from '@ob/trade';
import { Checkbox, Popup } from '@ob/ui';
import { useEffect, useState } from 'react';
import { etfChannel, etfPanelStore } from '../../page/stores';
import { ExchangeRateTip } from '../common/exchange-rate-tip';

function Content({ onChange }: { onChange(isLast: boolean): void }) {
  const [isLast, setLast] = useState(false);
  return (
    <>
      <p>当天汇率未更新，可能影响跨境/跨沪深港ETF实时IOPV等指标准确性。</p>
      <Checkbox
        checked={isLast}
        onChange={(isOn) => {
          setLast(isOn);
          onChange(isOn);
        }}
      >
        不再提醒
      </Checkbox>
    </>
  );
}

/**
 * One for the module, so what it remembers outlives the component that starts and stops it.
 */
const tip = new ExchangeRateTip({
  ...{ clock: firmClock, channel: etfChannel, now: () => serverClock.now() },
  rateDay: () => hongKongRateDay(CacheStore.data.hkExchangeRate),
  queryRate: () => CacheStore.queryHKExchangeRate(),
  isTradeDay: () => isTradeDay(CacheStore.data.tradeCalendar, firmToday()),
  tell: () =>
    new Promise((resolve) => {
      // Kept outside Content, whose own state can't be reached from the popup's callbacks.
      let isLast = false;
      Popup.show({
        ...{ title: '提示', modal: true, buttons: ['关闭'], style: { width: 420 } },
        content: <Content onChange={(isOn) => (isLast = isOn)} />,
        onBtnClick: () => true,
        // The promise is settled by the closing and not by the button, with the tick as it stands
        // then.
        popupWillClose: () => resolve(isLast),
      });
    }),
});

/** While the head of a panel is there. */
export function useExchangeRateTip(): void {
  useEffect(() => {
    tip.startPolling();
    const listening = etfPanelStore.onConstituentChange(
      () => void tip.show(etfPanelStore.currentBaseInfo?.ofcode ?? ''),
    );
    return () => {
      listening.dispose();
      tip.stopPolling();
    };
  }, []);
}
