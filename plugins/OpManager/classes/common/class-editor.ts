import { type Clock, COMMON_ORG, combMode, type Disposable, type TradeRow, textOf } from '@ob/trade';
import { action, makeObservable, observableRef, runInAction } from 'mobx';
import type { ClassRow, RiskBaseStore } from '../../common/risk-base-store';
import type { Choice } from './class-kinds';

export interface ClassEditorHost {
  readonly clock: Pick<Clock, 'after'>;
  readonly store: Pick<RiskBaseStore, 'getStockClassify' | 'queryStockClassify'>;
  /** Organisations that may have classes. */
  readonly orgs: readonly Choice[];
}

const ERROR_MS = 3000;

/**
 * The form of a class, whatever it is made of. One whose members aren't there can't be saved: it would lose them.
 */
export abstract class ClassEditor {
  classifyName: string;
  org: string;
  /** What is wrong with what was typed. */
  error = '';
  /** Its members are there. */
  isReady = false;
  /** Why they aren't. */
  fault = '';
  private hiding: Disposable | undefined;
  /** As the firm told them when the form was opened. */
  private loaded = '';

  constructor(
    protected readonly host: ClassEditorHost,
    readonly rowData?: ClassRow,
  ) {
    this.classifyName = rowData?.class_name ?? '';
    this.org = rowData?.orgid ?? host.orgs[0]?.value ?? '';
    makeObservable(this, {
      ...{ classifyName: observableRef, org: observableRef, error: observableRef },
      ...{ isReady: observableRef, fault: observableRef, change: action },
    });
  }

  change(values: Partial<Pick<ClassEditor, 'classifyName' | 'org'>>): void {
    Object.assign(this, values);
  }

  /** Of a class that is there, its members have to be loaded first. */
  async open(): Promise<void> {
    runInAction(() => {
      this.fault = '';
    });
    try {
      const classes = await this.host.store.getStockClassify();
      const rows = this.rowData ? await this.host.store.queryStockClassify({ sno: this.rowData.class_sno }) : [];
      runInAction(() => {
        this.take(rows, classes);
        this.loaded = contentOf(rows, this.rowData);
        this.isReady = true;
      });
    } catch (error) {
      runInAction(() => {
        this.fault = (error as Error).message;
      });
    }
  }

  /** Whether somebody else has saved it since it was opened. Rejects when nobody can tell. */
  async isChangedElsewhere(): Promise<boolean> {
    const { rowData } = this;
    if (!rowData) return false;
    const { store } = this.host;
    const [rows, classes] = await Promise.all([
      store.queryStockClassify({ sno: rowData.class_sno }),
      store.getStockClassify(true),
    ]);
    return (
      contentOf(
        rows,
        classes.find(({ class_sno }) => class_sno === rowData.class_sno),
      ) !== this.loaded
    );
  }

  /** Whether it can be saved. Says in `error` why not. */
  async validate(): Promise<boolean> {
    const error = await this.refusal();
    this.tell(error);
    return !error;
  }

  private async refusal(): Promise<string> {
    if (!this.isReady) return '分类成员尚未载入，不能保存';
    const name = this.classifyName.trim();
    if (!name) return '请输入分类名称';
    let classes: readonly ClassRow[];
    try {
      classes = await this.host.store.getStockClassify();
    } catch (error) {
      return (error as Error).message;
    }
    const isSame = ({ class_name, orgid, class_sno }: ClassRow) =>
      class_name === name && (orgid === COMMON_ORG || orgid === this.org) && class_sno !== this.rowData?.class_sno;
    return classes.some(isSame) ? '分类名称与已有分类重复，请重新输入分类名称' : this.unfit();
  }

  /** As the firm wants to have it. */
  getFormData(): TradeRow {
    const { org: orgid, rowData } = this;
    return { orgid, class_name: this.classifyName.trim(), class_sno: rowData ? Number(rowData.class_sno) : '' };
  }

  /** It goes by itself, unless the user has to know it before he goes on. */
  tell(error: string, isKept = false): void {
    this.hiding?.dispose();
    const set = (text: string) =>
      runInAction(() => {
        this.error = text;
      });
    set(error);
    if (error && !isKept) this.hiding = this.host.clock.after(ERROR_MS, () => set(''));
  }

  /** Takes over what it has been made of. */
  protected abstract take(rows: readonly TradeRow[], classes: readonly ClassRow[]): void;
  /** What is missing, or ''. */
  protected abstract unfit(): string;
}

function contentOf(rows: readonly TradeRow[], known: ClassRow | undefined): string {
  const members = rows.map((row) => JSON.stringify(row)).toSorted();
  return JSON.stringify([known?.class_name, known?.orgid, members]);
}

/** A class that is made of others, and stands on one of its lists. */
export interface Part {
  readonly sno: string;
  readonly name: string;
  readonly orgid: string;
}

/** One that is told without a name goes by its number. */
export const partOf = (row: TradeRow): Part => {
  const sno = textOf(row['sub_class_sno']);
  return { sno, name: textOf(row['class_name']) || sno, orgid: textOf(row['orgid']) };
};

export const modeOf = (rows: readonly TradeRow[]): string => textOf(rows[0]?.['comb_mode'] ?? combMode.difference);
export const numbered = (parts: readonly Pick<Part, 'sno'>[]) => parts.map(({ sno }) => ({ class_sno: Number(sno) }));
