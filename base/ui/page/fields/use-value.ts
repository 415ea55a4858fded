import { useState } from 'react';

/**
 * The value of a control that its caller may keep or not: with `given` the caller says what is shown, else the control
 * begins with `start` and keeps it itself.
 */
export function useValue<T>(given: T | undefined, start: T): [T, (value: T) => void] {
  const [own, setOwn] = useState(start);
  return [given ?? own, setOwn];
}
