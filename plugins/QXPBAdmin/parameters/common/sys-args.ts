import { secretParams, TIMED_OUT, type TradeRow, textOf } from '@ob/trade';
import { compareStructural, computed, makeObservable, observableRef, runInAction } from 'mobx';
import type { Dictionaries } from '../../common/dictionaries';
import { formatLbminCtrlStyles } from '../../forms/common/ctrl-styles';
import type { LbminField } from '../../forms/common/definitions';
import type { TreeEntry } from '../../forms/common/tree-entries';
import { refusalOf } from '../../forms/common/universal-query';

// The system's parameters as an administrator changes them: the company's, or those that one organisation has instead. What is
// typed stays here until it is saved, and is sent with the value that it replaces: the firm refuses it when somebody else was
// quicker.

/** The company's own, beside those of organisations. */
export const COMPANY = '_';
/** Of the programs. They are no administrator's. */
const INTERNAL = '4';
export const SYSTEM_SETTINGS = '系统设置';
/** No answer, whatever became of it. */
const FAILED = -101011;

export interface ParamGroup {
  readonly groupid: string;
  readonly parentgroupid: string;
  readonly groupname: string;
  readonly describe: string;
  readonly orderid: number;
  readonly params: readonly LbminField[];
  readonly children: readonly ParamGroup[];
}

/** What is sent for a parameter that was changed: `dictitem` is the value that it had. */
export interface ParamChange {
  readonly paramid: string;
  readonly paramvalue: string;
  readonly dictitem: string;
  readonly orgid: string;
  readonly action: 'U';
}

export interface ChangeResult extends ParamChange {
  readonly errcode: number;
  readonly message: string;
}

export interface SysArgsHost {
  /** The page with the system's settings alone: no organisations, and one group. */
  readonly isSystemPage: boolean;
  readonly dicts: Pick<Dictionaries, 'getDictSubItemName'>;
  query(orgid: string): Promise<{ errcode: number; errmsg: string; data: readonly (readonly TradeRow[])[] }>;
  modify(record: object): Promise<{ errcode: number; errmsg: string }>;
  /** Tables that hold the parameters are out of date. */
  changed(): void;
}

const isSecret = ({ paramid, ctrltype }: TradeRow) => secretParams.has(Number(paramid)) || textOf(ctrltype) === '1';
const sorted = (value: string) =>
  value
    .split(',')
    .map((one) => one.trim())
    .toSorted()
    .join();

export class SysArgs {
  inited = true;
  isLoading = false;
  /** Why what was asked for last isn't shown. */
  fault = '';
  /** '' before anything was chosen. */
  curOrgId = '';
  curTab = '';
  curOrgParamsGroup: readonly ParamGroup[] = [];
  /** What was typed, by parameter. */
  private formData: ReadonlyMap<string, string> = new Map();
  private params: ReadonlyMap<string, LbminField> = new Map();
  /** Forms begin anew with each. */
  round = 0;

  constructor(private readonly host: SysArgsHost) {
    makeObservable<this, 'formData' | 'params'>(this, {
      ...{ inited: observableRef, isLoading: observableRef, fault: observableRef, curOrgId: observableRef },
      ...{ curTab: observableRef, curOrgParamsGroup: observableRef, formData: observableRef, params: observableRef },
      ...{ round: observableRef, modified: computed({ equals: compareStructural }) },
    });
  }

  async initData(): Promise<void> {
    if (this.host.isSystemPage) await this.choose(COMPANY);
    runInAction(() => {
      this.inited = false;
    });
  }

  /** Shows the parameters of another organisation. What was there stays when they don't come. */
  choose(orgid: string): Promise<void> {
    return this.load(orgid, new Map());
  }

  /** The same from the firm. With `kept`, what was typed for these stays, unless somebody else has changed them meanwhile. */
  getSysArgs(kept: ReadonlySet<string> = new Set()): Promise<void> {
    const typed = this.getModifiedParamsList().filter(({ paramid }) => kept.has(paramid));
    return this.load(
      this.curOrgId || (this.host.isSystemPage ? COMPANY : ''),
      new Map(typed.map((one) => [one.paramid, one])),
    );
  }

  private async load(orgid: string, typed: ReadonlyMap<string, ParamChange>): Promise<void> {
    if (!orgid || this.isLoading) return;
    runInAction(() => {
      this.isLoading = true;
    });
    const { errcode, errmsg, data } = await this.host.query(orgid === COMPANY ? '@' : orgid);
    runInAction(() => {
      this.isLoading = false;
      const [groups, params] = data;
      this.fault = errcode || !groups || !params ? `系统参数加载失败${errmsg && `：${errmsg}`}` : '';
      if (this.fault || !groups || !params) return;
      this.curOrgId = orgid;
      this.initForForm(groups, params, typed);
    });
  }

  private initForForm(
    groups: readonly TradeRow[],
    rows: readonly TradeRow[],
    typed: ReadonlyMap<string, ParamChange>,
  ): void {
    const orgid = this.curOrgId === COMPANY ? '' : this.curOrgId;
    const own = rows.filter((row) => textOf(row['orgid']) === orgid).map(fieldOf);
    this.params = new Map(own.map((field) => [field.paramname, field]));
    this.formData = new Map(
      [...typed].flatMap(([id, { paramvalue, dictitem }]) =>
        this.storedValue(id) === dictitem ? [[id, paramvalue]] : [],
      ),
    );
    this.curOrgParamsGroup = groupsOf(groups, own, this.host.isSystemPage);
    if (!this.curOrgParamsGroup.some(({ groupid }) => groupid === this.curTab)) {
      this.curTab = this.curOrgParamsGroup[0]?.groupid ?? '';
    }
    this.round++;
  }

  /** What the firm has. */
  storedValue(paramid: string): string {
    return textOf(this.params.get(paramid)?.['paramvalue']);
  }

  /** What stands in the form. */
  valueOf(paramid: string): string {
    return this.formData.get(paramid) ?? this.storedValue(paramid);
  }

  paramOf(paramid: string): LbminField | undefined {
    return this.params.get(paramid);
  }

  edit(values: TradeRow): void {
    if (this.isLoading) return;
    runInAction(() => {
      this.formData = new Map([
        ...this.formData,
        ...Object.entries(values).map(([id, one]) => [id, textOf(one)] as const),
      ]);
    });
  }

  /** Shows a group of the first level. */
  open(groupid: string): void {
    runInAction(() => {
      this.curTab = groupid;
    });
  }

  /** What was typed is forgotten. */
  discard(): void {
    runInAction(() => {
      this.formData = new Map();
      this.round++;
    });
  }

  getModifiedParamsList(): readonly ParamChange[] {
    return this.modified;
  }

  get modified(): readonly ParamChange[] {
    return [...this.formData].flatMap(([paramid, paramvalue]) => {
      const param = this.params.get(paramid);
      const dictitem = this.storedValue(paramid);
      if (!param || paramvalue === dictitem) return [];
      // several that are chosen have no order; what is typed does
      if (param.ctrltype === '5' && sorted(paramvalue) === sorted(dictitem)) return [];
      return [{ paramid, paramvalue, dictitem, orgid: textOf(param['orgid']), action: 'U' as const }];
    });
  }

  /** A value as people read it. Passwords aren't read. */
  transValueByParamExtra(paramid: string, value: string): string {
    const param = this.params.get(paramid);
    if (!param || isSecret({ ...param, paramid })) return value && '******';
    if (param.ctrltype === '6') return value === '1' ? '是' : '否';
    const dictitem = textOf(param['dictitem']);
    if (!dictitem || dictitem === '0' || !value) return value;
    const nameOf = (one: string) => this.host.dicts.getDictSubItemName(dictitem, one) || one;
    return value
      .split(',')
      .map((one) => nameOf(one.trim()))
      .join(', ');
  }

  /** Changes as tables show them. */
  rowsOf(changes: readonly (ParamChange | ChangeResult)[]): TradeRow[] {
    return changes.map((one) => ({
      ...{ kid: one.paramid, paramname: textOf(this.params.get(one.paramid)?.caption) },
      oldvalue: this.transValueByParamExtra(one.paramid, one.dictitem),
      newvalue: this.transValueByParamExtra(one.paramid, one.paramvalue),
      ...('message' in one && { message: one.message }),
    }));
  }

  /** Each on its own, all at once: one that fails keeps none of the others back. Then the firm's values are shown. */
  async updateSysArgs(
    changes: readonly ParamChange[],
  ): Promise<{ results: readonly ChangeResult[]; rows: TradeRow[] }> {
    runInAction(() => {
      this.isLoading = true;
    });
    const results = await Promise.all(
      changes.map(async (change) => {
        const lost = { errcode: FAILED, errmsg: '失败' };
        const { errcode, errmsg } = await this.host.modify(change).catch(() => lost);
        const message = errcode === TIMED_OUT ? refusalOf({ errcode, errmsg }) : errmsg || (errcode ? '失败' : '成功');
        return { ...change, errcode, message };
      }),
    );
    const rows = this.rowsOf(results);
    const done = new Map(results.flatMap((one) => (one.errcode ? [] : [[one.paramid, one.paramvalue] as const])));
    runInAction(() => {
      this.isLoading = false;
      // the firm has them, also when it can't be asked again
      this.params = new Map(
        [...this.params].map(([id, field]) => [id, done.has(id) ? { ...field, paramvalue: done.get(id) } : field]),
      );
    });
    this.host.changed();
    await this.getSysArgs(new Set(results.flatMap(({ errcode, paramid }) => (errcode ? [paramid] : []))));
    return { results, rows };
  }

  /** The company's value counts again. Answers why not, or ''. */
  async deleteOrgSysArgs(paramid: string): Promise<string> {
    const orgid = textOf(this.params.get(paramid)?.['orgid']);
    if (this.isLoading) return '系统参数正在加载，未删除，请稍后再试';
    if (!orgid) return '该机构没有单独设置此参数，无需删除';
    const refusal = refusalOf(await this.host.modify({ orgid, paramid, action: 'D' }));
    // what isn't known to be done may be done
    this.host.changed();
    const typed = this.getModifiedParamsList().map((one) => one.paramid);
    await this.getSysArgs(new Set(typed.filter((one) => refusal || one !== paramid)));
    return refusal;
  }

  /** All parameters that are here, with where they stand. */
  get findable(): TradeRow[] {
    return this.curOrgParamsGroup.flatMap((lv1) =>
      lv1.children.flatMap((lv2) =>
        lv2.params.map((field) => ({
          ...{ kid: field.paramname, paramid: field.paramname, paramname: textOf(field.caption) },
          ...{ groupidlv1: lv1.groupid, groupnamelv1: lv1.groupname },
          ...{ groupidlv2: lv2.groupid, groupnamelv2: lv2.groupname },
          value: this.transValueByParamExtra(field.paramname, this.valueOf(field.paramname)),
        })),
      ),
    );
  }
}

/** A parameter as a form's field: its name there is its number. */
function fieldOf(row: TradeRow): LbminField {
  const field: LbminField = {
    ...row,
    ...{ paramname: textOf(row['paramid']), caption: textOf(row['paramname']) },
    ...{ ctrltype: isSecret(row) ? '1' : textOf(row['ctrltype']), paramtype: textOf(row['datatype']) },
  };
  formatLbminCtrlStyles(field, false);
  return field;
}

/** Those of the first level that have something to show, each with its own of the second. */
export function groupsOf(
  rows: readonly TradeRow[],
  params: readonly LbminField[],
  isSystemPage: boolean,
): readonly ParamGroup[] {
  const groups = rows
    .map((row) => ({
      ...{ groupid: textOf(row['groupid']), parentgroupid: textOf(row['parentgroupid']) },
      ...{ groupname: textOf(row['groupname']), describe: textOf(row['describe']), orderid: Number(row['groupid']) },
    }))
    .filter(({ groupid, parentgroupid }) => isSystemPage || (groupid !== INTERNAL && parentgroupid !== INTERNAL))
    .toSorted((one, other) => one.orderid - other.orderid)
    .map((group) => ({
      ...{ ...group, children: [] as readonly ParamGroup[] },
      params: params.filter((param) => textOf(param['groupid']) === group.groupid),
    }));
  return groups
    .map((group) => ({
      ...group,
      children: groups.filter((one) => one.parentgroupid === group.groupid && one.params.length),
    }))
    .filter(({ children, groupname }) => children.length && (!isSystemPage || groupname === SYSTEM_SETTINGS));
}

/** The company before its organisations, each below the one that it belongs to. Who belongs to an unknown one isn't there. */
export function initTreeNode(organisations: readonly TradeRow[]): readonly TreeEntry[] {
  const below = (parent: string): TreeEntry[] =>
    organisations
      .filter((row) => textOf(row['parentorgid']) === parent)
      .map((row) => {
        const orgid = textOf(row['orgid']);
        const title = `(${orgid}) ${textOf(row['orgname']) || textOf(row['orglongname'])}`;
        return { key: orgid, title, children: below(orgid) };
      });
  return [
    { key: 'root', title: '机构列表', isFixed: true, children: [{ key: COMPANY, title: '公司参数' }, ...below('')] },
  ];
}
