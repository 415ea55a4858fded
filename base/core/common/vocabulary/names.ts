/** A table of codes that are their own names: `names('buy', 'sell')` is `{ buy: 'buy', sell: 'sell' }`. */
export function names<const K extends string>(...keys: K[]): { readonly [P in K]: P } {
  return Object.fromEntries(keys.map((key) => [key, key])) as { [P in K]: P };
}
