import { Emitter, formatDate, getFileorderKid, type TradeRow, textOf, WK_SUBTOPIC } from '@ob/trade';

// Logs of their own, beside the program's: one file for each file of orders, say, which its user may read.

export interface TradeLogHost {
  /** Post to the log thread, which writes all files. */
  post(subTopic: string, data: TradeRow): void;
  /** The folder of the day's user logs. */
  readonly userDir: string;
  userId(): string;
  /** Tells this run of the program from the others of the day. */
  readonly runNumber: string;
  now(): Date;
  readText(path: string): Promise<string>;
}

export interface LogLine {
  /** The server's time. */
  t: string;
  m: string;
  msgType?: string;
}

let host: TradeLogHost;

/** Once, before anything is logged. */
export function installTradeLogs(given: TradeLogHost): void {
  host = given;
}

export class TradeFileLogger {
  static readonly map = new Map<string, TradeFileLogger>();
  /** True where nothing is written, which is so until somebody wants it. */
  static readonly processLogSwitchMap: Record<string, boolean> = { fileorder: true, condition_order_import: true };

  private readonly added = new Emitter<LogLine>();
  readonly onChange = this.added.event;
  readonly fpath: string;

  private constructor(
    readonly tag: string,
    readonly businessType = '',
  ) {
    const logDir = `${host.userDir}/${host.userId()}`;
    this.fpath = `${logDir}/${nameOf(tag)}_${formatDate('hhmmss', host.now())}_${host.runNumber}.log`;
    host.post(WK_SUBTOPIC.WKFoLogInit, { target: tag, fpath: this.fpath, logDir });
  }

  static getLogger(tag = 'general', businessType?: string): TradeFileLogger {
    let logger = TradeFileLogger.map.get(tag);
    if (!logger) {
      logger = new TradeFileLogger(tag, businessType);
      TradeFileLogger.map.set(tag, logger);
    }
    return logger;
  }

  /** Of a file of orders. Makes no file while nobody wants it. */
  static getFileProcessLogger(fileOrKid: string | TradeRow, businessType = 'fileorder'): ProcessLogger {
    if (TradeFileLogger.processLogSwitchMap[businessType]) return silent;
    const kid = typeof fileOrKid === 'string' ? fileOrKid : (getFileorderKid(fileOrKid) ?? 'general');
    return TradeFileLogger.getLogger(kid, businessType);
  }

  static disabledWriteProcessLog(businessType = 'fileorder'): void {
    TradeFileLogger.processLogSwitchMap[businessType] = true;
  }

  static enabledWriteProcessLog(businessType = 'fileorder'): void {
    TradeFileLogger.processLogSwitchMap[businessType] = false;
  }

  log(message: unknown, msgType = 'general'): void {
    const m = textOf(message);
    if (!m) return;
    const line: LogLine = { t: formatDate('hh:mm:ss.S', host.now()), m, ...(msgType !== 'general' && { msgType }) };
    host.post(WK_SUBTOPIC.WKFoLog, { msg: line, target: this.tag });
    this.added.fire(line);
  }

  processLog(message: unknown, msgType?: string): void {
    if (!TradeFileLogger.processLogSwitchMap[this.businessType]) this.log(message, msgType);
  }

  /** Its lines, none where there is no file. */
  async getLog(): Promise<string[]> {
    const text = await host.readText(this.fpath).catch(() => '');
    return text.split('\n').slice(0, -1);
  }
}

type ProcessLogger = Pick<TradeFileLogger, 'log' | 'processLog' | 'getLog'>;
const silent: ProcessLogger = { log() {}, processLog() {}, getLog: async () => [] };

/** Adds lines to an "error.log" in the folder that it is named by. */
export class TradeErrorLogger {
  static readonly map = new Map<string, TradeErrorLogger>();
  static prefixstr = '';

  private constructor(readonly tag: string) {}

  static getLogger(folder = 'general'): TradeErrorLogger {
    let logger = TradeErrorLogger.map.get(folder);
    if (!logger) {
      logger = new TradeErrorLogger(`${folder}/error.log`);
      TradeErrorLogger.map.set(folder, logger);
    }
    return logger;
  }

  log(message: unknown): void {
    if (textOf(message))
      host.post(WK_SUBTOPIC.WKNetLog, { msg: `${TradeErrorLogger.prefixstr} ${message}`, target: this.tag });
  }
}

/** What a file is called must not lead out of its folder. */
const nameOf = (tag: string) => tag.replace(/[\\/:*?"<>|]|\.\.+/g, '_');
