import {
  type Disposable,
  errorOf,
  FoType,
  fileModeOriValue,
  fileModeType,
  getDatasetValue,
  isRecord,
  type LbmAnswer,
  numberOf,
  OriParamValue,
  processLog,
  safeJSONParse,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { isUnknown } from '../../data/common/requests';
import { type FileRecord, readingOf } from './file-orders';
import { cancelRowOf, shownOf } from './file-requests';
import type { SendingHost } from './file-sending';
import { parseOrderCsv } from './order-csv';
import { codeOf, type FileRow, failed, instrRowOf, type RowResult, succeeded, UNNAMED, unknown } from './row-results';
import { type Tell, UNSENT } from './row-sending';

/** After the last answer the records are looked at, again and again until no answer can come any more. */
const WATCH = 5000;
const LIMIT = 60_000;
/** Of the one growing file. */
const SINGLE_FILE = 30;

/** One text that the firm reads, on its way. It answers in several parts, which it counts (`anscnt`). */
class SentText {
  private readonly rows: ReadonlyMap<string, FileRow>;
  private readonly told = new Set<string>();
  /** The same part may come twice. */
  private readonly parts = new Set<string>();
  private readonly until: number;
  private watching: Disposable | undefined;

  constructor(
    private readonly host: SendingHost,
    private readonly file: FileRecord,
    text: string,
    private readonly tell: Tell,
    private readonly done: () => void,
  ) {
    this.rows = rowsOf(file, text);
    this.until = host.clock.passed() + LIMIT;
    this.watch();
  }

  private get open(): FileRow[] {
    return [...this.rows.values()].filter(({ no }) => !this.told.has(no));
  }

  receive(answer: LbmAnswer): void {
    // the records decide, or what comes later
    if (isUnknown(answer)) return;
    if (!this.watching) return processLog.warn('[doOrder] an answer after the end', this.file.kid, answer);
    const part = JSON.stringify(getDatasetValue(answer, 0));
    const { results, anscnt, isIgnored } = handleFileOrderRes(this.host, this.file, this.rows, answer);
    if (isIgnored || (anscnt && this.parts.has(part))) return;
    this.settle(results);
    if (!anscnt) return this.end();
    this.parts.add(part);
    if (this.parts.size >= anscnt) void this.finish();
    else this.watch();
  }

  private settle(results: readonly RowResult[]): void {
    for (const { row } of results) this.told.add(row.no);
    if (results.length) this.tell(results);
  }

  private watch(): void {
    this.watching?.dispose();
    this.watching = this.host.clock.after(WATCH, () => {
      this.checkMinModeOrderStatus();
      if (!this.open.length) this.end();
      else if (this.host.clock.passed() >= this.until) void this.finish();
      else this.watch();
    });
  }

  /** Gives a result to those that the records show. */
  private checkMinModeOrderStatus(): void {
    const { open } = this;
    const found = open.flatMap((row) => {
      const instr = shownOf(this.host.records, this.file, row);
      return instr ? [succeeded(row, instr)] : [];
    });
    const check =
      this.file.type === FoType.instr
        ? ['[doOrder]', '[checkMinModeOrderStatus.start]', '[报单文件]']
        : ['[doCancel]', '[checkMinModeCancelStatus.start]', '[撤单文件]'];
    processLog.info(...check, this.file.kid, found.length, open.length);
    this.settle(found);
  }

  /** No more answers are expected. What has none, and isn't in complete records, stays unknown. */
  private async finish(): Promise<void> {
    if (this.open.length) {
      await this.host.whenCurrent();
      this.checkMinModeOrderStatus();
      this.settle(this.open.map(unknown));
    }
    this.end();
  }

  private end(): void {
    this.watching?.dispose();
    this.watching = undefined;
    this.done();
  }
}

/** Sends the texts of a file as they are: the firm reads them. Resolves when each row has its result. */
export async function sendTexts(host: SendingHost, file: FileRecord, tell: Tell): Promise<void> {
  const mode = host.mode();
  const ori_paramvalue = OriParamValue.setVal('{}', OriParamValue.Module.FileTrade, {
    instr_filename: { name: file.name, startTime: readingOf(file) },
    fileMode: fileModeOriValue[mode],
  });
  const version = mode === fileModeType.singleFileMode ? { version: SINGLE_FILE } : {};
  const sent = (file.minModeData ?? []).map(
    (file_content) =>
      new Promise<void>((resolve) => {
        const text = new SentText(host, file, file_content, tell, resolve);
        const request = { file_content, ori_paramvalue, ...version };
        host.requests.instrOrderMultiMin(request, file.type === FoType.cancel, (error, answer) =>
          text.receive((error ?? answer)!),
        );
      }),
  );
  await Promise.all(sent);
}

interface TextAnswer {
  readonly results: readonly RowResult[];
  /** In how many parts the text is answered. None: this is the only answer. */
  readonly anscnt: number;
  readonly isIgnored: boolean;
}

/** Results by an answer. An error that doesn't count its parts speaks for the whole text; other answers without a count say nothing. */
export function handleFileOrderRes(
  host: Pick<SendingHost, 'errorName'>,
  file: Pick<FileRecord, 'type'>,
  rows: ReadonlyMap<string, FileRow>,
  answer: LbmAnswer,
): TextAnswer {
  const lines = getDatasetValue(answer, 0).map(withParams);
  const anscnt = numberOf(lines[0]?.['anscnt']) || 0;
  const error = errorOf(answer);
  const code = codeOf(answer, host.errorName);
  if (!anscnt && error) {
    processLog.error('[handleFileOrderRes]该条消息缺失anscnt且为报错信息，结束响应', error.errmsg);
    const remark = `${answer.isUnsent ? UNSENT : ''}${error.errmsg}`;
    return { results: [failed({ no: '', projectid: '' }, remark, code)], anscnt, isIgnored: false };
  }
  if (!anscnt) {
    processLog.warn('[handleFileOrderRes]该条消息缺失anscnt且非报错信息，忽略响应');
    return { results: [], anscnt, isIgnored: true };
  }
  const results = lines.map((line, index): RowResult => {
    const named = file.type === FoType.cancel ? cancelledBy(rows, line) : instrRowOf(line);
    const row = named.no ? named : { ...named, no: `${UNNAMED}${index}` };
    // 0 means that it failed
    return numberOf(line['result']) === 0
      ? failed(row, textOf(line['errmsg']), host.errorName(line['errno']) || code)
      : { ...succeeded(row, line), remark: textOf(line['errmsg']) };
  });
  return { results, anscnt, isIgnored: false };
}

/** What the firm was given with a row, and what it says of it. */
function withParams(line: TradeRow): TradeRow {
  const params = safeJSONParse(textOf(line['ori_paramvalue']));
  const told = isRecord(params) ? params : {};
  const ofFile = isRecord(told['FileTrade']) ? told['FileTrade'] : {};
  return { ...told, ...ofFile, ...line };
}

/** The row of the file that an answer to a cancel is about: it names the instruction. */
function cancelledBy(rows: ReadonlyMap<string, FileRow>, line: TradeRow): FileRow {
  const [projectid, single, group] = ['projectid', 'local_report_no', 'local_group_no'].map((name) =>
    textOf(line[name]),
  );
  for (const row of rows.values()) {
    const { isGroup, local_no } = row as ReturnType<typeof cancelRowOf>;
    if (row.projectid === projectid && local_no === (isGroup ? group : single)) return row;
  }
  return { no: textOf(line['local_cancel_no']), projectid: projectid! };
}

function rowsOf({ type }: FileRecord, text: string): ReadonlyMap<string, FileRow> {
  const rows = parseOrderCsv(text).lines.map(({ row }) =>
    type === FoType.cancel ? cancelRowOf(row) : instrRowOf(row),
  );
  return new Map(rows.flatMap((row) => (row.no ? [[row.no, row]] : [])));
}
