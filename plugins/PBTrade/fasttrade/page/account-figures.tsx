import { balanceForBuying, formatMoneyDefault, nameOfBalance, storeEvent, systemClock, throttle } from '@ob/trade';
import { observer } from 'mobx-react-lite';
import { useEffect, useReducer } from 'react';
import { useRecordsNote } from '../../data/page/records-note';
import { tradeCacheStore } from '../../data/page/trade-data';
import { holdingWorths } from '../../query-panels/page/holding-lists';
import type { FastDesk } from './fast-host';
import { worthOf } from './fast-lists';
import './fast-trade.css';

/** How often pushed money and moving prices are taken in, at most. */
const EVERY = 250;

/** Draws anew what tells of an account's money and holdings, for as long as it is seen. */
export function useFigures(isShown: boolean): void {
  const [, renderAgain] = useReducer((count: number) => count + 1, 0);
  useEffect(() => {
    if (!isShown) return;
    const tell = throttle(renderAgain, systemClock, EVERY);
    const listening = [
      tradeCacheStore.on(storeEvent.FundProjectCombChange, tell),
      holdingWorths.onChange(tell),
      holdingWorths.onNote(tell),
      holdingWorths.watch(),
    ];
    return () => {
      for (const one of listening) one.dispose();
    };
  }, [isShown]);
}

/** What the account can spend, what it holds, and what that has won. */
export const AccountFigures = observer(function AccountFigures({
  desk,
  isShown,
}: {
  desk: FastDesk;
  isShown: boolean;
}) {
  useFigures(isShown);
  const { account, trade } = desk;
  const worth = account && worthOf(account.projectid);
  const profit = worth?.profit ?? 0;
  const balance = account ? balanceForBuying(account) : '';
  const spendable = trade.asksCounter ? trade.money : account?.detail?.[balance];
  const { note } = holdingWorths;
  const recordsNote = useRecordsNote([account?.projectid]);
  const shown = (amount: unknown) => (account && amount !== undefined ? formatMoneyDefault(amount) : '--');
  return (
    <dl className="fast-figures" data-old={recordsNote !== '' || undefined}>
      {recordsNote && <p role="status">{recordsNote}</p>}
      <dt>{trade.asksCounter ? '柜台可用' : nameOfBalance(balance)}</dt>
      <dd>{spendable === null ? <em>柜台查询失败</em> : spendable === undefined ? '--' : shown(spendable)}</dd>
      <dt>证券市值</dt>
      <dd title={note} className={note ? 'old' : ''}>
        {shown(worth?.value)}
      </dd>
      {!desk.screen.isForDayTraders && (
        <>
          <dt>当日盈亏</dt>
          <dd title={note} className={note ? 'old' : profit > 0 ? 'up' : profit < 0 ? 'down' : ''}>
            {shown(worth?.profit)}
          </dd>
        </>
      )}
    </dl>
  );
});
