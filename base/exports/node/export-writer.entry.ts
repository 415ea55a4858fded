import { startWorkerThread } from '../../workers/node/runtime';
import type { ExportOrder, FromWriter, ToWriter } from '../common/export-file';
import { FileWriter } from './file-writer';
import { Incoming } from './incoming';

// Writes the files of one export, from the cells that a page sends.

const { port, data } = startWorkerThread();
const answer = (message: FromWriter) => port.postMessage(message);
const writer = new FileWriter(data as ExportOrder);
const incoming = new Incoming(() => answer({ k: 'taken' }));
// cancelled, or the page is gone
port.onClose(() => writer.abandon());
port.onMessage((message) => incoming.add(message as ToWriter));
void writer.write(incoming.files(), (file) => answer({ k: 'settled', file })).finally(() => answer({ k: 'end' }));
