/*
 * Drives a `FileOrderThread` with no window around it. A pushed batch goes to `send`, which marks
 * the file as in process, notes the row numbers in the books and reports results through `tell`.
 * Rows that `begin` hands back are answered from the books, and only once those answers have
 * settled is the parent told `ready`. Any message from the parent then closes the thread and ends
 * the program.
 */
import { appendFileSync, existsSync, readFileSync } from 'node:fs';
import { FoProgressStatus, installProcessLog, systemClock, type TradeRow, textOf, WK_SUBTOPIC } from '@ob/trade';
import type { FileBatch, FileOrderInit, FileRecord, ScanStart } from '../common/file-orders';
import { FileOrderThread } from './file-order-thread';

// A program that reads a folder of orders and sends them, until it is killed. Whatever it sends stands in the firm's books,
// a file with one number a line. It begins as the terminal does: what an earlier run has left is looked up there.

const quiet = () => {};
installProcessLog({ error: console.error, warn: quiet, silent: quiet, info: quiet, log: quiet, debug: quiet });

const { init, scan, books }: { init: FileOrderInit; scan: ScanStart; books: string } = JSON.parse(
  readFileSync(process.argv[2] ?? '', 'utf8'),
);
/**
 * The values of the row in `tell` stand in this order.
 */
const keys = ['instr_filename', 'local_report_no', 'projectid', 'result', 'remark'];
const thread = new FileOrderThread({
  clock: systemClock,
  now: () => new Date(),
  push(subTopic, data) {
    if (subTopic !== WK_SUBTOPIC.WKFileOrder.ReadFiles) return;
    for (const file of (data as FileBatch).instr ?? []) void send(file);
  },
});

async function send({ data, ...file }: FileRecord): Promise<void> {
  if (!data || !('instr' in data)) return;
  // Marked before a row reaches the books. The check at the start relies on this order: a file
  // still at `notExec` has sent nothing.
  const { errmsg } = await thread.monitor({ datas: [{ ...file, progressStatus: FoProgressStatus.process }] });
  if (errmsg) return;
  // Each callback runs up to its first `await` at once, so all numbers of the file are in the
  // books before the first result is told. The random waits then mix the order of the results.
  const results = data.instr.map(async ({ data: row }) => {
    appendFileSync(books, `${row[16]}\n`);
    await new Promise((resolve) => setTimeout(resolve, Math.random() * 5));
    await tell(file, textOf(row[16]), '0');
  });
  await Promise.all(results);
  await thread.monitor({ datas: [{ ...file, progressStatus: FoProgressStatus.complete }] });
}

function tell({ kid, name }: FileRecord, no: string, result: string, remark = ''): Promise<unknown> {
  return thread.writeResult({
    ...{ type: 'instr', kid, nos: [no] },
    resultObj: { keys, rows: [[name, no, '1001', result, remark]] },
  });
}

const { files, errmsg } = await thread.begin(init);
if (errmsg) throw new Error(errmsg);
const sent = new Set(existsSync(books) ? readFileSync(books, 'utf8').split('\n') : []);
const settled = files.flatMap(({ record, rows }) =>
  rows.map((row: TradeRow) => {
    const no = textOf(row['local_report_no']);
    // With 7 and 8 in the books and a file that was in process, row 8 is told '0' and row 9 '999'
    // with a remark.
    const wasSent = record.progressStatus !== FoProgressStatus.notExec && sent.has(no);
    return tell(record, no, wasSent ? '0' : '999', wasSent ? '' : '未发送');
  }),
);
void thread.start(scan, true);
await Promise.all(settled);
process.send?.('ready');
process.on('message', async () => {
  await thread.finish();
  await thread.close();
  process.exit();
});
