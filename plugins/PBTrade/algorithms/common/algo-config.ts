import { isRecord, processLog, type TradeRow, textOf } from '@ob/trade';
import type { AlgoSupport } from './algo-choices';
import type { AlgoParam } from './algo-params';

/** How the firm describes an algorithm: what it trades, and what it wants to know. */
export interface AlgoConfig extends AlgoSupport {
  readonly permission: readonly AlgoParam[];
}

/** By the code of the algorithm. One that isn't described can't be filled in, so it isn't there. */
export function readAlgoConfigs(answers: readonly (readonly TradeRow[])[]): ReadonlyMap<string, AlgoConfig> {
  const configs = new Map<string, AlgoConfig>();
  for (const { config_type, config_info } of answers.flat()) {
    const config = recordIn(config_info);
    if (Array.isArray(config?.['permission'])) configs.set(textOf(config_type), config as unknown as AlgoConfig);
    else processLog.warn('[QXAlgo] an algorithm without a description is not offered', config_type);
  }
  return configs;
}

function recordIn(text: unknown): TradeRow | undefined {
  try {
    const value: unknown = typeof text === 'string' ? JSON.parse(text) : text;
    return isRecord(value) ? value : undefined;
  } catch {
    return undefined;
  }
}
