import { describe } from 'vitest';

// One terminal for all of them.

describe('cancel instructions', async () => void (await import('./lists/cancel-instructions')));
describe('holdings', async () => void (await import('./lists/holdings')));
describe('limits', async () => void (await import('./lists/limits')));
