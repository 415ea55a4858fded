import { type Clock, NOT_SENT, TIMED_OUT, type TradeRow, textOf, toldAt, unsentReason } from '@ob/trade';
import { action, makeObservable, observableRef, runInAction } from 'mobx';
import type { FormAction, LbminField, LbmoutField } from './definitions';
import { type ActionConfig, type FormPageConfig, getFormConfigByFormaction } from './form-config';

// One page of a form: what was asked, what came, and what is done with a record.

export interface ActionAnswer {
  readonly errcode: number;
  readonly errmsg: string;
  readonly data: readonly (readonly TradeRow[])[];
}

export interface UniversalHost {
  readonly clock: Pick<Clock, 'now'>;
  /** Answers the firm's datasets. It never rejects. A question changes nothing, and may be asked again. */
  call(funcid: number, params: TradeRow, isQuestion: boolean): Promise<ActionAnswer>;
}

const PAGE_SIZE = 30;
const CHANGED = '该记录在打开之后已被修改，请取消后核对，再重新修改';

/** What an action is done with, or why it isn't. */
export type ActionParams = { readonly params: TradeRow } | { readonly refusal: string };

export class UniversalQueryStore {
  rows: readonly TradeRow[] = [];
  total = 0;
  /** All rows are here, and the grid pages them. */
  isFrontPage = true;
  isLoading = false;
  /** Why the rows aren't those that were asked for last. */
  fault = '';
  queryData: TradeRow = { current_page: 1, page_size: PAGE_SIZE };
  /** What every question and change is about besides: the record of another list that it belongs to. */
  about: TradeRow = {};
  private asked = 0;
  private at = 0;
  private keys = 0;
  /** The question that the rows answer. */
  private answered = '';
  /**
   * A page may have several: the one that was asked last, whatever came of it. None where a change has told the rows: it can't
   * be asked again.
   */
  private last: FormAction | undefined;

  constructor(
    readonly config: FormPageConfig,
    private readonly host: UniversalHost,
  ) {
    makeObservable(this, {
      ...{ rows: observableRef, total: observableRef, isFrontPage: observableRef, isLoading: observableRef },
      ...{
        fault: observableRef,
        queryData: observableRef,
        updataQueryData: action,
        updateData: action,
        belongTo: action,
      },
    });
  }

  /** The first one that asks and is shown: its fields are the search box. */
  get searchAction(): FormAction | undefined {
    return this.config.formaction.find((one) => one.actiontype === '1' && textOf(one['isshow']) !== '0');
  }

  get search(): ActionConfig | undefined {
    return this.searchAction && this.configOf(this.searchAction);
  }

  get columns(): readonly LbmoutField[] {
    return this.config.lbmout['1'] ?? [];
  }

  configOf(given: FormAction | string | number): ActionConfig {
    return getFormConfigByFormaction(given, this.config);
  }

  actionOf(id: unknown): FormAction | undefined {
    return Number(id) ? this.config.formaction.find(({ actionid }) => Number(actionid) === Number(id)) : undefined;
  }

  /** Those that stand as buttons beside the search. */
  get buttons(): readonly FormAction[] {
    return this.config.formaction.filter(
      (one) => one !== this.searchAction && !['0', '2'].includes(textOf(one['isshow'])),
    );
  }

  /** What the page begins with: questions only. */
  get defaults(): readonly FormAction[] {
    return textOf(this.config.formpage['defexecactid'])
      .split(/[,;]/)
      .flatMap((id) => this.actionOf(id) ?? [])
      .filter(({ actiontype }) => actiontype === '1');
  }

  updataQueryData(changes: TradeRow): void {
    this.queryData = { ...this.queryData, ...changes };
  }

  private beginQuestion({ current_page: _, page_size: __, ...asked }: TradeRow): void {
    const { page_size } = this.queryData;
    runInAction(() => {
      this.queryData = { current_page: 1, page_size, ...asked };
    });
  }

  /** Somebody has asked for something else since the rows came. */
  checkIsParamsChanged(): boolean {
    return this.answered !== JSON.stringify(this.queryData);
  }

  /**
   * Calls the action's function. `isNew` begins at the first page. Of several questions the latest counts, whichever answer comes
   * last; one that fails leaves the rows, which say how old they are. `send` is the way out for a change.
   */
  async doFormAction(
    one: FormAction,
    params: TradeRow = {},
    isNew = true,
    send: UniversalHost['call'] = this.host.call,
  ): Promise<ActionAnswer> {
    const isQuestion = one.actiontype === '1';
    const sent = { ...withLengths(one, asSent({ ...one.defaultParams, ...params })), ...this.about };
    if (!isQuestion) return this.change(one, sent, send);
    this.last = one;
    // what another question of the page was narrowed by is no part of this one
    if (isNew) this.beginQuestion(sent);
    const question = { ...sent, ...this.queryData };
    const turn = ++this.asked;
    runInAction(() => {
      this.isLoading = true;
    });
    const answer = await this.host.call(Number(one.callid), question, true);
    if (turn !== this.asked) return answer;
    runInAction(() => {
      this.isLoading = false;
      if (answer.errcode) {
        const since = this.at ? `，为${toldAt(this.at, this.host.clock.now())}的记录` : '';
        this.fault = `查询失败：${questionFault(answer)}${since}`;
        return;
      }
      const asked = JSON.stringify(this.queryData);
      const isAgain = asked === this.answered;
      this.answered = asked;
      this.take(answer, isAgain);
    });
    // the page went with its last record: what is left ends before it
    const last = Math.ceil(this.total / Number(this.queryData['page_size']));
    const isGone = !answer.errcode && !this.rows.length && Number(this.queryData['current_page']) > last;
    if (!isGone || !last) return answer;
    this.updataQueryData({ current_page: last });
    return this.doFormAction(one, {}, false);
  }

  private async change(one: FormAction, params: TradeRow, send: UniversalHost['call']): Promise<ActionAnswer> {
    const answer = await send(Number(one.callid), params, false);
    if (one.actiontype === '2' && !answer.errcode && answer.data.flat().length) {
      this.asked++;
      this.last = undefined;
      runInAction(() => this.take(answer));
    }
    return answer;
  }

  /** Of two sets the rows come first, and what is said of the pages second. */
  private take({ data }: ActionAnswer, isAgain = false): void {
    const [rows = [], [paging] = []] = data;
    const total = Number(paging?.['total_count'] || paging?.['totalCount'] || paging?.['total'] || 0);
    this.at = this.host.clock.now();
    this.fault = '';
    this.isFrontPage = !total;
    this.total = total || rows.length;
    // a record that is asked for again is the same one, wherever it stands now: what is chosen never becomes its neighbour
    const { rows: earlier, columns } = this;
    // records of another page may be alike in all that tells those of one page apart
    const identity = identityIn([earlier, rows], isAgain ? columns : columns.slice(0, 1));
    const known = new Map(earlier.map((row) => [identity(row), row]));
    const textsOf = (row: TradeRow) => columns.map(({ fieldname }) => textOf(row[fieldname]));
    const texts = new Map(earlier.map((row) => [row, textsOf(row)]));
    const all = [...texts.values()];
    this.rows = rows.map((row) => {
      const name = identity(row);
      const before = known.get(name);
      known.delete(name);
      const isSame = before && !isRatherAnother(textsOf(row), texts.get(before)!, all);
      return { ...row, kid: textOf(row['kid']) || (isSame && textOf(before['kid'])) || `row-${++this.keys}` };
    });
  }

  /** What was asked for last, as the firm has it now, or another page of it. */
  async again(): Promise<void> {
    const one = this.last ?? this.searchAction;
    if (one) await this.doFormAction(one, {}, false);
  }

  /** A record as the firm has it now, or why it can't be had: lists may be hours old, and what stands there is saved whole. */
  async latest(row: TradeRow): Promise<{ readonly row: TradeRow } | { readonly refusal: string }> {
    if (!this.last) return { row };
    await this.again();
    if (this.fault) return { refusal: `未能取得最新记录：${this.fault}` };
    const now = this.rows.find(({ kid }) => kid === row['kid']);
    return now ? { row: now } : { refusal: '该记录已不在列表中，请核对后再操作' };
  }

  /** Changes a record that was opened as `row`, unless others have changed meanwhile what its form shows. */
  async changeFrom(
    row: TradeRow,
    one: FormAction,
    params: TradeRow,
    send: UniversalHost['call'] = this.host.call,
  ): Promise<ActionAnswer> {
    const now = await this.latest(row);
    const isOther = ({ paramname }: LbminField) =>
      'row' in now && textOf(now.row[paramname]) !== textOf(row[paramname]);
    const isChanged = this.configOf(one).lbmin.some(isOther);
    const refusal = 'refusal' in now ? now.refusal : isChanged && CHANGED;
    return refusal
      ? { errcode: NOT_SENT, errmsg: `未保存：${refusal}`, data: [] }
      : this.doFormAction(one, params, true, send);
  }

  /** Whether more is filled in than a record has, as an amount that is added to it: sent twice it would count twice. */
  addsTo(row: TradeRow, one: FormAction): boolean {
    return this.configOf(one).lbmin.some(
      ({ paramname, paramtype, ctrlstyles }) =>
        row[paramname] === undefined && paramtype !== 'U' && ctrlstyles?.visible !== false,
    );
  }

  /** Belongs to another record from now on: what is there was another's. */
  belongTo(about: TradeRow): void {
    this.about = about;
    this.asked++;
    this.rows = [];
    this.total = 0;
    this.isLoading = false;
    this.fault = '';
    this.answered = '';
  }

  /** A record that was changed, in its place. */
  updateData(kid: string, changes: TradeRow): void {
    const { action: _, ...values } = changes;
    this.rows = this.rows.map((row) => (row['kid'] === kid ? { ...row, ...values, kid } : row));
  }

  /** With what an action is sent: its defaults, and what it takes from the row that is chosen. */
  getFormactionReParams(one: FormAction, row: TradeRow | undefined): ActionParams {
    const { lbmin, lbmout } = this.configOf(one);
    const must = Number(one['mustparamvalue'] || 0);
    const missing = { refusal: '需先选中一行数据' };
    if (must === 3) return { refusal: '此页面没有该操作需要的数据，无法执行' };
    let params: TradeRow = { ...one.defaultParams };
    if (must && !row) return missing;
    if (must === 1) {
      const { kid: _, ...record } = row!;
      const listed = lbmout.map(({ fieldname }) => fieldname);
      Object.assign(params, listed.length && !one.isWhole ? taken(record, listed) : record);
    }
    if (must === 2) {
      if (lbmin.length)
        Object.assign(
          params,
          taken(
            row!,
            lbmin.map(({ paramname }) => paramname),
          ),
        );
      else params = { ...this.queryData };
    }
    const giver = Number(one['paramvalueactid']) > 10 ? this.actionOf(one['paramvalueactid']) : undefined;
    if (giver) {
      if (!row) return missing;
      Object.assign(
        params,
        taken(
          row,
          this.configOf(giver).lbmout.map(({ fieldname }) => fieldname),
        ),
      );
    }
    return { params };
  }
}

/**
 * By what a record is known: its first column, with as many of the next ones as it takes to tell it from the others, then and
 * now. Those behind may change meanwhile.
 */
function identityIn(
  lists: readonly (readonly TradeRow[])[],
  columns: readonly LbmoutField[],
): (row: TradeRow) => string {
  const by = (names: readonly string[]) => (row: TradeRow) => JSON.stringify(names.map((name) => textOf(row[name])));
  const isClear = (identity: (row: TradeRow) => string) =>
    lists.every((rows) => new Set(rows.map(identity)).size === rows.length);
  const names = columns.map(({ fieldname }) => fieldname);
  for (let count = 1; count <= names.length; count++) {
    const identity = by(names.slice(0, count));
    if (isClear(identity)) return identity;
  }
  return ({ kid: _, ...values }) => JSON.stringify(Object.values(values).map(textOf));
}

/** What a record says, column by column. There may be thousands, each held against all others. */
type Texts = readonly string[];

/** What tells records apart may be what has changed, as a state: whoever has that now isn't the one who had it before. */
function isRatherAnother(now: Texts, before: Texts, earlier: readonly Texts[]): boolean {
  const changes = now.filter((text, at) => text !== before[at]).length;
  const hasFewer = (one: Texts) => {
    let left = changes;
    return now.every((text, at) => text === one[at] || --left > 0);
  };
  return changes > 0 && earlier.some((one) => one !== before && one[0] === now[0] && hasFewer(one));
}

/** What a row doesn't say is left as it is. */
const taken = (row: TradeRow, names: readonly string[]): TradeRow =>
  Object.fromEntries(names.flatMap((name) => (row[name] === undefined ? [] : [[name, row[name]]])));

/** Several choices that nobody has touched are a list still: the firm wants them as forms say them. */
const asSent = (params: TradeRow): TradeRow =>
  Object.fromEntries(
    Object.entries(params).map(([name, value]) => [name, Array.isArray(value) ? value.join() : value]),
  );

/** Two functions want more than is filled in. */
function withLengths({ actionid }: FormAction, params: TradeRow): TradeRow {
  if (Number(actionid) === 9801042) return { ...params, transfer_count: 0, transfer_data: '' };
  if (Number(actionid) !== 980103) return params;
  const lengths = ['fundid', 'orgid', 'projectid'].map((name) => [`${name}len`, textOf(params[name]).length]);
  return { ...params, ...Object.fromEntries(lengths) };
}

/** What became of a change, for who has asked for it: '' when it was done. */
export function refusalOf({ errcode, errmsg }: Pick<ActionAnswer, 'errcode' | 'errmsg'>): string {
  if (!errcode) return '';
  if (errcode === TIMED_OUT) return '没有收到应答，结果未知：请先查询核对，再决定是否重试';
  return unsentReason(errmsg) || `未能完成，错误码${errcode}`;
}

/** Why a question has no answer, or ''. */
export const questionFault = ({ errcode, errmsg }: Pick<ActionAnswer, 'errcode' | 'errmsg'>): string =>
  errcode === TIMED_OUT ? '查询超时，请重试' : refusalOf({ errcode, errmsg });

/** Keys of the tree at the left, and its branches from the rows that are there. */
export interface TreeBranch {
  readonly key: string;
  readonly title: string;
}

export function branchesOf(
  rows: readonly TradeRow[],
  keyfields: readonly string[],
  titleOf: (row: TradeRow) => string,
): TreeBranch[] {
  const branches = new Map<string, TreeBranch>();
  for (const row of rows) {
    const key = keyfields.map((name) => textOf(row[name])).join(';');
    if (!branches.has(key)) branches.set(key, { key, title: titleOf(row) });
  }
  return [...branches.values()];
}
