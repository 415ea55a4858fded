import { FileLogger, type FileLoggerOptions, type FileLogHost } from './file-logger';

export type GetLogger = (tag?: string, options?: FileLoggerOptions) => FileLogger;

/** The loggers of the main process: one a tag, each with its own file in the day's folder. */
export function mainLoggers(host: FileLogHost, logToday: string): GetLogger {
  const loggers = new Map<string, FileLogger>();
  const prefix = `[APP_START_SN:${host.env['APP_START_SN'] ?? ''}]`;
  const level = host.env['NOVRA_MAIN_PROCESS_DEBUG'] || host.env['OB_GENERAL_DEBUG'];
  return (tag = 'main_process', options) => {
    const known = loggers.get(tag);
    if (known) return options ? known.updateOptions(options) : known;
    const logger = new FileLogger(tag, host, { logDir: logToday, level, prefix, ...options });
    loggers.set(tag, logger);
    logger.info(prefix);
    return logger;
  };
}
