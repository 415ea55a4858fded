/** Codes that a record's code is looked for in. */
export function list(...codes: string[]): readonly string[] {
  return codes;
}
