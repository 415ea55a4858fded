/** Drawn on a square of 16. */
const small = {
  close: 'M4 4l8 8M12 4l-8 8',
  minimise: 'M4 8h8',
  down: 'M4.5 6.5L8 10l3.5-3.5',
  left: 'M9.5 4L5.5 8l4 4',
  right: 'M6.5 4l4 4-4 4',
  more: 'M8 3.5v.2M8 8v.2M8 12.5v.2',
  search: 'M7 2.5a4.5 4.5 0 110 9 4.5 4.5 0 010-9zM10.3 10.3l3.2 3.2',
  filter: 'M2.5 4h11M4.5 8h7M6.5 12h3',
  columns: 'M2.5 3.5h11v9h-11zM6.2 3.5v9M9.8 3.5v9',
  plus: 'M8 3.5v9M3.5 8h9',
  edit: 'M3 13l.6-3 7-7 2.4 2.4-7 7zM9 4.6L11.4 7',
  copy: 'M5.5 5.5h8v8h-8zM10.5 5.5v-3h-8v8h3',
  trash: 'M2.5 4.5h11M6 4.5v-2h4v2M4.2 4.5l.5 9h6.6l.5-9M6.8 7v4M9.2 7v4',
  calendar: 'M3 4h10v9H3zM3 7h10M5.5 2.5V5M10.5 2.5V5',
  check: 'M3.5 8.5l3 3 6-7',
  info: 'M8 7.2v4M8 4.8v.2M8 1.8a6.2 6.2 0 110 12.4A6.2 6.2 0 018 1.8z',
  help: 'M6.1 6.4a1.9 1.9 0 113 1.5c-.8.5-1.1.8-1.1 1.6M8 11.4v.2M8 1.8a6.2 6.2 0 110 12.4A6.2 6.2 0 018 1.8z',
  warning: 'M8 6.4v3M8 11.4v.2M8 2.2l6.2 11.2H1.8z',
  error: 'M5.8 5.8l4.4 4.4M10.2 5.8l-4.4 4.4M8 1.8a6.2 6.2 0 110 12.4A6.2 6.2 0 018 1.8z',
  user: 'M8 2.2a2.7 2.7 0 110 5.4 2.7 2.7 0 010-5.4zM2.4 14c.3-3.3 2.5-4.8 5.6-4.8s5.3 1.5 5.6 4.8',
  clock: 'M8 1.8a6.2 6.2 0 110 12.4A6.2 6.2 0 018 1.8zM8 4.6V8l2.4 1.6',
  success: 'M5.2 8.2l2 2 3.6-4M8 1.8a6.2 6.2 0 110 12.4A6.2 6.2 0 018 1.8z',
} as const;
/** For the main window's bars, on a square of 18. */
const large = {
  quote: 'M2 13l4-5 3 3 6-8M2 16h14',
  trade: 'M3 6h11l-3-3M15 12H4l3 3',
  fast: 'M10 2L4 10h5l-1 6 6-8H9z',
  strategy: 'M3 3h12v12H3zM3 7h12M8 7v8',
  bars: 'M3 15V8M7 15V4M11 15v-5M15 15V6',
  formula: 'M3 14l4-9 3 6 2-3 3 6M3 3h12',
  fund: 'M9 2v14M13 5H7.5a2.3 2.3 0 000 4.6h3a2.3 2.3 0 010 4.6H5',
  paper: 'M4 2h7l3 3v11H4zM11 2v3h3M6.5 8h5M6.5 11h5',
  lend: 'M3 7h12M3 7l3-3M3 7l3 3M15 12H3M15 12l-3-3M15 12l-3 3',
  box: 'M3 6l6-3 6 3v7l-6 3-6-3zM3 6l6 3 6-3M9 9v7',
  people: 'M9 3a3 3 0 1 1 0 6 3 3 0 0 1 0-6M3 15.5c.3-3 2.8-4.5 6-4.5s5.7 1.5 6 4.5',
  register: 'M12.5 9.5v6h-9v-13h6M6 7h3M6 10h3M15.5 3l-5 5.5',
  database:
    'M3 4.5c0-2.5 11-2.5 11 0S3 7 3 4.5v8c0 1.2 2 2 4.5 2M14 4.5V8M12 9.5a2.2 2.2 0 1 1 0 4.4 2.2 2.2 0 0 1 0-4.4M13.8 13.5l2 2',
  sliders: 'M3 5h5M12 5h3M10 3v4M3 9h2M9 9h6M7 7v4M3 13h6M13 13h2M11 11v4',
  activity: 'M1.5 9.5h3l2.5-6 4 11 2.5-5h3',
  screen: 'M2.5 3.5h13v8.5h-13zM6 15.5h6M9 12v3.5',
  shield: 'M9 2l6 2.2v4.3c0 4-2.7 6.2-6 7.5-3.3-1.3-6-3.5-6-7.5V4.2zM6.5 9l2 2 3.5-4',
  eye: 'M1.5 9S4 4.5 9 4.5 16.5 9 16.5 9 14 13.5 9 13.5 1.5 9 1.5 9M9 7a2 2 0 1 1 0 4 2 2 0 0 1 0-4',
  upDown: 'M6 15V3L2.5 6.5M12 3v12l3.5-3.5',
  page: 'M3 3h5v5H3zM10 3h5v5h-5zM3 10h5v5H3zM10 10h5v5h-5z',
  skin: 'M9 2.5a6.5 6.5 0 100 13 6.5 6.5 0 000-13zM9 2.5v13M9 6h4.8M9 9h6.5M9 12h4.8',
  scale: 'M3 15l4-11 4 11M4.3 11.5h5.4M11.5 8.5h4M13.5 6.5v4',
  maximise: 'M4.5 4.5h9v9h-9z',
  restore: 'M4 6.5h7.5V14H4zM6.5 6.5V4H14v7.5h-2.5',
  settings:
    'M7.8 3.8L8 2.1L10 2.1L10.2 3.8L11.8 4.5L13.2 3.4L14.6 4.8L13.5 6.2L14.2 7.8L15.9 8L15.9 10L14.2 10.2L13.5 11.8L14.6 13.2L13.2 14.6L11.8 13.5L10.2 14.2L10 15.9L8 15.9L7.8 14.2L6.2 13.5L4.8 14.6L3.4 13.2L4.5 11.8L3.8 10.2L2.1 10L2.1 8L3.8 7.8L4.5 6.2L3.4 4.8L4.8 3.4L6.2 4.5zM9 6.6a2.4 2.4 0 110 4.8 2.4 2.4 0 010-4.8z',
  home: 'M2.5 8.5L9 3l6.5 5.5M4.5 7.5V15h9V7.5M7.5 15v-4h3v4',
  cart: 'M2 3h2.2l1.8 8.5h7.5L15.5 5.5H4.8M7 14.2v.3M12.5 14.2v.3',
  full: 'M3 7V3h4M11 3h4v4M15 11v4h-4M7 15H3v-4',
  lock: 'M4 8h10v7.5H4zM6 8V5.5a3 3 0 016 0V8M9 11v2',
  leave: 'M10 3H4v12h6M8 9h7.5M12.5 6l3 3-3 3',
  bell: 'M5 12V8a4 4 0 018 0v4l1.5 2h-11zM7.5 16h3',
  mail: 'M2.5 4.5h13v9h-13zM2.5 5l6.5 5 6.5-5',
  reload: 'M15 9a6 6 0 11-1.9-4.4M15 2.5v3.3h-3.3',
  up: 'M4 11l5-5 5 5',
  bar: 'M3 3h12v12H3zM7 3v12',
  export: 'M9 11.5V3M5.5 6.5L9 3l3.5 3.5M3 11v4h12v-4',
  download: 'M9 3v8.5M5.5 8L9 11.5 12.5 8M3 11v4h12v-4',
} as const;
/**
 * The keys of both tables together, so an entry added to either is accepted by Icon and isIconName
 * without another change. A name has to stay in one table only: a second drawing under a name of
 * the small table would compile, yet never be reached, as Icon looks there first.
 */
export type IconName = keyof typeof small | keyof typeof large;

/**
 * Narrows a plain string to a name that Icon can draw, for names that the compiler can't check.
 * Icon itself has no fallback: a string that is in neither table would give an svg whose path has
 * no data.
 */
export function isIconName(name: string): name is IconName {
  // Own keys only, as both tables are plain objects with inherited members: 'toString' in small
  // would be true, though it is no drawing. 'bell' fails the first test and passes the second.
  return Object.hasOwn(small, name) || Object.hasOwn(large, name);
}

/** Drawn in the colour of the text around it. What it means stands beside it or in the button's name. */
export function Icon({ name, size }: { name: IconName; size?: number }) {
  // The drawing and its square are chosen together, since coordinates made for 18 can run over the
  // edge of 16. 'check' is in the small table and gives 16, 'bell' isn't and gives 18. The type
  // already limits the name, so a plain "in" is enough; it doesn't narrow the name, hence the
  // casts.
  const [path, square] =
    name in small ? [small[name as keyof typeof small], 16] : [large[name as keyof typeof large], 18];
  // The viewBox keeps the table's square while size sets only width and height, so a drawing is
  // scaled and not cropped: 'check' with size 12 comes out at 12 / 16 = 0.75.
  return (
    <svg
      className="tm-icon"
      viewBox={`0 0 ${square} ${square}`}
      width={size ?? square}
      height={size ?? square}
      aria-hidden="true"
    >
      <path d={path} />
    </svg>
  );
}
