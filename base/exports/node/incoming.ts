/*
 * Turns a flat run of pushed messages into nested iterables, files with sheets with rows, which
 * the writer pulls at its own pace. All three levels take from the same queue, so only one may
 * read at a time: a sheet's rows come before its next sheet, and a file's sheets before the next
 * file.
 */
import type { ToWriter } from '../common/export-file';
import type { IncomingFile } from './file-writer';
import type { IncomingSheet } from './workbook';

/** Messages as they are asked for: a page that is told when one is taken is never far ahead of the disk. */
export class Incoming {
  private readonly waiting: ToWriter[] = [];
  private readonly takers: ((message: ToWriter) => void)[] = [];

  constructor(private readonly taken: () => void) {}

  add(message: ToWriter): void {
    // A reader that already waits is served first, so messages and readers never wait at the same
    // time and the order of arrival is kept.
    const taker = this.takers.shift();
    if (taker) this.give(message, taker);
    else this.waiting.push(message);
  }

  /** A file whose rest nobody reads is left out. */
  async *files(): AsyncGenerator<IncomingFile> {
    for (;;) {
      const message = await this.take();
      if (message.k === 'end') return;
      // Skips what is left of a file whose reading broke off, up to the next file.
      if (message.k !== 'file') continue;
      let totalData = 0;
      const count = (rows: number) => {
        totalData += rows;
      };
      // The total is a function because it is still 0 here and grows as each sheet ends.
      yield { name: message.name, sheets: this.sheets(count), totalData: () => totalData };
    }
  }

  private async *sheets(count: (rows: number) => void): AsyncGenerator<IncomingSheet> {
    for (;;) {
      const message = await this.take();
      if (message.k === 'sheet') yield { looks: message.looks, rows: this.rows(count) };
      else if (message.k === 'fileEnd') return;
    }
  }

  private async *rows(count: (rows: number) => void) {
    for (;;) {
      const message = await this.take();
      if (message.k === 'rows') yield message.rows;
      if (message.k !== 'sheetEnd') continue;
      count(message.totalData);
      return;
    }
  }

  private take(): Promise<ToWriter> {
    return new Promise((taker) => {
      const message = this.waiting.shift();
      if (message) this.give(message, taker);
      else this.takers.push(taker);
    });
  }

  private give(message: ToWriter, taker: (message: ToWriter) => void): void {
    taker(message);
    // Only rows are acknowledged, and only once a reader has them, not when they are queued.
    if (message.k === 'rows') this.taken();
  }
}
