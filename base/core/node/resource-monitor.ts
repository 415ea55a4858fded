import { formatMemForObjectToM } from '../common/format';
import { processLog } from '../common/process-log';

/** Logs what this process uses, next to what it was working on. */
export class ResourceMonitor {
  private last = { cpu: process.cpuUsage(), at: process.hrtime.bigint() };

  constructor() {
    processLog.info('Benchmark init');
  }

  /** The callback gets the memory in whole units of 1048576 bytes. */
  logResourceDetail(data: unknown = {}, callback?: (memory: Record<keyof NodeJS.MemoryUsage, string>) => void): void {
    const memory = process.memoryUsage();
    const memoryUsage = formatMemForObjectToM(memory);
    processLog.info('[Benchmark]', { CPUUsage: `${this.cpuPercent()}%`, memoryUsage, data });
    callback?.(inMegabytes(memory));
  }

  /** The share of one processor since the last call. */
  private cpuPercent(): number {
    const { user, system } = process.cpuUsage(this.last.cpu);
    const at = process.hrtime.bigint();
    const elapsed = Number(at - this.last.at) / 1000;
    this.last = { cpu: process.cpuUsage(), at };
    return Math.round(((user + system) / elapsed) * 100);
  }
}

function inMegabytes(memory: NodeJS.MemoryUsage): Record<keyof NodeJS.MemoryUsage, string> {
  const texts = Object.entries(memory).map(([name, bytes]) => [name, String(Math.round(bytes / 1048576))]);
  return Object.fromEntries(texts);
}
