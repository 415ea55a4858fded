/*
 * Runs one LiveExportThread in a process of its own, so that a test can kill it at will. The task
 * file named by the first argument gives the account and the export settings. Both feeds are
 * joined to the thread before `begin` is called, and the parent hears 'loaded' and 'ready' as each
 * comes about.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { systemClock } from '@ob/trade';
import { DbReadTradeRecord } from '@ob/workers';
import { createRecorder } from '../../../../base/backend/common/push/recorder';
import { DbWriteTradeRecord } from '../../../../base/backend/node/sqlite/trade-record-writer';
import { type FirmTask, openTerminal } from '../../files/node/terminal.testing';
import { feedTopics } from '../common/export-kinds';
import type { LiveExportInit } from '../common/live-exports';
import { LiveExportThread } from './live-export-thread';

// A terminal that does nothing but keep export files, until it is killed.

export interface ExportTask extends FirmTask {
  readonly init: LiveExportInit;
}

const task: ExportTask = JSON.parse(readFileSync(process.argv[2] ?? '', 'utf8'));
/**
 * Tables lie in a folder named by process id, apart from those of a killed run.
 */
const tables = join(task.folder, `${process.pid}`);
const { page, load } = await openTerminal(task, task.init.rows === 'mini' ? 1 : 0, {
  openRecorder: (wire) => (events) =>
    createRecorder({
      ...{ clock: systemClock, readFrame: wire.readFrame, store: new DbWriteTradeRecord(tables) },
      ...events,
    }),
});
const thread = new LiveExportThread({
  ...{ clock: systemClock, now: () => new Date(), push: (_subTopic, data) => console.error(data) },
  readTable: (table) => DbReadTradeRecord.getInstance(tables).eachPage(table),
});
for (const side of ['thread', 'process'] as const) {
  page.backend.openFeed(side, feedTopics(task.init.rows)).onMessage((message) => thread.hear(message));
}
// Not awaited: for live export `begin` answers without the records, and the files wait for them by
// themselves.
void load().then(() => process.send?.('loaded'));
const { status, errmsg } = await thread.begin(task.init);
if (status !== 'start') throw new Error(errmsg);
process.send?.('ready');
for (;;) await wait(1000);
