import { processLog } from './process-log';

type AnyClass = new (...args: never[]) => object;

/** Takes anything, does nothing. */
export function noop(..._args: unknown[]): void {}

/**
 * For the constructor of a class that may have one object only: the first becomes the class's `instance`, a second is
 * refused with an error, or with false when it shall not throw.
 */
export function isSingleInstance(type: AnyClass, instance: object, name = '', throws = true): boolean {
  const owner = type as AnyClass & { instance?: unknown };
  if (owner.instance instanceof type) {
    const message = `[${name || (instance as { name?: string }).name || ''}]仅允许创建单例`;
    if (throws) throw new Error(message);
    processLog.info(message);
    return false;
  }
  owner.instance = instance;
  return true;
}

/**
 * Gives the class a static `getInstance`, and returns a class of which every `new` yields the same object. The two
 * keep an object each: use one of them.
 */
export function singletonify<A extends unknown[], T extends object>(type: new (...args: A) => T) {
  const owner = type as typeof type & { getInstance(...args: A): T };
  let shared: T | undefined;
  owner.getInstance ??= (...args) => {
    shared ??= new type(...args);
    return shared;
  };
  let constructed: T | undefined;
  return new Proxy(owner, {
    construct(target, args) {
      constructed ??= new target(...(args as A));
      return constructed;
    },
  });
}
