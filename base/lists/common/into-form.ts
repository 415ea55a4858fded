import type { ListDescription } from './list';

type Open = NonNullable<ListDescription['open']>;

/**
 * A double click that puts the row into a form, or begins to trade it. One that has just come below the pointer isn't what its
 * user meant, and would be ordered an Enter later.
 */
export const intoForm =
  (take: (row: Parameters<Open>[0]) => void, tell: (text: string) => void): Open =>
  (row, _isKey, isMoved) =>
    isMoved ? tell('列表刚刚变动，所点的行未打开，请再双击一次') : take(row);
