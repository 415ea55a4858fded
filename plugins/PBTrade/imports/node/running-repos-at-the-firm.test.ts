/*
 * Files one-line import sheets against contracts that are already running in a test firm, then
 * reads the firm's contracts to see what became of them. A table row names a market, a declaration
 * and the cells it needs; the test picks a contract that the operation does not refuse, sends the
 * sheet through the import, and checks the newest instruction. After that it moves the manual
 * clock until the contract, or the one that renews it, shows the expected fields. The cases share
 * one firm and its contracts, so a contract is looked up afresh in each.
 */
import { IMPORT_STATE, ImportRows, MULTI_PLEDGED_BOND_CODE, systemClock, type TradeRow, textOf } from '@ob/trade';
import { expect, test, vi } from 'vitest';
import type { Sheet } from '../../../../base/workers/common/sheets';
import { agreementBusinesses } from '../../agreements/common/businesses';
import { type AgreementType, contractSno, isContractOf } from '../../agreements/common/contracts';
import { refusalOf } from '../../agreements/common/operation';
import {
  calendar,
  clock,
  contracts,
  firm,
  repoCalc,
  startAgreementFirm,
  today,
  window,
} from '../../agreements/node/agreements.testing';
import {
  type AgreedRepoDesk,
  agreedRepoImport,
  declaredRepo,
  pledgeColumns,
  repoColumns,
  repoRequest,
  sendRepo,
} from '../common/agreed-repos';
import { sendImported } from '../common/send-imported';

// What a sheet declares about contracts that run is what the firm's contracts say afterwards.

startAgreementFirm();

/**
 * Header and cells both go by the caption, so a key in a line that matches no caption is silently
 * dropped. Columns marked as built are left out of the header.
 */
const sheet = (name: string, columns: typeof repoColumns, lines: readonly TradeRow[]): Sheet => {
  const headers = columns.filter(({ isBuilt }) => !isBuilt).map(({ header, label }) => header ?? label);
  return {
    name,
    headers,
    rows: lines.map((line) => Object.fromEntries(headers.map((key) => [key, textOf(line[key])]))),
  };
};

/**
 * Reads a repo sheet and a pledge sheet together, sends them and returns the first repo row with
 * its final state. The serial 1 on both sheets ties the pledges to the repo. The given cells are
 * spread after the defaults and so replace them.
 */
async function declare(line: TradeRow, pledges: readonly TradeRow[]): Promise<TradeRow> {
  const { cache, bond } = window;
  const desk: AgreedRepoDesk = {
    ...{ cache, bond, deskOf: (contract) => ({ contract, calc: repoCalc(), calendar, today: today(), unit: '张' }) },
    account: (number) => cache.getAsset().find(({ exfundacct }) => exfundacct === number),
    order: (rows, heard) =>
      sendImported(
        { clock: systemClock, heard, send: ({ datas = [] }) => sendRepo(datas[0]!) },
        rows.map(declaredRepo),
        (row) => repoRequest(row, { remark: '导入' }),
      ),
  };
  const rows = new ImportRows(agreedRepoImport(desk));
  rows.read([
    sheet('协议回购指令', repoColumns, [{ 外部序号: '1', 资金账号: '8810020001', 回购方向: '正回购', ...line }]),
    sheet(
      '质押库',
      pledgeColumns,
      pledges.map((bond) => ({ 外部序号: '1', '成交金额（元）': '80000', ...bond })),
    ),
  ]);
  // An empty choice sends the rows that are ready, here the single repo.
  await rows.send([]);
  return rows.rows[0]!;
}

const types: Readonly<Record<string, AgreementType>> = { 沪市: 'sh_repurchase', 深市: 'sz_repurchase' };
const IN = { 质押方向: '入质', '质押数量（张）': '2000' };
const OUT = { 质押方向: '出质', '质押数量（张）': '1000' };
/**
 * Finds the same contract again by its kid, for declarations that change it in place.
 */
const again = ({ kid }: TradeRow) => contracts().find((row) => row['kid'] === kid);
/**
 * Finds the successor: a renewal adds a contract whose join_contract_id is the contract_sno of the
 * old one.
 */
const next = ({ contract_sno }: TradeRow) =>
  contracts().find((row) => row['join_contract_id'] === textOf(contract_sno));

test.each<
  [market: string, declared: string, line: TradeRow, pledges: TradeRow[], after: typeof again, expected: TradeRow]
>([
  ['沪市', '到期购回', {}, [], again, { brp_contract_status: '2' }],
  ['深市', '到期购回', {}, [], again, { brp_contract_status: '2' }],
  [
    '沪市',
    '到期续做',
    { 回购利率: '0.01875', 回购期限: '8', 指令金额: '70000' },
    [],
    next,
    { bb_days: 8, matchprice: 0.01875, matchamt: 70_000 },
  ],
  [
    '深市',
    '到期续做',
    { 回购利率: '0.01875', 回购期限: '8', 约定号: '77' },
    [],
    next,
    { bb_days: 8, matchprice: 0.01875 },
  ],
  ['沪市', '提前终止', { 回购利率: '0.015' }, [], again, { brp_contract_status: '2' }],
  ['深市', '提前终止', {}, [], again, { brp_contract_status: '2' }],
  ['沪市', '解除质押', {}, [], again, { brp_contract_status: '9' }],
  ['深市', '解除质押', {}, [], again, { brp_contract_status: '9' }],
  [
    '沪市',
    '质押券变更',
    {},
    [{ ...IN, 交易市场: '沪市', 质押券代码: '175304' }],
    again,
    { stkcode: '175304', matchqty: 2000 },
  ],
  [
    '深市',
    '质押券变更',
    { 变更类型: '换入换出' },
    [
      { ...IN, 交易市场: '深市', 质押券代码: '148304' },
      { ...OUT, 交易市场: '深市' },
    ],
    again,
    { stkcode: '148304', matchqty: 2000 },
  ],
  [
    '深市',
    '质押券变更',
    { 变更类型: '仅换入', 指令金额: '100' },
    [{ ...IN, 交易市场: '深市', 质押券代码: '148304' }],
    again,
    { stkcode: MULTI_PLEDGED_BOND_CODE, exch_out_fruits: 0 },
  ],
])('%s%s', async (market, declared, line, pledges, after, expected) => {
  const type = types[market]!;
  const operation = agreementBusinesses[type].operations.find(({ caption }) => caption === declared)!;
  const days = { today, settledOn: (day: string) => repoCalc().getSettleDate(day) };
  // A contract under the common code for several bonds is passed over, because its stkcode could
  // not serve below as the code of the bond that is released.
  const contract = contracts().find(
    (row) =>
      isContractOf(type, row) &&
      Number(row['projectid']) === 1002 &&
      textOf(row['oppo_trader_id']) === 'W001' &&
      row['bsflag'] === '0b' &&
      row['stkcode'] !== MULTI_PLEDGED_BOND_CODE &&
      !refusalOf(operation, row, days),
  )!;
  // The copy holds kid and contract_sno as they were before the declaration, which the later
  // lookups go by.
  const own = { ...contract };
  // A pledge without a code takes the contract's present bond. In the exchange of two bonds,
  // 148304 comes in with its own code and the outgoing line gets the code held so far.
  const bonds = pledges.map((bond) => ({ 质押券代码: textOf(own['stkcode']), ...bond }));
  const row = await declare({ 申报类型: declared, 合约编号: contractSno(own), ...line }, bonds);
  expect([row[IMPORT_STATE], row['importResult']]).toEqual(['done', '']);
  // A Map yields its values in order of insertion, so the last one is the instruction just added.
  expect([...firm.practice.exchange.instrs.values()].at(-1)).toMatchObject({
    ...{ investstrategy: '导入', projectid: 1002 },
    ...('约定号' in line && { cbpconfer_id: line['约定号'] }),
  });
  // Being done means that the instruction was taken; the contract follows later. Each attempt
  // moves the firm's clock by 500 ms, since the manual clock does not run by itself.
  await vi.waitFor(() => {
    clock.advance(500);
    expect(after(own)).toMatchObject(expected);
  }, 8000);
});

test('意向申报, at the rate that the list shows', async () => {
  // A rate with floating-point residue, 0.025004000000000002, is booked as 0.025.
  const line = { 申报类型: '意向申报', 回购利率: '0.025004000000000002', 回购期限: '7' };
  const row = await declare(line, [{ ...IN, 交易市场: '沪市', 质押券代码: '175301' }]);
  expect([row[IMPORT_STATE], row['importResult']]).toEqual(['done', '']);
  expect([...firm.practice.exchange.instrs.values()].at(-1)).toMatchObject({
    ...{ stkcode: '175301', instrqty: 2000, bsflag: '0b', instrprice: 0.025 },
  });
});
