/*
 * Starts a practice firm in a temporary folder, on a clock that moves only when a test moves it,
 * and logs users in over real lines. A user's `order` and `ask` go over the wire and return a
 * refusal as text instead of throwing. `rowsOf`, `holding` and `cash` read the exchange directly,
 * so a test can compare what a user did with what the firm recorded. `stop` must be called to free
 * the lines and the folder.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { CONTENT_FILES, type StationFile } from '../../base/backend/common/content-files';
import { encryptLoginSecret } from '../../base/backend/node/login-cipher';
import { ManualClock } from '../../base/core/common/clock';
import { getDatasetValue, toDataset } from '../../base/core/common/dataset';
import type { TradeRow } from '../../base/core/common/trade/row';
import { PB_LBM } from '../../base/core/common/vocabulary/function-ids';
import { isBinaryCall } from '../../base/schema/common/requests';
import type { Topic } from '../common/exchange/rows';
import { PRACTICE_PASSWORD } from '../common/seed-users';
import { type PracticeOptions, startPractice } from './practice';
import { connect } from './test-terminal';

// The practice firm with time held still, and users who order over the wire, for tests of what the firm makes of it.

const mapValues = (row: TradeRow, change: (value: unknown) => unknown): TradeRow =>
  Object.fromEntries(Object.entries(row).map(([name, value]) => [name, change(value)]));

/**
 * A Friday at ten in the morning, as months count from 0. It is local time, so the hour is the
 * same in whatever zone the tests run.
 */
const FIRST_HOUR = new Date(2024, 0, 5, 10, 0, 0).getTime();

/** A small one, unless more is wanted. */
export async function openFirm(
  size: Pick<PracticeOptions, 'projects' | 'securities'> = { projects: 60, securities: 1200 },
) {
  // Each firm has a folder of its own, so firms that run side by side don't mix their files.
  const folder = mkdtempSync(join(tmpdir(), 'practice-'));
  const clock = new ManualClock(FIRST_HOUR);
  const practice = await startPractice({ folder, clock, ...size });
  const stations = (await (await fetch(`${practice.origin}/${CONTENT_FILES.stations}`)).json()) as StationFile;
  const secret = (text: string) => encryptLoginSecret(text, stations.login_public_key);
  const open: (() => void)[] = [];

  async function logIn(ucode: string) {
    const line = await connect(`ws://127.0.0.1:${practice.sites.northCentre[0]!.PORT}/msg`);
    open.push(line.close);
    await line.login({ ucode, pwd: secret(PRACTICE_PASSWORD), mac: secret('m'), hdd: secret('h'), checkflags: '0' });

    /** Why the firm refuses an order, or ''. */
    async function order({ bondparam, ...row }: TradeRow, params: TradeRow = {}): Promise<string> {
      // The defaults come first, so a field in the order replaces them.
      const line0: TradeRow = { combid: 0, pricemode: '2', ori_paramvalue: '{}', ...row };
      // The order travels as a table with one row: `{ stkcode, price }` becomes a list of the
      // names and a list of the values.
      const instrstk = toDataset(Object.keys(line0), [Object.values(line0)]);
      // `bondparam` was taken out of the row above because it stands beside the table, not in it,
      // and it is left out when the order has none.
      const asked = { instrtype: '1', instrsubtype: '1', instrstk, ...params, ...(bondparam ? { bondparam } : {}) };
      const { errcode, errmsg } = await line.callBinary(PB_LBM.INSTR_ORDER_MULTI, asked);
      return errcode ? String(errmsg) : '';
    }

    /** The records of an answer's first set as texts, or why there is none. */
    async function ask(funcid: number, params: TradeRow = {}): Promise<TradeRow[] | string> {
      // The function number decides the form of the call, and with it where errors and rows are
      // found: `errcode` and `results` here, `errno` and a dataset below.
      if (isBinaryCall(funcid)) {
        const { errcode, errmsg, results } = await line.callBinary(funcid, params);
        return errcode ? String(errmsg) : ((results[0] ?? []) as TradeRow[]);
      }
      const answer = await line.call(funcid, params);
      const rows = answer.errno ? String(answer.errmsg) : getDatasetValue(answer, 0);
      // Makes the values texts, so 100 becomes '100'. A refusal is already a string and passes
      // through.
      return typeof rows === 'string' ? rows : rows.map((row) => mapValues(row, String));
    }
    return { line, order, ask };
  }

  const rowsOf = (topic: Topic, projectid: number): TradeRow[] =>
    practice.exchange.records(new Set([projectid]), [topic]).map(({ row }) => row);
  return {
    ...{ practice, clock, logIn, rowsOf, secret },
    // Rows with a `schemeid` are passed over. The result is undefined when nothing is held.
    holding: (projectid: number, stkcode: string) =>
      rowsOf('stkhold', projectid).find((row) => row['stkcode'] === stkcode && !row['schemeid']),
    cash: (projectid: number) => Number(rowsOf('asset', projectid)[0]!['ext_fund_balance']),
    async stop() {
      // The lines go before the firm, and the folder last, once the firm that was given it has
      // stopped.
      for (const close of open) close();
      await practice.stop();
      rmSync(folder, { recursive: true });
    },
  };
}
