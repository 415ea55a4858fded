import { useEffect, useState } from 'react';

/** Whether what a page can't do without is there: `load` asks until it is, as `checkFutureInfo` does. */
export function useLoaded(load: () => Promise<unknown>): boolean {
  const [isLoaded, setLoaded] = useState(false);
  useEffect(() => void load().then(() => setLoaded(true)), [load]);
  return isLoaded;
}
