/** What a list field offers, by what it is found. */
export interface Findable {
  readonly label: string;
  /** Codes, first letters of its sounds and the like, with blanks between them. */
  readonly keys?: string;
}

/** Those that hold the query: first what it names exactly, then what begins with it, each in the order of the list. */
export function findOptions<T extends Findable>(options: readonly T[], query: string): readonly T[] {
  const text = query.trim().toLowerCase();
  if (!text) return options;
  const ranks = options.map((option) => ({ option, rank: rankOf(option, text) }));
  return ranks
    .filter(({ rank }) => rank < notFound)
    .sort((one, other) => one.rank - other.rank)
    .map(({ option }) => option);
}

/** The one that is meant by what somebody typed and left: it is named exactly, or nothing else is found. */
export function meantOption<T extends Findable>(options: readonly T[], query: string): T | undefined {
  const text = query.trim().toLowerCase();
  const found = text ? findOptions(options, text) : [];
  const exact = found.filter((option) => rankOf(option, text) === 0);
  return exact.length === 1 ? exact[0] : found.length === 1 ? found[0] : undefined;
}

const notFound = 3;

function rankOf({ label, keys = '' }: Findable, text: string): number {
  const names = [label, ...keys.split(/\s+/)].map((name) => name.toLowerCase());
  if (names.includes(text)) return 0;
  if (names.some((name) => name.startsWith(text))) return 1;
  return names.some((name) => name.includes(text)) ? 2 : notFound;
}
