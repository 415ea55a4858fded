import type { Clock } from '../../../core/common/clock';
import { Initials } from './initials';
import { type Searchable, type SearchOptions, SecuritySearch } from './search';
import type { SecurityMap } from './security-map';

/** Finds what is in a map now. The index is made anew by the first search after a change. */
export class Finder<T extends Searchable> {
  private readonly initials: Initials;
  private index: SecuritySearch<T> | undefined;
  private version = -1;

  constructor(
    private readonly records: SecurityMap<T>,
    clock: Clock,
  ) {
    this.initials = new Initials(clock);
  }

  find(keyword: string, options?: SearchOptions<T>): T[] {
    return this.current().find(keyword, options);
  }

  /** Does ahead what the first search would have to, and learns the initials that the firm didn't send. */
  async prepare(): Promise<void> {
    const learnt = await this.initials.learn(this.records.values());
    if (learnt) this.index = undefined;
    this.current().prepare();
  }

  private current(): SecuritySearch<T> {
    if (!this.index || this.version !== this.records.version) {
      this.index = new SecuritySearch(this.records.values(), (record) => this.initials.of(record));
      this.version = this.records.version;
    }
    return this.index;
  }
}
