import { mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { ManualClock, RECORDS_STORED, type TradeRow } from '@ob/trade';
import { decode } from '../../files/node/file-text';
import { headingOf } from '../common/export-columns';
import type { ExportConfig, LiveExportInit } from '../common/live-exports';
import type { OpenCsv } from './csv-file';
import { LiveExportThread } from './live-export-thread';

export const DAY = '20270104';

/** A folder that other systems read, a firm's local tables, and threads that end one after the other. */
export class ExportFolder {
  readonly path = mkdtempSync(join(tmpdir(), 'exports-'));
  readonly clock = new ManualClock(new Date(2027, 0, 4, 10).getTime());
  readonly tables: Record<string, TradeRow[]> = {};
  readonly told: string[] = [];
  private mid = 0;
  openFile: OpenCsv | undefined;
  /** By how much the firm's clock is behind. */
  behind = 0;
  private readonly threads: LiveExportThread[] = [];
  thread = this.newThread();

  init(config: Partial<ExportConfig> = {}, more: Partial<LiveExportInit> = {}): LiveExportInit {
    return {
      exportStore: { exportTime: { realTime: { isCheck: true }, after: { isCheck: false, time: 1000 } } },
      exportConfig: { filePath: this.path, exportInterval: '', handle: 'start', ...config },
      exportUserConfig: { 1: { orderFlag: true }, 2: { orderFlag: true } },
      ...{ pbtradesettingctrl: { can_setting_export_realtime: true }, rows: 'mini', ipoInfo: [] },
      asset: [
        { fundid: 1, projectid: 1001, busiflag: '0' },
        { fundid: 1, projectid: 1002, busiflag: '0' },
        { fundid: 2, projectid: 2001, busiflag: '0' },
        { fundid: 3, projectid: 3001, busiflag: '0' },
      ],
      fileConfig: { exportFileMode: 'merge', exportFileCode: 'utf8' },
      ...{ secuidDatasAll: [], projectMarketMap: {}, ...more },
    };
  }

  /** The last one is gone without a word, as killed ones are: only the system takes its locks back. */
  newThread(): LiveExportThread {
    this.thread?.['claims'].dispose();
    this.thread = this.another();
    return this.thread;
  }

  /** Of another terminal. */
  another(told = this.told): LiveExportThread {
    const thread = new LiveExportThread({
      clock: this.clock,
      now: () => new Date(this.clock.now() - this.behind),
      push: (_subTopic, data) => told.push((data as { errmsg: string }).errmsg),
      readTable: (table) => this.read(table),
      openFile: (path, mode) =>
        this.openFile ? this.openFile(path, mode) : import('node:fs/promises').then(({ open }) => open(path, mode)),
    });
    this.threads.push(thread);
    thread.hear({ type: RECORDS_STORED });
    return thread;
  }

  private held = Promise.resolve();

  /** Who reads the tables waits until this is called. */
  holdTables(): () => void {
    let release = () => {};
    this.held = new Promise((resolve) => {
      release = resolve;
    });
    return release;
  }

  private async *read(table: string) {
    await this.held;
    yield this.tables[table] ?? [];
  }

  push(topic: string, ...data: TradeRow[]): void {
    this.thread.hear({ buffer: [{ type: 'FINAL', payload: { topic, data, mid: ++this.mid } }] });
  }

  async pass(ms = 100): Promise<void> {
    for (let left = ms; left > 0; left -= 100) {
      this.clock.advance(Math.min(100, left));
      await this.written();
    }
    await this.written();
  }

  /** However slow the disk is. */
  private async written(): Promise<void> {
    await wait(0);
    for (const thread of this.threads) await Promise.all([...thread['disk'].values()].map((file) => file['turn']));
    await wait(0);
  }

  /** Without its heading, which has to be there once. Only the first cells of a row are given. */
  rows(name: string, cells = 1): string[] {
    const [heading, ...rows] = this.text(name).split('\n');
    const kind = name.split(/[_.]/)[0] as 'order';
    if (heading !== headingOf(kind)) throw new Error(`${name} begins with ${heading}`);
    return rows.filter(Boolean).map((row) =>
      row
        .split(',')
        .slice(-2, -2 + cells)
        .join(),
    );
  }

  text(name: string): string {
    return decode(readFileSync(join(this.path, name)), 'utf8');
  }

  /** Those that begin with a dot are nobody's business. */
  get names(): string[] {
    return readdirSync(this.path)
      .filter((name) => !name.startsWith('.'))
      .sort();
  }

  async remove(): Promise<void> {
    await this.thread.close();
    rmSync(this.path, { recursive: true, force: true });
  }
}

export const order = (ordersno: number, more: TradeRow = {}): TradeRow => ({
  ...{ kid: `${ordersno}`, ordersno, projectid: 1001, fundid: 1, orderqty: '100', orderstatus: '2' },
  ...{ ordertime: `09:30:${`${ordersno % 60}`.padStart(2, '0')}`, ...more },
});
