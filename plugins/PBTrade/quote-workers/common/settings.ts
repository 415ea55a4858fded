import { QuoteDefaults } from '@ob/quotes';
import { processLog, setLang } from '@ob/trade';

interface Kind {
  default?: unknown;
  /** The value to keep, or nothing when it is refused. */
  read(value: unknown): unknown;
  /** What the log says of a refused value. */
  refusal?: string;
}

const whole = (initial: number, least: number, refusal: string): Kind => ({
  default: initial,
  refusal,
  read(value) {
    const number = Math.floor(Number(value)) || 0;
    return number >= least ? number : undefined;
  },
});
const atLeast = (initial: number, least: number, name: string) =>
  whole(initial, least, `${name} must be greater than ${least}ms.`);
const flag: Kind = { default: true, read: Boolean };
const number: Kind = { read: (value) => (Number.isNaN(Number(value)) ? undefined : Number(value)) };
const text: Kind = {
  read: (value) => (typeof value === 'string' || !Number.isNaN(Number(value)) ? String(value) : undefined),
};

const kinds = {
  connectTimeout: atLeast(QuoteDefaults.TIMEOUT, 1000, 'connectTimeout'),
  hearbeatInterval: atLeast(QuoteDefaults.HEARBEAT_INTERVAL, 3000, 'hearbeatInterval'),
  lostHearbeatCount: whole(QuoteDefaults.LOST_HEARBEAT_COUNT, 1, 'lostHearbeatCount must be greater than 0.'),
  reconnectInterval: atLeast(1000, 1000, 'reconnectInterval'),
  rankQueryInterval: atLeast(3000, 1000, 'rankQueryInterval'),
  ...{ gzipCodeList: flag, dataProcess: flag, dataGetter: flag },
  lang: { default: 'zh-cn', read: String },
  ...{ softwareVer: number, deviceType: number, version: number, hardwareVer: number, systemVer: number },
  ...{ appid: text, authCode: text, uuid: text, reserve: text },
} satisfies Record<string, Kind>;

/** Settings of the quote client. They are read at every use, so a change counts from the next time on. */
export class QuoteSdkConfigStore {
  private readonly typed = new Map<string, unknown>(
    Object.entries<Kind>(kinds).flatMap(([name, kind]) => ('default' in kind ? [[name, kind.default]] : [])),
  );
  /** Settings of others, kept as they are. */
  private readonly free = new Map<string, unknown>();

  set(settings: Readonly<Record<string, unknown>> = {}): void {
    for (const [name, value] of Object.entries(settings)) {
      const kind: Kind | undefined = Object.hasOwn(kinds, name) ? kinds[name as keyof typeof kinds] : undefined;
      const kept = kind ? kind.read(value) : value;
      if (!kind) this.free.set(name, value);
      else if (kept !== undefined) this.typed.set(name, kept);
      else if (kind.refusal) processLog.debug('[sdk:stores:ConfigStore]', kind.refusal);
      if (name === 'lang') setLang(String(value));
    }
  }

  /** 0, false and "" read like a setting that was never made. */
  get(name: string): unknown {
    return this.typed.get(name) || this.free.get(name);
  }

  number(name: keyof typeof kinds): number {
    return Number(this.get(name)) || 0;
  }

  getAll(): Record<string, unknown> {
    return Object.fromEntries(this.typed);
  }
}
