const paths = {
  close: 'M4 4l8 8M12 4l-8 8',
  minimise: 'M4 8h8',
  down: 'M4.5 6.5L8 10l3.5-3.5',
  more: 'M8 3.5v.2M8 8v.2M8 12.5v.2',
  search: 'M7 2.5a4.5 4.5 0 110 9 4.5 4.5 0 010-9zM10.3 10.3l3.2 3.2',
  filter: 'M2.5 4h11M4.5 8h7M6.5 12h3',
  columns: 'M2.5 3.5h11v9h-11zM6.2 3.5v9M9.8 3.5v9',
  plus: 'M8 3.5v9M3.5 8h9',
  calendar: 'M3 4h10v9H3zM3 7h10M5.5 2.5V5M10.5 2.5V5',
  check: 'M3.5 8.5l3 3 6-7',
  info: 'M8 7.2v4M8 4.8v.2M8 1.8a6.2 6.2 0 110 12.4A6.2 6.2 0 018 1.8z',
  warning: 'M8 6.4v3M8 11.4v.2M8 2.2l6.2 11.2H1.8z',
  error: 'M5.8 5.8l4.4 4.4M10.2 5.8l-4.4 4.4M8 1.8a6.2 6.2 0 110 12.4A6.2 6.2 0 018 1.8z',
  success: 'M5.2 8.2l2 2 3.6-4M8 1.8a6.2 6.2 0 110 12.4A6.2 6.2 0 018 1.8z',
} as const;
export type IconName = keyof typeof paths;

/** Drawn in the colour of the text around it. What it means stands beside it or in the button's name. */
export function Icon({ name, size = 16 }: { name: IconName; size?: number }) {
  return (
    <svg className="tm-icon" viewBox="0 0 16 16" width={size} height={size} aria-hidden="true">
      <path d={paths[name]} />
    </svg>
  );
}
