import { describe } from 'vitest';

// One terminal for all of them.

describe('query flows', async () => void (await import('./queries/query-flows')));
describe('query logs', async () => void (await import('./queries/query-logs')));
describe('outside orders', async () => void (await import('./queries/outside-orders')));
