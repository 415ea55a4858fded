import type { PageLogger } from '../common/log/page-logger';

interface Bridge {
  readonly logger: PageLogger;
  getLogger(tag: string): PageLogger;
}

/** The page's own logger, or the one whose lines carry this tag. */
export function getLogger(tag?: string): PageLogger {
  const { OB } = window as unknown as { OB: Bridge };
  return tag === undefined ? OB.logger : OB.getLogger(tag);
}
