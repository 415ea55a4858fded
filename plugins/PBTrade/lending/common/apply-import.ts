/*
 * Turns the rows of a sheet into lending applications, checks them and sends them as one batch.
 * The headers decide between two templates in begin, which must come before rows are built because
 * built reads templateMode. From then on the callbacks in spec carry the rows: build fills in
 * client and date, checks and warnings judge them, ask fetches permissions and rates, and send
 * submits. Rates don't travel with the rows: ask stores them in the hub and complete reads them
 * there, so both must form the same key.
 */
import {
  concurrency,
  type Day,
  PBDicts as F,
  IMPORT_STATE,
  type ImportColumn,
  type ImportDescription,
  type ImportOutcome,
  marketType,
  percentOf,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { makeObservable, observableRef, runInAction } from 'mobx';
import { wholeCode } from '../../imports/common/sheet-words';
import { tipsOf } from '../../imports/common/tips';
import { chunksOf, contentOf, faultOf } from './connector';
import { type Borrowed, importedDemand, isRepeatedTerm, mayBorrowAgain } from './demands';
import { type LendingHub, NOT_OPEN } from './lending-hub';
import type { LendingDays, LendingValidators, RuleResult } from './lending-rules';
import { type LendingService, type LendingSummary, type Reason, summaryOf } from './lending-service';

// Applications from a sheet: of several clients, who stand in its rows, or of one whom the user chooses.

/** all: 客户编号 and 专项融券日 stand in the rows; mini: the user chooses both for all of them. */
export type TemplateMode = 'all' | 'mini';

/**
 * Columns that both templates need. A header is given where the sheet's own title lacks the unit
 * that the label shows: 借入期限 in the sheet, 借入期限(天) on the screen.
 */
const shared: readonly ImportColumn[] = [
  { title: F.FN_DEMAND_CODE, label: '证券代码', width: 72 },
  { title: F.FN_DEMAND_NUM, label: '借入数量', dataType: 'number', width: 80 },
  { title: F.FN_QUERY_DURATIONS, label: '借入期限(天)', header: '借入期限', dataType: 'number', width: 90 },
  { title: F.FN_QUERY_RATES, label: '可接受最高费率(%)', header: '可接受最高费率', dataType: 'number', width: 122 },
];
const client: ImportColumn = { title: F.FN_CLIENT_ID, label: '客户编号', width: 84 };
const day: ImportColumn = { title: F.FN_BEGIN_DATE, label: '专项融券日', width: 84 };
/**
 * May be absent, but only the full template tolerates them: beside the four shared columns they
 * make a simple sheet unrecognised.
 */
const optional: readonly ImportColumn[] = [
  { title: F.FN_LAST_BEGIN_DATE, label: '最迟专项融券日', width: 104 },
  { title: F.FN_LEAST_NUM, label: '可接受最小数量', dataType: 'number', width: 108 },
];
/**
 * Filled by complete from the hub's rates, not read from the sheet.
 */
const HIGHEST = 'heightRate';
const highest: ImportColumn = { title: HIGHEST, label: '公开费率(%)', dataType: 'number', isBuilt: true, width: 88 };
const columns: readonly ImportColumn[] = [
  ...[client, { title: 'fundacct', label: '产品账户', isBuilt: true, width: 150 }, ...shared],
  ...[highest, day, ...optional],
];

const headerOf = ({ header, label }: ImportColumn) => header ?? label;
const templates: Readonly<Record<TemplateMode, readonly ImportColumn[]>> = {
  all: [client, ...shared, day],
  mini: shared,
};

/** Nothing for another table. */
export function checkTempMode(headers: readonly string[]): TemplateMode | undefined {
  // Quotes and white space within a header don't count, and a header that occurs twice counts
  // once.
  const given = new Set(headers.map((header) => header.replace(/["\s]/g, '')));
  const mayMiss = new Set(optional.map(headerOf));
  for (const mode of ['all', 'mini'] as const) {
    const wanted = templates[mode].map(headerOf);
    // A full sheet with 最迟专项融券日 has seven headers; without the optional one six remain, as many as
    // the template wants.
    const own = mode === 'all' ? [...given].filter((header) => !mayMiss.has(header)) : [...given];
    // Equal size and every wanted header present mean the same set, so the order of columns is
    // free, while one unknown column rejects the table.
    if (own.length === wanted.length && wanted.every((header) => given.has(header))) return mode;
  }
  return undefined;
}

export const TEMPLATE = 'Stavel批量券源申请模板';
export const importTips = tipsOf(TEMPLATE, '批量券源申请模板说明', [
  {
    columns: [client, ...shared, day, ...optional].map((column) => ({
      ...column,
      isRequired: !optional.includes(column),
    })),
    fields: {
      [F.FN_CLIENT_ID]: ['字符串', '借入证券的信用账户的客户编号。简约模板没有此列，导入后统一选择。'],
      [F.FN_DEMAND_CODE]: ['字符串', '沪深两市的证券代码。'],
      [F.FN_DEMAND_NUM]: ['整数', '需借入的股数。'],
      [F.FN_QUERY_DURATIONS]: ['整数', '借入的自然日天数，1至182。'],
      [F.FN_QUERY_RATES]: ['浮点数', '年化百分比，最多三位小数，如8.5。'],
      [F.FN_BEGIN_DATE]: ['日期', 'YYYYMMDD。简约模板没有此列，导入后统一选择。'],
      [F.FN_LAST_BEGIN_DATE]: ['日期', 'YYYYMMDD，可不填。'],
      [F.FN_LEAST_NUM]: ['整数', '少于此数量则不借入，可不填。'],
    },
  },
]);

/**
 * The host is also handed whole to mayBorrowAgain, so a member that this class doesn't read
 * itself, such as days, can't be dropped on that ground.
 */
export interface ImportHost {
  readonly service: Pick<
    LendingService,
    'queryLendingRates' | 'queryBorrowerWhiteList' | 'queryOpenDemands' | 'submitLendingDemandBatch' | 'doubtAbout'
  >;
  readonly hub: LendingHub;
  readonly rules: LendingValidators;
  readonly days: Pick<LendingDays, 'today'>;
  agrees(title: string, text: string): Promise<boolean>;
}

/**
 * Holds for each run of concurrency. The client and rate questions run side by side, so the two
 * limits add up.
 */
const AT_ONCE = 10;
const RATE_FAULT = '费率数据获取异常，可能会影响申请，可刷新获取。';

export class LendingBatchImport {
  templateMode: TemplateMode | undefined = undefined;
  /** Of the simple template: for all rows. */
  clientId = '';
  /**
   * Put into rows only in mini mode, like clientId; rows of the full template bring their own.
   */
  beginDate: Day = '';
  rateFault = '';
  readonly spec: ImportDescription;

  constructor(private readonly host: ImportHost) {
    makeObservable(this, {
      ...{ templateMode: observableRef, clientId: observableRef, beginDate: observableRef, rateFault: observableRef },
    });
    const { rules } = host;
    // Each rule serves twice, once among the checks and once among the warnings, so an error and a
    // warning come from the same judgement.
    const sets: readonly ((row: TradeRow) => RuleResult)[] = [
      (row) => rules.validateBorrowQty(row[F.FN_DEMAND_NUM], row),
      (row) => rules.validateDuration(row[F.FN_QUERY_DURATIONS], row),
      (row) => rules.validateMaxAcceptRate(row[F.FN_QUERY_RATES], row),
      (row) =>
        rules.validateSpecialLendingDate(textOf(row[F.FN_BEGIN_DATE]), row, {
          lastBeginDate: textOf(row[F.FN_LAST_BEGIN_DATE]),
        }),
      (row) => rules.validateLatestLendingDate(textOf(row[F.FN_LAST_BEGIN_DATE]), row),
      (row) => rules.validateLeastQty(row[F.FN_LEAST_NUM], row),
    ];
    // A result with isvalid false and disabled true gives its message in told(true) and '' in
    // told(false); a valid one gives '' in both.
    const told = (isError: boolean) =>
      sets.map((check) => (row: TradeRow) => {
        const { isvalid, disabled, message } = check(row);
        return !isvalid && disabled === isError ? message : '';
      });
    this.spec = {
      ...{ name: 'lendingApply', sentTo: '券源申请明细', columns },
      build: (row) => this.built(row),
      checks: [(row) => this.clientFault(row), codeFault, numberFault, ...told(true)],
      warnings: told(false),
      // Until queryRates has stored a record under this key, percentOf gets undefined.
      complete: (row) => ({ [HIGHEST]: percentOf(host.hub.rates.get(keyOf(row))?.['rate']) }),
      ask: (rows) => this.ask(rows),
      send: (rows, heard) => this.send(rows, heard),
    };
  }

  /** What the file is, before its rows take the place of others. Throws when it is another table. */
  begin(headers: readonly string[]): void {
    // Settled before anything changes: a wrong table leaves the mode, the rates and the fault as
    // they were. The chosen client and date stay even when the table is right.
    const mode = checkTempMode(headers);
    if (!mode) throw new Error('导入模板无数据或错误，请确认。');
    // what another sheet was told may be old
    this.host.hub.clearRates();
    runInAction(() => {
      this.templateMode = mode;
      this.rateFault = '';
    });
  }

  reset(beginDate: Day): void {
    runInAction(() => Object.assign(this, { templateMode: undefined, clientId: '', beginDate, rateFault: '' }));
  }

  /**
   * Fields that aren't given keep their value.
   */
  choose(chosen: Partial<Pick<LendingBatchImport, 'clientId' | 'beginDate'>>): void {
    runInAction(() => Object.assign(this, chosen));
  }

  /**
   * custid is compared strictly with text, so a client number that came as a number is converted
   * first.
   */
  private accountOf(clientId: unknown) {
    return this.host.hub.getAssetsList().find(({ custid }) => custid === textOf(clientId));
  }

  private built(row: TradeRow): TradeRow {
    // False unless the mode is mini. Spreading false adds nothing, and the account is then looked
    // up by the row's own client.
    const own = this.templateMode === 'mini' && { [F.FN_CLIENT_ID]: this.clientId, [F.FN_BEGIN_DATE]: this.beginDate };
    const code = wholeCode(row[F.FN_DEMAND_CODE], marketType.sh);
    return { ...own, [F.FN_DEMAND_CODE]: code, fundacct: this.accountOf((own || row)[F.FN_CLIENT_ID])?.label ?? '' };
  }

  private clientFault(row: TradeRow): string {
    const clientId = textOf(row[F.FN_CLIENT_ID]);
    // The remedy differs: in mini mode the user chooses an account, otherwise the sheet lacks the
    // number.
    if (!clientId) return this.templateMode === 'mini' ? '请选择产品账户。' : '请填入客户编号信息。';
    if (!this.accountOf(clientId)) return '您对该客户编号的产品账户无操作权限。';
    return this.host.hub.isRefused(clientId) ? `${NOT_OPEN}。` : '';
  }

  /** Who may borrow, and at what rate. Each client and each rate is asked for once. */
  private async ask(rows: readonly TradeRow[]): Promise<ReadonlyMap<unknown, string>> {
    const clients = [...new Set(rows.map((row) => textOf(row[F.FN_CLIENT_ID])))];
    // Only the first answer is taken; queryRates leaves its results in hub.rates and rateFault.
    const [known] = await Promise.all([this.openOf(clients), this.queryRates(rows)]);
    // Undefined closes nobody, whereas an empty set closes every client.
    const isClosed = (row: TradeRow) => known !== undefined && !known.has(textOf(row[F.FN_CLIENT_ID]));
    return new Map(rows.filter(isClosed).map(({ kid }) => [kid, `${NOT_OPEN}。`]));
  }

  /** Nothing when it isn't told: then the lender decides. */
  private async openOf(clients: readonly string[]): Promise<ReadonlySet<string> | undefined> {
    // 120 clients make three questions, of 50, 50 and 20.
    const answers = await concurrency(
      chunksOf(clients, 50).map((group) => () => this.host.service.queryBorrowerWhiteList({ client: group.join() })),
      AT_ONCE,
    );
    // One failed group voids the whole answer, since its clients would otherwise look as if they
    // had no permission.
    if (answers.some(faultOf)) return undefined;
    return new Set(answers.flatMap(contentOf).map(({ clientId }) => textOf(clientId)));
  }

  private async queryRates(rows: readonly TradeRow[]): Promise<void> {
    const { hub, service } = this.host;
    // One question per client and security, with its durations together: rows of 88 and 600000 for
    // 7, 14 and 14 days ask once for "7,14".
    const questions = new Map<string, { clientId: string; stockCode: string; days: Set<string> }>();
    for (const row of rows) {
      // A rate that didn't come isn't stored, so the next call asks for it again.
      if (hub.rates.has(keyOf(row))) continue;
      const [clientId, stockCode] = [textOf(row[F.FN_CLIENT_ID]), textOf(row[F.FN_DEMAND_CODE])];
      const question = questions.get(`${clientId}-${stockCode}`) ?? { clientId, stockCode, days: new Set() };
      questions.set(`${clientId}-${stockCode}`, question);
      question.days.add(textOf(row[F.FN_QUERY_DURATIONS]));
    }
    let hasFailed = false;
    await concurrency(
      [...questions.values()].map(({ clientId, stockCode, days }) => async () => {
        const result = await service.queryLendingRates({ clientId, stockCode, duration: [...days].join() });
        const told = faultOf(result) ? [] : contentOf(result).filter(({ rate }) => textOf(rate));
        // One rate for two durations counts as a failure, yet the one that came is still kept.
        if (told.length < days.size) hasFailed = true;
        // Must match keyOf, for instance 88-600000-7, or complete won't find the rate.
        for (const record of told) hub.setRates([clientId, stockCode, textOf(record['duration'])].join('-'), record);
      }),
      AT_ONCE,
    );
    // Also takes back an earlier fault once nothing is missing.
    runInAction(() => (this.rateFault = hasFailed ? RATE_FAULT : ''));
  }

  private async send(
    rows: readonly TradeRow[],
    heard?: (outcomes: readonly ImportOutcome[]) => void,
  ): Promise<readonly ImportOutcome[]> {
    // Keeps the order of rows: news and final reasons are matched to their rows by index alone.
    const borrowed = rows.map(borrowedOf);
    // When the user declines, nothing is sent and every row is reported as kept.
    if (!(await this.mayRepeat(borrowed))) {
      return rows.map((row) => ({ row, state: 'kept', reason: '' }));
    }
    const outcome = (row: TradeRow, { state, reason }: { state: ImportOutcome['state']; reason: string }) => ({
      row,
      state,
      reason,
    });
    // Progress is passed on one row at a time; the returned list covers the batch again.
    const { res } = await this.host.service.submitLendingDemandBatch(borrowed.map(importedDemand), (at, news) =>
      heard?.([outcome(rows[at]!, news)]),
    );
    this.host.hub.refreshApplyDetailData.fire();
    return res.data.failReason.map(({ state, failReason }, at) => outcome(rows[at]!, { state, reason: failReason }));
  }

  private mayRepeat(borrowed: readonly Borrowed[]): Promise<boolean> {
    const lineOf = (clientId: unknown, code: unknown) => [clientId, code].map(textOf).join();
    // a sheet has thousands of rows, and the lender too
    const wanted = new Map<string, Borrowed[]>();
    // Grouped by client and security, so isSame compares a record only with the few applications
    // that share both.
    for (const one of borrowed) {
      const line = lineOf(one.clientId, one.demandCode);
      wanted.set(line, [...(wanted.get(line) ?? []), one]);
    }
    // isTwice compares whole applications as text: three rows of which two are equal leave a set
    // of two, and 2 < 3.
    const repetition = {
      clients: [...new Set(borrowed.map(({ clientId }) => clientId))],
      doubt: this.host.service.doubtAbout(borrowed.map(importedDemand)),
      isSheet: true,
      isTwice: new Set(borrowed.map((row) => JSON.stringify(row))).size < borrowed.length,
      isSame: (row: TradeRow) =>
        wanted.get(lineOf(row['clientId'], row['demandCode']))?.some((one) => isRepeatedTerm(row, one)) ?? false,
    };
    return mayBorrowAgain(this.host, repetition, (question) => this.host.agrees('券源申请', question));
  }
}

const keyOf = (row: TradeRow): string =>
  [F.FN_CLIENT_ID, F.FN_DEMAND_CODE, F.FN_QUERY_DURATIONS].map((field) => textOf(row[field])).join('-');

const codeFault = (row: TradeRow): string =>
  /^\d{6}$/.test(textOf(row[F.FN_DEMAND_CODE])) ? '' : '证券代码需为6位数字。';

function numberFault(row: TradeRow): string {
  // Rejects 100.5, -5 and 1e3. An empty quantity passes here and is left to validateBorrowQty.
  if (!/^\d*$/.test(textOf(row[F.FN_DEMAND_NUM]))) return '借入数量需为整数。';
  const rate = textOf(row[F.FN_QUERY_RATES]);
  // Negated as a whole so that text like abc, which becomes NaN, fails too; 99.9 passes and 100
  // doesn't.
  return rate && !(Number(rate) >= 0 && Number(rate) < 100) ? '可接受最高费率需为小于100的百分数。' : '';
}

/**
 * Values become text and keys keep one order, which the comparison by JSON in mayRepeat relies on.
 */
const borrowedOf = (row: TradeRow): Borrowed => ({
  ...{ clientId: textOf(row[F.FN_CLIENT_ID]), demandCode: textOf(row[F.FN_DEMAND_CODE]) },
  ...{ demandNum: textOf(row[F.FN_DEMAND_NUM]), duration: textOf(row[F.FN_QUERY_DURATIONS]) },
  ...{ rate: textOf(row[F.FN_QUERY_RATES]), beginDate: textOf(row[F.FN_BEGIN_DATE]) },
  ...{ lastBeginDate: textOf(row[F.FN_LAST_BEGIN_DATE]), leastNum: textOf(row[F.FN_LEAST_NUM]) },
});

/** What has become of those that were sent. Nothing when none were. */
export function sentSummary(rows: readonly TradeRow[]): LendingSummary | undefined {
  const sent = rows.flatMap((row): Reason[] => {
    const state = textOf(row[IMPORT_STATE]) as Reason['state'];
    // Rows that were kept or have no state yet drop out.
    return ['done', 'refused', 'unknown'].includes(state) ? [{ state, failReason: '' }] : [];
  });
  return sent.length ? summaryOf(sent) : undefined;
}
