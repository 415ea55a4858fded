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
  const ranks: T[][] = [[], [], []];
  for (const option of options) ranks[rankOf(option, text)]?.push(option);
  return ranks.flat();
}

export function isFoundBy(option: Findable, query: string): boolean {
  return rankOf(option, query.trim().toLowerCase()) < notFound;
}

/** The one that is meant by what somebody typed and left: it is named exactly, or nothing else is found. */
export function meantOption<T extends Findable>(options: readonly T[], query: string): T | undefined {
  const text = query.trim().toLowerCase();
  const found = text ? findOptions(options, text) : [];
  const exact = found.filter((option) => rankOf(option, text) === 0);
  return exact.length === 1 ? exact[0] : found.length === 1 ? found[0] : undefined;
}

const notFound = 3;

function rankOf({ label, keys = '' }: Findable, text: string): 0 | 1 | 2 | typeof notFound {
  const [name, others] = [label.toLowerCase(), keys.toLowerCase()];
  // most of a long list is done with here
  if (!name.includes(text) && !others.includes(text)) return notFound;
  if (name === text || ` ${others} `.includes(` ${text} `)) return 0;
  return name.startsWith(text) || ` ${others}`.includes(` ${text}`) ? 1 : 2;
}
