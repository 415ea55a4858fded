import { Menu, type MenuOption, Veil } from '@ob/ui';
import { type ReactNode, useEffect, useEffectEvent, useRef, useState } from 'react';
import type { QuoteRow } from '../common/quote-rows';
import { Grid, type GridOptions } from './grid';

export interface ListMenuOption extends MenuOption {
  run(): void;
}

export interface QuoteListProps extends GridOptions {
  label: string;
  /** Where no rows are. */
  empty: ReactNode;
  /** The keys are the list's as soon as it is there. */
  takesKeys?: boolean;
  /** `all`: several may be chosen, this one last. */
  onChoose?(row: QuoteRow, all: readonly QuoteRow[]): void;
  onOpen?(row: QuoteRow): void;
  /** What can be done with a row. */
  menuOf?(row: QuoteRow): readonly ListMenuOption[];
}

/** A list of quotes, from one source for as long as it is there. */
export function QuoteList({ label, empty, onChoose, onOpen, menuOf, takesKeys = false, ...options }: QuoteListProps) {
  const place = useRef<HTMLDivElement>(null);
  const [fault, setFault] = useState('');
  const [count, setCount] = useState<number>();
  const chosen = useEffectEvent((rows: readonly QuoteRow[]) => rows.length && onChoose?.(rows.at(-1)!, rows));
  const opened = useEffectEvent((row: QuoteRow) => onOpen?.(row));
  const asked = useEffectEvent((event: MouseEvent, row: QuoteRow) => {
    const entries = menuOf?.(row) ?? [];
    if (entries.length) Menu.show(event, { className: 'ContextMenu', options: entries }, ({ run }) => run());
  });
  const begin = useEffectEvent((element: HTMLElement) => new Grid(element, options));
  useEffect(() => {
    const grid = begin(place.current!);
    grid.onFault(setFault);
    grid.onLength(setCount);
    grid.onSelection((rows) => chosen(rows));
    grid.onOpen((row) => opened(row));
    grid.onMenu(({ event, row }) => asked(event, row));
    return () => grid.dispose();
  }, []);
  const isThere = count !== undefined || fault !== '';
  useEffect(() => {
    if (isThere && takesKeys) place.current?.querySelector<HTMLElement>('.list-body')?.focus();
  }, [isThere, takesKeys]);
  return (
    <Veil loading={!isThere} stale={fault && `行情中断：${fault}`}>
      <section className="quote-list" aria-label={label}>
        <div ref={place} />
        {count === 0 && <div className="list-none">{empty}</div>}
      </section>
    </Veil>
  );
}
