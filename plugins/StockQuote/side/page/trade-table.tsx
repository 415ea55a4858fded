import { isIndexCode, type QuoteTick } from '@ob/charts';
import { isRecord, textOf } from '@ob/trade';
import { priceLook, useSeenLevels } from '@ob/ui';
import './side.css';

interface TradeTableProps {
  market: string;
  code: string;
  lastClose: number;
  trades: readonly QuoteTick[];
  displayTitle?: boolean | undefined;
  /** No newer ones come for now. */
  isOld?: boolean;
  title?: string;
  /** Gets the price that the user saw when he pressed, not one that has just slid below his pointer. */
  syncPrice?: ((row: HTMLElement, price: string) => void) | undefined;
  onDoubleClick?(): void;
}

/** Trades with who began them: a buyer or a seller. */
export function TradeTable(props: TradeTableProps) {
  const { market, code, trades, lastClose, displayTitle, isOld, title, syncPrice, onDoubleClick } = props;
  const isIndex = isIndexCode(market, code);
  const prices = trades.map(({ price }) => ({ price: Number(part(price, 'value')), text: part(price, 'display') }));
  const seen = useSeenLevels(`${market}:${code}`, prices);
  return (
    <div
      className="stock-trades"
      data-stale={isOld}
      title={title}
      onDoubleClick={onDoubleClick}
      onMouseDownCapture={seen.press}
    >
      <table>
        {displayTitle && (
          <thead>
            <tr>
              <th>时间</th>
              <th>价格</th>
              <th>成交量</th>
            </tr>
          </thead>
        )}
        <tbody>
          {trades.map(({ time, price, volume, direction }, at) => (
            <tr
              // biome-ignore lint/suspicious/noArrayIndexKey: several may be of one moment, and rows hold nothing
              key={trades.length - at}
              data-price={part(price, 'display')}
              onClick={
                syncPrice && ((event) => syncPrice(event.currentTarget, seen.at(at)?.text ?? part(price, 'display')))
              }
            >
              <td>{time}</td>
              <td className={priceLook(Number(part(price, 'value')), lastClose)}>{part(price, 'display')}</td>
              <td>
                {part(volume, 'display')}
                {!isIndex && <i className={sides[direction]?.look}>{sides[direction]?.text}</i>}
              </td>
            </tr>
          ))}
        </tbody>
      </table>
    </div>
  );
}

const sides: Readonly<Record<number, { text: string; look: string }>> = {
  1: { text: 'B', look: 'up' },
  2: { text: 'S', look: 'down' },
};

const part = (value: unknown, name: 'display' | 'value') => (isRecord(value) ? textOf(value[name]) : '');
