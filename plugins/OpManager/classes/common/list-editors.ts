import { concurrency, type Disposable, stockClassType, type TradeRow, textOf } from '@ob/trade';
import { action, computed, makeObservable, observableRef, runInAction } from 'mobx';
import type { ClassRow } from '../../common/risk-base-store';
import { ClassEditor, type ClassEditorHost } from './class-editor';

// Classes that are lists: of securities, or of companies whose securities count.

export interface Member {
  readonly kid: string;
  readonly market: string;
  /** Of a security, or the number under which a company is registered. */
  readonly code: string;
  readonly name: string;
}

/** A row of a file that wasn't taken, or has to be looked at. */
export interface ImportFailure {
  /** Its line, beginning with 1. */
  readonly index: number;
  readonly market: string;
  readonly stkcode: string;
  readonly reason: string;
  /** It was taken all the same. */
  readonly isKept?: boolean;
}

export interface ImportResult {
  readonly successData: readonly Member[];
  readonly errorData: readonly ImportFailure[];
}

const TIP_MS = 5000;

abstract class ListEditor extends ClassEditor {
  /** In the order in which they are shown. */
  selected: readonly Member[] = [];
  filterStock = '';
  /** The last one that was typed is there already. */
  isDouble = false;
  /** A file is being read: what it brings isn't there yet. */
  isReading = false;
  private hidingTip: Disposable | undefined;

  constructor(host: ClassEditorHost, rowData?: ClassRow) {
    super(host, rowData);
    makeObservable(this, {
      ...{ selected: observableRef, filterStock: observableRef, isDouble: observableRef, isReading: observableRef },
      ...{ filterList: computed, search: action, remove: action },
    });
  }

  get filterList(): readonly Member[] {
    const wanted = this.filterStock.trim().toLowerCase();
    return wanted ? this.selected.filter((member) => this.isFound(member, wanted)) : this.selected;
  }

  search(text: string): void {
    this.filterStock = text;
  }

  /** In front of the others, unless it is there already. */
  add(member: Member): boolean {
    this.hideTip();
    const isDouble = this.selected.some(({ kid }) => kid === member.kid);
    runInAction(() => {
      this.isDouble = isDouble;
      if (!isDouble) this.selected = [member, ...this.selected];
    });
    if (isDouble) this.hidingTip = this.host.clock.after(TIP_MS, () => this.hideTip());
    return !isDouble;
  }

  hideTip(): void {
    this.hidingTip?.dispose();
    runInAction(() => {
      this.isDouble = false;
    });
  }

  remove(kid: string): void {
    this.selected = this.selected.filter((member) => member.kid !== kid);
  }

  /** What a file brings takes the place of all that was there, if it brings anything. */
  async replace(reading: Promise<ImportResult>): Promise<ImportResult> {
    const setReading = (isReading: boolean) =>
      runInAction(() => {
        this.isReading = isReading;
      });
    setReading(true);
    try {
      const result = await reading;
      runInAction(() => {
        if (!result.successData.length) return;
        this.selected = result.successData;
        this.filterStock = '';
      });
      return result;
    } finally {
      setReading(false);
    }
  }

  protected unfit(): string {
    if (this.isReading) return '文件读取中，请稍后再保存';
    return this.selected.length ? '' : this.nothing;
  }

  /** What is asked for when there is no member. */
  protected abstract readonly nothing: string;

  protected abstract isFound(member: Member, wanted: string): boolean;
}

export interface SecurityLookup {
  /** What is known of securities, in their order. Rejects when nobody can tell of all of them. */
  securities(
    wanted: readonly { readonly market: string; readonly stkcode: string }[],
  ): Promise<readonly (TradeRow | undefined)[]>;
  /** As 20261231. */
  today(): string;
}

const { list, issuers } = stockClassType;

/** Of securities. */
export class CodeClassifyEditor extends ListEditor {
  protected readonly nothing = '请输入证券代码';

  protected take(rows: readonly TradeRow[]): void {
    this.selected = rows.map(memberOf);
  }

  protected isFound({ code }: Member, wanted: string): boolean {
    return code.toLowerCase().includes(wanted);
  }

  override getFormData(): TradeRow {
    const risk_custom_classify_list = this.selected.map(({ market, code: stkcode }) => ({ market, stkcode }));
    return { ...super.getFormData(), class_type: list.charCodeAt(0), risk_custom_classify_list };
  }
}

export const memberOf = (row: TradeRow): Member => {
  const [market, code] = [textOf(row['market']), textOf(row['stkcode'])];
  return { kid: `${market}:${code}`, market, code, name: textOf(row['name'] || row['stkname'] || code) };
};

/** Whether orders can be placed for it: neither over, nor another name of something else. */
export function isAccepted(security: TradeRow, today: string): boolean {
  const last = textOf(security['expiredate'] ?? security['exercisedate']);
  if (last && last < today) return false;
  const { trdid, stkid, frzstkid, linkstkid } = security;
  return textOf(trdid || '0') === '0' || (stkid === frzstkid && stkid === linkstkid);
}

/** What a file says, row by row. */
export async function readSecurities(
  rows: readonly TradeRow[],
  { securities, today }: SecurityLookup,
): Promise<ImportResult> {
  const wanted = rows.map((row) => ({ market: textOf(row['market']).trim(), stkcode: textOf(row['stkcode']).trim() }));
  const known = await securities(wanted);
  const successes = new Map<string, Member>();
  const errorData: ImportFailure[] = [];
  for (const [at, one] of wanted.entries()) {
    const security = known[at];
    const member = memberOf({ ...one, name: security?.['name'] });
    const reason = !security
      ? '证券代码不存在'
      : !isAccepted(security, today())
        ? '证券不可交易'
        : successes.has(member.kid)
          ? '与前面的行重复'
          : '';
    if (reason) errorData.push({ index: at + 1, ...one, reason });
    else successes.set(member.kid, member);
  }
  return { successData: [...successes.values()], errorData };
}

/** Asks for the names of up to 100 companies, by their numbers. */
export type QueryCompanies = (numbers: readonly string[]) => Promise<ReadonlyMap<string, string>>;

const TOGETHER = 100;
const IN_FLIGHT = 5;

/** Of companies. */
export class CreditCodeClassifyEditor extends ListEditor {
  protected readonly nothing = '请输入信用代码';

  protected take(rows: readonly TradeRow[]): void {
    this.selected = rows.map((row) => companyOf(textOf(row['indexid']), textOf(row['fullname'])));
  }

  protected isFound({ code, name }: Member, wanted: string): boolean {
    return [code, name].some((text) => text.toLowerCase().includes(wanted));
  }

  override getFormData(): TradeRow {
    const registernumber_list = this.selected.map(({ code }) => code);
    const known = super.getFormData();
    return {
      ...{ ...known, class_sno: known['class_sno'] || 0, class_type: issuers.charCodeAt(0) },
      risk_issuer_classify: { registernumber_list },
    };
  }
}

export const companyOf = (code: string, name: string): Member => ({ kid: code, market: '', code, name });

export const isCreditCode = (text: string): boolean => /^[0-9A-Z]{18}$/.test(text);

/**
 * The companies of a file, each once. One that the firm doesn't know stays without a name, and is told: a mistyped number has no
 * securities. Rejects when nobody can tell.
 */
export async function readCompanies(rows: readonly TradeRow[], query: QueryCompanies): Promise<ImportResult> {
  const lines = new Map<string, number>();
  for (const [at, row] of rows.entries()) {
    const code = textOf(row['compcode']).trim().toUpperCase();
    if (code && !lines.has(code)) lines.set(code, at + 1);
  }
  const codes = [...lines.keys()];
  const successData = await withNames(
    codes.filter(isCreditCode).map((code) => companyOf(code, '')),
    query,
  );
  const known = new Set(successData.flatMap(({ code, name }) => (name ? [code] : [])));
  const errorData = codes.flatMap((stkcode): ImportFailure[] => {
    const row = { index: lines.get(stkcode)!, market: '', stkcode };
    if (!isCreditCode(stkcode)) return [{ ...row, reason: '不是18位统一社会信用代码' }];
    return known.has(stkcode) ? [] : [{ ...row, reason: '未查到企业，代码已保留', isKept: true }];
  });
  return { successData, errorData };
}

/** The same with their names, as far as the firm knows them. Rejects when it can't be asked. */
export async function withNames(members: readonly Member[], query: QueryCompanies): Promise<Member[]> {
  const chunks = Array.from({ length: Math.ceil(members.length / TOGETHER) }, (_, at) =>
    members.slice(at * TOGETHER, (at + 1) * TOGETHER).map(({ code }) => code),
  );
  const found = await concurrency(
    chunks.map((numbers) => () => query(numbers)),
    IN_FLIGHT,
  );
  const names = new Map(found.flatMap((names) => [...names]));
  return members.map((member) => ({ ...member, name: names.get(member.code) ?? member.name }));
}
