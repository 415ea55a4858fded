/*
 * Supplies the declaration forms with what they need from the window: cached data, settings,
 * quotes, participants and the user's own decisions. `agreementDesk` gathers these behind one
 * interface, so the forms need not know about popups or requests. `tradeDay` and `acceptsTerms`
 * may stop to ask the user, and their promises settle once he has answered. An undefined day or
 * investor type means that there is no answer to go on with.
 */
import { CacheStore } from '@ob/renderer';
import { bsFlagConst, findNextTradeDay, isDay, isTradeDay, numberOf, SYS_PARAMS, type TradeRow } from '@ob/trade';
import { confirm, DateInput, Popup, toast } from '@ob/ui';
import { useState } from 'react';
import { ask, tradeCacheStore } from '../../data/page/trade-data';
import { tradeRequestService } from '../../data/page/trade-requests';
import { findParticipants } from '../../platforms/common/participants';
import { repoRateWarning } from '../../workflow/common/repo-rate-warning';
import type { AgreementDesk } from '../common/first-declarations';
import { repoCalc, today } from './repo-calc';

/** What forms for agreed repos and loans stand on in this window. */
export const agreementDesk: AgreementDesk = {
  ...{ cache: tradeCacheStore, calc: repoCalc, today, tradeDay },
  hasNumbers: () => CacheStore.sysParamValue(SYS_PARAMS.SZ_REPURCHASE_CBPCONFER_ID_SWITCH) === '1',
  async investorType(market, investor) {
    try {
      const found = await findParticipants(ask, { market, kind: 'investor_id', text: investor });
      // The search may return others besides the one asked for, so the code has to match exactly.
      // An empty text means that nobody was found or no type is known; undefined is kept for a
      // failed read, which the user has been told about.
      return found.find(({ code }) => code === investor)?.type ?? '';
    } catch (fault) {
      toast({ type: 'error', content: `对方交易主体类型读取失败，未申报，请重试：${(fault as Error).message}` });
      return undefined;
    }
  },
  async closingPrice(market, stkcode) {
    const [quote] = await tradeRequestService.queryQuote([{ market, stkcode }]);
    // A closing price of zero counts as none, just like a missing quote.
    return quote && (numberOf(quote['closeprice']) || undefined);
  },
  async acceptsTerms({ market, stkcode }, { rate, matchamt, qty }) {
    const bond = tradeCacheStore.bond(market, stkcode) as TradeRow | undefined;
    const warning = repoRateWarning({ market, bsflag: bsFlagConst.XYZHG, matchamt, instrqty: qty }, rate, bond);
    const message = <span className="rate-warning">{warning}</span>;
    // Without a warning the terms are accepted without asking; otherwise the user's answer
    // decides.
    return !warning || confirm({ title: '债券协议回购风险提示', message, comesByItself: true });
  },
};

/** Nobody settles on a holiday: the user takes another day. What is no day at all the rules refuse. */
async function tradeDay(day: string): Promise<string | undefined> {
  const { tradeCalendar } = CacheStore.data;
  // What is not a day passes unchanged, so that the rules can refuse it instead of a calendar
  // popup opening for it.
  if (!isDay(day) || isTradeDay(tradeCalendar, day)) return day;
  let chosen = findNextTradeDay(tradeCalendar, day);
  // Resolved as the popup closes, not on the button press, so closing it in another way gives an
  // answer too: undefined, unless a day was taken.
  return new Promise((resolve) => {
    let isTaken = false;
    Popup.show({
      ...{ title: '请选择交易日', modal: true, buttons: ['确定', '取消'] },
      content: <TradeDayChoice day={day} next={chosen} onChange={(other) => (chosen = other)} />,
      onBtnClick(press) {
        // Button 1 is 取消. Confirming counts only with a day chosen; with an empty one the handler
        // returns false and nothing is taken.
        isTaken = press !== 1 && chosen !== '';
        return press === 1 || isTaken;
      },
      popupWillClose: () => resolve(isTaken ? chosen : undefined),
    });
  });
}

interface ChoiceProps {
  day: string;
  next: string;
  onChange(day: string): void;
}

/**
 * Keeps the shown day in its own state and reports each change outward, since `tradeDay` reads its
 * own variable when the popup closes.
 */
function TradeDayChoice({ day, next, onChange }: ChoiceProps) {
  const [value, setValue] = useState(next);
  const take = (other: string) => {
    setValue(other);
    onChange(other);
  };
  return (
    <label>
      {day} 不是交易日，改为 <DateInput isOnlyTradeDate value={value} onChange={take} />
    </label>
  );
}
