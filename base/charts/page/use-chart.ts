import { type RefObject, useEffect, useEffectEvent, useRef, useState } from 'react';
import type { ChartEventMap } from './chart-events';
import { type ChartHost, destroyChart, securityKnown } from './controller';

/** What was asked for of a chart that stands in a page. */
export interface ChartPlace<Host> {
  market: string;
  code: string;
  /** What else makes another chart of it: its period, its size … */
  kind: string;
  /** Puts the chart into the element. The host has the functions that it needs itself. */
  create(host: Host, element: HTMLElement): void;
}

/** A chart for as long as the component shows it: the element that it fills, its host, and the place of its cross line. */
export function useChart<Host extends ChartHost<{ destroy(): void }>>({
  market,
  code,
  kind,
  create,
}: ChartPlace<Host>): {
  element: RefObject<HTMLDivElement | null>;
  host: RefObject<Host | undefined>;
  cross: ChartEventMap['cross_move'] | undefined;
} {
  const element = useRef<HTMLDivElement>(null);
  const host = useRef<Host>(undefined);
  const [cross, setCross] = useState<ChartEventMap['cross_move']>();
  const begin = useEffectEvent((own: Host) => {
    host.current = own;
    create(own, element.current!);
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: another kind is another chart
  useEffect(() => {
    let isLeft = false;
    const functions = { showCrossModal: setCross, closeCrossModal: () => setCross(undefined) };
    const own = { overlaymodel: {}, ...functions } as unknown as Host;
    void securityKnown(market, code).then(() => isLeft || begin(own));
    return () => {
      isLeft = true;
      setCross(undefined);
      destroyChart(own);
    };
  }, [market, code, kind]);
  return { element, host, cross };
}
