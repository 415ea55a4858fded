import { action, makeObservable, observable } from 'mobx';
import type { Clock } from '../../core/common/clock';
import type { Disposable } from '../../core/common/lifecycle';
import type { ListSource, OpenSource, Question } from './list';

// Lists of what others change all the time. They are asked for anew every few seconds while somebody sees them, or by hand,
// and then not again at once.

export interface RefreshingSpec {
  readonly clock: Pick<Clock, 'passed' | 'after'>;
  /** Milliseconds from one question to the next. */
  readonly every: number;
  /** From the beginning. */
  readonly isAutomatic?: boolean;
  /** What the user calls it. */
  readonly caption?: string;
}

export class Refreshing {
  isAutomatic: boolean;
  /** Seconds until it can be asked by hand again. */
  left = 0;
  private open: OpenSource | undefined;
  private isSeen = false;
  private askedAt = Number.NEGATIVE_INFINITY;
  private values: Question['values'];
  /** Nobody waits for this answer: what is on show stays until it is there. */
  private isQuiet = false;
  private planned: Disposable | undefined;

  readonly caption: string;

  constructor(private readonly spec: RefreshingSpec) {
    this.isAutomatic = spec.isAutomatic ?? false;
    this.caption = spec.caption ?? '自动刷新';
    makeObservable<this, 'count'>(this, {
      ...{ isAutomatic: observable, left: observable, repeat: action, refresh: action, count: action },
    });
  }

  get isLocked(): boolean {
    return this.left > 0 || this.isAutomatic;
  }

  /** By itself from now on, or not any more. */
  repeat(isAutomatic: boolean): void {
    this.isAutomatic = isAutomatic;
    this.plan();
  }

  /** By hand. */
  refresh(): void {
    if (!this.open || this.isLocked) return;
    this.begin(false);
    this.open.reload?.();
    this.count(Math.ceil(this.spec.every / 1000));
  }

  /** The list's source, which asks again by itself. */
  source(source: ListSource): ListSource {
    return {
      open: (target) => {
        const isStill = () => this.isQuiet && open.isReading === true;
        const open = source.open({
          ...target,
          tell: (...told) => !isStill() && target.tell(...told),
          progress: (state) => !isStill() && target.progress?.(state),
        });
        this.open = open;
        this.isSeen = true;
        return this.following(open);
      },
    };
  }

  private following(open: OpenSource): OpenSource {
    return {
      see: (isSeen) => {
        this.isSeen = isSeen;
        open.see?.(isSeen);
        this.plan();
      },
      reload: () => {
        this.begin(false);
        open.reload?.();
      },
      ask: (question) => {
        const isNew = this.askedAt < 0 || question.values !== this.values;
        this.values = question.values;
        if (isNew) this.begin(false);
        open.ask?.(question);
        if (isNew && question.values) this.count(Math.ceil(this.spec.every / 1000));
      },
      more: () => open.more?.() ?? false,
      all: () => open.all?.(),
      dispose: () => {
        this.planned?.dispose();
        this.open = undefined;
        open.dispose();
      },
    };
  }

  private begin(isQuiet: boolean): void {
    this.isQuiet = isQuiet;
    this.askedAt = this.spec.clock.passed();
    this.plan();
  }

  private plan(): void {
    this.planned?.dispose();
    this.planned = undefined;
    if (!this.isAutomatic || !this.isSeen || !this.open) return;
    const { clock, every } = this.spec;
    const wait = Math.max(0, this.askedAt + every - clock.passed());
    this.planned = clock.after(wait, () => {
      // a firm that is slow would never be heard: the next question takes the place of the one before
      const isFree = !this.open?.isReading;
      this.begin(isFree || this.isQuiet);
      if (isFree) this.open?.reload?.();
    });
  }

  private count(left: number): void {
    this.left = left;
    if (left) this.spec.clock.after(1000, () => this.count(left - 1));
  }
}
