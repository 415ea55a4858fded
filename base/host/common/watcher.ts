import { Emitter } from '../../core/common/lifecycle';

/** Watches the data of one security at a time. Those that do it derive from this and fire `update`. */
export abstract class WatcherBase<T = unknown> {
  protected readonly update = new Emitter<T>();
  readonly onUpdate = this.update.event;
  private running = false;

  /** Without a security it only ends what was watched. */
  set(market: string | undefined, code: string | undefined, ...more: unknown[]): void {
    this.endWatch();
    if (!market || !code) return;
    this.onCreate(market, code, ...more);
    this.running = true;
  }

  endWatch(): void {
    if (!this.running) return;
    this.running = false;
    this.onStop();
  }

  destroy(): void {
    this.endWatch();
    this.update.dispose();
    this.onDestroy();
  }

  protected onCreate(_market: string, _code: string, ..._more: unknown[]): void {}
  protected onStop(): void {}
  protected onDestroy(): void {}
}
