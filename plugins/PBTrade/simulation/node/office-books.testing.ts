/*
 * Flattens what the practice firm keeps into one map, from a place to the text that stands there,
 * and compares two such maps. booksOf walks down from its roots to the plain values and notes with
 * each the record it belongs to and the object that has it, so a test can also write through
 * `owner`. The texts are taken at the moment of the call and don't follow the firm, so differences
 * needs one map from before a change and one from after it.
 */
import { ADMIN_PAGE } from '@ob/trade';
import type { World } from './world.testing';

// All that the back office keeps at the practice firm, value by value, so that whatever a change has changed is known.

export interface Kept {
  /**
   * Made with String, so 1 and '1' are no difference, and null reads "null".
   */
  readonly text: string;
  readonly name: string;
  /** Where the record stands that it belongs to. */
  readonly record: string;
  /** What has it. */
  readonly owner: Record<string, unknown>;
}
/** By their places, as "staff.users.uid=100002.details.phone". */
export type Books = ReadonlyMap<string, Kept>;

/** Other desks that one of these asks, and what changes by itself. */
const foreign = /^(host|books|exchange|clock|random|faults|securities|prices|past|now|tell|content|lastId|last)$/;

type Owner = Record<string, unknown>;
const isObject = (value: unknown): value is Owner => typeof value === 'object' && value !== null;

/** By which records of a list are known, wherever they stand. */
function keyIn(rows: readonly unknown[]): string | undefined {
  const [first] = rows;
  if (!isObject(first) || !rows.every(isObject)) return undefined;
  const names = Object.keys(first).filter((name) => !isObject(first[name]));
  const isKey = (name: string) => new Set(rows.map((row) => row[name])).size === rows.length;
  const isLikely = (name: string) => /(id|no|type)$/.test(name);
  // Rows { name: 'a', uid: 1 } and { name: 'b', uid: 2 } both differ in both fields, and uid wins
  // by its ending, so a row keeps its place when the order changes. With no such field, or in an
  // empty list, rows go by their index.
  return names.filter(isKey).toSorted((one, other) => Number(isLikely(other)) - Number(isLikely(one)))[0];
}

export function booksOf({ firm }: World): Books {
  const { practice } = firm;
  const { staff, screens, workflows, exchange, parameters, organisations, dictionaries, businessTimes } = practice;
  const { marketDays, tradeControls, strategyLimits, etfFees, combinations, accountDesk, baskets } = practice;
  const { tradeTasks, tradeBills, productShares, cronJobs, serviceGroups, securityTasks } = practice;
  const accounts = [...exchange.accounts.values()].map(({ available, project }) => ({ available, ...project }));
  const contacts = screens.rowsOf(ADMIN_PAGE.PRODUCT_CONTACTS);
  const roots = {
    ...{ staff, contacts, workflows, parameters, organisations, dictionaries, businessTimes, marketDays },
    ...{ tradeControls, strategyLimits, etfFees, combinations, accountDesk, baskets, tradeTasks, tradeBills },
    ...{ cronJobs, serviceGroups, securityTasks, advices: exchange.advices },
    ...{ productShares, risk: exchange.risk, accounts },
  };
  const books = new Map<string, Kept>();
  const known = new Set<unknown>();
  const look = (value: unknown, place: string, name: string, record: string, owner: Owner) => {
    // An object is filed where it is met first, which also ends circles. What two roots share
    // therefore stands under the earlier one.
    if (typeof value === 'function' || value === undefined || foreign.test(name) || known.has(value)) return;
    const isList = value instanceof Set && [...value].every((one) => !isObject(one));
    if (!isObject(value) || isList) {
      // Sorted, so that another order of the same choices is no change.
      const text = isList ? [...value].toSorted().join() : String(value);
      books.set(place, { text, name, record: record || place, owner });
      return;
    }
    known.add(value);
    if (value instanceof Map) {
      for (const [key, one] of value) look(one, `${place}.${key}`, String(key), record || `${place}.${key}`, {});
    } else if (Array.isArray(value)) {
      const key = keyIn(value);
      value.forEach((one, at) => {
        const part = `${place}.${key ? `${key}=${one[key]}` : at}`;
        look(one, part, String(at), record || part, value as never);
      });
    } else for (const [key, one] of Object.entries(value)) look(one, `${place}.${key}`, key, record, value);
  };
  // No record yet: the first list row or map entry on the way down becomes it, and what lies
  // deeper keeps that one.
  for (const [name, root] of Object.entries(roots)) look(root, name, name, '', {});
  return books;
}

export interface Difference extends Pick<Kept, 'name' | 'record'> {
  readonly place: string;
  readonly before: string | undefined;
  readonly after: string | undefined;
}

export function differences(before: Books, after: Books): Difference[] {
  return [...new Set([...before.keys(), ...after.keys()])].flatMap((place) => {
    const [one, other] = [before.get(place), after.get(place)];
    // The place comes from one of the two maps, so one of them has it.
    const { name, record } = (one ?? other)!;
    return one?.text === other?.text ? [] : [{ place, name, record, before: one?.text, after: other?.text }];
  });
}
