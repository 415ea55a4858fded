import {
  type Clock,
  type Disposable,
  riskAction,
  riskBusiness,
  stockClassType,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { makeObservable, observableRef, runInAction } from 'mobx';

// What several screens of this plugin share: classes of securities.

/** What the firm answered. `results` has its tables. */
export interface OpAnswer {
  readonly errcode: number;
  /** For the user; '' on success. */
  readonly errmsg: string;
  readonly results: readonly (readonly TradeRow[])[];
  /** Nobody knows whether the firm has done it. `later` may say so. */
  readonly isUnknown: boolean;
  readonly later?: Promise<OpAnswer>;
}

/** A class as lists have it. */
export interface ClassRow extends TradeRow {
  readonly class_sno: string;
  readonly class_type: string;
  /** "@" for all organisations. */
  readonly orgid: string;
  readonly class_name: string;
}

export interface RiskBaseHost {
  readonly clock: Pick<Clock, 'after'>;
  riskInfoQryApi(request: TradeRow): Promise<OpAnswer>;
}

interface ClassQuestion {
  /** One class: then its members are told. */
  readonly sno?: string | number;
  /** All of a kind. */
  readonly type?: string;
}

const RELOAD_MS = 300;

export class RiskBaseStore {
  /** All that the user knows, as they were told last. */
  stockClassify: readonly ClassRow[] = [];
  /** Why they may be old, or ''. */
  fault = '';
  isLoading = false;
  private reload: Disposable | undefined;
  private turn = 0;

  constructor(private readonly host: RiskBaseHost) {
    const observed = { stockClassify: observableRef, fault: observableRef, isLoading: observableRef };
    makeObservable(this, observed);
  }

  /** Rejects with a text for the user when they can't be told: what was known before stays. */
  async getStockClassify(isForced = false): Promise<readonly ClassRow[]> {
    if (this.stockClassify.length && !isForced) return this.stockClassify;
    const turn = ++this.turn;
    runInAction(() => {
      this.isLoading = true;
    });
    try {
      const rows = (await this.queryStockClassify({})).map(classRowOf);
      if (turn === this.turn) {
        runInAction(() => {
          this.stockClassify = rows;
          this.fault = '';
        });
      }
      return rows;
    } catch (error) {
      const { message } = error as Error;
      if (turn === this.turn) {
        runInAction(() => {
          this.fault = message;
        });
      }
      throw error;
    } finally {
      if (turn === this.turn) {
        runInAction(() => {
          this.isLoading = false;
        });
      }
    }
  }

  /** The first table of the answer. Nothing is kept of it. */
  async queryStockClassify({ sno, type = '' }: ClassQuestion): Promise<readonly TradeRow[]> {
    const { errcode, errmsg, results } = await this.host.riskInfoQryApi({
      ...{ busi_type: riskBusiness.classes, action_type: riskAction.Query },
      risk_stkctrlclass_qry: { query_type: sno ? 1 : 0, class_sno: Number(sno) || 0, class_type: type.slice(0, 1) },
    });
    if (errcode) throw new Error(`证券分类加载失败：${errmsg}`);
    // who takes silence for a class without members saves it so
    if (sno && !results[0]) throw new Error('证券分类加载失败：没有收到分类成员');
    return results[0] ?? [];
  }

  /** Somebody has changed one. Several changes in a row are asked for once. */
  classesChanged(): void {
    this.reload?.dispose();
    // what is wrong then stands above the list
    this.reload = this.host.clock.after(RELOAD_MS, () => void this.getStockClassify(true).catch(() => {}));
  }

  removeStockClassify(sno: unknown): void {
    const left = this.stockClassify.filter(({ class_sno }) => class_sno !== textOf(sno));
    runInAction(() => {
      if (left.length < this.stockClassify.length) this.stockClassify = left;
    });
  }
}

const classRowOf = (row: TradeRow): ClassRow => ({
  ...row,
  ...{ class_sno: textOf(row['class_sno']), class_type: textOf(row['class_type']) },
  ...{ orgid: textOf(row['orgid']), class_name: textOf(row['class_name']) },
});

/** Those that the firm alone has, of which classes by ratings are made. */
export const isRatingPart = ({ class_type }: Pick<ClassRow, 'class_type'>): boolean =>
  [stockClassType.ratingKind, stockClassType.ratingAgency, stockClassType.creditGrade].some(
    (one) => one === class_type,
  );
