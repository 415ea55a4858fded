import { type Clock, sleep } from '../../../base/core/common/clock';

const LONGEST = 20;

/** What thousands of securities have traded takes seconds to add up the first time, so others get their turn between. */
export async function mapCalmly<From, To>(
  clock: Clock,
  items: readonly From[],
  make: (item: From) => To,
): Promise<To[]> {
  const made: To[] = [];
  let since = clock.now();
  for (const item of items) {
    made.push(make(item));
    if (clock.now() - since < LONGEST) continue;
    await sleep(clock, 0);
    since = clock.now();
  }
  return made;
}
