/*
 * Plays a user who imports order sheets in a simulated window while calls are harmed, a colleague
 * may place the same rows, and the page is sometimes reloaded. `draw` makes rows, `chooseSheet`
 * writes them into a workbook and loads it, and `send` presses, answers the questions and compares
 * what the page says with what the exchange holds. The same `Line` objects pass through all steps
 * to the last loop, so their `meant` and `said` carry over. A row's quantity is its identity, both
 * in the exchange and in the panel. Whatever disagrees is collected in `faults`, which the
 * simulation returns.
 */
import { utils, write } from '@e965/xlsx';
import { bsFlagConst, PB_LBM } from '@ob/trade';
import { fundAccountOf } from '../../../../practice/common/base-info/accounts';
import { carelessHand, pressOn } from './careless.testing';
import { buttonIn, readQuestion, saidOfRow, tickRows, titleOf } from './dialogs.testing';
import { textOf } from './eye.testing';
import { named } from './fields.testing';
import type { Hand } from './hand.testing';
import { isSeen, question, readable } from './layout.testing';
import { seen, tidyUp } from './order-form.testing';
import { openWindow, simulatePages } from './window.testing';

// Instructions from sheets, which their user chooses again when he doesn't know whether they have gone out, and which a colleague has,
// too. Each row is there as often as somebody has meant it, a basket whole or not at all, and what a row says became of it is so.

const ACCOUNTS = [1001, 1002, 1013];
const { INSTR_ORDER_MULTI, RISK_PRECALC } = PB_LBM;
const calls = [INSTR_ORDER_MULTI, INSTR_ORDER_MULTI, INSTR_ORDER_MULTI, RISK_PRECALC];
/**
 * Counted down by 100 with each `pass(100)` in `send`, which therefore goes round at most 2000
 * times.
 */
const PATIENCE = 200_000;
const COLLEAGUE = { uid: 100_010, name: '' };

interface Line {
  readonly account: number;
  readonly code: string;
  readonly qty: number;
  readonly price: string;
  readonly group: string;
  /** So many times it may be there. */
  meant: number;
  /**
   * What the page told of the row after the last careful send, and '' before the first. Rows with
   * 'done' may be dropped from the sheet before it is chosen again.
   */
  said: string;
}
type Cells = readonly (readonly unknown[])[];

/** What has a sheet of its own. */
interface Kind {
  readonly tab: string;
  readonly accounts: readonly number[];
  readonly codes: readonly string[];
  /** Of what a colleague sends, too. */
  readonly bsflag?: string;
  /** Rows that go together. */
  readonly hasGroups?: boolean;
  /** What a row is known by in its list. */
  mark(line: Line): string;
  /** Each sheet of the file, with its captions. */
  sheets(lines: readonly Line[]): Readonly<Record<string, Cells>>;
}

const accountOf = ({ account }: Line) => fundAccountOf({ projectid: account });
/**
 * 148301 begins with 14 and belongs to 深市, 175301 to 沪市. `securityOf` tests the same pattern, so
 * the sheet and the colleague's order name the same market.
 */
const marketOf = ({ code }: Line) => (/^1[24]/.test(code) ? '深市' : '沪市');
const kinds: readonly Kind[] = [
  {
    ...{ tab: '指令导入', accounts: ACCOUNTS, bsflag: bsFlagConst.ZQMR, hasGroups: true },
    codes: Array.from({ length: 20 }, (_, at) => `${600_014 + at}`),
    // The list is searched for the number with its separators: 12000 is looked for as `12,000`.
    mark: ({ qty }) => qty.toLocaleString('en-US'),
    sheets: (lines) => ({
      指令: [
        ['资金账号', '交易市场', '证券代码', '业务类型', '价格模式', '指令价格', '指令数量', '篮子编号', '篮子名称'],
        ...lines.map((line) => [
          accountOf(line),
          '沪市',
          line.code,
          '买入',
          '限价',
          line.price,
          line.qty,
          line.group,
          '篮',
        ]),
      ],
    }),
  },
  {
    ...{ tab: '固收指令导入', accounts: [1001], codes: ['175301', '175302', '148301'] },
    // The same text goes into the column 外部序号, so the row with 3000 is found as `N3000`.
    mark: ({ qty }) => `N${qty}`,
    sheets: (lines) => ({
      固收: [
        [
          ...[
            '外部序号',
            '资金账号',
            '交易市场',
            '债券代码',
            '买卖方向',
            '交易类型',
            '委托价格',
            '委托金额',
            '结算方式',
          ],
          ...['对方交易员', '对方交易主体', '约定编号'],
        ],
        ...lines.map((line) => [
          ...[`N${line.qty}`, accountOf(line), marketOf(line), line.code, '债券买入', '协商成交', line.price],
          ...[line.qty * 100, '多边净额', 'W001', 'WI001', '123'],
        ]),
      ],
    }),
  },
  {
    ...{ tab: '协议回购指令导入', accounts: [1002], codes: ['175301', '148301'] },
    mark: ({ qty }) => `N${qty}`,
    // Two sheets in one file, tied together by the same `N` number: the repurchase, and the bond
    // pledged for it. The amount is 80 for each unit, so 3000 units give 240000.
    sheets: (lines) => ({
      协议回购指令: [
        [
          ...['外部序号', '资金账号', '申报类型', '回购方向', '回购利率', '回购期限', '对方交易员', '对方交易商名称'],
          ...['对方交易商', '对方交易主体'],
        ],
        ...lines.map((line) => [
          ...[`N${line.qty}`, accountOf(line), marketOf(line) === '深市' ? '初始申报' : '成交申报', '正回购', 0.025],
          ...[7, 'W001', '远山资产', '9001', 'WI001'],
        ]),
      ],
      质押库: [
        [
          ...[
            '外部序号',
            '质押券代码',
            '交易市场',
            '质押方向',
            '质押数量（张）',
            '成交金额（元）',
            '质押券性质（深市）',
          ],
        ],
        ...lines.map((line) => [
          ...[`N${line.qty}`, line.code, marketOf(line), '入质', line.qty, line.qty * 80, '非限售流通'],
        ]),
      ],
    }),
  },
];

/** He is told that it may be there already. */
const DOUBT = /相同的指令|无法核对|可能重复|可能已经下达/;

simulatePages('import page', async (world) => {
  const { pick, between, chance, tell, pass, firm } = world;
  const { exchange } = firm.practice;
  const window = await openWindow(world);
  const { hand } = window;
  const quick = carelessHand(world, hand);
  const faults: string[] = [];
  const lines: Line[] = [];
  let sheet: Line[] = [];
  let groups = 0;
  let kind = pick(kinds);
  // Finds instructions by quantity alone, whoever sent them, which works because `draw` gives no
  // quantity twice. `own` leaves out the colleague's, since what the page tells of a row is held
  // against what its user has sent.
  const there = ({ qty }: Line) => [...exchange.instrs.values()].filter(({ instrqty }) => instrqty === qty);
  const own = (line: Line) => there(line).filter(({ directoperid }) => directoperid !== COLLEAGUE.uid);
  const panel = () => seen('.import-panel');
  const rows = () => [...(panel()?.querySelectorAll<HTMLElement>('.GridRow') ?? [])].filter(isSeen);
  // The mark has to be a whole word of the row's text, so that `1,000` isn't found in `11,000`. A
  // row that isn't in the panel gives an empty text.
  const saidOf = (line: Line) => {
    // those of the second sheet have no account
    const isOwn = (text: string) => text.includes(accountOf(line)) && text.split(' ').includes(kind.mark(line));
    const text = rows().map(readable).find(isOwn) ?? '';
    return { text, said: saidOfRow(text) ?? 'missing' };
  };
  /** Those that its user's page knows of. */
  const shown = async (line: Line) => {
    const { tradeCacheStore } = await import('../../data/page/trade-data');
    return [...tradeCacheStore.placedInstrs()].some((instr) => Number(instr['instrqty']) === line.qty);
  };

  const securityOf = (code: string) => exchange.security({ market: /^1[24]/.test(code) ? '0' : '1', stkcode: code });
  const draw = () => {
    if (chance(30)) kind = pick(kinds);
    const begun = lines.length;
    // Each basket gets a new number, which keeps the baskets of different sheets apart in the
    // check at the end. A row with '' is bound to no other.
    const group = kind.hasGroups && chance(40) ? `${++groups}` : '';
    for (let left = between(1, 6); left > 0; left--) {
      const code = pick(kind.codes);
      // Counts all rows ever drawn, not those of this sheet: if the first sheet had 1000 to 4000,
      // the next one begins with 5000.
      const order = { account: pick(kind.accounts), code, qty: 1000 * (lines.length + 1) };
      const price = (securityOf(code).close * 0.97).toFixed(2);
      lines.push({ ...order, price, group: chance(60) ? group : '', meant: 1, said: '' });
    }
    sheet = lines.slice(begun);
  };
  const chooseSheet = async (own: Hand) => {
    await window.openMenu('文件交易');
    const tab = named('[role=tab]', kind.tab);
    if (tab?.ariaSelected !== 'true') await own.click(tab);
    await pass(1500);
    const book = utils.book_new();
    for (const [name, cells] of Object.entries(kind.sheets(sheet)))
      utils.book_append_sheet(book, utils.aoa_to_sheet(cells as unknown[][]), name);
    window.choose({ 'orders.xlsx': write(book, { type: 'buffer', bookType: 'xlsx' }) as Uint8Array });
    await own.click(buttonIn(panel(), /^文件导入/));
    await pass(between(1000, 3000));
    // rows of the file before may be unknown
    if (question()) await own.press('Enter');
    await pass(1000);
  };
  /** Somebody else has the same sheet. */
  const beDoubled = (bsflag: string) => {
    // Kept now, because `sheet` may be another list by the time the clock calls. Which rows are
    // still absent is asked only then, so the colleague adds none that has already arrived.
    const same = sheet;
    world.clock.after(between(0, 20_000), () => {
      const orders = same
        .filter((line) => !there(line).length)
        .map(({ account: projectid, code: stkcode, price, qty }) => ({
          ...{ projectid, market: securityOf(stkcode).market, stkcode, bsflag, pricemode: '2', price: Number(price) },
          ...{ qty, amount: 0, more: {} },
        }));
      const outcomes = exchange.place(orders, COLLEAGUE);
      tell(`a colleague sends ${orders.map(({ qty }) => qty)} ${JSON.stringify(outcomes)}`);
    });
  };

  /** He presses, reads each question, and hears what becomes of each row. */
  const send = async () => {
    const chosen = chance(25) ? sheet.filter(() => chance(60)) : [];
    await tickRows(
      hand,
      panel(),
      chosen.map((line) => ` ${kind.mark(line)} `),
    );
    // With nothing ticked the whole sheet is expected to go, also when the chance above happened
    // to choose no row.
    const wanted = chosen.length ? chosen : sheet;
    // Rows may have gone out in an earlier step. Only what is added to these counts is held
    // against this send.
    const before = new Map(sheet.map((line) => [line, own(line).length]));
    if (kind.bsflag && chance(25)) beDoubled(kind.bsflag);
    const isGoing = () => sheet.some((line) => saidOf(line).said === 'silent');
    tell(`sends ${wanted.map(({ qty }) => qty)}`);
    let hasAgreed = false;
    await hand.click(buttonIn(panel(), /^指令下达/));
    // `since` is the value of `left` when a question was last open. With one last seen at 150000,
    // the loop ends at 147900, the first round with more than 2000 between them, unless a row is
    // still silent; then it waits on until the patience is used up.
    for (let left = PATIENCE, since = left; left > 0; left -= 100) {
      await pass(100);
      if (!question()) {
        if (since - left > 2000 && !isGoing()) break;
        continue;
      }
      since = left;
      const asked = await readQuestion(world);
      if (!asked) continue;
      const text = textOf(asked);
      const isDoubtful = DOUBT.test(text);
      // Compared with false on purpose: a missing button gives undefined, and neither that nor a
      // disabled one lets him agree.
      const canAgree = buttonIn(asked, /^(确定|确认)$/)?.matches(':disabled') === false;
      // A plain question is agreed to whenever it can be. A doubtful one is agreed to only by
      // chance, and only while none of the wanted rows is in the exchange, the colleague's
      // included.
      const isMeant = canAgree && (!isDoubtful || (wanted.every((line) => !there(line).length) && chance(40)));
      tell(`${isMeant ? 'agrees to' : 'leaves'} ${text}`);
      hasAgreed ||= isMeant && isDoubtful;
      // Raises the limit before Enter is pressed, while it can still be judged what he knew. A row
      // may be there once more if he agreed in spite of a doubt, or if it is there and his page
      // doesn't show it. If the colleague's 3000 is there unseen, `meant` goes from 1 to 2. A row
      // that his page does show gets no such allowance.
      if (isMeant && titleOf(asked) === '下单确认')
        for (const line of wanted) if (hasAgreed || (there(line).length && !(await shown(line)))) line.meant++;
      await hand.press(isMeant ? 'Enter' : 'Escape');
    }
    for (const line of sheet) {
      const { said, text } = saidOf(line);
      const now = own(line).length - before.get(line)!;
      tell(`${said}: ${text}; there are ${now} more`);
      if (said === 'silent') faults.push(`nobody says what became of ${line.qty}: ${text}`);
      // Any instruction of his own will do here, also one from an earlier send, as the page may
      // rightly call such a row done. The next check looks at new ones only, because a row refused
      // now may have gone out before.
      if (said === 'done' && !own(line).length) faults.push(`${line.qty} was told as done, and isn't there: ${text}`);
      if (/refused|kept/.test(said) && now > 0) faults.push(`${line.qty} was told as ${said}, and is there: ${text}`);
      if (!wanted.includes(line) && now > 0) faults.push(`${line.qty} has gone, and wasn't ticked`);
      line.said = said;
    }
  };

  for (let step = between(4, 11); step > 0; step--) {
    if (chance(50)) world.harm(calls, ['instr'], { uid: 100001, accounts: ACCOUNTS });
    const stays = await tidyUp(world, hand);
    if (stays) faults.push(`it can't be closed: ${stays}`);
    // what has gone out he takes from his file
    if (chance(60)) sheet = sheet.filter(({ said }) => said !== 'done');
    // Otherwise the rows that are left are chosen again, including those whose outcome was never
    // told as done.
    if (!sheet.length || chance(40)) draw();
    const isCareful = chance(70);
    if (isCareful || chance(60)) {
      tell(`${isCareful ? 'chooses' : 'in a hurry for'} ${sheet.map(({ qty }) => qty)}`);
      // Hurried presses can't be counted as intentions, so these rows lose their upper limit for
      // the rest of the run. The checks for half baskets and for unknown rows still hold for them.
      if (!isCareful) for (const line of sheet) line.meant = Number.POSITIVE_INFINITY;
      // a machine that has just woken takes no clicks
      const isThere = await chooseSheet(isCareful ? hand : quick).then(
        () => panel() !== undefined,
        ({ message }) => tell(`gave up: ${message}`) ?? false,
      );
      // If choosing the sheet failed, that was only told, and the step ends without sending.
      if (isThere && isCareful) await send();
      if (isThere && !isCareful) {
        const button = buttonIn(panel(), /^指令下达/);
        if (button) await quick.click(button);
        await pressOn(world, quick, 5);
      }
    } else await window.reload(world.isSudden());
    faults.push(...window.faults());
    await pass(pick([100, 3000, 15_000]));
  }
  // The comparison below needs a page that has had time to catch up; before that, a difference may
  // just be a call that was harmed.
  await world.recover(3 * 60_000);
  faults.push(...window.faults(), ...(await window.stale(ACCOUNTS)));
  for (const line of lines) {
    const { length } = there(line);
    // Counts the colleague's, too, since it is the firm that must not have the row too often.
    // Fewer than meant is no fault.
    if (length > line.meant) faults.push(`${line.qty} is there ${length} times, and was meant ${line.meant} times`);
    // the firm files an instruction under one account
    const isSame = (other: Line) => line.group && other.group === line.group && other.account === line.account;
    // With rows 3000 and 4000 in one basket and under one account, one instruction for the first
    // and none for the second is a fault. Two for each would pass here, as only equal counts are
    // asked for.
    const rest = lines.find((other) => isSame(other) && own(other).length !== own(line).length);
    if (rest) faults.push(`half of the basket ${line.group}: ${line.qty}, ${rest.qty}`);
    // Reads the panel as it stands now. Rows of earlier sheets are no longer in it and so aren't
    // judged.
    if (saidOf(line).said === 'unknown' && own(line).length) faults.push(`${line.qty} is there, and shown as unknown`);
  }
  await window.close();
  return faults;
});
