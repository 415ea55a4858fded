import { makeObservable, observableRef, runInAction } from 'mobx';

const PAGE = 100;
export type Conditions = Readonly<Record<string, unknown>>;

/** Which page of an answer is on show. A question with something new in it begins at the first. */
export class PageNumbers {
  current = 1;
  size = PAGE;
  private before: ReadonlySet<string> = new Set();

  constructor() {
    makeObservable(this, { current: observableRef, size: observableRef });
  }

  go(current: number, size = this.size): void {
    runInAction(() => Object.assign(this, { current, size }));
  }

  /** The question with its page. */
  of<C extends Conditions>(conditions: C): C & { readonly current_page: number; readonly page_size: number } {
    const asked = Object.entries(conditions).map((one) => JSON.stringify(one));
    if (asked.some((one) => !this.before.has(one))) this.go(1, this.before.size ? PAGE : this.size);
    this.before = new Set(asked);
    return { ...conditions, current_page: this.current, page_size: this.size };
  }
}
