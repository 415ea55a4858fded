import {
  Children,
  type CSSProperties,
  Fragment,
  isValidElement,
  type KeyboardEvent,
  type ReactElement,
  type ReactNode,
  type RefObject,
  useRef,
  useState,
} from 'react';
import { savedLooks } from '../../common/layout/saved-looks';
import { moveEdge, type Pane, parsePanes, tracksOf } from '../../common/layout/split';
import { followPointer } from '../follow-pointer';
import { classes } from '../kit/classes';

/** Between two panes, where their edge is dragged. */
const EDGE = 4;

export interface GroupProps {
  /** Keeps the sizes under this name. */
  id?: string;
  resizable?: boolean;
  /** Without them it fills its place. */
  width?: number;
  height?: number;
  left?: number;
  top?: number;
  /** As a pane of a column it gives way to the others in a low window, down to this height. */
  minHeight?: number;
  className?: string;
  children?: ReactNode;
}

/** Of a group's children: `width` (in a column of them `height`) fixes the size, `flex` is the weight among the others. */
interface PaneProps {
  width?: number;
  height?: number;
  minHeight?: number;
  flex?: number;
  col?: number;
  row?: number;
}

/** A part of a group, where the part has no component of its own. */
export function View({ className, children }: PaneProps & { className?: string; children?: ReactNode }) {
  return <div className={classes('tm-view', className)}>{children}</div>;
}

/** Panes side by side. */
export function HGROUP(props: GroupProps) {
  return <Group {...props} isRow />;
}

/** Panes one below the other. */
export function VGROUP(props: GroupProps) {
  return <Group {...props} isRow={false} />;
}

function Group({ id, resizable = true, isRow, className, children, ...box }: GroupProps & { isRow: boolean }) {
  const parts = partsOf(children);
  const sizes = parts.map(({ props }): Pane => {
    const fixed = isRow ? props.width : props.height;
    if (fixed === undefined) return { size: props.flex ?? 1, isFixed: false };
    return { size: fixed, isFixed: true, ...(!isRow && props.minHeight && { least: props.minHeight }) };
  });
  const place = useRef<HTMLDivElement>(null);
  const panes = usePanes(place, sizes, isRow, id);
  const tracks = tracksOf(panes.current, EDGE);
  return (
    <div
      ref={place}
      className={classes('tm-group', className)}
      style={{ ...styleOf(box), [isRow ? 'gridTemplateColumns' : 'gridTemplateRows']: tracks }}
    >
      {parts.map((part, index) => (
        <Fragment key={part.key}>
          {index > 0 && <Gutter panes={panes} index={index - 1} isRow={isRow} isFixed={!resizable} />}
          <div className="pane">{part}</div>
        </Fragment>
      ))}
    </div>
  );
}

export interface LayoutGridProps extends GroupProps {
  /** Like "200px 1 2": a fixed column, and two that share the rest one to two. */
  colsize?: string;
  rowsize?: string;
  /** How many of equal size, without those. */
  cols?: number;
  rows?: number;
}

/** Panes in columns and rows; each child says in which it stands. */
export function LayoutGrid(props: LayoutGridProps) {
  const { id, resizable = true, colsize, rowsize, cols = 1, rows = 1, className, children, ...box } = props;
  const place = useRef<HTMLDivElement>(null);
  const columns = usePanes(place, parsePanes(colsize ?? '1 '.repeat(cols)), true, id && `${id}:cols`);
  const lines = usePanes(place, parsePanes(rowsize ?? '1 '.repeat(rows)), false, id && `${id}:rows`);
  const style = {
    ...styleOf(box),
    gridTemplateColumns: tracksOf(columns.current, EDGE),
    gridTemplateRows: tracksOf(lines.current, EDGE),
  };
  const edges = [columns, lines].flatMap((panes, direction) =>
    panes.current.slice(1).map((_pane, index) => ({ panes, index, isRow: direction === 0 })),
  );
  return (
    <div ref={place} className={classes('tm-group', 'Grid', className)} style={style}>
      {partsOf(children).map((part) => (
        <div
          key={part.key}
          className="pane"
          style={{ gridColumn: 2 * Number(part.props.col ?? 0) + 1, gridRow: 2 * Number(part.props.row ?? 0) + 1 }}
        >
          {part}
        </div>
      ))}
      {edges.map(({ panes, index, isRow }) => (
        <Gutter
          key={`${isRow} ${index}`}
          {...{ panes, index, isRow }}
          isFixed={!resizable}
          style={
            isRow ? { gridColumn: 2 * index + 2, gridRow: '1 / -1' } : { gridRow: 2 * index + 2, gridColumn: '1 / -1' }
          }
        />
      ))}
    </div>
  );
}

interface Panes {
  readonly current: readonly Pane[];
  /** Moves the edge behind a pane, from where it is now; nothing is kept before `save`. */
  begin(index: number): (distance: number) => void;
  save(): void;
}

function usePanes(place: RefObject<HTMLElement | null>, given: Pane[], isRow: boolean, id = ''): Panes {
  const key = `Panes:${id}`;
  const [moved, setMoved] = useState(() => (id ? readPanes(savedLooks.get(key)) : undefined));
  // what was kept for other panes says nothing about these
  const current = moved?.length === given.length ? moved : given;
  const last = useRef(current);
  last.current = current;
  return {
    current,
    begin(index) {
      const style = getComputedStyle(place.current!);
      const tracks = (isRow ? style.gridTemplateColumns : style.gridTemplateRows).split(' ').map(Number.parseFloat);
      const lengths = tracks.filter((_track, at) => at % 2 === 0);
      return (distance) => {
        last.current = moveEdge(current, lengths, index, distance);
        setMoved([...last.current]);
      };
    },
    save() {
      if (id) savedLooks.set(key, last.current);
    },
  };
}

interface GutterProps {
  panes: Panes;
  index: number;
  isRow: boolean;
  isFixed: boolean;
  style?: CSSProperties;
}

/** Dragged, or moved with the arrow keys. */
function Gutter({ panes, index, isRow, isFixed, style }: GutterProps) {
  function press(event: KeyboardEvent): void {
    const step = { [isRow ? 'ArrowLeft' : 'ArrowUp']: -10, [isRow ? 'ArrowRight' : 'ArrowDown']: 10 }[event.key];
    if (!step) return;
    event.preventDefault();
    panes.begin(index)(step);
    panes.save();
  }
  if (isFixed) return <span className="tm-gutter" style={style} />;
  return (
    <span
      className={classes('tm-gutter', isRow ? 'columns' : 'rows')}
      style={style}
      role="separator"
      aria-orientation={isRow ? 'vertical' : 'horizontal'}
      tabIndex={0}
      onKeyDown={press}
      onPointerDown={(event) => {
        const move = panes.begin(index);
        followPointer(event, { move: (x, y) => move(isRow ? x : y), end: panes.save });
      }}
    />
  );
}

function partsOf(children: ReactNode): ReactElement<PaneProps>[] {
  return Children.toArray(children).filter((child) => isValidElement<PaneProps>(child));
}

function styleOf({ width, height, left, top }: GroupProps): CSSProperties {
  return width && height ? { position: 'absolute', width, height, left, top } : {};
}

function readPanes(kept: unknown): Pane[] | undefined {
  const isPane = (pane: unknown): pane is Pane => Number(Object(pane).size) > 0;
  return Array.isArray(kept) && kept.every(isPane) ? kept : undefined;
}
