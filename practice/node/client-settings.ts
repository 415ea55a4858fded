/*
 * Keeps small texts for users in one JSON file in the given folder. The file is read once, when
 * the object is made; after that get answers from memory, and save changes memory first and then
 * writes the whole file. Values are texts to this class, and savedSplits is where one of them is
 * parsed.
 */
import { mkdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { TradeRow } from '../../base/core/common/trade/row';
import { writeWholeFile } from '../../base/core/node/files';

/** Under this name stands how the user has his orders split. */
export const SPLITS = 'order-split';

export function savedSplits(settings: ClientSettings, userid: number): TradeRow[] | undefined {
  const saved = settings.get(userid, SPLITS);
  return saved ? (JSON.parse(saved) as TradeRow[]) : undefined;
}

/** Settings that terminals keep at the firm, by user and name. They outlast the servers. */
export class ClientSettings {
  private readonly file: string;
  private readonly values: Record<string, string>;

  constructor(folder: string) {
    mkdirSync(folder, { recursive: true });
    this.file = join(folder, 'client-settings.json');
    this.values = read(this.file);
  }

  get(userid: number, name: string): string | undefined {
    // The user's number stands before the colon, so the same name can be kept for different users.
    return this.values[`${userid}:${name}`];
  }

  save(userid: number, settings: readonly { paramname: string; paramvalue: string }[]): void {
    for (const { paramname, paramvalue } of settings) this.values[`${userid}:${paramname}`] = paramvalue;
    // One write after the loop covers the whole list, however many settings come together.
    writeWholeFile(this.file, JSON.stringify(this.values, null, 1));
  }
}

function read(file: string): Record<string, string> {
  try {
    // An object without a prototype holds saved names and nothing inherited.
    return Object.assign(Object.create(null), JSON.parse(readFileSync(file, 'utf8')));
  } catch (error) {
    // A file that isn't there yet is normal at the first start and isn't reported. After other
    // errors the settings start empty too, and the next save replaces the file.
    if ((error as NodeJS.ErrnoException).code !== 'ENOENT')
      console.error(`${file} can't be read and is begun anew`, error);
    return Object.create(null);
  }
}
