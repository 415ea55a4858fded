import type { InstrRow } from '../../../../practice/common/exchange/rows';
import type { Hand } from './hand.testing';
import { isSeen, question, readable } from './layout.testing';
import { seen } from './order-form.testing';
import type { TradingWindow } from './window.testing';
import type { World } from './world.testing';

// What is done with instructions in lists: those below a form, and those of what others have placed.

export interface ListAction {
  /** Or how its button calls itself. */
  readonly key: string;
  /** The title of its question, and how the message begins that says what became of it. */
  readonly asks: string;
  readonly told: string;
  /** Its list is somewhere else. */
  readonly place?: string;
  /** The tab of its list, where that isn't the day's instructions. */
  readonly tab?: RegExp;
  /** What he changes there before he agrees. */
  change?(asked: HTMLElement): Promise<void>;
  /** Whether he says yes to that. */
  agrees?(asked: string): boolean;
  /** So long he waits after that. */
  readonly patience?: number;
}

export const actions = {
  cancel: { key: 'F5', asks: '撤单确认', told: '撤单：' },
  chase: { key: 'F6', asks: '追单确认', told: '追单：' },
  makeUp: { key: 'issue-orders', asks: '补单确认', told: '补单：' },
  approve: { key: 'F10', asks: '指令审批', told: '通过：' },
  refuse: { key: 'F11', asks: '指令审批', told: '拒绝：' },
  execute: { key: 'F10', asks: '指令执行', told: '执行：' },
  cancelOrders: { key: 'cancel-order', asks: '委托撤单', told: '撤单：', place: '.exec-records' },
  refuseToExecute: { key: 'F11', asks: '指令执行', told: '拒绝：' },
} satisfies Record<string, ListAction>;

const PATIENCE = 150_000;
const verdicts = [
  [/结果未知/, 'unknown'],
  [/未发送/, 'unsent'],
  [/被拒|失败/, 'refused'],
  [/成功/, 'done'],
] as const;

/** "kept": it never came to that. */
interface Heard {
  readonly said: (typeof verdicts)[number][1] | 'kept' | 'silent';
  readonly text: string;
}

/** Ticks these alone and does it with them. Gives what the screen says. */
export async function actOn(
  world: World,
  window: TradingWindow,
  action: ListAction,
  /** Their numbers, or how their rows begin. */
  wanted: readonly (number | string)[],
): Promise<Heard> {
  const { pass } = world;
  const { hand, told } = window;
  const { key, place = '.list-tab, .instr-manage .rows', tab = /^(今日|篮子)?指令$/ } = action;
  const start = told.length;
  const lists = [...document.querySelectorAll('[role=radiogroup] label')].filter(isSeen);
  const list = lists.find((one) => tab.test(readable(one)));
  if (list) await hand.click(list);
  await pass(300);
  const rows = () => [...(seen(place)?.querySelectorAll('.GridRow') ?? [])].filter(isSeen);
  const isMeant = (row: Element) =>
    wanted.some((one) => typeof one === 'string' && readable(row).startsWith(one)) ||
    [...row.querySelectorAll('[role=gridcell]')].some((cell) => wanted.includes(Number(readable(cell) || Number.NaN)));
  for (const row of rows()) {
    if (isMeant(row) === row.matches('.checked')) continue;
    await hand.click(row.querySelector('.check_box'));
    // a basket's row ticks those below it
    await pass(50);
  }
  if (!rows().some(isMeant)) return { said: 'kept', text: 'it is in no list' };
  // he reads what he has ticked
  await pass(600);
  // a machine that has just woken leaves out what he clicks
  const lost = told.slice(start).find((one) => one.includes('刚才的操作未执行'));
  if (lost) return { said: 'kept', text: lost };
  const button = seen(`[data-action=${key}]`);
  return hearOf(world, window, action, wanted.length, () => (button ? hand.click(button) : hand.press(key)));
}

/** He presses the button, agrees to what he is asked about so many, and reads what became of them. */
export async function hearOf(
  { pass, between, tell }: World,
  { hand, told }: TradingWindow,
  { asks, told: begins, change, agrees = () => true, patience = PATIENCE }: ListAction,
  most: number,
  press: () => Promise<void>,
): Promise<Heard> {
  const before = told.length;
  await press();
  let [isPressed, isChanged, notice, asked, since] = [false, !change, '', question(), PATIENCE];
  for (let left = PATIENCE; left > 0; left -= 100) {
    await pass(100);
    const messages = told.slice(before);
    const message = messages.findLast((one) => one.includes(begins) && !one.includes(`${begins}正在`));
    // who wants no question is told at once
    if (message && (isPressed || !asked))
      return { said: verdicts.find(([words]) => words.test(message))?.[1] ?? 'silent', text: message };
    if (question()) since = left;
    const isOver = since - left > 3000 && !messages.some((one) => one.includes(`${begins}正在`));
    asked = question();
    // what a notice has told needs no message
    if (isOver && notice) return { said: 'unsent', text: notice };
    if (isOver && !isPressed) return { said: 'kept', text: messages.join(' ') };
    if (!asked) continue;
    await pass(between(600, 3000));
    if (question() !== asked) continue;
    const text = readable(asked);
    const isMeantQuestion = asked.getAttribute('aria-label') === asks;
    // something that he has ticked, or hasn't, may have got lost on the way
    const count = Number(/指令数量 (\d+) 条/.exec(text)?.[1] ?? 0);
    if (isMeantQuestion && (count > most || !agrees(text))) {
      await hand.press('Escape');
      continue;
    }
    if (isMeantQuestion && !isChanged) {
      isChanged = true;
      await change!(asked);
      continue;
    }
    // a colleague may have closed all of it: then only its trial can be pressed
    const canPress = [...asked.querySelectorAll('footer button')].some(
      (one) => !one.matches(':disabled') && !/取消|风控试算/.test(readable(one)),
    );
    if (!canPress && /试算中/.test(text)) continue;
    if (/无法对/.test(text)) notice = text;
    isPressed ||= isMeantQuestion && canPress;
    if (isPressed) left = Math.min(left, patience);
    tell(`${canPress ? 'agrees to' : 'leaves'} ${text.slice(0, 200)}`);
    await hand.press(canPress ? 'Enter' : 'Escape');
  }
  return { said: isPressed ? 'silent' : 'kept', text: readable(question()) };
}

/** Some of it still waits in the market. */
export const isOpen = (one: InstrRow): boolean => one.instrstkstatus === '1' && one.matchqty < one.instrqty;
const isCancelled = (one: InstrRow) => one.instrstkstatus === '3' && one.matchqty < one.instrqty;

interface Care {
  /** Another list than that of the day's page. */
  readonly list?: Pick<ListAction, 'place' | 'tab'>;
  readonly isThere?: (instr: InstrRow) => boolean;
  /** What happens while he reads. */
  meanwhile?(): unknown;
}

/** He takes back, chases, or makes up for some of what he has placed. Gives what is wrong with what he is told of it. */
export async function lookAfter(
  world: World,
  window: TradingWindow,
  uid: number,
  { list = {}, isThere = () => true, meanwhile }: Care = {},
): Promise<string[]> {
  const { pick, chance, tell, firm } = world;
  const { exchange } = firm.practice;
  const all = () => [...exchange.instrs.values()].filter(isThere);
  const ordersOf = ({ kid }: InstrRow) =>
    [...exchange.orders.values()].filter(({ instrkid }) => instrkid === kid).length;
  const faults: string[] = [];

  const name = pick(['cancel', 'chase', 'makeUp'] as const);
  const able = all().filter(name === 'makeUp' ? isCancelled : isOpen);
  // all shares of a basket have one number
  const chosen = new Set([...new Set(able.map(({ instrsno }) => instrsno))].filter(() => chance(50)).slice(-6));
  const meant = able.filter(({ instrsno }) => chosen.has(instrsno));
  if (!meant.length) return faults;
  const numbers = meant.map(({ instrsno }) => instrsno);
  const [known, before, steps] = [new Set(all()), meant.map(ordersOf), exchange.steps.length];
  tell(`means to ${name} ${numbers}`);
  meanwhile?.();
  const { said, text } = await actOn(world, window, { ...actions[name], ...list }, numbers);
  const done = {
    cancel: () => meant.filter(isCancelled),
    chase: () => meant.filter((one, at) => ordersOf(one) > before[at]!),
    makeUp: () =>
      all().filter(
        (one) =>
          !known.has(one) &&
          meant.some(
            ({ projectid, stkcode, instrqty, matchqty }) =>
              one.projectid === projectid && one.stkcode === stkcode && one.instrqty === instrqty - matchqty,
          ),
      ),
  }[name]();
  tell(`${said} "${text}": ${done.map(({ instrsno }) => instrsno)}`);
  const told = Number(/成功 (\d+) 条/.exec(text)?.[1] ?? 0);
  if (said === 'silent') faults.push(`nobody says what became of ${name} ${numbers}: ${text}`);
  if (told > done.length) faults.push(`${told} were told as done by ${name}, and ${done.length} are: ${text}`);
  if (name !== 'cancel' && said !== 'silent' && !/结果未知/.test(text) && told < done.length)
    faults.push(`${name} was told for ${told}, and is done for ${done.length}: ${text}`);
  const taken = exchange.steps.slice(steps).filter(({ kind, user }) => kind === 'cancel' && user.uid === uid);
  const others = taken.filter(({ instr }) => name !== 'cancel' || !meant.includes(instr));
  if (others.length) faults.push(`${others.map(({ instr }) => instr.instrsno)} were taken back, and not meant`);
  if (done.length > meant.length) faults.push(`${numbers} were made up for by ${done.length}`);
  return faults;
}

/** He takes back what still waits, one or several. Gives what is wrong with what he is told of it. */
export async function takeBack(
  world: World,
  window: TradingWindow,
  action: ListAction = actions.cancel,
  isThere: (instr: InstrRow) => boolean = () => true,
): Promise<string[]> {
  const { pick, chance, tell, firm } = world;
  const instrs = [...firm.practice.exchange.instrs.values()];
  const open = instrs.filter((one) => isOpen(one) && isThere(one));
  if (!open.length) return [];
  const chosen = chance(70) ? [pick(open)] : open.slice(-3);
  // several securities may have one number
  const meant = open.filter((one) => chosen.some(({ instrsno }) => instrsno === one.instrsno));
  const numbers = meant.map(({ instrsno }) => instrsno);
  tell(`takes back ${numbers}`);
  const { said, text } = await actOn(world, window, action, numbers);
  const left = meant.filter(isOpen).length;
  const gone = meant.filter(({ instrstkstatus }) => instrstkstatus === '3').length;
  tell(`${said} "${text}"; ${gone} are taken back, ${left} left`);
  const faults: string[] = [];
  if (said === 'silent') faults.push(`nobody says what became of the cancel: ${text}`);
  // the list may not have all of them yet
  const told = Number(/成功 (\d+) 条/.exec(text)?.[1] ?? 0);
  if (told + left > meant.length) faults.push(`${told} were told as taken back, and ${left} are open: ${text}`);
  if (/refused|unsent|kept/.test(said) && gone === meant.length)
    faults.push(`the cancel was told as ${said}, and is done: ${text}`);
  return faults;
}

/** One of the lists of what others have placed. */
export async function openTab(hand: Hand, name: string): Promise<void> {
  const tabs = [...document.querySelectorAll('.instr-manage [role=tab]')].filter(isSeen);
  const tab = tabs.find((one) => readable(one).includes(name));
  if (tab?.getAttribute('aria-selected') === 'false') await hand.click(tab);
}

/** He has said that he doesn't want these. */
export async function leaveOut(questions: readonly string[]): Promise<void> {
  const { host } = await import('@ob/renderer');
  for (const question of questions) host.prefs.savePart('pbtradepopup', [question, 'noLongerRemind'], true);
}
