// Every program of a soak's terminals begins with this, and each of their worker threads. At SIGUSR2 they clear their
// garbage away, and each thread writes into a file of its own how many bytes it keeps.
const { writeFileSync } = require('node:fs');
const { join } = require('node:path');
const { setFlagsFromString } = require('node:v8');
const { runInNewContext } = require('node:vm');
const { BroadcastChannel, isMainThread, threadId } = require('node:worker_threads');

setFlagsFromString('--expose-gc');
const collect = runInNewContext('gc');
const path = join(process.env.SOAK_KEPT, `${process.pid}-${threadId}`);
const threads = new BroadcastChannel('soak:collect');

function tell() {
  collect();
  const { heapUsed, external } = process.memoryUsage();
  writeFileSync(path, String(heapUsed + external));
}

threads.onmessage = tell;
threads.unref();
if (isMainThread) {
  process.on('SIGUSR2', () => {
    threads.postMessage('');
    tell();
  });
  // who has no file yet doesn't hear the signal, and would end by it
  writeFileSync(path, '');
}
