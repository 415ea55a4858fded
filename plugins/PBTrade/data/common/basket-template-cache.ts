import {
  type Ask,
  outcomeOf,
  PB_LBM,
  processLog,
  type RequestOutcome,
  storeEvent,
  type Told,
  type TradeRow,
  textOf,
} from '@ob/trade';
import type { TradeCacheStore } from './trade-cache-store';

export interface BasketTemplateHost {
  readonly cache: TradeCacheStore;
  readonly ask: Ask;
  /** Changes something at the firm, so it is sent once. */
  send(funcid: number, params: object): Promise<Told>;
}

export const allTemplates = { indexid: '', indextype: '1', sharetype: '' };

/** The user's basket templates. After each change the window's list is read anew. */
export class BasketTemplateCache {
  constructor(private readonly host: BasketTemplateHost) {}

  async createIndexInfo(params: TradeRow): Promise<Told> {
    const answer = await this.host.send(PB_LBM.CREATE_INDEX_INFO, params);
    await this.queryBasketInfo();
    return answer;
  }

  /**
   * Deletes it. Without an answer the list tells, which is read anew: what isn't in it is gone. Of what still is nobody knows,
   * for the deletion may be on its way.
   */
  async remove(params: TradeRow): Promise<{ state: RequestOutcome; reason: string }> {
    const answer = await this.createIndexInfo(params);
    const told = outcomeOf({ errcode: answer.errcode });
    const state = told === 'unknown' && !this.has(params['indexid']) ? 'done' : told;
    // the list may not have come
    if (state === 'done') this.forget(params['indexid']);
    return { state, reason: answer.errmsg };
  }

  private forget(indexid: unknown): void {
    const templates = this.host.cache.getBasketInfo();
    const others = templates.filter((template) => textOf(template['indexid']) !== textOf(indexid));
    if (others.length < templates.length) this.saveBasketToCache(others);
  }

  has(indexid: unknown): boolean {
    return this.host.cache.getBasketInfo().some((template) => textOf(template['indexid']) === textOf(indexid));
  }

  /** Answers the template's members as they are then, or why they could not be created. */
  async createIndexDetailInfo(params: TradeRow): Promise<Told> {
    const answer = await this.host.send(PB_LBM.CREATE_INDEX_DETAIL_INFO, params);
    await this.queryBasketInfo();
    return answer.errcode ? answer : this.queryIndexDetailInfoSimple(params['indexid']);
  }

  /** `send` resolves when the import has come to its end, and rejects when it failed: the request service does. */
  async ImportIndexstkdetail<T>(params: TradeRow, send: (params: TradeRow) => Promise<T>): Promise<T> {
    try {
      return await send(params);
    } finally {
      // a part may have been imported
      await this.queryBasketInfo();
    }
  }

  async queryBasketInfo(): Promise<readonly TradeRow[]> {
    const { errcode, errmsg, data } = await this.host.ask(PB_LBM.CACHE_INDEX_INFO, allTemplates);
    if (errcode) {
      processLog.error('[queryBasketInfo]', errcode, errmsg);
      return this.host.cache.getBasketInfo();
    }
    this.saveBasketToCache(data);
    return data;
  }

  /** Also an empty list: the last template may have been deleted. */
  saveBasketToCache(data: readonly TradeRow[]): void {
    const { cache } = this.host;
    processLog.debug('[篮子模板保存到缓存]', '[data]', data.length);
    cache.setBasketInfo(data);
    cache.emit(storeEvent.BasketInfoChange, data);
  }

  queryIndexDetailInfoSimple(indexid: unknown): Promise<Told> {
    return this.host.ask(PB_LBM.QUERY_INDEX_DETAIL_INFO_SIMPLE, { indexid });
  }
}
