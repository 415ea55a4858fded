/*
 * Draws the rows of one ranking as a list of buttons and tells the parent which share is chosen.
 * The rows come from `useRanking` and are replaced as answers arrive, while the choice itself
 * lives with the parent and comes back as `chosen`. Focus or a pointer press chooses, and since
 * the arrow keys move the focus, they choose as well.
 */
import { isSameStock, openStockDetail, type QuotedStock, type QuoteRecord } from '@ob/trade';
import { classes, priceLook, Veil } from '@ob/ui';
import { type KeyboardEvent, useEffect, useEffectEvent } from 'react';
import { type Ranking, rankFigure } from '../common/rankings';
import { useRanking } from './use-ranking';
import './market.css';

export interface RankPanelProps extends Ranking {
  /** Is marked wherever it stands. */
  chosen?: QuotedStock | undefined;
  onChoose?(stock: QuotedStock): void;
}

/** The first shares of one ranking. A double click or Enter leads to their charts. Where none is chosen yet, the first is. */
export function RankPanel({ title, type, sortKey, sortType, chosen, onChoose }: RankPanelProps) {
  const { rows, failure } = useRanking({ sortKey, sortType });
  const first = rows?.[0];
  // An effect event sees the latest `chosen` and `onChoose` without making them dependencies. So
  // the effect below runs when the first row changes, not when the parent passes a new callback,
  // and it does nothing once a share is chosen.
  const begin = useEffectEvent(() => !chosen && first && onChoose?.(stockOf(first)));
  // `void` keeps the result of `begin` from being returned, since React takes what an effect
  // returns for its cleanup.
  useEffect(() => void (first && begin()), [first]);
  return (
    <section className="rank-panel" aria-label={title}>
      <header>{title}</header>
      <Veil loading={!rows && !failure} stale={failure && `行情中断：${failure}`}>
        <ul onKeyDown={moveFocus}>
          {rows?.map((row, at) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: the focus stays in its place while the shares change
            <RankRow key={at} isFirst={!at} {...{ row, type, chosen, onChoose }} />
          ))}
        </ul>
      </Veil>
    </section>
  );
}

interface RankRowProps extends Pick<RankPanelProps, 'type' | 'chosen' | 'onChoose'> {
  row: Partial<QuoteRecord>;
  isFirst: boolean;
}

function RankRow({ row, type, isFirst, chosen, onChoose }: RankRowProps) {
  const { now, closeprice } = row;
  const stock = stockOf(row);
  const { text, sign } = rankFigure(row, type);
  // Bound to focus and to the pointer press: pressing a button that already has the focus raises
  // no focus event, though another share may have moved into that place.
  const choose = () => onChoose?.(stock);
  // another one may have come into this place since
  const open = () => openStockDetail(chosen ?? stock);
  return (
    <li>
      <button
        type="button"
        tabIndex={isFirst ? 0 : -1}
        title={stock.code}
        aria-current={Boolean(chosen && isSameStock(chosen, stock))}
        onFocus={choose}
        onPointerDown={choose}
        onDoubleClick={open}
        onKeyDown={(event) => event.key === 'Enter' && !event.repeat && open()}
      >
        <span>{stock.name || '--'}</span>
        <b className={classes(sign > 0 && 'up', sign < 0 && 'down')}>{text}</b>
        <b className={priceLook(now?.value ?? 0, closeprice?.value ?? 0)}>{now?.display ?? '-'}</b>
      </button>
    </li>
  );
}

/**
 * Rows may lack fields, so each missing one becomes an empty string and the result is a full
 * `QuotedStock`.
 */
const stockOf = ({ market = '', code = '', name = '' }: Partial<QuoteRecord>): QuotedStock => ({ market, code, name });

/**
 * Listens on the list and catches keys that bubble up from the buttons. Other keys find no entry,
 * and the first and last rows have no sibling on one side; both leave the event alone. Otherwise
 * the default is prevented, so the list does not scroll while the focus moves, and the newly
 * focused row chooses itself.
 */
function moveFocus(event: KeyboardEvent): void {
  const line = (event.target as Element).closest('li');
  const next = { ArrowDown: line?.nextElementSibling, ArrowUp: line?.previousElementSibling }[event.key];
  if (!next) return;
  event.preventDefault();
  next.querySelector('button')?.focus();
}
