/*
 * Shows the constituents of the ETF in front as a list whose locks and price ways can be changed
 * in the row. The list description connects to etfPanelStore: it reads the calculated rows and
 * listens for changed rows, other rows and a new note. Clicks go back through setConstituent,
 * which recalculates the row, and that change returns to the list by the same events.
 */
import { CacheStore } from '@ob/renderer';
import { FilterCatalog, formatDate, toDisposable } from '@ob/trade';
import { Icon, isOnMovedRow, ListPanel, newList, Select, toast } from '@ob/ui';
import { reaction } from 'mobx';
import { memo, useEffect, useState } from 'react';
import { priceWays } from '../../common/trade-setting';
import { etfPanelStore } from '../../page/stores';
import { constituentList } from '../common/constituent-list';
import type { ConstituentRow } from '../common/constituents';

type RowId = Pick<ConstituentRow, 'kid' | 'stkcode'>;

/** What is locked isn't bought, or isn't sold, with its basket. */
const Locks = memo(function Locks({ kid, stkcode, isBuy, isSell }: RowId & { isBuy: boolean; isSell: boolean }) {
  const lock = (name: 'lockBuy' | 'lockSell', caption: string, isLocked: boolean) => (
    <button
      type="button"
      tabIndex={-1}
      aria-pressed={isLocked}
      title={isLocked ? `已锁定，不随篮子${caption}` : `锁定后不随篮子${caption}`}
      onClick={(event) => {
        // Keeps the click from reaching handlers further out, so that locking doesn't also count
        // as a click on what surrounds the button.
        event.stopPropagation();
        // another share would be left out of the basket, far from where its user looks
        if (isOnMovedRow(event)) return void toast({ type: 'warning', content: '列表刚刚变动，请再点一次' });
        etfPanelStore.setConstituent({ kid, stkcode }, { [name]: !isLocked });
      }}
    >
      {isLocked && <Icon name="lock" size={10} />}
      {caption.charAt(0)}
    </button>
  );
  return (
    <span className="locks">
      {lock('lockBuy', '买入', isBuy)}
      {lock('lockSell', '卖出', isSell)}
    </span>
  );
});

const Way = memo(function Way({ kid, stkcode, side, value }: RowId & { side: 'buy' | 'sell'; value: string }) {
  return (
    <Select
      aria-label={`${stkcode}${side === 'buy' ? '买入' : '卖出'}取价`}
      className="way"
      tabIndex={-1}
      options={priceWays[side]}
      value={value}
      onChange={(way) => etfPanelStore.setConstituent({ kid, stkcode }, { [`${side}Type`]: way })}
    />
  );
});

const describe = () =>
  constituentList({
    records: {
      // A function, as the store replaces its array; a list taken once would stay at the old rows.
      all: () => etfPanelStore.calcConstituentData,
      onChange: (listener) => etfPanelStore.onRowsChange(listener),
      onNote(listener) {
        // True goes with another set of rows, false with a mere change of the note. Both
        // subscriptions end together in the disposable below.
        const others = etfPanelStore.onOtherRows(() => listener(true));
        const notes = reaction(noteOf, () => listener(false));
        return toDisposable(() => {
          others.dispose();
          notes();
        });
      },
      note: noteOf,
    },
    // Two decimals when the stock isn't in the cache or has no precision.
    decimals: (market, stkcode) => CacheStore.stock(market, stkcode)?.precision ?? 2,
    drawings: {
      lock: (row) => {
        const { kid, stkcode, lockBuy, lockSell } = row as ConstituentRow;
        return <Locks {...{ kid, stkcode }} isBuy={lockBuy} isSell={lockSell} />;
      },
      buyType: (row) => <Way {...(row as ConstituentRow)} side="buy" value={(row as ConstituentRow).buyType} />,
      sellType: (row) => <Way {...(row as ConstituentRow)} side="sell" value={(row as ConstituentRow).sellType} />,
    },
  });

const timeOf = (moment: number) => formatDate('hh:mm:ss', new Date(moment));

/** Old prices are said to be old, and since when. */
function noteOf(): string {
  // The first case that applies wins: no ETF, loading, failed constituents, old prices, then
  // holdings. If prices never came, pricedAt is undefined and the part with the time is left out.
  // An empty text means there is nothing to say.
  const { currentBaseInfo, isInit, fault, pricesFault, pricedAt, heldFault } = etfPanelStore;
  if (!currentBaseInfo) return '';
  if (isInit) return '成分券加载中';
  if (fault) return fault;
  if (pricesFault) {
    return `${pricesFault}，${pricedAt ? `以下为 ${timeOf(pricedAt)} 的价格，` : ''}暂不能买卖篮子`;
  }
  return heldFault;
}

export function ConstituentTable() {
  // The initializer runs on mounting and not with each render, so the list and its subscriptions
  // last until the effect below disposes them.
  const [page] = useState(() => newList(describe(), new FilterCatalog({})));
  useEffect(() => () => page.dispose(), [page]);
  return <ListPanel page={page} hasTicks={false} toolbar={null} />;
}
