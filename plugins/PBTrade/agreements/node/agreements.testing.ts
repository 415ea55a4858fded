/*
 * Starts one practice firm for a test file and opens a window on it, both running on a manual
 * clock. A test file calls `startAgreementFirm` once at its top level; the helpers then read the
 * window's cache or ask the firm through its line.
 */
import { createRepoCalc, formatDate, ManualClock, type TradeRow, toldOf } from '@ob/trade';
import { afterAll, beforeAll, expect, vi } from 'vitest';
import { startFirm, type TestFirm } from '../../rules/node/firm.testing';

// A window on the practice firm that has the contracts which run there.

export const clock = new ManualClock(Date.now());
export const calendar = { min: 0, max: 0 };
export const today = () => formatDate('yyyyMMdd', new Date(clock.now()));
/**
 * Set in `beforeAll`, so these two can be used inside tests and hooks but not while a test file
 * loads.
 */
export let firm: TestFirm;
export let window: Awaited<ReturnType<TestFirm['open']>>;

export function startAgreementFirm(): void {
  beforeAll(async () => {
    firm = await startFirm(clock);
    window = await firm.open();
    // The cache may fill after the window has opened; tests that count or compare contracts need
    // them there first.
    await vi.waitFor(() => expect(contracts()).not.toEqual([]), 10_000);
  }, 60_000);
  afterAll(async () => {
    window.line.close();
    await firm.stop();
  });
}

export const contracts = () => [...window.cache.getBuybackContract().values()];
export const repoCalc = () => createRepoCalc({ cache: window.cache, calendar: () => calendar, today });

/** What the firm says, or its refusal thrown. */
export async function told(funcid: number, params: TradeRow): Promise<TradeRow[]> {
  const { errcode, errmsg, data } = toldOf(await window.line.api.callLBMAsync(funcid, params, { isQuery: true }));
  if (errcode) throw new Error(errmsg);
  return [...data];
}
