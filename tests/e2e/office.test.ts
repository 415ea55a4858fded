import { describe } from 'vitest';

// One terminal for all of them.

describe('users', async () => void (await import('./office/users')));
describe('back office', async () => void (await import('./office/back-office')));
describe('operations', async () => void (await import('./office/operations')));
