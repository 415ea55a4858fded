import type {
  Level2BookSnapshot,
  Level2Hub,
  Level2Message,
  Level2SubRequest,
  Level2Trade,
  OnLevel2Data,
  OnLevel2Status,
} from '@ob/trade';

interface Subscribed {
  subId: string;
  request: Level2SubRequest;
  onData: OnLevel2Data;
  onStatus?: OnLevel2Status;
}

/** A hub in memory: it says what a test wants to those who have subscribed, from an id on that `hold` may keep back. */
export class TestLevel2Hub implements Level2Hub {
  readonly subscribed = new Map<string, Subscribed>();
  private lastId = 0;
  private lastBook = 0;
  private held: (() => void)[] | undefined;

  async sub(request: Level2SubRequest, onData: OnLevel2Data, onStatus?: OnLevel2Status) {
    if (this.held) await new Promise<void>((resolve) => this.held?.push(resolve));
    const subId = `test_${++this.lastId}`;
    this.subscribed.set(subId, { subId, request, onData, onStatus });
    return { subId, type: request.sourceType || 'ama' };
  }

  unsub(which: string | OnLevel2Data): boolean {
    const found = [...this.subscribed.values()].find(({ subId, onData }) => subId === which || onData === which);
    return this.subscribed.delete(found?.subId ?? '');
  }

  unSubAll(): void {
    this.subscribed.clear();
  }

  /** Subscriptions wait, as for a login, until the result is called. */
  hold(): () => void {
    this.held = [];
    return () => {
      const waiting = this.held;
      this.held = undefined;
      for (const go of waiting ?? []) go();
    };
  }

  /** Prices in millionths and quantities in hundredths, unless the bases say otherwise. */
  book(code: string, body: Level2BookSnapshot['body'], bases = { priceBase: 1_000_000, numBase: 100 }): void {
    const data = { ...bases, body: { _FERecvTime: { i: ++this.lastBook }, ...body } };
    this.tell(code, { type: 'order', data });
  }

  trades(code: string, data: readonly Level2Trade[]): void {
    this.tell(code, { type: 'tick', data, priceBase: 1_000_000, numBase: 100 });
  }

  /** An `errno` makes what was told before old. */
  status(code: string, errno: number, errmsg = ''): void {
    for (const { onStatus } of this.of(code)) onStatus?.({ errno, errmsg });
  }

  private tell(code: string, message: object): void {
    for (const { subId, request, onData } of this.of(code)) {
      const about = { code, market: request.market, l2Type: request.sourceType || 'ama', msgID: subId };
      onData({ ...about, ...message } as Level2Message);
    }
  }

  private of(code: string): Subscribed[] {
    return [...this.subscribed.values()].filter(({ request }) => request.code === code);
  }
}
