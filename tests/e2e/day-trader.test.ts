import { describe } from 'vitest';

// One terminal for all of them.

describe('level2', async () => void (await import('./day-trader/level2')));
describe('fast trade', async () => void (await import('./day-trader/fast-trade')));
