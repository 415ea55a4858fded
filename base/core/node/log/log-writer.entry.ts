import { parentPort } from 'node:worker_threads';
import { systemClock } from '../../common/clock';
import type { WriterMessage } from './log-writer-proxy';
import { RotatingFileWriter } from './rotating-file-writer';

// Writes one log file for a process that must not wait for the disk; runs as a worker thread or as a child process.

const file = new RotatingFileWriter(process.env['OB_WK_LOG_PATH'] ?? 'log-writer.log', systemClock);

async function end(): Promise<void> {
  await file.flush();
  process.exit();
}

function receive(message: WriterMessage): void {
  if (message.topic === 'msg') file.write(message.payload.message);
  else void end();
}

if (parentPort) parentPort.on('message', receive);
else process.on('message', receive).on('disconnect', end);
