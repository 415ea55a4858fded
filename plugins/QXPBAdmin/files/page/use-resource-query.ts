/*
 * Sends a question through resourcesOf and keeps the latest answer in state, with a counter that
 * all calls share, so that only the newest call may write its result or raise the toast.
 */
import type { TradeRow } from '@ob/trade';
import { toast } from '@ob/ui';
import { useCallback, useRef, useState } from 'react';
import { type ResourceAnswer, type ResourceState, resourcesOf } from '../common/resources';

/** Files by what was asked last. A question that fails leaves what is there, and says so. */
export function useResourceQuery(
  ask: (params: TradeRow) => Promise<ResourceAnswer | undefined>,
  defaults: TradeRow,
): { queryState: ResourceState; getData(params?: TradeRow): Promise<void> } {
  const [queryState, setState] = useState<ResourceState>({ status: 'finished', errmsg: '', data: [] });
  const turn = useRef(0);
  const first = useRef(defaults);
  const getData = useCallback(
    async (params: TradeRow = first.current) => {
      const own = ++turn.current;
      setState((before) => ({ ...before, status: 'loading' }));
      const found = await resourcesOf(ask, params);
      // With two calls under way turn.current is 2, so the first, whose own is 1, is dropped even
      // if it answers last.
      if (own !== turn.current) return;
      setState((before) => (found.status === 'failed' ? { ...found, data: before.data } : found));
      if (found.status === 'failed') toast({ type: 'error', content: found.errmsg });
    },
    [ask],
  );
  return { queryState, getData };
}
