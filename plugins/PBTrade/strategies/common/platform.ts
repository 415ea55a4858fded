import { isRecord, numberOf, strategyInstanceManageType, type Told, type TradeRow, textOf } from '@ob/trade';

// The platform on which users run strategies of their own, and the codes that it speaks.

/** What is done with files. */
export const fileCommand = { upload: '1', remove: '2', modify: '4' } as const;
/** How far that is. */
export const fileStep = { started: '1', done: '2', failed: '3' } as const;
/** Whose files they are, as the file service has it. */
export const fileOwner = { strategy: 0, instance: 1 } as const;
export type FileOwner = (typeof fileOwner)[keyof typeof fileOwner];

/** What is done with instances, besides what the vocabulary has. */
export const instanceCommand = { ...strategyInstanceManageType, create: '1', run: '2', error: '7' } as const;

/** An instance that is starting has none of the vocabulary's states yet. */
export const STARTING = 0;

/** A file as the platform is told of it. */
export interface FileInfo extends TradeRow {
  file_name: string;
  file_size: number;
  file_md5: string;
  file_local_dir: string;
  file_name_urlencode: string;
  remark: string;
}

/** What the thread for files does: one job each. */
export type FileJob =
  | { readonly do: 'read'; readonly paths: readonly string[]; readonly mayMiss?: boolean }
  /** Only as the platform was told of it. */
  | { readonly do: 'upload'; readonly path: string; readonly url: string; readonly size: number; readonly md5: string }
  | { readonly do: 'download'; readonly path: string; readonly url: string };
/** `percent` comes again and again, one of the others in the end. */
export type FileReport =
  { readonly percent: number } | { readonly files: readonly FileInfo[] } | { readonly fault: string };

export interface FileWork {
  /** What was read of the files. Rejects with a text for the user. */
  readonly done: Promise<readonly FileInfo[]>;
  stop(): void;
}

export interface PlatformHost {
  /** Asks for something. */
  ask(funcid: number, params?: object): Promise<Told>;
  /** Has something done. One without an answer, for which it waits as long as told, may have been done. */
  send(funcid: number, params: object, patience?: number): Promise<Told>;
  work(job: FileJob, onPercent?: (percent: number) => void): FileWork;
  /** Tells the user, who can't go on before he has read it. */
  show(title: string, text: string): void;
}

/** Answers overtake each other. One to a question from before that of the last answer is old. */
export class AnswerOrder {
  private asked = 0;
  private known = 0;

  /** To be called with the question. What it gives is called with the answer, and says whether that is news. */
  next(): () => boolean {
    const turn = ++this.asked;
    return () => {
      if (turn < this.known) return false;
      this.known = turn;
      return true;
    };
  }

  /** Something has changed: whatever was asked for until now is old. */
  begin(): void {
    this.known = this.asked + 1;
  }
}

/** The number of the instance that a push is about: a record, or a row of values. */
export function instanceIn(data: unknown): number {
  const first = Array.isArray(data) ? data[0] : undefined;
  const value = isRecord(first) ? Object.values(first)[0] : Array.isArray(first) ? first[0] : first;
  return numberOf(value) || 0;
}

/** The day and the time of a row: 20270101 and 93005. */
export const momentOf = (date: unknown, time: unknown): string =>
  numberOf(date)
    ? `${textOf(date)} ${textOf(time)
        .padStart(6, '0')
        .replace(/(..)(..)(..)/, '$1:$2:$3')}`
    : '';
