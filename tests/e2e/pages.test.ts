import { describe } from 'vitest';

// One terminal for all of them.

describe('home', async () => void (await import('./pages/home')));
describe('other boards', async () => void (await import('./pages/other-boards')));
describe('web pages', async () => void (await import('./pages/web-pages')));
describe('offers', async () => void (await import('./pages/offers')));
describe('money of accounts', async () => void (await import('./pages/money')));
describe('sheets', async () => void (await import('./pages/sheets')));
describe('condition orders', async () => void (await import('./pages/condition-orders')));
