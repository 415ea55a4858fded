/*
 * Checks the two trade loggers by what they post to the log thread and read back. A fixed clock,
 * user and run number let paths and times be compared literally. The steps share the static state
 * of the loggers, so their order matters.
 */
import type { TradeRow } from '@ob/trade';
import { expect, test } from 'vitest';
import { installTradeLogs, TradeErrorLogger, TradeFileLogger } from './trade-loggers';

test('a file of orders gets its log once somebody wants it, in the folder of its user', async () => {
  const posted: [string, TradeRow][] = [];
  const now = () => new Date(2026, 0, 5, 9, 30, 1, 7);
  const lines = '{"m":"a"}\n{"m":"b"}\n';
  const readText = async (path: string) => (path.includes('process_') ? lines : Promise.reject(new Error('none')));
  const host = { userDir: '/log/user', userId: () => '7', runNumber: 'r1', now, readText };
  installTradeLogs({ ...host, post: (name, data) => posted.push([name, data]) });

  TradeFileLogger.getFileProcessLogger('process_a').log('unheard');
  expect(posted).toEqual([]);
  TradeFileLogger.enabledWriteProcessLog();
  const logger = TradeFileLogger.getFileProcessLogger('process_a/../b') as TradeFileLogger;
  expect(TradeFileLogger.getFileProcessLogger('process_a/../b')).toBe(logger);
  for (const message of ['', '开始']) logger.processLog(message);
  logger.log('失败', 'error');
  TradeErrorLogger.getLogger('/orders').log('断线');
  // Both slashes and the pair of dots become one underscore apiece, so "/../" turns into three.
  const fpath = '/log/user/7/process_a___b_093001_r1.log';
  expect(posted).toEqual([
    ['WKFoLogInit', { target: 'process_a/../b', fpath, logDir: '/log/user/7' }],
    ['WKFoLog', { target: 'process_a/../b', msg: { t: '09:30:01.007', m: '开始' } }],
    ['WKFoLog', { target: 'process_a/../b', msg: { t: '09:30:01.007', m: '失败', msgType: 'error' } }],
    ['WKNetLog', { target: '/orders/error.log', msg: ' 断线' }],
  ]);
  // Comes last because getLogger() makes a general log and posts another init. The path of that
  // log lacks "process_", so its read is rejected and gives an empty list.
  expect([await logger.getLog(), await TradeFileLogger.getLogger().getLog()]).toEqual([['{"m":"a"}', '{"m":"b"}'], []]);
});
