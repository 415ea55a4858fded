const paths = {
  quote: 'M2 13l4-5 3 3 6-8M2 16h14',
  trade: 'M3 6h11l-3-3M15 12H4l3 3',
  fast: 'M10 2L4 10h5l-1 6 6-8H9z',
  strategy: 'M3 3h12v12H3zM3 7h12M8 7v8',
  search: 'M8 3a5 5 0 110 10A5 5 0 018 3zM12 12l4 4',
  bars: 'M3 15V8M7 15V4M11 15v-5M15 15V6',
  formula: 'M3 14l4-9 3 6 2-3 3 6M3 3h12',
  fund: 'M9 2v14M13 5H7.5a2.3 2.3 0 000 4.6h3a2.3 2.3 0 010 4.6H5',
  paper: 'M4 2h7l3 3v11H4zM11 2v3h3M6.5 8h5M6.5 11h5',
  lend: 'M3 7h12M3 7l3-3M3 7l3 3M15 12H3M15 12l-3-3M15 12l-3 3',
  box: 'M3 6l6-3 6 3v7l-6 3-6-3zM3 6l6 3 6-3M9 9v7',
  page: 'M3 3h5v5H3zM10 3h5v5h-5zM3 10h5v5H3zM10 10h5v5h-5z',
  skin: 'M9 2.5a6.5 6.5 0 100 13 6.5 6.5 0 000-13zM9 2.5v13M9 6h4.8M9 9h6.5M9 12h4.8',
  scale: 'M3 15l4-11 4 11M4.3 11.5h5.4M11.5 8.5h4M13.5 6.5v4',
  minimise: 'M4 9h10',
  maximise: 'M4.5 4.5h9v9h-9z',
  restore: 'M4 6.5h7.5V14H4zM6.5 6.5V4H14v7.5h-2.5',
  close: 'M4.5 4.5l9 9M13.5 4.5l-9 9',
  bell: 'M5 12V8a4 4 0 018 0v4l1.5 2h-11zM7.5 16h3',
  mail: 'M2.5 4.5h13v9h-13zM2.5 5l6.5 5 6.5-5',
  up: 'M4 11l5-5 5 5',
  down: 'M4 7l5 5 5-5',
  bar: 'M3 3h12v12H3zM7 3v12',
} as const;
export type IconName = keyof typeof paths;

/** Drawn in the colour of the text around it. */
export function Icon({ name, size = 18 }: { name: IconName; size?: number }) {
  return (
    <svg className="tm-icon" viewBox="0 0 18 18" width={size} height={size} aria-hidden="true">
      <path d={paths[name]} />
    </svg>
  );
}

/** By the entry of the plugin bar. */
const entryIcons: Readonly<Record<string, IconName>> = {
  LEVEL2: 'quote',
  StockQuote: 'quote',
  FundResearch: 'fund',
  FundStore: 'fund',
  searchReport: 'paper',
  PBTrade: 'trade',
  T0Trade: 'fast',
  Strategy: 'strategy',
  QXQUANT: 'formula',
  Query: 'search',
  BONDMANAGE: 'lend',
  POSTINVEST: 'bars',
  Operation: 'bars',
  TRADINGBOX: 'box',
};

export function EntryIcon({ id }: { id: string }) {
  return <Icon name={entryIcons[id] ?? 'page'} />;
}
