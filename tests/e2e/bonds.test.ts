import { describe } from 'vitest';

// One terminal for all of them.

describe('bond orders', async () => void (await import('./bonds/bond-orders')));
describe('platform quotes', async () => void (await import('./bonds/platform-quotes')));
describe('agreements', async () => void (await import('./bonds/agreements')));
