import type { ListDescription } from '@ob/trade';

type Open = NonNullable<ListDescription['open']>;

/**
 * A double click that puts the row into a form. One that has just come below the pointer isn't what its user meant, and would
 * be ordered an Enter later.
 */
export const intoForm =
  (take: (row: Parameters<Open>[0]) => void, tell: (text: string) => void): Open =>
  (row, _isKey, isMoved) =>
    isMoved ? tell('列表刚刚变动，未带入表单，请再双击一次') : take(row);
