import { type Disposable, type EtfEvent, etfEvents, processLog } from '@ob/trade';

/** What the window hears of, by the name under which pages are told. */
export type EtfSource = (tell: (payload?: unknown) => void) => Disposable;

export interface ArbitragePagesHost {
  post(message: { topic: EtfEvent; payload?: unknown }, viewId: number): void;
  readonly sources: Readonly<Partial<Record<EtfEvent, EtfSource>>>;
}

/**
 * The pages of ETF arbitrage that have asked this window for something, and what it keeps running for each. All of it ends
 * with the page; while there is none, nothing is listened to.
 */
export class ArbitragePages implements Disposable {
  private readonly pages = new Map<number, Map<string, Disposable>>();
  private listening: Disposable[] = [];

  constructor(private readonly host: ArbitragePagesHost) {}

  /** It has asked for something, and is told from now on. */
  know(viewId: number): void {
    if (this.pages.has(viewId)) return;
    this.pages.set(viewId, new Map());
    if (this.pages.size > 1) return;
    this.listening = etfEvents.flatMap((event) => {
      const source = this.host.sources[event];
      return source ? [source((payload) => this.tell(event, payload))] : [];
    });
  }

  isThere(viewId: number): boolean {
    return this.pages.has(viewId);
  }

  /** To one page, or to all. */
  tell(topic: EtfEvent, payload?: unknown, viewId?: number): void {
    for (const id of viewId === undefined ? this.pages.keys() : [viewId]) {
      if (this.pages.has(id)) this.host.post({ topic, payload }, id);
    }
  }

  /** Begins what the page wants to go on, unless it does already. */
  hold(viewId: number, name: string, begin: () => Disposable): void {
    const held = this.pages.get(viewId);
    if (held && !held.has(name)) held.set(name, begin());
  }

  drop(viewId: number, name: string): void {
    const held = this.pages.get(viewId);
    held?.get(name)?.dispose();
    held?.delete(name);
  }

  leave(viewId: number): void {
    const held = this.pages.get(viewId);
    if (!held) return;
    for (const name of [...held.keys()]) this.drop(viewId, name);
    this.pages.delete(viewId);
    if (!this.pages.size) this.rest();
    processLog.info('[ETF套利] the page is gone', viewId);
  }

  dispose(): void {
    for (const viewId of [...this.pages.keys()]) this.leave(viewId);
  }

  private rest(): void {
    for (const one of this.listening) one.dispose();
    this.listening = [];
  }
}
