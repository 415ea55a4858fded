/*
 * Shows one security of a wall out of its `Level2PanelStore`. The header picks or clears the
 * security through `initPbStock`. What the store holds comes back in two ways: the observers
 * render its name, figures and fault through React, while the levels and trades are canvases that
 * `onDraw` has redrawn without a render. Under a fault the old levels stay behind a veil, the
 * trades are taken away, and `Fault` tells how old the picture is and offers to connect again.
 */
import { formatDate, marketType, type Security, systemClock } from '@ob/trade';
import { Button, classes, Icon, StockField, Veil } from '@ob/ui';
import { observer } from 'mobx-react-lite';
import { useEffect, useLayoutEffect, useRef, useState } from 'react';
import { searchSecurities } from '../../order-entry/page/order-host';
import { type DayFigures, type Level2PanelStore, WAITING } from '../common/panel-store';
import { bookRows, LAST_HEIGHT, LEVEL_HEIGHT, priceText, type Shown, tradeRows } from './book-rows';
import type { BookWall } from './book-walls';
import { type CanvasRow, RowCanvas } from './row-canvas';

interface PanelProps {
  store: Level2PanelStore;
  wall: BookWall;
}

/** One security: its day, ten levels a side and the latest trades. */
export const BookPanel = observer(function BookPanel({ store, wall }: PanelProps) {
  const { stock, fault } = store;
  const { showTick } = wall.settings;
  // Subscribing needs the login, so it waits for it; if the login throws, nothing is subscribed.
  const reconnect = async () => {
    await wall.login.login(3);
    store.subAction();
  };
  return (
    <section className="book-panel" aria-label={stock ? `${stock.name} ${stock.stkcode}` : '未选择证券'}>
      <PanelHeader store={store} />
      <Veil className="shown" stale={stock && fault && <Fault store={store} reconnect={reconnect} />}>
        {!stock && <p className="empty">输入代码查看盘口</p>}
        {stock && <Brief store={store} />}
        {stock && <Rows store={store} className="levels" rows={bookRows} />}
        {stock && showTick && !fault && <Rows store={store} className="trades" rows={tradeRows} />}
      </Veil>
    </section>
  );
});

/**
 * Keeps the search to the two markets `sh` and `sz`.
 */
const listed = {
  admits: ({ market }: Pick<Security, 'market'>) => market === marketType.sh || market === marketType.sz,
};

const FOLLOWING = Node.DOCUMENT_POSITION_FOLLOWING;

/** The security's name, and in its place the field for another one. */
const PanelHeader = observer(function PanelHeader({ store }: Pick<PanelProps, 'store'>) {
  const { stock, fault } = store;
  const [isTyping, setTyping] = useState(false);
  const header = useRef<HTMLElement>(null);
  // Tells a security chosen in this header from one that the store got in another way, for which
  // the focus must not jump. A ref will do, as nothing drawn depends on it.
  const isChosen = useRef(false);
  useEffect(() => {
    if (isTyping) header.current?.querySelector('input')?.focus();
  }, [isTyping]);
  // on to the next panel that has none, so that a wall is filled by codes alone
  useEffect(() => {
    if (!stock || !isChosen.current) return;
    isChosen.current = false;
    const own = header.current?.querySelector('button');
    const fields = header.current?.closest('.books')?.querySelectorAll<HTMLElement>('header input') ?? [];
    // The fields come in the order of the page, so the first that follows is the nearest. With
    // four panels of which the second is filled, a choice in the first leads to the third. If none
    // follows, the focus goes to this panel's own name button, as the field that had it is gone.
    const next = [...fields].find((field) => own && own.compareDocumentPosition(field) & FOLLOWING);
    (next ?? own)?.focus();
  }, [stock]);
  if (!stock || isTyping) {
    return (
      <header
        ref={header}
        onBlur={({ relatedTarget, currentTarget }) => currentTarget.contains(relatedTarget) || setTyping(false)}
        onKeyDown={({ key }) => key === 'Escape' && setTyping(false)}
      >
        <StockField
          aria-label="证券代码"
          value={undefined}
          search={(text) => searchSecurities(text, listed)}
          onChange={(chosen) => {
            if (!chosen) return;
            const { market, stkcode, name } = chosen;
            // Set before the store changes, as the effect on `stock` reads it.
            isChosen.current = true;
            store.initPbStock({ market, stkcode, name });
            setTyping(false);
          }}
        />
      </header>
    );
  }
  return (
    <header ref={header}>
      <button type="button" className="stock" title="更换证券" onClick={() => setTyping(true)}>
        <b>{stock.name}</b>
        <span>{stock.stkcode}</span>
      </button>
      {fault && <span className="old">{fault === WAITING ? '等待' : '中断'}</span>}
      <button
        type="button"
        className="clear"
        aria-label="清空"
        title="清空"
        onClick={() => store.initPbStock(undefined)}
      >
        <Icon name="close" size={12} />
      </button>
    </header>
  );
});

const figures: readonly [keyof DayFigures, string][] = [
  ['maxrisevalue', '涨停'],
  ['maxdownvalue', '跌停'],
  ['high', '最高'],
  ['low', '最低'],
  ['open', '今开'],
  ['close', '昨收'],
];
const limitLooks: Readonly<Partial<Record<keyof DayFigures, string>>> = { maxrisevalue: 'up', maxdownvalue: 'down' };

const Brief = observer(function Brief({ store }: Pick<PanelProps, 'store'>) {
  const { figures: day, isStopped, digits } = store;
  // The two limits have a fixed colour once they are known. The others are compared with the close
  // before: at 10, a high of 10.5 is up, a low of 9.8 is down, and an open of 10 has no colour,
  // nor has anything while the close is missing.
  const look = (name: keyof DayFigures) => {
    const value = day[name];
    if (limitLooks[name] || !value || !day.close || value === day.close) return value ? limitLooks[name] : undefined;
    return value > day.close ? 'up' : 'down';
  };
  return (
    <dl>
      {figures.map(([name, title]) => {
        // there were no trades today
        const isMissing = isStopped && !limitLooks[name];
        return (
          <div key={name}>
            <dt>{title}</dt>
            <dd className={isMissing ? undefined : look(name)}>{isMissing ? '-' : priceText(day[name], digits)}</dd>
          </div>
        );
      })}
    </dl>
  );
});

type RowsOf = (shown: Shown, height: number) => readonly CanvasRow[];

/**
 * 20 × 26 + 30 = 550, for ten levels a side and the row of the last price. It has to change
 * together with the number of rows that `bookRows` gives.
 */
const BOOK_HEIGHT = 20 * LEVEL_HEIGHT + LAST_HEIGHT;

/** Drawn apart from the page's other parts, as it changes many times a second. */
function Rows({ store, className, rows }: { store: Level2PanelStore; className: string; rows: RowsOf }) {
  const place = useRef<HTMLDivElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the rows are the same function for as long as it lives
  useLayoutEffect(() => {
    // Reads the store anew at each drawing, so the effect need not run again when the picture
    // changes. `bookRows` does without the height; `tradeRows` fits its number of rows to it.
    const canvas = new RowCanvas(place.current!, (height) => {
      const { picture, figures, digits, numUnit } = store;
      return rows({ ...picture, digits, numUnit, close: figures.close }, height);
    });
    // what has been scrolled away isn't drawn
    let isSeen = true;
    // Changes that come while it is out of sight are skipped, so it has to be drawn once when it
    // is back. Until the observer first reports, it counts as seen.
    const seen = new IntersectionObserver(([entry]) => {
      isSeen = Boolean(entry?.isIntersecting);
      if (isSeen) canvas.draw();
    });
    seen.observe(place.current!);
    const drawing = store.onDraw(() => isSeen && canvas.draw());
    // Runs when the panel goes or gets another store; a subscription left behind would go on
    // drawing on a canvas that was disposed.
    return () => {
      seen.disconnect();
      drawing.dispose();
      canvas.dispose();
    };
  }, [store]);
  return <div ref={place} className={className} style={className === 'levels' ? { height: BOOK_HEIGHT } : undefined} />;
}

/** What is shown is of then, and how long ago that was. */
const Fault = observer(function Fault({ store, reconnect }: { store: Level2PanelStore; reconnect(): Promise<void> }) {
  const [now, setNow] = useState(() => store.now());
  const [isBusy, setBusy] = useState(false);
  useEffect(() => {
    // Rendered each second, as the age grows even when the store changes nothing.
    const ticking = systemClock.every(1000, () => setNow(store.now()));
    return () => ticking.dispose();
  }, [store]);
  const { time } = store;
  // Never below zero, should `time` be ahead of `now`. 135 seconds are shown as 2 分 15 秒. With a
  // `time` of 0 there is no picture to tell the age of, and both lines are left out.
  const seconds = Math.max(0, Math.floor((now - time) / 1000));
  const age = seconds < 60 ? `${seconds} 秒` : `${Math.floor(seconds / 60)} 分 ${seconds % 60} 秒`;
  return (
    <div className={classes('fault', !time && 'none')}>
      <span className="why">{store.fault}</span>
      {time > 0 && (
        <>
          <span>为 {formatDate('hh:mm:ss', new Date(time))} 的行情</span>
          <span>已过 {age}</span>
        </>
      )}
      <Button
        size="s"
        busy={isBusy}
        onClick={() => {
          setBusy(true);
          // The button is freed also when the login fails, so that it can be tried again.
          void reconnect().finally(() => setBusy(false));
        }}
      >
        重新连接
      </Button>
    </div>
  );
});
