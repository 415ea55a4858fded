import type { Clock, Disposable, LiveRecords } from '@ob/trade';
import { makeObservable, observableRef, runInAction } from 'mobx';
import { type AgreementType, type BusinessDays, contractKinds, isContractOf, isOfKind } from './contracts';

const mature = contractKinds.find(({ id }) => id === 'mature')!;
/** Pushes come in bursts. */
const PAUSE = 200;

/** How many contracts fall due today: it follows them until the user has looked at them. */
export class MatureCount {
  count = 0;
  /** On which its user has looked at them: others fall due on another day. */
  private seenOn = '';
  private planned: Disposable | undefined;

  constructor(
    private readonly type: AgreementType,
    private readonly records: LiveRecords,
    private readonly days: BusinessDays,
    private readonly clock: Pick<Clock, 'after'>,
  ) {
    makeObservable(this, { count: observableRef });
    records.onChange(() => this.plan());
    records.onNote?.(() => this.plan());
    this.countAnew();
  }

  /** From now on the user knows. */
  clearAgreementNum(): void {
    this.seenOn = this.days.today();
    runInAction(() => (this.count = 0));
  }

  private get isSeen(): boolean {
    return this.seenOn === this.days.today();
  }

  private plan(): void {
    if (this.isSeen || this.planned) return;
    this.planned = this.clock.after(PAUSE, () => this.countAnew());
  }

  private countAnew(): void {
    this.planned = undefined;
    if (this.isSeen) return;
    let count = 0;
    for (const row of this.records.all()) {
      if (isContractOf(this.type, row) && isOfKind(mature, row, this.days)) count++;
    }
    runInAction(() => (this.count = count));
  }
}
