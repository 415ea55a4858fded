import { Constants, isRecord, safeJSONParse, textOf } from '@ob/trade';
import type { DayRecord, ResultLine } from './day-record';
import type { ResultMessage, ResultRows, RowNo } from './file-orders';
import { kindOf, type OrderKind } from './order-kinds';

// Lines of result files. Other programs read them: a value is written as it is, without quotes, so that none may hold what
// begins another value or another line.

export interface ResultText {
  readonly line: string;
  readonly projectid: string;
  readonly isDone: boolean;
  /** The row was sent, and refused. */
  readonly isFailed: boolean;
}

const { foValid, others } = Constants.errlevel;
/** Lower levels of the firm's errors say nothing to those who read the file. */
const LOWEST_LEVEL = 400;

export function resultLines({ columns }: Pick<OrderKind, 'columns'>, { keys, rows }: ResultRows): ResultText[] {
  const places = columns.map((column) => keys.indexOf(column));
  const at = (name: string) => keys.indexOf(name);
  const [result, errlevel, projectid] = [at('result'), at('errlevel'), at('projectid')];
  return rows.map((row) => {
    const values = [...row];
    if (errlevel >= 0) values[result] = levelOf(values[result], values[errlevel]);
    const cells = columns.map((column, index) => {
      const text = textOf(values[places[index] ?? -1]);
      return (column === 'instr_filename' ? nameOf(text) : text).replace(/\r\n|[\r\n,]/g, '，');
    });
    return { line: cells.join(), projectid: textOf(values[projectid]), ...outcomeOf(values[result]) };
  });
}

function outcomeOf(result: unknown): Pick<ResultText, 'isDone' | 'isFailed'> {
  const isDone = textOf(result) === '0';
  return { isDone, isFailed: !isDone && textOf(result) !== String(foValid) };
}

function levelOf(result: unknown, level: unknown): unknown {
  if ([0, foValid, others].some((plain) => textOf(result) === String(plain))) return result;
  return Number(level) >= LOWEST_LEVEL ? level : others;
}

/** The firm gives files back as JSON with more than their names. */
function nameOf(text: string): string {
  if (!text.startsWith('{')) return text;
  const file = safeJSONParse(text);
  return isRecord(file) && file['name'] !== undefined ? textOf(file['name']) : text;
}

export interface ResultPlace {
  readonly folder: string;
  readonly day: string;
  /** Accounts with files of their own. Only the user's: no value of a dropped file may become a part of a path. */
  readonly split: ReadonlySet<string>;
}

/**
 * What is to be written of results for files of one kind: lines for rows that have none yet, by the files that they go to.
 * `place` is that of an order file, by its `kid`.
 */
export function newResultLines(
  record: DayRecord,
  messages: readonly ResultMessage[],
  place: (kid: string) => ResultPlace,
): ResultLine[] {
  const byFile = new Map<string, { type: ResultMessage['type']; nos: RowNo[]; texts: ResultText[] }>();
  for (const { type, kid, nos, resultObj } of messages) {
    const file = byFile.get(kid) ?? { type, nos: [], texts: [] };
    byFile.set(kid, file);
    const texts = resultLines(kindOf(type), resultObj);
    file.texts.push(...texts);
    file.nos.push(...texts.map((_text, at) => nos[at] ?? ''));
  }
  return [...byFile].flatMap(([kid, file]) => linesOf(record, kid, file, place(kid)));
}

function linesOf(
  record: DayRecord,
  kid: string,
  { type, nos, texts }: { type: ResultMessage['type']; nos: RowNo[]; texts: ResultText[] },
  { folder, day, split }: ResultPlace,
): ResultLine[] {
  const files = new Map<string, { nos: RowNo[]; lines: string[]; done: number; failed: number }>();
  for (const at of record.withoutResult(kid, nos)) {
    const { line, projectid, isDone, isFailed } = texts[at] as ResultText;
    const path = `${folder}/result_${type}${split.has(projectid) ? `_${projectid}` : ''}.${day}.csv`;
    const file = files.get(path) ?? { nos: [], lines: [], done: 0, failed: 0 };
    files.set(path, file);
    file.nos.push(nos[at] ?? '');
    file.lines.push(line);
    if (isDone) file.done++;
    if (isFailed) file.failed++;
  }
  return [...files].map(([path, file]) => ({ t: 'result', kid, kind: type, path, ...file }));
}
