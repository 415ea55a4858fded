import { type AskPage, numberOf, sideOf, type TradeRow } from '@ob/trade';

// The two ways in which the firm's reports go on from page to page. A page that isn't full is the last one: behind a last page
// that happens to be full stands an empty one.

/** So many rows are asked for at a time. */
export const INCREMENT_PAGESIZE = 300;

export interface PagesHost {
  /** The tables of an answer, empty ones too. Throws what the firm says when it refuses. */
  askTables(funcid: number, params: TradeRow): Promise<readonly (readonly TradeRow[])[]>;
}

/**
 * By number. An answer begins with what is to be known of the page, and has nothing else where there are no rows. The firm may
 * give fewer rows at a time than it is asked for, and says so there.
 */
export const numberedPages = (host: PagesHost, funcid: number, params: TradeRow): AskPage<number> =>
  pagesByNumber((page) => host.askTables(funcid, { ...params, ...page }));

/** The same for functions that want the page to be named elsewhere in the question. */
export function pagesByNumber(
  ask: (page: { page_size: number; current_page: number }) => ReturnType<PagesHost['askTables']>,
): AskPage<number> {
  return async (current_page = 1) => {
    const [[record] = [], rows = []] = await ask({ page_size: INCREMENT_PAGESIZE, current_page });
    const { size, total } = pageRecord(record);
    return { rows, total, next: rows.length < size ? undefined : current_page + 1 };
  };
}

/** How many rows a full page has, and how many there are on all pages where the firm says it. */
export function pageRecord(record: TradeRow | undefined): { size: number; total: number | undefined } {
  const [size, total] = [
    numberOf(record?.['page_size']),
    numberOf(record?.['total'] ?? record?.['total_count'] ?? Number.NaN),
  ];
  return {
    size: size > 0 ? Math.min(size, INCREMENT_PAGESIZE) : INCREMENT_PAGESIZE,
    total: Number.isNaN(total) ? undefined : total,
  };
}

/** What only the record of a page has. */
const pageFields = ['current_page', 'page_size', 'total_count'];

/**
 * Some answers begin with what is to be known of all pages, others have an only table with the rows. Where there are none, the
 * record may have come alone: it is no row.
 */
export function pageIn(tables: readonly (readonly TradeRow[])[]) {
  const [first = []] = tables;
  const hasRecord = tables.length > 1 || pageFields.some((field) => first[0]?.[field] !== undefined);
  const rows = (hasRecord ? tables.slice(1).at(-1) : first) ?? [];
  return { rows, ...pageRecord(hasRecord ? first[0] : undefined) };
}

/** By number, with what is asked in `conditions`. */
export function detailPages(host: PagesHost, funcid: number, params: TradeRow, conditions: TradeRow): AskPage<number> {
  return async (current_page = 1) => {
    const asked = { ...params, conditions: { ...conditions, page_size: INCREMENT_PAGESIZE, current_page } };
    const { rows, size, total } = pageIn(await host.askTables(funcid, asked));
    return { rows, total, next: rows.length < size ? undefined : current_page + 1 };
  };
}

/** Of a full page that doesn't say how to go on. */
export const NO_PLACE = '服务器未说明后续记录的位置，可能还有更多记录';

/** By a record behind the rows, which goes back with the next question. An only table has the rows. */
export function recordedPages(host: PagesHost, funcid: number, params: TradeRow): AskPage<TradeRow> {
  return pagesByRecord(params, async (asked) => {
    const [rows = [], ...others] = await host.askTables(funcid, asked);
    return { rows, record: others.at(-1)?.[0] };
  });
}

/** The same of a system that tells its record elsewhere. */
export function pagesByRecord(
  params: TradeRow,
  ask: (asked: TradeRow) => Promise<{ rows: readonly TradeRow[]; record: TradeRow | undefined }>,
): AskPage<TradeRow> {
  return async (before = {}) => {
    const { rows, record: next } = await ask({ ...params, request_num: INCREMENT_PAGESIZE, ...before });
    if (rows.length < INCREMENT_PAGESIZE) return { rows };
    return next ? { rows, next } : { rows, note: NO_PLACE };
  };
}

/** Days before the split are with the query system, the others with the counter, and no question reaches across. */
export function splitPages<Next>(
  days: { readonly begin: string; readonly end: string },
  splitDate: string,
  { before, after }: Readonly<Record<'before' | 'after', () => AskPage<Next>>>,
): AskPage<Next> {
  const side = sideOf(days, splitDate);
  if (side === 'across') return () => Promise.reject(new Error('请选择正确的日期区间'));
  return side === 'after' ? after() : before();
}

/** More than fit on a screen: whoever has fewer can't scroll for others. */
const SCREENFUL = 60;

/** Some of the rows, `enough` at a time. Pages with few of them are no end, and nobody knows how many there are. */
export const only =
  <Next>(isMeant: (row: TradeRow) => boolean, ask: AskPage<Next>, enough = SCREENFUL): AskPage<Next> =>
  async (first) => {
    const rows: TradeRow[] = [];
    for (let next = first; ; ) {
      const page = await ask(next);
      rows.push(...page.rows.filter(isMeant));
      if (rows.length >= enough || page.next === undefined) return { ...page, rows, total: undefined };
      // it would go on for ever
      if (JSON.stringify(page.next) === JSON.stringify(next)) throw new Error('服务器重复返回同一页');
      next = page.next;
    }
  };

/** What speaks against a question is told where its answer would stand. */
export const asking =
  <Next>(question: () => AskPage<Next>): AskPage<Next> =>
  async (next) =>
    question()(next);
