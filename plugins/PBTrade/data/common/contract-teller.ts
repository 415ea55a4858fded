import {
  type Ask,
  type Clock,
  type Disposable,
  isRecord,
  numberOf,
  PB_LBM,
  processLog,
  safeJSONParse,
  storeEvent,
  throttle,
} from '@ob/trade';
import type { TradeCacheStore } from './trade-cache-store';

const SETTING = 'TradeRecodeEmitEventInterval';
const EVERYBODY = -1;

/** Tells of changed credit contracts, for users who have very many of them as seldom as the firm wants. */
export class ContractTeller {
  private tell = () => {};

  constructor(
    private readonly cache: TradeCacheStore,
    private readonly clock: Clock,
  ) {
    this.setCalcCreditContractChangeHandler(0);
  }

  start(): Disposable {
    return this.cache.on(storeEvent.CreditContractChange, () => this.tell());
  }

  /** Milliseconds between two words of it; 0 for each change at once. */
  setCalcCreditContractChangeHandler(interval: number): void {
    const tell = () => this.cache.emit(storeEvent.CalcCreditContractChange, this.cache.getCreditContract());
    this.tell = interval > 0 ? throttle(tell, this.clock, interval) : tell;
  }

  /** Reads the interval that the firm has set for the user, or else for everybody. */
  async setCalcCreditContractChangeHandlerInterval(ask: Ask, uid: number | string): Promise<void> {
    const params = { action_type: 2, userid: EVERYBODY, config_list: [{ paramname: SETTING }] };
    const { errcode, errmsg, data } = await ask(PB_LBM.CLIENT_SETTING, params);
    if (errcode) processLog.error('[TradeRecodeEmitEventInterval]', errcode, errmsg);
    const text = data.find(({ paramname }) => paramname === SETTING)?.['paramvalue'];
    const setting = typeof text === 'string' ? safeJSONParse(text) : text;
    const intervals = isRecord(setting) && isRecord(setting['creditContract']) ? setting['creditContract'] : {};
    this.setCalcCreditContractChangeHandler(numberOf(intervals[uid] ?? intervals['*']) || 0);
  }
}
