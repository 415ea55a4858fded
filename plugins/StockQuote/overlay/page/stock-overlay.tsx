/*
 * A dialog in which the user picks securities to lay over a chart, by search or from buttons for
 * the indices and the user's own list. It keeps no list itself: `added` comes from the parent, and
 * each change goes back through `onAdd` or `onRemove`. Both ways of adding run through `add`,
 * which holds the rules on duplicates and on the limit.
 */
import { isSameStock, type QuotedStock } from '@ob/trade';
import { Button, Dialog } from '@ob/ui';
import { useState } from 'react';
import { indices } from '../../market/common/indices';
import { useOwnStocks } from '../../own/page/own-stocks';
import { KeyWizard } from '../../search/page/key-wizard';
import { MOST_OVERLAYS } from '../common/overlays';
import './stock-overlay.css';

export interface StockOverlayProps {
  /** Whose chart it is. */
  stock: Pick<QuotedStock, 'market' | 'code'>;
  added: readonly QuotedStock[];
  onAdd(stock: QuotedStock): void;
  onRemove(stock: QuotedStock): void;
  onClose(): void;
}

/** Chooses what lies over a chart. Each change is done at once. */
export function StockOverlay({ stock, added, onAdd, onRemove, onClose }: StockOverlayProps) {
  // True after an addition was refused, not as soon as the limit is reached: with three added the
  // alert stays away until a fourth is tried.
  const [isFull, setFull] = useState(false);
  const own = useOwnStocks() ?? [];
  const add = ({ market, code, name }: QuotedStock) => {
    // Neither the chart's own security nor one already added can be added. This check comes before
    // the limit, so picking a duplicate in a full list raises no alert.
    if ([stock, ...added].some((one) => isSameStock(one, { market, code }))) return;
    // `added` is still the list before this addition. With two in it, 2 >= 3 is false and the
    // third goes in; with three, the alert shows and `onAdd` is not called.
    setFull(added.length >= MOST_OVERLAYS);
    // Only these three fields are passed on, so extras of an own stock, such as `hasBell`, do not
    // reach the parent's list.
    if (added.length < MOST_OVERLAYS) onAdd({ market, code, name });
  };
  const remove = (one: QuotedStock) => {
    // A removal makes room, so the alert no longer holds.
    setFull(false);
    onRemove(one);
  };
  return (
    <Dialog title="叠加股票" width={400} onClose={onClose} cancelText="关闭">
      <div className="stock-overlay">
        {isFull && <p role="alert">最多支持叠加三个品种</p>}
        <div className="search">
          <KeyWizard filterZB hideZXIco getNum={add} label="股票代码" placeholder="请输入股票代码" maxLength={10} />
          <span>
            已添加品种: {added.length}/{MOST_OVERLAYS}
          </span>
        </div>
        <ul aria-label="已添加品种">
          {added.map((one) => (
            <li key={`${one.market}:${one.code}`}>
              <span>{one.code}</span>
              <b>{one.name}</b>
              <button
                type="button"
                className="tm-icon-button"
                aria-label={`不再叠加${one.name}`}
                onClick={() => remove(one)}
              >
                ×
              </button>
            </li>
          ))}
        </ul>
        {[
          { title: '指数', stocks: indices },
          { title: '自选', stocks: own },
        ].map(({ title, stocks }) => {
          // Leaves out only the chart's own security. Those already added stay on offer, and `add`
          // ignores a click on them.
          const others = stocks.filter((one) => !isSameStock(one, stock));
          return (
            others.length > 0 && (
              <div key={title} className="offered">
                <span>{title}</span>
                {others.map((one) => (
                  <Button key={`${one.market}:${one.code}`} size="s" onClick={() => add(one)}>
                    {one.name}
                  </Button>
                ))}
              </div>
            )
          );
        })}
      </div>
    </Dialog>
  );
}
