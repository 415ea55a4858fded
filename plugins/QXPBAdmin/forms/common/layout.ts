import type { LbminField } from './definitions';

// Where the fields of a form stand: the firm says so, or they follow each other.

const least = 2;
const most = 5;

/** "col-3" has three. */
export function columnsOf(className: string): number {
  const [, count] = /col\S*?-(\d+)/.exec(className) ?? [];
  return count ? Math.min(most, Math.max(least, Number(count))) : least;
}

export interface FieldPlace {
  readonly gridColumn: string;
  readonly gridRow: string;
}

const sides = ['beginrow', 'begincol', 'endrow', 'endcol'] as const;
type Places = Record<(typeof sides)[number], number>;

/** With `columns`, fields without a place get the next one. Places that begin at 0 move by one, and all behind them. */
export function placesOf(fields: readonly LbminField[], columns = 0): FieldPlace[] {
  const places = fields.map((field, index): Places => {
    const given = Object.fromEntries(sides.map((side) => [side, Number(field[side] || 0)])) as Places;
    const isPlaced = sides.some((side) => field[side] !== undefined && field[side] !== '');
    if (isPlaced || !columns) return given;
    return {
      ...given,
      beginrow: Math.ceil((index + 1) / columns),
      begincol: (index + 1) % columns || columns,
    };
  });
  for (const [begin, end] of [
    ['begincol', 'endcol'],
    ['beginrow', 'endrow'],
  ] as const) {
    const first = places.findIndex((place) => place[begin] === 0);
    for (const place of first < 0 ? [] : places.slice(first)) {
      place[begin]++;
      if (place[end] > 0) place[end]++;
    }
  }
  return places.map(({ beginrow, begincol, endrow, endcol }) => ({
    gridColumn: lines(begincol, endcol > begincol ? endcol + (endcol - begincol) : 0),
    gridRow: lines(beginrow, endrow),
  }));
}

const lines = (begin: number, end: number): string => (end > begin ? `${begin} / ${end}` : String(begin));
