type Dictionary = Record<string, unknown>;

export function getObjectKeysUnsafe<T extends object>(object: T): (keyof T & string)[] {
  return Object.keys(object) as (keyof T & string)[];
}

/** Lists and objects are copied all the way down; functions, dates and the like stay the same ones. */
export function deepClone<T>(value: T): T {
  if (Array.isArray(value)) return value.map((member) => deepClone(member)) as T;
  if (!isPlain(value)) return value;
  return Object.fromEntries(Object.entries(value).map(([key, member]) => [key, deepClone(member)])) as T;
}

/** Adds what the target lacks. A key that both have is merged or replaced, or left alone without `overwrite`. */
export function mixin<T, S>(target: T, source: S, overwrite = true): T & S {
  if (!isObject(target)) return source as T & S;
  const into: Dictionary = target;
  if (isObject(source)) {
    for (const [key, value] of safeEntries(source)) {
      const own = Object.hasOwn(target, key) ? into[key] : undefined;
      if (!(key in target)) into[key] = value;
      else if (!overwrite) continue;
      else if (isObject(own) && isObject(value)) mixin(own, value);
      else into[key] = value;
    }
  }
  return target as T & S;
}

type Accept = (value: unknown) => boolean;

/**
 * Copies the source into the target all the way down. Lists are copied one level deep; dates, maps and the like are
 * taken as they are, and so is an object met a second time, which ends a cycle.
 */
export function simpleAssign<T, S>(target: T, source: S, accept?: Accept, seen = new Set<unknown>()): T & S {
  if (isObject(target) && isObject(source) && !Array.isArray(source) && !(source instanceof RegExp)) {
    const into: Dictionary = target;
    seen.add(source);
    for (const [key, value] of safeEntries(source)) {
      if (accept && !accept(value)) continue;
      const own = Object.hasOwn(target, key) ? into[key] : undefined;
      if (Array.isArray(value)) into[key] = [...value];
      else if (!isPlain(value) || seen.has(value)) into[key] = value;
      else into[key] = simpleAssign(isObject(own) ? own : {}, value, accept, seen);
    }
  }
  return target as T & S;
}

/** `simpleAssign` without the values that are missing or null; without `keepFalsy`, without 0, "" and false too. */
export function assignExceptNil<T, S>(target: T, source: S, keepFalsy = true): T & S {
  return simpleAssign(target, source, (value) => (keepFalsy ? value !== null && value !== undefined : Boolean(value)));
}

export function assign<T>(target: T, ...sources: unknown[]): T {
  for (const source of sources) simpleAssign(target, source);
  return target;
}

function isObject(value: unknown): value is Dictionary {
  return typeof value === 'object' && value !== null;
}

function isPlain(value: unknown): value is Dictionary {
  return isObject(value) && Object.prototype.toString.call(value) === '[object Object]';
}

/** Sources come out of files and messages: a "__proto__" among their keys must not reach the prototype of all objects. */
function safeEntries(source: Dictionary): [string, unknown][] {
  return Object.entries(source).filter(([key]) => key !== '__proto__');
}
