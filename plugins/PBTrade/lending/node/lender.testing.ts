import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import {
  accountBusiFlag,
  createOBLogSno,
  findNextTradeDay,
  formatDate,
  isTradeDay,
  ManualClock,
  type TradeRow,
} from '@ob/trade';
import { afterAll, beforeAll } from 'vitest';
import { assetRow } from '../../../../practice/common/base-info/accounts';
import { seedProjects } from '../../../../practice/common/seed-projects';
import { type Practice, startPractice } from '../../../../practice/node/practice';
import { connectApi } from '../../../../practice/node/test-api';
import { LendingHub } from '../common/lending-hub';
import { type LendingDays, lendingValidators } from '../common/lending-rules';
import { LendingService } from '../common/lending-service';

// The lender of the practice firm, for a user with more clients than can be asked about at once. Time is held still.

const FRIDAY = new Date(2024, 0, 5, 10).getTime();
const PROJECTS = 324;
const calendar = { min: 0, max: 0 };

export const clock = new ManualClock(FRIDAY);
export let practice: Practice;
export let service: LendingService;
export let hub: LendingHub;
/** What users were told in boxes, and what was written down. */
export const boxes: string[] = [];
export const log: TradeRow[] = [];

export const days: LendingDays = {
  today: () => formatDate('yyyyMMdd', new Date(clock.now())),
  businessDay: () => days.today(),
  isTradeDay: (day) => isTradeDay(calendar, day),
  nextTradeDay: (day) => findNextTradeDay(calendar, day),
};
export const rules = lendingValidators(days);

export function startLender(): void {
  let line: Awaited<ReturnType<typeof connectApi>>;
  const folder = mkdtempSync(join(tmpdir(), 'lender-'));
  beforeAll(async () => {
    practice = await startPractice({ folder, clock, projects: PROJECTS });
    line = await connectApi(practice, '100001', clock);
    const accounts = seedProjects(PROJECTS)
      .filter(({ busiflag }) => busiflag === accountBusiFlag.credit)
      .map((project) => ({ ...assetRow(project), ...project, isCreditAsset: () => true }));
    service = new LendingService({
      clock,
      callConnector: (funcid, params, answered, limits) =>
        line.messages.callConnector(funcid, params, answered, limits),
      callObop: (request, answered, timeout, replies) => line.api.callObop({ ...request }, answered, timeout, replies),
      showMessage: (_title, text) => boxes.push(text),
      writeLogBatch: (rows) => log.push(...(rows as unknown as TradeRow[])),
      accountOf: (clientId) => accounts.find((account) => (account as TradeRow)['custid'] === clientId),
      newId: () => createOBLogSno(),
    });
    hub = new LendingHub(service, () => accounts);
  }, 60_000);
  afterAll(async () => {
    line?.close();
    await practice?.stop();
    rmSync(folder, { recursive: true, force: true });
  });
}

/** So that the lender has decided what he was asked. */
export const decide = (): void => clock.advance(6000);
