/** Something that is known of a record, in words. */
export interface Fact {
  readonly label: string;
  readonly value: string;
  readonly field?: string;
}
