import { describe } from 'vitest';

// One terminal for all of them.

describe('order files', async () => void (await import('./by-itself/order-files')));
describe('auto exec', async () => void (await import('./by-itself/auto-exec')));
