/**
 * Declares the measuring of what processes keep, and the search through daily sizes for what grows
 * without end.
 */
interface Size {
  terminal: number;
  kept: number;
  memory: number;
  handles: number;
}
export class Growth {
  constructor(folder: string);
  readonly env: Record<string, string>;
  keptBy(processes: readonly { pid: number }[], patience?: number): Promise<Map<number, number>>;
}
export function growing(days: readonly ReadonlyMap<string, Size>[]): string[];
