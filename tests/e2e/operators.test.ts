import { describe } from 'vitest';

// One terminal for all of them.

describe('trade data', async () => void (await import('./operators/trade-data')));
describe('risk rules', async () => void (await import('./operators/risk-rules')));
describe('day end', async () => void (await import('./operators/day-end')));
