import {
  avlcheckflag,
  type CameSince,
  type Clock,
  concurrency,
  type LbmAnswer,
  outcomeIn,
  outcomesIn,
  processLog,
  type RowOutcome,
  type TradeRow,
  textOf,
} from '@ob/trade';
import type { InstrOrderRequest } from '../../rules/common/instr-requests';
import { PLACED } from './placed-before';

/** More would wait at the firm until nobody listens for their answers any more. */
const AT_ONCE = 50;
/** Milliseconds for which outcomes are gathered. */
const TOGETHER = 300;

/**
 * One request a row, and one for all rows of a basket, a few dozen at once. Each row gets its outcome, whatever becomes of
 * the others.
 */
export async function sendImported(
  host: {
    readonly clock: Clock;
    send(request: InstrOrderRequest): Promise<readonly LbmAnswer[]>;
    /** What was asked about. A basket of which a part was held back since doesn't go out. */
    readonly asked?: readonly TradeRow[];
    /** Those that are there by now stay, each with its whole basket. */
    readonly cameSince?: CameSince<TradeRow> | undefined;
    /** Some are known before the others. */
    readonly heard?: ((outcomes: readonly RowOutcome[]) => void) | undefined;
  },
  rows: readonly TradeRow[],
  requestOf: (row: TradeRow) => InstrOrderRequest,
): Promise<RowOutcome[]> {
  const came = new Set(host.cameSince?.(rows));
  const groups = new Map<unknown, TradeRow[]>();
  for (const row of rows) {
    if (came.has(row)) continue;
    const key = textOf(row['group_no']) || row;
    const group = groups.get(key) ?? [];
    groups.set(key, group);
    group.push(row);
  }
  const news: RowOutcome[] = [];
  const told = (outcomes: RowOutcome[]) => {
    if (!news.length) host.clock.after(TOGETHER, () => host.heard?.(news.splice(0)));
    news.push(...outcomes);
    return outcomes;
  };
  const { asked = rows } = host;
  const send = async (group: readonly TradeRow[]): Promise<RowOutcome[]> => {
    const name = textOf(group[0]?.['group_no']);
    if (name && asked.filter((row) => textOf(row['group_no']) === name).length > group.length) {
      return group.map((row) => ({ row, state: 'kept', reason: `篮子 ${name} 中有指令未被确认，整篮未下达` }));
    }
    // the firm files an instruction under one account
    const parts = [...new Set(group.map(({ projectid }) => projectid))].map((projectid) =>
      group.filter((row) => row['projectid'] === projectid),
    );
    try {
      const requests = parts.map((part) => together(part.map(requestOf)));
      const answers = (await Promise.all(requests.map((request) => host.send(request)))).map(([answer]) => answer);
      return parts.flatMap((part, at) =>
        answers[at] ? outcomesIn(part, answers[at]) : part.map((row) => outcomeIn(row, undefined)),
      );
    } catch (error) {
      processLog.error('[sendImported] it is unknown whether these rows went out', group, error);
      return group.map((row) => outcomeIn(row, undefined));
    }
  };
  const tasks = [...groups.values()].map((group) => async () => told(await send(group)));
  const sent = await concurrency(tasks, AT_ONCE);
  return [...sent.flat(), ...[...came].map((row): RowOutcome => ({ row, state: 'kept', reason: PLACED }))];
}

/** What is told of all rows is that of the first, but for checks: where some rows want one the firm makes all of them. */
function together(requests: readonly InstrOrderRequest[]): InstrOrderRequest {
  const datas = requests.flatMap((request) => request.datas ?? []);
  const [first] = requests;
  const isSame = requests.every(({ params }) => params?.['avlcheckflag'] === first?.params?.['avlcheckflag']);
  if (isSame) return { ...first, datas };
  return { ...first, datas, params: { ...first?.params, avlcheckflag: avlcheckflag.checkAllEnable } };
}
