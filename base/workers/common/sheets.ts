/** One sheet of a file that a user imports. All values are texts, so that no digit or leading zero is lost. */
export interface Sheet {
  name: string;
  /** By the captions of the first line. */
  headers: string[];
  rows: Record<string, string>[];
}

export interface SheetRequest {
  path: string;
  /** Of a text file that doesn't say itself: gbk unless given. */
  encoding?: string | undefined;
  /** Cells that show percents say "4.5%", for people to read; otherwise 0.045, to count with. */
  showsPercents?: boolean | undefined;
}

export type SheetAnswer = { sheets: Sheet[] } | { fault: string };
