import type { Channel, Ipc } from '../../../../shell/common/types';
import { LOG_CHANNEL } from './entries';
import { type LevelName, LogLevel, levelNumber } from './levels';
import { textOf } from './line';
import { CLogger, type LogHost } from './logger';

/** The logger of a worker thread, named after its program. */
export class WkLogger extends CLogger {
  private readonly channel: Channel;
  private readonly written: number;

  constructor(name: string, host: LogHost & { readonly ipc: Pick<Ipc, 'channel'> }) {
    super(`[WK][${name}]`, host, { level: 'debug' });
    this.channel = host.ipc.channel(LOG_CHANNEL);
    // the console shows all levels; what the log thread would drop anyway is not sent to it
    this.written = levelNumber(host.env['OB_GENERAL_DEBUG']);
    if (Number(host.env['OB_DEV_WK_LOG_PRINT_OFF'])) this.debugMode = false;
  }

  override write(type: LevelName, time: number, args: readonly unknown[]): void {
    if (LogLevel[type] > this.written) return;
    this.channel.postMessage([{ type, time, msg: [`[${this.tag}]`, ...args.map(textOf)] }]);
  }
}
