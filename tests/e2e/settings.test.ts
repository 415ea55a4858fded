/*
 * Gathers four suites in one test file; each import runs inside its describe and registers its
 * tests there.
 */
import { describe } from 'vitest';

// One terminal for all of them.

describe('own stocks', async () => void (await import('./settings/own-stocks')));
describe('order page', async () => void (await import('./settings/order-page')));
describe('live exports', async () => void (await import('./settings/live-exports')));
describe('frame', async () => void (await import('./settings/frame')));
