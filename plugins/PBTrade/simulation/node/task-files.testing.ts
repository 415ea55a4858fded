/*
 * Writes files that ask for tasks to be created, changed or stopped, and judges at the end whether
 * the firm's conditions agree with the results told for the rows. Each call of drop puts at most
 * one file into the shared folder and records its rows in asked. The function faults reads the
 * result files and compares, task by task, what was asked, what was told and what is there. It
 * needs the records of all drops, so one taskFiles must last for the whole simulation.
 */
import { CoProgressStatus, textOf } from '@ob/trade';
import { UNKNOWN_RESULT } from '../../files/common/row-results';
import { ACCOUNT } from '../../files/node/order-folder.testing';
import { resultsIn } from './order-files.testing';
import type { SharedFolder } from './shared-folder.testing';
import type { World } from './world.testing';

// A program that has tasks created, changed and stopped by files, and what is wrong with them at the end of the day.

/** All wait for this one. */
export const WATCHED = '600010';
const { created, starting, started, running, stoping, unconfirm, done } = CoProgressStatus;
/**
 * The states in which a task may still fire. One that is done has fired and is counted apart.
 */
const alive = new Set<string>([created, starting, started, running, stoping, unconfirm]);

export function taskFiles({ firm, chance, pick, between, tell }: World, folder: SharedFolder) {
  const { conditions, exchange } = firm.practice;
  const { close } = exchange.security({ market: '1', stkcode: WATCHED });
  /** What each row asked for, in the order of their files. */
  const asked: {
    readonly kind: 'new' | 'modify' | 'cancel';
    readonly no: string;
    readonly task: string;
    readonly qty: number;
  }[] = [];
  const tasks: string[] = [];
  // Five percent above the close, so a close of 10 gives 10.50: the condition waits until the
  // price has risen that far.
  const price = (close * 1.05).toFixed(2);
  let files = 0;
  const write = (kind: 'new' | 'modify' | 'cancel') => {
    const fresh = Array.from({ length: pick([1, 4, 20]) }, (_, at) => `T${tasks.length + at + 1}`);
    // Stopped tasks remain in the list, so a later file may well ask to change or stop one that
    // has gone.
    const meant = kind === 'new' ? fresh : tasks.filter(() => chance(25));
    if (!meant.length) return;
    if (kind === 'new') tasks.push(...fresh);
    const lines = meant.map((task) => {
      // The quantity grows with every row and so tells which row a task's state comes from. After
      // four rows the next asks for 500, and if it is a change or a stop, its number is M5. T and
      // M also keep the numbers apart in the one map of results.
      const one = { kind, task, no: kind === 'new' ? task : `M${asked.length + 1}`, qty: (asked.length + 1) * 100 };
      asked.push(one);
      const words = `600000SS,0B,3,A,${one.qty},0,LAST(${WATCHED}SS)>=${price}`;
      return `${ACCOUNT},${task}${kind === 'new' ? '' : `,${one.no}`},${words}`;
    });
    const number = kind === 'new' ? '' : `,local_${kind}_no`;
    const heading = `projectid,local_task_no${number},stk_id,bs_flag,price_mode,price_type,qty,valid_period,condition`;
    const name = `task_${kind}.${String(++files).padStart(6, '0')}.csv`;
    tell(`${name}: ${meant.join()}`);
    folder.bring(name, heading, lines);
  };

  /** By lot, a file of one kind. */
  const drop = () => {
    const what = between(0, 14);
    // While there is no task yet, there is nothing to change or stop, so the file creates some.
    write(what < 5 || !tasks.length ? 'new' : what < 10 ? 'modify' : 'cancel');
  };

  const faults = () => {
    const faults: string[] = [];
    const columns = { task_new: 'local_task_no', task_modify: 'local_modify_no', task_cancel: 'local_cancel_no' };
    const results = resultsIn(folder, columns, faults);
    tell(`${results.size} results of ${asked.length} rows`);
    const kept = conditions.of(new Set([Number(ACCOUNT)]));
    for (const task of tasks) {
      const own = kept.filter(({ local_task_no }) => local_task_no === task);
      const living = own.filter(({ strategy_status }) => alive.has(strategy_status));
      const fired = own.filter(({ strategy_status }) => strategy_status === done);
      const said = asked.filter((one) => one.task === task).map((one) => ({ ...one, told: results.get(one.no) ?? '' }));
      const story = said.map(({ kind, qty, told }) => `${kind} ${qty} ${told}`).join('; ');
      const state = `${task} (${own.map((one) => `${one['qty']} ${one.strategy_status}`)}): ${story}`;
      // A fired one counts as well: one that has fired beside one that still can would trade
      // twice. This check and the next hold even where another row's result is unknown.
      if (living.length + fired.length > 1) faults.push(`there are several of ${state}`);
      if (said.some(({ kind, told }) => kind === 'cancel' && told.startsWith('0')) && living.length + fired.length)
        faults.push(`not stopped: ${state}`);
      // who can't know what has become of a row says so
      if (said.some(({ told }) => told.includes(UNKNOWN_RESULT) || told.includes('请在条件单列表中确认') || !told))
        continue;
      // Rows stand in the order of their files, so the last accepted one decides. If 100 was
      // created, 500 accepted and 900 refused, the task must be there with 500.
      const last = said.findLast(({ kind, told }) => kind !== 'cancel' && told.startsWith('0'));
      const isEnded = said.some(({ kind, told }) => kind === 'cancel' && told.startsWith('0'));
      const [now] = [...living, ...fired];
      if (last && !isEnded && textOf(now?.['qty']) !== String(last.qty)) faults.push(`not as told: ${state}`);
      // With no accepted row, nothing of the task may be alive or have fired.
      if (!last && now) faults.push(`told as failed, and there: ${state}`);
    }
    return faults;
  };
  return { drop, faults };
}
