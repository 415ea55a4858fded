import type { TradeRow } from '@ob/trade';
import { useCallback, useRef, useState } from 'react';
import { questionFault } from '../forms/common/universal-query';
import { formDefinitionApi } from './admin-host';

export interface AskedRows {
  readonly rows: readonly TradeRow[];
  readonly isLoading: boolean;
  /** Why the last question has no answer. The rows are those of the one before it. */
  readonly fault: string;
  ask(params?: TradeRow): Promise<void>;
}

/** The rows of a page that is written for one thing. The latest question counts; one that fails leaves what is there. */
export function useRows(funcid: number): AskedRows {
  const [answer, setAnswer] = useState({ rows: [] as readonly TradeRow[], isLoading: false, fault: '' });
  const asked = useRef(0);
  const ask = useCallback(
    async (params: TradeRow = {}) => {
      const turn = ++asked.current;
      setAnswer((before) => ({ ...before, isLoading: true }));
      const result = await formDefinitionApi.callLBMAsync(funcid, params, { isQuery: true });
      if (turn !== asked.current) return;
      const fault = questionFault(result);
      setAnswer(({ rows }) => ({ rows: fault ? rows : (result.data as TradeRow[]), isLoading: false, fault }));
    },
    [funcid],
  );
  return { ...answer, ask };
}
