// What is used of the spreadsheet library, so that a tree whose packages are older than its sources can be checked. To be
// deleted when every tree has them: the library's own types say the same.
declare module '@e965/xlsx' {
  export interface CellObject {
    t: string;
    v?: string | number | boolean | Date;
    w?: string;
    z?: string | number;
  }
  export type WorkSheet = Record<string, unknown>;
  export interface WorkBook {
    SheetNames: string[];
    Sheets: Record<string, WorkSheet>;
  }
  export function read(data: Uint8Array | string, options: object): WorkBook;
  export function write(book: WorkBook, options: object): Uint8Array;
  export function set_cptable(tables: unknown): void;
  export const SSF: { is_date(format: string): boolean; format(format: string, value: number): string };
  export const utils: {
    aoa_to_sheet(lines: unknown[][]): WorkSheet;
    book_new(): WorkBook;
    book_append_sheet(book: WorkBook, sheet: WorkSheet, name: string): void;
  };
}
declare module '@e965/xlsx/dist/cpexcel.full.mjs';
