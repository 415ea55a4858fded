/** How a row of panes shares its length: one of them has a size of its own in pixels, or a weight of what is left. */
export interface Pane {
  readonly size: number;
  readonly isFixed: boolean;
  /** So far a fixed pane gives way where it would take more than half. The user's own size stays. */
  readonly least?: number;
}

/** A pane that is dragged can't become smaller, unless it is already. */
const LEAST = 40;

/** Moves the edge behind a pane. `lengths` are what the panes measure now, in pixels. */
export function moveEdge(panes: readonly Pane[], lengths: readonly number[], index: number, distance: number): Pane[] {
  const [one, other] = [panes[index], panes[index + 1]];
  const [length = 0, next = 0] = lengths.slice(index, index + 2);
  if (!one || !other) return [...panes];
  const by = Math.min(Math.max(distance, Math.min(0, LEAST - length)), Math.max(0, next - LEAST));
  const weights = one.size + other.size;
  const share = (length + by) / (length + next || 1);
  return panes.map((pane, at) => {
    if (at === index) {
      if (one.isFixed) return { size: length + by, isFixed: true };
      return other.isFixed ? one : { ...one, size: weights * share };
    }
    if (at !== index + 1 || one.isFixed) return pane;
    return { ...other, size: other.isFixed ? next - by : weights * (1 - share) };
  });
}

/** "200px 1 2" as one fixed pane and two that share the rest one to two. */
export function parsePanes(text: string): Pane[] {
  return text
    .trim()
    .split(/[\s,]+/)
    .filter(Boolean)
    .map((part) => ({ size: Number.parseFloat(part) || 1, isFixed: part.endsWith('px') }));
}

/** The same as tracks of a grid. Between them stand the edges that are dragged. */
export function tracksOf(panes: readonly Pane[], edge: number): string {
  const track = ({ size, isFixed, least }: Pane) =>
    !isFixed ? `minmax(0, ${size}fr)` : least ? `clamp(${least}px, 50%, ${size}px)` : `${size}px`;
  return panes.map(track).join(` ${edge}px `);
}
