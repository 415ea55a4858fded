import { type ReactNode, type RefObject, useEffect, useEffectEvent, useRef, useState } from 'react';
import { Veil } from '../../ui/page/kit/veil';
import type { ChartEventMap } from './chart-events';
import { type ChartHost, destroyChart, securityKnown } from './controller';

/** What is asked for of a chart that stands in a page. */
export interface ChartPlace<Host> {
  market: string;
  code: string;
  /** What else makes another chart of it: its period, its size … */
  kind: string;
  /** The functions that the caller's host has. */
  callbacks: Partial<Host> | undefined;
  /** Puts the chart into the element. */
  create(host: Host, element: HTMLElement): void;
}

export interface ShownChart<Host> {
  element: RefObject<HTMLDivElement | null>;
  host: RefObject<Host | undefined>;
  /** Where the cross line is, with what is under it. */
  cross: ChartEventMap['cross_move'] | undefined;
  /** Whether anything has come, and why nothing new comes. */
  quotes: { isThere: boolean; failure?: string };
}

const waiting = { isThere: false };

/** A chart for as long as the component shows it. */
export function useChart<Host extends ChartHost<{ destroy(): void }>>(place: ChartPlace<Host>): ShownChart<Host> {
  const { market, code, kind } = place;
  const element = useRef<HTMLDivElement>(null);
  const host = useRef<Host>(undefined);
  const [cross, setCross] = useState<ChartEventMap['cross_move']>();
  const [quotes, setQuotes] = useState<ShownChart<Host>['quotes']>(waiting);
  const begin = useEffectEvent((own: Host) => {
    const { callbacks, create } = place;
    Object.assign(own, {
      showCrossModal: setCross,
      closeCrossModal: () => setCross(undefined),
      ...callbacks,
      onData(update) {
        setQuotes((before) => (before.isThere && !before.failure ? before : { isThere: true }));
        callbacks?.onData?.(update);
      },
      onFailure(failure) {
        setQuotes(({ isThere }) => ({ isThere, failure }));
        callbacks?.onFailure?.(failure);
      },
    } satisfies Partial<ChartHost<unknown>>);
    host.current = own;
    create(own, element.current!);
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: another kind is another chart
  useEffect(() => {
    let isLeft = false;
    const own = { overlaymodel: {} } as unknown as Host;
    // the element goes a moment before this effect ends
    void securityKnown(market, code).then(() => !isLeft && element.current && begin(own));
    return () => {
      isLeft = true;
      setCross(undefined);
      setQuotes(waiting);
      destroyChart(own);
    };
  }, [market, code, kind]);
  return { element, host, cross, quotes };
}

/** The chart with what lies over it. It says while its quotes are on their way, or old. */
export function ChartFrame({
  chart: { element, quotes },
  children,
}: {
  chart: Pick<ShownChart<unknown>, 'element' | 'quotes'>;
  children: ReactNode;
}) {
  const { isThere, failure } = quotes;
  return (
    <Veil className="chart-panel" loading={!isThere && !failure} stale={failure && `行情中断：${failure}`}>
      <div ref={element} className="chart-place" />
      {children}
    </Veil>
  );
}
