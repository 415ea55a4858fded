/** A table that is read by codes from records: any text may be asked for, and a code that it lacks gives nothing. */
export function byCode<V>(table: Readonly<Record<string, V>>): Readonly<Record<string, V>> {
  return table;
}
