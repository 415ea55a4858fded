import { type Clock, type Disposable, formatDate, processLog, publishedDay, toDisposable } from '@ob/trade';
import type { EtfChannel } from '../../common/etf-channel';

export interface ExchangeRateTipHost {
  readonly clock: Clock;
  readonly channel: Pick<EtfChannel, 'tradeQueryOrSaveClientSetting'>;
  /** The firm's time. */
  now(): Date;
  /** The day of the rate of the Hong Kong dollar that the terminal has: 20260610. */
  rateDay(): string;
  queryRate(): Promise<unknown>;
  /** On other days there is no new rate. */
  isTradeDay(): boolean;
  /** Says that today's is missing. Answers whether the user wants to hear no more of it today. */
  tell(): Promise<boolean>;
}

const KEY = 'etfHKRateTip';
const EVERY = 30_000;
/** Before that nobody has it. */
const DUE = { hours: 9, minutes: 25 };

/** Without the day's rate the values of funds with shares in Hong Kong are wrong. Users are told once for each ETF. */
export class ExchangeRateTip {
  private readonly codeRecord = new Set<string>();
  /** On which users were told. */
  private day = '';
  private showTip: Promise<boolean> | undefined;
  private polling: Disposable | undefined;
  private waiting: Disposable = toDisposable(() => {});
  private isOpen = false;

  constructor(private readonly host: ExchangeRateTipHost) {}

  /** Asks for the rate until today's is there, and once more when it is old: the page may stay open overnight. */
  startPolling(): void {
    if (this.polling) return;
    let isOver = false;
    let next: Disposable | undefined;
    const poll = async () => {
      await this.host.queryRate().catch((error) => processLog.warn('[ETF套利] the exchange rate did not come', error));
      if (!isOver) next = this.host.clock.after(EVERY, this.isUpdated() ? rest : () => void poll());
    };
    const rest = () => {
      const isOld = this.host.isTradeDay() && this.host.rateDay() < publishedDay(this.host.now().getTime());
      if (isOld) void poll();
      else next = this.host.clock.after(EVERY, rest);
    };
    this.polling = toDisposable(() => {
      isOver = true;
      next?.dispose();
    });
    if (this.isUpdated()) rest();
    else void poll();
  }

  stopPolling(): void {
    this.polling?.dispose();
    this.polling = undefined;
    this.waiting.dispose();
  }

  /** For the ETF in front; again when the time has come. */
  async show(code: string): Promise<void> {
    this.waiting.dispose();
    if (this.day !== this.today()) {
      this.day = this.today();
      this.codeRecord.clear();
      this.showTip = undefined;
    }
    if (!code || this.codeRecord.has(code) || this.isUpdated()) return;
    const early = this.untilDue();
    if (early > 0) {
      this.waiting = this.host.clock.after(early, () => void this.show(code));
      return;
    }
    this.showTip ??= this.isWanted();
    if (!(await this.showTip) || this.isOpen || this.codeRecord.has(code)) return;
    this.isOpen = true;
    const isLast = await this.host.tell();
    this.isOpen = false;
    this.codeRecord.add(code);
    if (!isLast) return;
    this.showTip = Promise.resolve(false);
    const config_list = [{ paramname: KEY, paramvalue: this.today() }];
    const { errcode, errmsg } = await this.host.channel.tradeQueryOrSaveClientSetting({ type: 1, config_list });
    if (errcode !== 0) processLog.warn('[ETF套利] the choice not to be reminded was not kept', errcode, errmsg);
  }

  private today(): string {
    return formatDate('yyyyMMdd', this.host.now());
  }

  private isUpdated(): boolean {
    return this.host.rateDay() >= this.today();
  }

  private untilDue(): number {
    const now = this.host.now();
    return new Date(now).setHours(DUE.hours, DUE.minutes, 0, 0) - now.getTime();
  }

  /** Read once a day. */
  private async isWanted(): Promise<boolean> {
    const { data } = await this.host.channel.tradeQueryOrSaveClientSetting({ type: 2, key: KEY });
    return String(data[0]?.['paramvalue'] ?? '') !== this.today();
  }
}
