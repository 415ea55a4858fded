/*
 * Gathers five sets of order tests under one entry; each callback awaits its import, so the tests
 * inside register under the name of that `describe`.
 */
import { describe } from 'vitest';

// One terminal for all of them.

describe('intentions', async () => void (await import('./other-orders/intentions')));
describe('futures', async () => void (await import('./other-orders/futures')));
describe('option orders', async () => void (await import('./other-orders/option-orders')));
describe('fund orders', async () => void (await import('./other-orders/fund-orders')));
describe('hedge', async () => void (await import('./other-orders/hedge')));
