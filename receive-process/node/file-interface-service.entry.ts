import { DbReadTradeRecord } from '../../base/backend/node/sqlite/trade-record-reader';
import { textOf } from '../../base/core/common/log/line';
import { installProcessLog } from '../../base/core/common/process-log';
import { FileInterfaceService } from './file-interface';

// the local gateway writes this process's lines into its own log
const tell = (message: object) => void (process.connected && process.send?.(message));
const log = (...args: unknown[]) => tell({ status: '3', logMsg: args.map(textOf).join(' ') });
installProcessLog({ error: log, warn: log, info: log, log, silent: () => {}, debug: () => {} });

const service = new FileInterfaceService((folder) => DbReadTradeRecord.getInstance(folder), tell);
process.on('message', (message) => service.receive(message));
process.on('disconnect', () => process.exit());
