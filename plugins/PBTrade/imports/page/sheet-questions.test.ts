/*
 * Checks what is asked before the rows of a sheet go out, and what follows from the answers.
 * Modules of the window are replaced by stubs that read one shared world object, while the import
 * code and most of ask-again run for real. Tests fetch an import by its name, call its send and
 * look at whether a sender was made or used. World keeps its values from test to test, so each
 * test sets or clears what it depends on.
 */
import type { Doubt, ImportDescription, TradeRow } from '@ob/trade';
import { expect, test, vi } from 'vitest';
import { NEXT_DAY, type SendOrderHost } from '../../confirm-popups/common/send-order';

/**
 * Vitest moves mocks above the imports, so their factories can only use values that are hoisted as
 * well. The confirm stub answers no unless a test says otherwise: an unexpected question keeps the
 * rows and fails a test that waits for a sender.
 */
const world = vi.hoisted(() => ({
  // Answers without error and without data, so no entity or partner is ever registered.
  ask: async (_funcid: number) => ({ errcode: 0, errmsg: '', data: [] }),
  day: '20270108',
  ...{ specs: new Map<string, unknown>(), mayGoOn: true, signed: undefined as object | undefined },
  marksLoaded: vi.fn(async () => []),
  confirm: vi.fn(async (_question: { message: string }) => false),
  heldAsPlaced: vi.fn(async (_rows: readonly TradeRow[], _other?: Doubt<TradeRow>) => ({})),
  sent: vi.fn(async (_request: object, _about: object) => []),
  sendOrderBy: vi.fn((_changes: Partial<SendOrderHost>) => world.sent),
}));

vi.mock('@ob/renderer', () => ({
  vaildNextFlow: async () => world.mayGoOn,
  User: {},
  WorkflowStore: {},
  CacheStore: {},
}));
vi.mock('@ob/ui', () => ({
  ImportPanel() {},
  confirm: world.confirm,
  // Stores each description by its name instead of opening it, which is how open finds it.
  openImport: (spec: ImportDescription) => world.specs.set(spec.name, spec),
}));
vi.mock('../../confirm-popups/page/config', () => ({ Config: { pageConf: {} } }));
vi.mock('../../confirm-popups/page/send-order', () => ({
  sendOrderBy: world.sendOrderBy,
  signedForWatched() {},
  orderHost: { day: () => world.day },
}));
vi.mock('../../data/page/trade-data', () => ({
  tradeCacheStore: {
    ...{ asset: () => undefined, bond: () => undefined },
    // The one contract known here. Its trdmatchid is what a row has to name to be about it.
    getBuybackContract: () => new Map([['c1', { projectid: 1001, market: '1', bsflag: '0b', trdmatchid: 'M1' }]]),
  },
  ask: world.ask,
}));
vi.mock('../../data/page/trade-requests', () => ({}));
vi.mock('../../disclosures/page/algo-auth-check', () => ({}));
vi.mock('../../algorithms/page/algo-selections', () => ({ algoSelection: () => ({}) }));
vi.mock('../../platforms/page/declare', () => ({ declare: async () => world.signed }));
vi.mock('../../rules/page/order-rules', () => ({
  orderRulesRegistry: {
    instrImport: {
      getPrice: () => 1,
      isSupportAlgo: () => ({ isSupportAlgo: true }),
      termsOf: () => ({}),
      toPopupData: () => ({}),
    },
  },
}));
// Only the check for earlier orders is replaced. The questions about workflow and day stay real
// and are steered through mayGoOn and day in world.
vi.mock('./ask-again', async (original) => ({ ...(await original<object>()), heldAsPlaced: world.heldAsPlaced }));
vi.mock('../../agreements/page/agreement-desk', () => ({ agreementDesk: { hasNumbers: () => true } }));
// The real class with a stubbed keeper, so that a test can see when marks are loaded.
vi.mock('../../agreements/page/operated', async () => {
  const { OperatedContracts } = await import('../../agreements/common/operated');
  const keeper = { scope: () => '', load: world.marksLoaded, mark: async () => {}, onMark() {} };
  return { operatedContracts: new OperatedContracts(keeper) };
});
vi.mock('../../agreements/page/operation-popup', () => ({
  ...{ inquiryDesk: () => ({ calc: {}, today: '20260105' }), noteDeclared() {} },
  doubtOfContract: (_business: object, { kid }: TradeRow) => ({ text: `已对${kid}提交申报`, cameSince: () => [kid] }),
}));
vi.mock('./summary-popup', () => ({ agreesToSummary: async () => true }));

/**
 * Names no partner and no kind of declaration, so by itself it raises no doubt about a
 * counterparty.
 */
const bond: TradeRow = {
  kid: '1',
  projectid: 1001,
  market: '0',
  stkcode: '124001',
  bsflag: 'x',
  settlement: '多边净额',
};

/**
 * Loading the fixed income panel also loads the ordinary desk, from which it takes accountOf, so
 * both imports are registered by this one line. Later calls find the module loaded and the
 * descriptions still there.
 */
const open = async (name: string) => {
  await import('./fixed-income-panel');
  return world.specs.get(name) as ImportDescription;
};

test.each(['file_instr_import', 'fileFixedIncome'])('%s: no sheet goes to whom it may not go', async (name) => {
  const { send } = await open(name);
  // False comes first and expects no sender, then true expects one. The loop thus ends with
  // mayGoOn set to true, which the later tests need to get past the workflow check.
  for (const isAllowed of [false, true]) {
    world.mayGoOn = isAllowed;
    world.sendOrderBy.mockClear();
    await send([bond]);
    expect(world.sendOrderBy).toHaveBeenCalledTimes(Number(isAllowed));
  }
});

test.each(['file_instr_import', 'fileFixedIncome'])(
  '%s: no sheet goes out on the day after its questions',
  async (name) => {
    const { send } = await open(name);
    world.sendOrderBy.mockClear();
    world.day = '20270108';
    // The day moves on during the last wait before sending, from 20270108 to 20270111. A check
    // made before that wait would miss it.
    world.heldAsPlaced.mockImplementationOnce(async () => {
      world.day = '20270111';
      return {};
    });
    expect(await send([bond])).toMatchObject([{ state: 'kept', reason: NEXT_DAY }]);
    expect(world.sendOrderBy).not.toHaveBeenCalled();
  },
);

test('bonds of a sheet that have to be signed for go out with what was signed', async () => {
  const { send } = await open('fileFixedIncome');
  await send([bond]);
  // What was handed to sendOrderBy holds the two functions under test, so they can be called
  // without really sending.
  const { isSigned, requestOf } = world.sendOrderBy.mock.lastCall![0];
  const row: TradeRow = { kid: '1', source: bond };
  // Nothing is signed yet, so the declaration gives undefined and the row is refused.
  expect(await isSigned?.([row])).toBe(false);
  world.signed = { ori_paramvalue: '{"sign_busi":"block_trade"}' };
  expect(await isSigned?.([row])).toBe(true);
  // The row is copied after signing and takes its signed text along. The request must hold both
  // that text's sign_busi and the serial number, which the row got only afterwards.
  const [declared] = requestOf!({ ...row, serialNum: '7' }, {}).datas!;
  expect(JSON.parse(String(declared!['ori_paramvalue']))).toMatchObject({
    ...{ sign_busi: 'block_trade', TradePanel: { pellmar: { serialNum: '7' } } },
  });
});

test('bonds of a sheet go to partners that do not fit only when its user says so, also where he wants no confirmation', async () => {
  const { send } = await open('fileFixedIncome');
  const partner = { trdrivaltrader: 'W001', trdrivalinvestor: 'WI009', contractno: '123' };
  for (const isMeant of [false, true]) {
    world.sent.mockClear();
    // Holds for one question only. With no the sender is not called, with yes it is called once.
    world.confirm.mockResolvedValueOnce(isMeant);
    // Market, kind and investor are all needed here, since a row that lacks one of them is not
    // checked against the registered partners.
    await send([{ ...bond, ...partner, fixedIncomeType: 'FI9' }]);
    expect(world.sent).toHaveBeenCalledTimes(Number(isMeant));
  }
  const { message } = world.confirm.mock.lastCall![0];
  expect(message).toContain('交易所登记信息中没有对方交易员 W001、对方交易主体 WI009');
});

test('who declares something about a contract by a sheet is asked when that was declared about already', async () => {
  const { AgreedRepoPanel } = await import('./agreed-repo-panel');
  AgreedRepoPanel();
  const { send } = await open('repurchase_instr_import');
  const input = { market: '1', stkcode: '010107', bsFlag: '', price: 0.02 };
  // Both rows carry the same line, 3, and differ in whether they have a contract.
  const rowOf = (kid: string, contract?: TradeRow): TradeRow => ({
    kid,
    importLine: 3,
    declaration: { input, contract },
  });
  const rows = [rowOf('1'), rowOf('2', { kid: 'c1' })];
  await send(rows);
  const other = world.heldAsPlaced.mock.lastCall![1]!;
  // The doubt comes from the second row alone. Its text gets the line in front, and the contract's
  // kid c1, reported as come since, is translated back into the row that is about it.
  expect([other.text, other.cameSince(rows)]).toEqual(['第3行：已对c1提交申报', [rows[1]]]);
});

test('what was declared about a contract before this page was there is known when its sheet is sent', async () => {
  await import('./agreed-repo-panel');
  const { complete } = await open('repurchase_instr_import');
  // The oriReportId M1 matches the trdmatchid of contract c1, and completing such a row is enough
  // to have the marks loaded, before anything is sent.
  complete?.({ projectid: 1001, bsflag: '0b', declared: '提前终止', oriReportId: 'M1' });
  expect(world.marksLoaded).toHaveBeenCalledWith('sh_repurchase');
});
