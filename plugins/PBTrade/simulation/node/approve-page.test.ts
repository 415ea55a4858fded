/*
 * Drives the approval page of one approver while instructions are placed, cancelled and handed on
 * behind his back. Each round tidies up, opens the list if it isn't there, compares the details
 * with the selected row, and then answers with care, answers in a hurry, or reloads. Careful
 * answers are checked at once: the steps that the exchange has gained are held against the
 * instructions he meant and the number he was told. `unknown` carries doubtful instructions from
 * one round to the next, and the end looks for any that he answered twice.
 */
import { PB_LBM, WorkflowMode } from '@ob/trade';
import { carelessHand, clickable } from './careless.testing';
import { actions, actOn, leaveOut, openTab } from './day-lists.testing';
import { isSeen, readable } from './layout.testing';
import { seen, tidyUp } from './order-form.testing';
import { openWindow, simulatePages } from './window.testing';

// An approver answers what managers have placed, with care and in a hurry, while some of it is taken back and colleagues answer, too.

const [APPROVED, APPROVER] = [1021, 100010];
const MANAGER = { uid: 100001, name: '周明远' };
const COLLEAGUE = { uid: 100011, name: '温如玉' };
const CODES = ['600000', '600001', '600005', '600010'];
const calls = [
  ...[PB_LBM.BATCH_INSTR_DISPATCH, PB_LBM.CMTL_INSTRANSFER],
  ...[PB_LBM.BATCH_INSTR_REJECT_APPROVE, PB_LBM.BATCH_INSTR_REJECT_DISPATCH],
];

simulatePages('approve page', async (world) => {
  const { pick, between, chance, tell, pass, firm } = world;
  const { exchange } = firm.practice;
  const [standard] = firm.practice.workflows.of(APPROVED);
  const mode = pick([WorkflowMode.manual, WorkflowMode.disperse, WorkflowMode.auto]);
  // Set before the window opens, so the page starts with the mode of this run.
  firm.practice.changeWorkflow({ ...standard!, mode });
  const window = await openWindow(world, String(APPROVER));
  if (chance(50)) await leaveOut(['instr_approv', 'instr_reject']);
  // Works on top of the window's hand. Careful answers go through the window itself, and hurried
  // ones through this.
  const quick = carelessHand(world, window.hand);
  const faults: string[] = [];
  let count = 0;
  // Goes straight to the exchange as the manager, so no page is needed for it. The quantity grows
  // by 100 with each call.
  const place = () => {
    const line = { projectid: APPROVED, market: '1', stkcode: pick(CODES), bsflag: '0B', qty: 100 * ++count };
    const [outcome] = exchange.place([{ ...line, amount: 0, more: {}, pricemode: '1', price: 0 }], MANAGER);
    tell(`placed ${line.qty} of ${line.stkcode}: ${outcome!['instrsno']} ${outcome!.errmsg}`);
  };
  // Searches the waiting list as text, so it doesn't depend on how that list is nested. It is
  // computed anew on each call, since others change it meanwhile.
  const waiting = () =>
    [...exchange.instrs.values()].filter((instr) => JSON.stringify(instr['awaitlist']).includes(String(APPROVER)));
  /** What was sent for these may still come. */
  const unknown = new Set<unknown>();
  /** Others do something with what he has before him. */
  const interfere = () => {
    const instr = waiting().length ? pick(waiting()) : undefined;
    // With nothing waiting there is nothing to take away, so a new instruction is placed instead.
    if (!instr || chance(40)) return place();
    const outcome = chance(50)
      ? exchange.cancelInstr(instr.instrsno, instr.stkid, {}, MANAGER)
      : exchange.handOn(instr, 0, COLLEAGUE);
    tell(`somebody else has ${instr.instrsno}: ${outcome.errmsg}`);
  };
  const kindOf = { approve: 'pass', refuse: 'refuse' } as const;
  // In the order of the exchange's steps. `answerWithCare` relies on that when it cuts off those
  // from before.
  const answersTo = (kind: string) =>
    exchange.steps.filter((one) => one.kind === kind && one.user.uid === APPROVER).map(({ instr }) => instr);

  /** What stands beside the list has buttons of its own. */
  const wrongDetails = () => {
    // Rows and details are matched by text: the selected row has to contain the number in the
    // header. An empty header passes just when no row is selected, because every text includes the
    // empty one and would hide missing details.
    const rows = [...(seen('.instr-manage .rows')?.querySelectorAll('.GridRow') ?? [])].filter(isSeen);
    const current = readable(rows.find((row) => row.ariaSelected === 'true'));
    const number = readable(seen('.instr-detail header span'));
    tell(`${current} | ${number}`);
    return current.includes(number) && (number || !current) ? '' : `details of ${number} beside "${current}"`;
  };
  const answerWithCare = async () => {
    const meant = waiting().filter(() => chance(60));
    if (!meant.length) return;
    const name = pick(['approve', 'approve', 'refuse'] as const);
    tell(`means to ${name} ${meant.map(({ instrsno }) => instrsno)}`);
    const before = answersTo(kindOf[name]).length;
    // Up to two changes by others fall due 1000 to 8000 later, while he may still be choosing or
    // confirming.
    for (let more = between(0, 2); more > 0; more--) world.clock.after(between(1000, 8000), interfere);
    const { said, text } = await actOn(
      world,
      window,
      actions[name],
      meant.map(({ instrsno }) => instrsno),
    );
    // What has been added since `before`, which includes answers from earlier rounds that arrive
    // just now.
    const done = answersTo(kindOf[name]).slice(before);
    const late = done.filter((instr) => unknown.has(instr)).length;
    tell(`${said} "${text}": ${done.map(({ instrsno }) => instrsno)}`);
    // An answer to something he didn't choose is a fault, unless an earlier round ended with an
    // unknown result for it.
    const others = done.filter((instr) => !meant.includes(instr) && !unknown.has(instr));
    if (others.length) faults.push(`${others.map(({ instrsno }) => instrsno)} weren't meant`);
    if (said === 'silent') faults.push(`nobody says what became of ${name}: ${text}`);
    const told = Number(/成功 (\d+) 条/.exec(text)?.[1] ?? 0);
    const isUnknown = /结果未知/.test(text);
    // Remembered for all later rounds, since any of these may still arrive then.
    if (isUnknown) for (const instr of meant) unknown.add(instr);
    // More told than done is a fault in any case. Fewer is one as well, except for late answers:
    // with 3 done and 1 of them late, 2 or 3 may be told, but not 1 or 4.
    if (told > done.length || (!isUnknown && told < done.length - late))
      faults.push(`${told} were told as done, and ${done.length} are: ${text}`);
  };
  const answerInHurry = async () => {
    for (let left = between(2, 6); left > 0; left--) {
      const rows = [...(seen('.instr-manage .rows')?.querySelectorAll('.GridRow .check_box') ?? [])];
      // Ticks a row, clicks anything at all, or presses a key, with no regard to what is on the
      // screen. What comes of it is judged by the checks at the end of the round and of the run.
      if (rows.length && chance(40)) await quick.click(pick(rows));
      else if (chance(20)) await quick.click(pick(clickable()));
      else await quick.press(pick(['F10', 'F10', 'F11', 'Enter', 'Enter']));
      await pass(between(50, 1500));
      if (chance(20)) interfere();
    }
  };

  for (let step = between(8, 20); step > 0; step--) {
    for (let more = between(0, 3); more > 0; more--) place();
    if (chance(40)) world.harm(calls, ['instr'], { uid: APPROVER, accounts: [APPROVED] });
    await pass(pick([100, 1000]));
    const stays = await tidyUp(world, window.hand);
    if (stays) faults.push(`it can't be closed: ${stays}`);
    if (!seen('.instr-manage')) await window.openMenu('指令管理');
    if (chance(70)) for (const name of ['待审批', '股票']) await openTab(window.hand, name);
    await pass(1000);
    // Looked at after the wait, so that the details have had time to follow the list.
    const wrong = wrongDetails();
    if (wrong) faults.push(wrong);
    // A hurried attempt that throws is just noted, as a careless hand may well get stuck. An error
    // in a careful answer ends the run.
    if (chance(50)) await answerWithCare();
    else if (chance(85)) await answerInHurry().catch(({ message }) => tell(`gave up: ${message}`));
    else await window.reload(world.isSudden());
    faults.push(...window.faults());
    await pass(pick([100, 1000, 15_000]));
  }
  // Taken from the firm's steps and not from the page, so it covers the hurried answers too.
  for (const { instrsno } of exchange.instrs.values()) {
    const own = exchange.steps.filter(({ instr, user }) => instr.instrsno === instrsno && user.uid === APPROVER);
    if (own.length > 1) faults.push(`${instrsno} was answered ${own.map(({ kind }) => kind)}`);
  }
  await window.close();
  return faults;
});
