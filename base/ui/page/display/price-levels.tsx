import { type MouseEvent, useLayoutEffect, useRef, useState } from 'react';
import { SeenLevels } from '../../common/display/seen-levels';
import { classes } from '../kit/classes';

export interface PriceLevel {
  /** 0: nobody offers. */
  price: number;
  size: number;
  /** What is shown of them. */
  texts: readonly [price: string, size: string];
}

/** Handlers get the level that the user saw when he pressed, not one that has just slid below his pointer. */
export interface PriceLevelsProps {
  /** The security whose prices they are. */
  of: string;
  /** From the best price on. */
  buy: readonly PriceLevel[];
  sale: readonly PriceLevel[];
  /** The close before, which tells what has risen. */
  close: number;
  /** The words for its sides: those who buy, and those who sell. */
  optype?: readonly [string, string] | undefined;
  /** Each row has the price that it shows now and its side: `data-price`, `data-bsflag` ("buy" or "sale"). */
  onClick?: ((row: HTMLElement, level: PriceLevel) => void) | undefined;
  onDoubleClick?: ((row: HTMLElement, level: PriceLevel) => void) | undefined;
  /** What else can be done at a price that somebody offers. */
  onMenu?: ((event: MouseEvent<HTMLElement>, level: PriceLevel) => void) | undefined;
}

export const priceLook = (price: number, close: number) =>
  !price || !close || price === close ? undefined : price > close ? 'up' : 'down';

/** The best prices of either side, the spread in the middle. */
export function PriceLevels(props: PriceLevelsProps) {
  const { buy, sale, close, optype = ['买', '卖'], onClick, onDoubleClick, onMenu } = props;
  const largest = Math.max(...[...buy, ...sale].map(({ size }) => size), 1);
  const all = [...buy, ...sale];
  const seen = useSeenLevels(props.of, all);
  const rowOf = (side: 'buy' | 'sale', word: string) => (level: PriceLevel, at: number) => {
    const { price, size, texts } = level;
    const meant = () => seen.at(all.indexOf(level)) ?? level;
    const press = (handler: typeof onClick) =>
      handler && ((event: MouseEvent<HTMLElement>) => handler(event.currentTarget, meant()));
    return (
      <button
        key={side + at}
        type="button"
        tabIndex={-1}
        className={classes('level', side, at === 0 && 'best')}
        style={{ '--size': `${(size / largest) * 100}%` } as object}
        data-price={texts[0]}
        data-bsflag={side}
        disabled={!price || !(onClick ?? onDoubleClick ?? onMenu)}
        // the form keeps the keys: an Enter, meant for it or still held down, would click the price again and order anew
        onMouseDown={(event) => event.preventDefault()}
        onClick={press(onClick)}
        onDoubleClick={press(onDoubleClick)}
        // unlike its other events this one comes from a disabled button, too
        onContextMenu={price && onMenu ? (event) => onMenu(event, meant()) : undefined}
      >
        <span className="side">
          {word}
          {at + 1}
        </span>
        <span className={classes('price', priceLook(price, close))}>{texts[0]}</span>
        <span className="size">{texts[1]}</span>
      </button>
    );
  };
  return (
    <div className="tm-levels" onMouseDownCapture={seen.press}>
      {sale.map(rowOf('sale', optype[1])).toReversed()}
      <hr />
      {buy.map(rowOf('buy', optype[0]))}
    </div>
  );
}

/** For prices that change places below the pointer. `levels`: of all places, as they are drawn now. */
export function useSeenLevels<Level extends { readonly price: number }>(of: string, levels: readonly Level[]) {
  const [seen] = useState(() => new SeenLevels<Level>());
  const pressedAt = useRef(0);
  // biome-ignore lint/correctness/useExhaustiveDependencies: prices of another security were never meant
  useLayoutEffect(() => seen.clear(), [seen, of]);
  // on the clock of the mouse
  useLayoutEffect(() => seen.draw(levels, performance.now()));
  return {
    press: (event: MouseEvent) => {
      pressedAt.current = event.timeStamp;
    },
    at: (place: number) => seen.at(place, pressedAt.current),
  };
}
