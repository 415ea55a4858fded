import { describe } from 'vitest';

// One terminal for all of them.

describe('credit orders', async () => void (await import('./credit/credit-orders')));
describe('lending', async () => void (await import('./credit/lending')));
