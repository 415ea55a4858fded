/*
 * Gathers the order suites into one run; importing each inside its describe registers its tests
 * under that name.
 */
import { describe } from 'vitest';

// One terminal for all of them.

describe('workflow', async () => void (await import('./orders/workflow')));
describe('confirm order', async () => void (await import('./orders/confirm-order')));
describe('order form', async () => void (await import('./orders/order-form')));
describe('algorithm order', async () => void (await import('./orders/algorithm-order')));
