import { mkdirSync, rmSync } from 'node:fs';
import { connect, createServer } from 'node:net';
import { join } from 'node:path';

/**
 * The number of this run among those with the same user data: 1 is the first. The place is taken with a socket, which
 * the system releases however the program ends.
 */
export async function takeInstance(userData: string): Promise<number> {
  mkdirSync(userData, { recursive: true });
  for (let number = 1; ; number++) {
    if (await take(addressOf(userData, number))) return number;
  }
}

function addressOf(userData: string, number: number): string {
  if (process.platform !== 'win32') return join(userData, `instance-${number}`);
  return `\\\\.\\pipe\\ombrel-${Buffer.from(userData).toString('hex').slice(-60)}-${number}`;
}

async function take(address: string): Promise<boolean> {
  if (await listen(address)) return true;
  const isAlive = await new Promise<boolean>((resolve) => {
    const socket = connect(address, () => {
      socket.destroy();
      resolve(true);
    });
    socket.on('error', () => resolve(false));
  });
  if (isAlive) return false;
  rmSync(address, { force: true });
  return listen(address);
}

function listen(address: string): Promise<boolean> {
  return new Promise((resolve) => {
    const server = createServer((socket) => socket.destroy());
    server.on('error', () => resolve(false));
    server.listen(address, () => {
      server.unref();
      resolve(true);
    });
  });
}
