/*
 * Lets a simulated user import one sheet of buy orders over and over while calls are harmed and
 * pages reload, and gathers as text whatever contradicts the exchange. openSheet joins the real
 * import and order code to a reader who answers its questions; what it gives belongs to the
 * terminal page of that moment, so a reload needs a new one. Random steps start send or takeBack
 * without awaiting them, so they can overlap. After recovery the reader becomes certain, the rest
 * is sent in three rounds, and the exchange's own instructions are counted against the sheet.
 */
import {
  IMPORT_STATE,
  ImportRows,
  instr_status_const,
  PB_LBM,
  recordsNotes,
  sleep,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { createConfig } from '../../confirm-popups/common/popup-config';
import { doubtOfOrders, keep, orderConfirm } from '../../confirm-popups/common/send-order';
import { asked, type OrdinaryDesk, ordinaryImport, requestOf } from '../../imports/common/ordinary';
import { heldAsPlaced } from '../../imports/common/placed-before';
import { sendImported } from '../../imports/common/send-imported';
import { callOffLost, think } from './desk.testing';
import { leftInMarket, openTerminal, type Terminal } from './ordering-terminal.testing';
import { simulate, type World } from './world.testing';

// Instructions from a sheet that its user chooses again and again, as he never knows whether it has gone out. Each row is there once, a
// basket whole or not at all, and what he has taken back stays so.

const ACCOUNT = 1001;
const calls = [
  ...[PB_LBM.INSTR_ORDER_MULTI, PB_LBM.INSTR_ORDER_MULTI, PB_LBM.INSTR_ORDER_MULTI],
  ...[PB_LBM.BATCH_INSTR_CANCEL, PB_LBM.RISK_PRECALC],
];
const config = createConfig({ getVal: () => undefined, save() {} });

interface Reader {
  /** What the day shows he may believe. */
  isCertain: boolean;
  /**
   * While this is true the steps below begin neither a sending nor a taking back. Nothing here
   * sets it: the reader is handed to think.
   */
  isAsked: boolean;
}

/** The rows of a page, which are gone with it. */
function openSheet(world: World, terminal: Terminal, reader: Reader) {
  const { clock, chance } = world;
  const say = (text: string) => world.tell(`reads: ${text}`);
  const { page } = terminal;
  const { cache, rules } = page;
  // Compares with the page taken when the sheet was opened. Once the terminal has another one,
  // questions still open for the old sheet are answered with no.
  const isOver = () => terminal.page !== page;
  // Why the day's records can't be relied on yet, first for the whole cache, then for the given
  // accounts. An empty text means that they are complete, which isComplete below counts on.
  const note = (accounts: readonly unknown[]) =>
    recordsNotes[cache.recordsState] ||
    (accounts.some((projectid) => cache.lacksRecords(projectid)) ? '账户的今日记录尚未到齐' : '');
  const confirm = async (message: string) => {
    await think(world, reader);
    // Even a certain reader declines a message that speaks of the same instruction, as agreeing
    // would place it a second time.
    const isMeant = !isOver() && reader.isCertain && !message.includes('相同的指令');
    say(`${message} ${isMeant}`);
    return isMeant;
  };
  const desk: OrdinaryDesk = {
    ...{ cache, rules: rules.instrImport, algorithm: () => undefined, isTrader: () => true },
    account: (number) => cache.getAsset().find(({ exfundacct }) => exfundacct === number),
    loadQuotes: async () => {},
    async order(rows, heard) {
      const datas = rows.map((row) => asked(desk, row));
      // Comes before the order dialog. What it gives as kept is already the answer for these rows,
      // and then nothing is sent; otherwise cameSince goes along to sendImported.
      const { kept, cameSince } = await heldAsPlaced(
        { clock, instrs: () => cache.placedInstrs(), note, confirm },
        datas,
      );
      if (kept) return kept;
      return orderConfirm(
        {
          entry: config.pageConf.fileTradeDoOrder,
          checkCompliance: async () => ({ isCancelOrder: false, riskData: [] }),
          ...{ trace() {}, sent() {} },
          send: (request) => rules.instr.common.instrOrderMulti(request),
          requestOf: (row, wishes) => requestOf(rules.instrImport, row, wishes),
          sendRows: (host, some, request) =>
            sendImported({ clock, asked: datas, cameSince, heard, send: (one) => host.send(one) }, some, request),
          doubtAbout: (some) => doubtOfOrders(cache.untold, some),
          async confirm({ rows: shown, doubt, confirmed }) {
            await think(world, reader);
            // An unsure reader sometimes unticks rows, one by one, which can split a basket or
            // leave nothing. An empty choice counts as a no below.
            const chosen = reader.isCertain || chance(80) ? shown : shown.filter(() => chance(70));
            const isMeant = !isOver() && (!doubt() || reader.isCertain) && chosen.length > 0;
            say(`${shown.length} rows, ${doubt()} ${isMeant && chosen.length}`);
            // The rows left out are added as kept, so that a yes accounts for them too and not
            // just for the chosen ones. A no gives undefined instead of outcomes.
            return isMeant
              ? [
                  ...(await confirmed(chosen, '')),
                  ...keep(
                    shown.filter((row) => !chosen.includes(row)),
                    '未选中',
                  ),
                ]
              : undefined;
          },
        },
        { datas, params: {} },
      );
    },
  };
  return { rows: new ImportRows(ordinaryImport(desk)), isOver, isComplete: () => note([ACCOUNT]) === '' };
}

simulate('sheets', async (world) => {
  const { firm, chance, pick, between, tell, pass } = world;
  const say = (text: string) => tell(`reads: ${text}`);
  const { exchange } = firm.practice;
  const terminal = await openTerminal(world, { account: '100001' });
  const reader: Reader = { isCertain: false, isAsked: false };
  let sheet = openSheet(world, terminal, reader);
  const faults: string[] = [];
  const { exfundacct } = terminal.page.cache.asset(ACCOUNT) as TradeRow;
  const lines = Array.from({ length: pick([3, 12, 60]) }, (_, at) => {
    const code = `${600_014 + at}`;
    // Worked out once for the whole run, so a sheet read again brings the same prices.
    const price = (Number(firm.securities.get(`1:${code}`)!['closeprice']) * pick([0.92, 0.95, 1.09])).toFixed(2);
    // The last two of five rows form a basket: rows 3 and 4 get group 1, rows 8 and 9 get group 2,
    // the others none. A sheet of 3 rows has no basket, one of 12 has two.
    const group = at % 5 === 4 || at % 5 === 3 ? `${Math.floor(at / 5) + 1}` : '';
    const texts = {
      资金账号: textOf(exfundacct),
      交易市场: '沪市',
      证券代码: code,
      业务类型: '买入',
      价格模式: '限价',
    };
    return { ...texts, 价格类型: '', 指令价格: price, 指令数量: '100', 篮子编号: group, 篮子名称: group };
  });
  /** What he has taken back, by code. */
  const ended = new Set<string>();
  const instrsOf = (code: string) => [...exchange.instrs.values()].filter(({ stkcode }) => stkcode === code);
  // Cancelled counts as gone only if nothing was matched: cancelled with 100 matched is still
  // live, cancelled with 0 isn't.
  const isLive = (row: TradeRow) =>
    textOf(row['instrstkstatus']) !== instr_status_const.canceled || Number(row['matchqty']) > 0;

  /** What his list doesn't show yet. */
  const isMissing = (row: TradeRow) => {
    const code = textOf(row['stkcode']);
    // Asks the terminal's own list and not the exchange, since the user can see no more than that.
    for (const instr of terminal.page.cache.placedInstrs())
      if (textOf(instr['stkcode']) === code && isLive(instr)) return false;
    return true;
  };
  const judge = (row: TradeRow, before: number, what: string) => {
    const [code, state] = [textOf(row['stkcode']), row[IMPORT_STATE]];
    // Counts what came since the sending, cancelled ones included. With 1 before and 1 now, a row
    // told as done is a fault; with 2 now, one told as refused is. Other states, such as unknown,
    // aren't judged here.
    const more = instrsOf(code).length - before;
    if ((state === 'done' && more < 1) || (state === 'refused' && more > 0))
      faults.push(`${code} ${what} ${state} (${row['importResult']}), and ${more} more are there`);
  };
  const send = async (isNew: boolean, isRest: boolean) => {
    // A reload replaces the shared variable while this waits, so the sheet it began with is held
    // on to.
    const own = sheet;
    if (isNew) {
      // What he took back is no longer on his sheet; otherwise reading it again would place it
      // anew.
      const wanted = lines.filter(({ 证券代码: code }) => !ended.has(code));
      if (!wanted.length) return;
      try {
        own.rows.read([{ name: '指令', headers: Object.keys(wanted[0]!), rows: wanted }]);
      } catch (error) {
        return say(String(error));
      }
      await sleep(world.clock, 500);
    }
    const chosen = isRest ? own.rows.rows.filter(isMissing) : [];
    // An empty choice stands for the whole sheet further down, so when nothing is missing it has
    // to end here.
    if (own.isOver() || (isRest && !chosen.length)) return;
    const going = (chosen.length ? chosen : own.rows.rows).filter((row) => row[IMPORT_STATE] === 'ready');
    // Has to be counted before the sending, as judge measures against it. Rows that aren't ready
    // are left out because no new instruction is expected for them.
    const before = new Map(going.map((row) => [row, instrsOf(textOf(row['stkcode'])).length]));
    await own.rows.send(chosen);
    // With the page gone its rows tell nobody anything, so they aren't judged.
    if (own.isOver()) return;
    const states = own.rows.rows.map((row) => `${row[IMPORT_STATE]} ${row['importResult']}`);
    say([...new Set(states)].map((one) => `${states.filter((state) => state === one).length} ${one}`).join());
    for (const [row, count] of before) judge(row, count, 'was told as');
  };
  const takeBack = async () => {
    const { page } = terminal;
    // Without a match, and live: together these also drop the cancelled ones, which isLive lets
    // through only when something was matched.
    const open = [...page.cache.getInstr().values()].filter(
      (row) => isLive(row) && lines.some(({ 证券代码: code }) => code === row['stkcode']) && !Number(row['matchqty']),
    );
    if (!open.length) return;
    const own = pick(open);
    const groupOf = (row: TradeRow) => lines.find(({ 证券代码: code }) => code === row['stkcode'])?.篮子编号;
    // of a basket he wants all or nothing
    const chosen = chance(30)
      ? open
      : open.filter((row) => row === own || (groupOf(own) && groupOf(own) === groupOf(row)));
    await think(world, reader);
    if (page !== terminal.page) return;
    tell(`takes back ${chosen.map((row) => row['stkcode']).join()}`);
    // Marks a basket as a whole, even if just one of its rows was open: taking back row 3 ends row
    // 4 too. It is done before the request leaves, so that a sheet read meanwhile already lacks
    // them.
    for (const { 证券代码: code, 篮子编号: group } of lines)
      if (chosen.some((row) => row['stkcode'] === code || (group && groupOf(row) === group))) ended.add(code);
    await page.takeBack(chosen);
  };

  for (let step = between(8, 24); step > 0; step--) {
    if (chance(50)) world.harm(calls, ['instr'], { uid: 100001, accounts: [ACCOUNT] });
    const what = between(0, 9);
    if (what < 2) {
      await terminal.reload();
      // The old rows are tied to the page that is gone, so he has to begin with an empty sheet.
      sheet = openSheet(world, terminal, reader);
    } else if (!reader.isAsked) {
      terminal.page.do(() => {
        // He picks out the missing rows only when the records are complete. From a partial list,
        // rows that are already there would look missing.
        if (what < 7) void send(chance(70), chance(50) && sheet.isComplete());
        else void takeBack();
      });
    }
    await pass(pick([100, 1000, 5000, 15_000, 40_000]));
  }
  await world.recover(5 * 60_000);
  // With everything working again, a row may no longer be in doubt if its instruction can be
  // found.
  for (const row of sheet.rows.rows) {
    const code = textOf(row['stkcode']);
    if (row[IMPORT_STATE] === 'unknown' && instrsOf(code).some(isLive))
      faults.push(`${code} is there, and shown as unknown`);
  }
  // Until now he said no to doubts. From here he agrees to them, so rows that were held back can
  // go out at last.
  reader.isCertain = true;
  for (let time = 0; time < 3; time++) {
    callOffLost(world, terminal.page);
    void terminal.page.do(() => send(true, true));
    await pass(60_000);
  }

  for (const { 证券代码: code, 篮子编号: group } of lines) {
    const there = instrsOf(code);
    const live = there.filter(isLive);
    if (live.length > 1) faults.push(`${code} is there ${live.length} times`);
    // A code he took back may be there or not, since the cancelling itself can have failed.
    if (!live.length && !ended.has(code)) faults.push(`${code} isn't there`);
    // Empty for a row without a group, so such a row passes. For a basket, cancelled instructions
    // are counted as well: 600017 and 600018 must have been placed equally often, whatever became
    // of them later.
    const rest = lines.filter((line) => group && line.篮子编号 === group);
    if (rest.some((line) => instrsOf(line.证券代码).length !== there.length))
      faults.push(`${code}: half of its basket`);
  }
  faults.push(...leftInMarket(world, terminal));
  terminal.close();
  return faults;
});
