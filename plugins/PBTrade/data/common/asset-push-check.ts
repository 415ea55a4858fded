import { type Clock, type Disposable, PBDicts as F, processLog, type StoreEvent, storeEvent, textOf } from '@ob/trade';

export interface AssetPushCheckHost {
  readonly clock: Clock;
  accounts(): Iterable<{ readonly projectid?: unknown }>;
  /** Whether an account's records are there, and not only its balances: these are pushed by themselves, too. */
  hasCome(projectid: unknown): boolean;
  /** The session's receivers whose records are being loaded again. */
  readonly reloading: Record<string, unknown>;
  load(projects: readonly string[]): unknown;
  emit(event: StoreEvent, projects: readonly string[]): void;
  /** Asking didn't help. Whoever hears it tells when they have come after all. */
  giveUp(projects: readonly string[]): void;
}

const PAUSE = 300_000;
const RELOADS = 3;

/**
 * Looks whether the records of all accounts have come, and asks up to three times for those that are missing. Tells which
 * are, and which have come after all.
 */
export class AssetPushCheck implements Disposable {
  private tries = 1;
  private asked: readonly string[] = [];
  private timer: Disposable | undefined;

  constructor(private readonly host: AssetPushCheckHost) {}

  start(): void {
    processLog.info('[checkAssetPush] start');
    this.timer?.dispose();
    this.timer = this.host.clock.after(PAUSE * this.tries, () => this.check());
  }

  dispose(): void {
    this.timer?.dispose();
  }

  private check(): void {
    const { accounts, hasCome, reloading, load, emit } = this.host;
    const missing = [...accounts()].filter((one) => !hasCome(one.projectid)).map((one) => textOf(one.projectid));
    for (const projectid of this.asked) {
      delete reloading[projectid];
      processLog.info('[checkAssetPush] no longer reloaded', projectid);
    }
    const back = this.asked.filter(hasCome);
    const lost = missing.filter((projectid) => !this.asked.includes(projectid));
    this.asked = missing;
    if (back.length) emit(storeEvent.PIDLoseMsgRecoverChange, back);
    if (lost.length) emit(storeEvent.PIDLoseMsgReloadChange, lost);
    if (!missing.length) return processLog.info('[checkAssetPush] 资产单元对应的流水都已推送完成，检查完成');
    if (this.tries > RELOADS) {
      processLog.error('[checkAssetPush] 触发3次重载后，未推送流水的资产单元', missing, '终止检查');
      this.asked = [];
      return this.host.giveUp(missing);
    }
    processLog.warn('[checkAssetPush]', this.tries, missing);
    this.tries++;
    for (const projectid of missing) {
      reloading[projectid] ??= { [F.FN_MSG_RECVID]: projectid, [F.FN_PROJECTID]: projectid };
    }
    load(missing);
    this.start();
  }
}
