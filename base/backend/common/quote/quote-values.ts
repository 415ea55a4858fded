import type { QuoteValue } from './quote-record';

// Numbers of the quote servers with the texts that windows show for them.

const languages = {
  'zh-cn': { tt: '万', hm: '亿' },
  'zh-hk': { tt: '萬', hm: '億' },
} as const;

let texts: Readonly<Record<string, string>> = languages['zh-cn'];

/** The text of a key, or the key itself. */
export function Lang(key: string): string {
  return texts[key] ?? key;
}

export function setLang(language: string): void {
  texts = Object.hasOwn(languages, language) ? languages[language as keyof typeof languages] : {};
  for (const forget of caches) forget();
}

const SLOTS = 4096;
const caches: (() => void)[] = [];

/**
 * Most numbers of a quote are those of the one before it, or of another security: making their texts anew would take
 * more time than all the rest. What is given out is shared, so nobody may change it.
 */
function remembered(make: (raw: number, base: number) => QuoteValue): (raw?: number, base?: number) => QuoteValue {
  let known: QuoteValue[][] = [];
  caches.push(() => {
    known = [];
  });
  return (raw = 0, base = 0) => {
    known[base] ??= [];
    const slots = known[base];
    const slot = (raw ^ (raw >> 12)) & (SLOTS - 1);
    const found = slots[slot];
    if (found?.origin === raw) return found;
    const made = make(raw, base);
    slots[slot] = made;
    return made;
  };
}

/** What nothing was paid for has no price. */
const NONE = '--';

export const priceOf = remembered((origin, base) => {
  const value = origin / 10 ** base;
  return { display: origin ? value.toFixed(base) : NONE, value, origin };
});

export const changeOf = remembered((origin, base) => {
  const value = origin / 10 ** base;
  return { display: value.toFixed(base), value, origin };
});

/** Received in hundredths of a per cent; the value is in per cent. */
export const prepRate = remembered((origin) => {
  const value = origin / 100;
  return { display: `${value.toFixed(2)}%`, value, origin };
});

/** How far a price has moved since the day before. */
export const changeText = (last: number, close: number): string =>
  prepRate(Math.round((last / close - 1) * 10_000)).display;

/** Like price to earnings: four decimals are received, two are shown. */
export const timesOf = remembered((origin) => {
  const value = origin / 10_000;
  return { display: origin ? value.toFixed(2) : NONE, value, origin };
});

/** Shares, lots or positions: whole numbers. */
export const volumeOf = remembered((origin) => ({
  display: Math.abs(origin) < 10_000 ? String(origin) : prepAmount(origin).display,
  value: origin,
  origin,
}));

/** Money. Received with as many decimals as prices have. */
export const prepAmount = remembered((origin, base) => {
  const value = origin / 10 ** base;
  return { display: (value < 0 ? '-' : '') + amountText(Math.abs(value)), value, origin };
});

/** A day as yyyyMMdd. */
export const dateOf = remembered((origin) => ({
  display: String(origin).replace(/^(\d{4})(\d\d)(\d\d)$/, '$1-$2-$3'),
  value: origin,
  origin,
}));

const [TEN_THOUSAND, HUNDRED_MILLION] = [1e4, 1e8];

function amountText(size: number): string {
  if (size < TEN_THOUSAND) return size.toFixed(1);
  if (size < 1e6) return (size / TEN_THOUSAND).toFixed(2) + Lang('tt');
  if (size < HUNDRED_MILLION) return (size / TEN_THOUSAND).toFixed(0) + Lang('tt');
  return (size / HUNDRED_MILLION).toFixed(size < 1e9 ? 2 : size < 1e11 ? 1 : 0) + Lang('hm');
}
