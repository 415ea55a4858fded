/*
 * Lets the user choose the ETF, the account and the number of baskets of the current panel, and
 * switch the rules of its basket. What is shown comes from etfPanelStore, and the inputs write
 * back to it instead of keeping a state of their own; choosing an ETF also changes the panel's tag
 * in etfTagStore. While the head is mounted it keeps the exchange rate tip running, and a newly
 * shown ETF goes through tellState, which warns of what is closed today.
 */
import { firmToday } from '@ob/renderer';
import { FundTradeStateCn, formatQty, mul, numberOf, textOf } from '@ob/trade';
import { AssetSelect, Button, Checkbox, Select, SingleCombobox, toast } from '@ob/ui';
import { observer } from 'mobx-react-lite';
import { useEffect, useRef } from 'react';
import { etfPanelStore, etfStore, etfTagStore, isTradable } from '../../page/stores';
import type { PanelSettings } from '../common/constituents';
import { useExchangeRateTip } from './exchange-rate-tip';
import { openSettings } from './settings-popup';

const BANNED = '0';
const options: readonly { readonly name: keyof PanelSettings; readonly label: string; readonly tip: string }[] = [
  { name: 'isSellByAvailableCount', label: '按可用数量卖出', tip: '卖出篮子时，每只证券不超过账户的可卖数量' },
  { name: 'isNoBuyOnLimitDown', label: '跌停不买入', tip: '买入篮子时不含跌停的证券' },
  { name: 'isNoSellOnLimitUp', label: '涨停不卖出', tip: '卖出篮子时不含涨停的证券' },
  { name: 'isUseInventory', label: '使用库存', tip: '账户已有的成分券不再买入' },
  { name: 'isUsePriceLimit', label: '限制价格', tip: '买卖价格偏离最新价不超过波动值' },
];

/**
 * The market is part of the key, so equal codes of two markets stay two choices.
 */
const keyOf = ({ market, ofcode }: { market: string; ofcode: string }) => `${market}:${ofcode}`;
/** What was told of already. */
const told = new Set<string>();

/** Which ETF, for whom, how much of it, and the rules of its basket. */
export const PanelHead = observer(function PanelHead() {
  const { currentETF: panel, currentBaseInfo: etf } = etfPanelStore;
  const { tagList } = etfTagStore;
  const code = useRef<HTMLDivElement>(null);
  const tags = tagList.length;
  // This hook and the effects below stand ahead of the early return, because React needs the same
  // hooks in the same order at each drawing, with or without a panel.
  useExchangeRateTip();

  // biome-ignore lint/correctness/useExhaustiveDependencies: a new panel begins with its code
  useEffect(() => {
    // Takes the first input inside the head, so the ETF box has to stay in front of the others. It
    // runs when the number of tags changes, by closing one as well as by adding one.
    code.current?.querySelector('input')?.focus();
  }, [tags]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the store's, which changes
  useEffect(() => {
    // May run again for an ETF already told of, when its info arrives as a new object. The set in
    // tellState keeps that quiet.
    if (etf) tellState(etf);
  }, [etf]);
  if (!panel) return null;

  // one that is closed today can still be looked at
  const choices = etfStore.ETFArbitrageBaseInfo.filter(
    (one) => one === etf || ![one.tradestate, one.ex_tradestate].some((state) => textOf(state) === BANNED),
  );
  const { settings } = panel;
  const counts = etfStore.tradeSetting.etf_constance.filter(Boolean);
  // A count that isn't among the usual ones is put in front, or the Select would have no option
  // for its own value: '3' with 1, 2 and 5 gives 3, 1, 2, 5.
  const units = counts.includes(settings.count) ? counts : [settings.count, ...counts];
  // 0 when unknown, which hides both labels of units. With 900000 and a count of '2' the second
  // one tells 1800000; for '1' it is left out, as it would repeat the first.
  const unit = numberOf(etf?.tradeunit) || 0;
  return (
    <>
      <div className="panel-head" ref={code}>
        <span>ETF</span>
        <SingleCombobox
          aria-label="ETF"
          className="etf-code"
          placeholder="代码/名称"
          filterByFirstletter
          options={choices.map((one) => ({ value: keyOf(one), label: `${one.etfcode0} ${one.ofname}` }))}
          value={etf && keyOf(etf)}
          onSelect={(key) => {
            // Looked up in the list of this drawing; a key that isn't in it changes nothing.
            const found = choices.find((one) => keyOf(one) === key);
            if (!found) return;
            // The two stores name things differently: the tag takes etfcode0 as stkcode and has
            // ofcode beside it, while the panel takes ofcode as its stkcode. Mixing them up would
            // choose by the wrong code.
            const { etfcode0: stkcode, ofname: name, market, ofcode } = found;
            etfTagStore.setEtf(panel.id, { stkcode, name, market, ofcode });
            etfPanelStore.choose({ stkcode: ofcode, market });
          }}
        />
        <span>账户</span>
        <AssetSelect
          onFilter={isTradable}
          aria-label="账户"
          className="account"
          canShowTags={false}
          value={numberOf(panel.projectid) || panel.projectid}
          onSelect={(projectid) => etfPanelStore.choose({ projectid: textOf(projectid) })}
        />
        <span>数量</span>
        <Select
          aria-label="数量"
          className="count"
          options={units.map((count) => ({ value: count, label: count }))}
          value={settings.count}
          onChange={(count) => etfPanelStore.set({ count })}
        />
        {unit > 0 && <span className="units">× {formatQty(unit)} 份</span>}
        {unit > 0 && settings.count !== '1' && <span className="units">= {formatQty(mul(unit, settings.count))}</span>}
        <Button size="s" className="settings" onClick={openSettings}>
          设置
        </Button>
      </div>
      <div className="panel-options">
        {options.map(({ name, label, tip }) => (
          <span key={name} title={tip}>
            <Checkbox checked={Boolean(settings[name])} onChange={(isOn) => etfPanelStore.set({ [name]: isOn })}>
              {label}
            </Checkbox>
          </span>
        ))}
        <span>
          波动值 <b>{(numberOf(settings.priceRange) || 0).toFixed(2)}%</b>
        </span>
      </div>
    </>
  );
});

/**
 * Typed by plain strings, so that a state the table doesn't know can be looked up and is seen as
 * possibly missing.
 */
const states: Readonly<Record<string, { readonly text: string }>> = FundTradeStateCn;
const OPEN = '1';

/** Once for each ETF: what can't be done with it today. */
function tellState(etf: NonNullable<typeof etfPanelStore.currentBaseInfo>): void {
  // another day may have other states
  const about = [firmToday(), keyOf(etf), etf.ex_tradestate, etf.tradestate].join();
  // The key holds both states, so a change during the day is told of, while a return to states
  // seen earlier that day isn't.
  if (told.has(about)) return;
  told.add(about);
  const closed = [
    ['交易所', etf.ex_tradestate],
    ['柜台', etf.tradestate],
  ].filter(([, state]) => textOf(state) !== OPEN);
  // Reached with '1' on both sides, which has been noted above as well, so the same open ETF is
  // not looked at twice.
  if (!closed.length) return;
  // A state without a text is told as 状态未知 and not dropped, since whatever isn't '1' counts as
  // closed.
  const reasons = closed.map(([who, state]) => `${who}${states[textOf(state)]?.text ?? '状态未知'}`);
  toast({ type: 'warning', content: `${etf.etfcode0} ${etf.ofname}：${reasons.join('，')}`, duration: 5000 });
}
