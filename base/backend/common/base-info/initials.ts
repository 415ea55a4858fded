import { type Clock, sleep } from '../../../core/common/clock';
import { normalized, type Searchable } from './search';

const CHINESE = /[\u4e00-\u9fa5]/;
/** Milliseconds at a time: a window must draw and hear its user meanwhile. */
const SLICE = 8;

/**
 * The pinyin initials by which users find the names that came without any, each made once. The dictionary for it is
 * large and is loaded when the first name needs it.
 */
export class Initials {
  private readonly known = new Map<string, string>();

  constructor(private readonly clock: Clock) {}

  of({ name }: Pick<Searchable, 'name'>): string {
    return this.known.get(name) ?? (CHINESE.test(name) ? '' : normalized(name));
  }

  /** Resolves with the number of names that were new. */
  async learn(records: Iterable<Pick<Searchable, 'name' | 'spellid'>>): Promise<number> {
    const names = new Set<string>();
    for (const { spellid, name } of records) {
      if (!spellid && name && !this.known.has(name) && CHINESE.test(name)) names.add(name);
    }
    if (!names.size) return 0;
    const { pinyin } = await import('pinyin-pro');
    let begin = this.clock.passed();
    for (const name of names) {
      this.known.set(
        name,
        pinyin(normalized(name), { pattern: 'first', toneType: 'none', type: 'array' }).join('').toUpperCase(),
      );
      if (this.clock.passed() - begin < SLICE) continue;
      await sleep(this.clock, 0);
      begin = this.clock.passed();
    }
    return names.size;
  }
}
