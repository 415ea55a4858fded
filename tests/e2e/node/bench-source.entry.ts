// Sends a page as many batches of rows as it asks for. For measuring ports only.
import { workerHost } from '../../../shell/node/worker';

const { port } = workerHost();
port.onMessage((message) => {
  const { batches, rows } = message as { batches: number; rows: unknown[] };
  for (let sent = 0; sent < batches; sent++) port.postMessage(rows);
});
