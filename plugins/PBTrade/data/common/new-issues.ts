import {
  type Ask,
  type Clock,
  errorText,
  formatDate,
  PB_LBM,
  processLog,
  recordsIn,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { action, makeObservable, observableRef, runInAction } from 'mobx';
import type { TradeCacheStore } from './trade-cache-store';

export interface NewIssuesHost {
  readonly ask: Ask;
  /** The firm's: it says which day it is. */
  readonly clock: Pick<Clock, 'now'>;
  readonly cache: Pick<TradeCacheStore, 'setIPOToday' | 'setIpoMateHit' | 'setStkholder' | 'getStkholder'>;
  /** Quotas are those of a day too. */
  loadShareholders(): Promise<void>;
  /** NOVRA_IPO_TEST_STOCKS: a list of further securities, for trials. */
  readonly testStocks?: unknown;
}

const FAILED = '新股信息加载失败';

/** What can be subscribed to. It is asked for at the login, whenever a page shows it, and with each new day. */
export class NewIssues {
  /** Today's, as the firm told them last. Nothing until it has. */
  today: readonly TradeRow[] | undefined = undefined;
  /** Why the last question has no answer. */
  fault = '';
  /** The same of what was won, which has to be paid for. */
  allotmentFault = '';
  private day = '';
  private asked = 0;

  constructor(private readonly host: NewIssuesHost) {
    const shown = { today: observableRef, fault: observableRef, allotmentFault: observableRef };
    makeObservable(this, { ...shown, beginDay: action });
  }

  /** Somebody has logged in: what others have won is none of his. */
  begin(): Promise<void> {
    this.host.cache.setIpoMateHit([]);
    this.loadAllotments().catch((error) => processLog.error('[NewIssues] what was won is not known', error));
    return this.load();
  }

  /** The latest question counts. Of an earlier day nothing is kept. */
  async load(): Promise<void> {
    const asked = ++this.asked;
    const day = this.now();
    const quotas = day === this.day ? undefined : this.beginDay(day);
    try {
      const { datas } = await this.getNewStkcodeQry();
      // who hears of today's issues finds today's quotas
      await quotas;
      if (asked !== this.asked) return;
      processLog.debug('[IPOToday.createContant]', '[debug]', datas[0] ?? 'no new issues');
      runInAction(() => Object.assign(this, { today: datas, fault: '' }));
      this.host.cache.setIPOToday(datas);
    } catch (error) {
      if (asked === this.asked) runInAction(() => (this.fault = error instanceof Error ? error.message : FAILED));
    }
  }

  /** For who subscribes: what he may ask for is known as well as what there is. */
  async renew(): Promise<void> {
    await Promise.all([this.load(), this.host.loadShareholders()]);
  }

  /** The firm has begun with the day: at midnight it knew nothing of it. It throws when it doesn't tell the issues now. */
  async morning(): Promise<void> {
    await this.renew();
    if (this.fault) throw new Error(this.fault);
  }

  /** Called every now and then: at midnight another day's issues and quotas begin. */
  followDay(): void {
    if (this.day && this.day !== this.now()) void this.load();
  }

  /** Today's issues. It throws what users are to read when the firm doesn't tell them. */
  async getNewStkcodeQry(): Promise<{ datas: TradeRow[] }> {
    return { datas: [...(await this.rows(PB_LBM.QUERY_IPO_Info, {}, FAILED)), ...testRows(this.host.testStocks)] };
  }

  /** Those that can't be traded yet. */
  async getIssusedNotListed(): Promise<{ datas: TradeRow[] }> {
    return { datas: await this.rows(PB_LBM.QUERY_IPO_Info, { listflag: '0' }, '未上市证券加载失败') };
  }

  /** What the accounts have won. The trade cache keeps it. */
  async loadAllotments(): Promise<readonly TradeRow[]> {
    let fault = '';
    try {
      const rows = await this.rows(PB_LBM.QUERY_IPO_MATE_HIT, {}, '中签信息加载失败');
      this.host.cache.setIpoMateHit(rows);
      return rows;
    } catch (error) {
      fault = errorText(error);
      throw error;
    } finally {
      runInAction(() => (this.allotmentFault = fault));
    }
  }

  /** Settles with its quotas. */
  beginDay(day: string): Promise<void> | undefined {
    const isFirst = !this.day;
    Object.assign(this, { day, today: undefined, fault: '' });
    if (isFirst) return undefined;
    // yesterday's quotas are none of today's
    const cards = this.host.cache.getStkholder();
    this.host.cache.setStkholder(cards.map(({ newstkqty: _, newstiqty: __, ...card }) => card));
    return this.host.loadShareholders();
  }

  private async rows(funcid: number, params: object, failed: string): Promise<TradeRow[]> {
    const { errcode, errmsg, data } = await this.host.ask(funcid, params);
    if (!errcode) return data;
    processLog.error('[NewIssues]', funcid, errcode, errmsg);
    throw new Error(errmsg ? `${failed}：${errmsg}` : failed);
  }

  private now(): string {
    return formatDate('yyyyMMdd', new Date(this.host.clock.now()));
  }
}

function testRows(given: unknown): TradeRow[] {
  if (!given) return [];
  try {
    const value: unknown = typeof given === 'string' ? JSON.parse(given) : given;
    return recordsIn(value);
  } catch (error) {
    processLog.error('[NewIssues] NOVRA_IPO_TEST_STOCKS is no JSON text', textOf(given), error);
    return [];
  }
}
