/*
 * Plays 5 to 12 random deeds on the page for new issues and holds what the page says against the
 * instructions at the practice exchange. A careful subscription makes a wish, fills in the list,
 * presses, answers the questions and compares the counts in the final notice with what has come. A
 * hurried one presses on without comparing, and other deeds take an instruction back or reload the
 * window. Before each deed the approver may decide on what waits for him, and answers may be
 * harmed. Each deed is over before the next one starts, so the counts taken around it belong to
 * it.
 */
import { bsFlagConst, PB_LBM } from '@ob/trade';
import { awaits, isWanted } from '../../../../practice/common/exchange/instr-notes';
import { carelessHand, pressOn } from './careless.testing';
import { actions, actOn } from './day-lists.testing';
import { canAgree, readQuestion, tickRows, titleOf } from './dialogs.testing';
import { textOf } from './eye.testing';
import { fill, named } from './fields.testing';
import type { Hand } from './hand.testing';
import { question, readable } from './layout.testing';
import { orderForm, seen, tidyUp } from './order-form.testing';
import { closeWhenCalm, openWindow, simulatePages } from './window.testing';

// Many accounts subscribe to new shares and bonds on their page, with care and in a hurry, and take some of it back, while answers get lost.
// As many have come as their user is told. The firm takes no second one from an account.

const calls = [PB_LBM.INSTR_ORDER_MULTI, PB_LBM.INSTR_ORDER_MULTI, PB_LBM.INSTR_ORDER_MULTI, PB_LBM.QUERY_IPO_Info];
const ACCOUNTS = [1001, 1003, 1010, 1013, 1015];
const { XGSG } = bsFlagConst;
const APPROVER = { uid: 100_010, name: '许观澜' };
const USER = 100001;
const PATIENCE = 150_000;

/**
 * One press asks for each code on each account: 2 codes and 3 accounts make 6 instructions. Either
 * list may be empty.
 */
interface Wish {
  readonly kind: '新股' | '新债';
  readonly codes: readonly string[];
  readonly accounts: readonly number[];
}

simulatePages('new issues page', async (world) => {
  const { pick, between, chance, tell, pass, firm } = world;
  const { exchange } = firm.practice;
  if (chance(50)) {
    const [standard] = firm.practice.workflows.of(ACCOUNTS[0]!);
    // The first node of the workflow is kept and the approver becomes the second. Without this
    // step takeBack and approve may find nothing that awaits him.
    firm.practice.changeWorkflow({ ...standard!, flowtype: '1', nodes: [standard!.nodes[0]!, [APPROVER.uid]] });
    tell('an approver is asked');
  }
  const window = await openWindow(world);
  const { hand, told } = window;
  const quick = carelessHand(world, hand);
  const faults: string[] = [];
  const subscriptions = () => [...exchange.instrs.values()].filter(({ bsflag }) => bsflag === XGSG);
  const keyOf = ({ projectid, stkcode }: { projectid: number; stkcode: string }) => `${stkcode} of ${projectid}`;

  const list = () => seen('.new-issues');
  const wish = async (own: Hand): Promise<Wish> => {
    if (!list()) await window.openMenu('新股申购');
    // 新股 stands twice, so it is chosen two times out of three.
    const kind = pick(['新股', '新股', '新债'] as const);
    await own.click(named('.order-tabs *, [role=tab]', kind));
    await pass(1000);
    const rows = [...(list()?.querySelectorAll('.GridRow') ?? [])].map(readable);
    // The first number of exactly six digits in a row is its code. Rows without one are passed
    // over, and each code found is kept with a chance of 60%.
    const codes = rows.flatMap((row) => /\b\d{6}\b/.exec(row)?.[0] ?? []).filter(() => chance(60));
    return { kind, codes, accounts: ACCOUNTS.filter(() => chance(50)) };
  };
  const fillIn = async (own: Hand, { codes, accounts }: Wish) => {
    await tickRows(own, list(), codes);
    for (const code of codes) {
      const row = [...(list()?.querySelectorAll('.GridRow') ?? [])].find((one) => readable(one).includes(code));
      const field = row?.querySelector('input[aria-label$=申购数量]') as HTMLInputElement | null;
      // An empty quantity must be filled in; one that is already there is overwritten only now and
      // then, so that it is mostly sent as it stands.
      if (field && (!field.value || chance(20))) await fill(own, field, pick(['500', '1000', '1500']));
    }
    await orderForm(world, own).tick(accounts);
  };

  /** He presses, reads each question, and hears what becomes of it. */
  const subscribe = async (own: Wish) => {
    const keys = own.accounts.flatMap((projectid) => own.codes.map((stkcode) => keyOf({ projectid, stkcode })));
    // Both are marks for what is new. The instructions are listed in the order of their arrival,
    // so cutting off the first ones leaves those that came after the press.
    const [before, heard] = [exchange.instrs.size, told.length];
    const came = () =>
      [...exchange.instrs.values()]
        .slice(before)
        .filter((one) => one.directoperid === USER && keys.includes(keyOf(one)));
    // a machine that has just woken takes no clicks: it may be the other list
    const news = () => told.slice(heard).findLast((one) => /新[股债]申购：/.test(one)) ?? '';
    // Turns true only when he agrees to the last question, 下单确认. Until then nothing is expected to
    // be sent, and silence is no fault.
    let isPressed = false;
    if (chance(50)) await hand.click(named('.new-issues footer button', '申购 Enter'));
    else {
      await hand.press('1', { altKey: true });
      await hand.press('Enter');
    }
    for (let left = PATIENCE; left > 0; left -= 100) {
      await pass(100);
      // A notice that still speaks of 结果未知 is not the end: a later one may settle it, and the wait
      // goes on until then or until patience runs out.
      if (isPressed && news() && !news().includes('结果未知')) break;
      const asked = question();
      // No question for just over 3 seconds, and no sign of work in the list, means that the page
      // has turned the press down. Its reason is told and the deed ends.
      if (!asked && !isPressed && left < PATIENCE - 3000 && !/处理中/.test(readable(list()))) {
        return tell(`kept: ${readable(seen('.new-issues .fault'))}`);
      }
      if (!asked) continue;
      const read = await readQuestion(world);
      // A question that is still calculating can't be judged yet, so it is read again at the next
      // poll.
      if (!read || /试算中/.test(readable(read))) continue;
      const isLast = titleOf(read) === '下单确认';
      const text = textOf(read);
      const isDoubtful = /未见结果|可能/.test(text);
      // He agrees only if the dialog lets him and at least one row is chosen. When it warns that
      // earlier ones may have come, he goes on in 30% of the cases.
      const isMeant = canAgree(read) && !/已选 0 \//.test(text) && (!isDoubtful || chance(30));
      tell(`${isMeant ? 'agrees to' : 'leaves'} ${text.slice(0, 1500)}`);
      await hand.press(isMeant ? 'Enter' : 'Escape');
      if (!isMeant) return;
      isPressed ||= isLast;
    }
    const text = news();
    // Reads the number after a word: 成功 4 条 gives 4, and a word that is missing gives 0.
    const count = (word: string) => Number(new RegExp(`${word} (\\d+) 条`).exec(text)?.[1] ?? 0);
    const [done, unknown, there] = [count('成功'), count('结果未知'), came().length];
    tell(`${text || 'silence'}; ${there} have come`);
    if (!isPressed) return;
    // With 4 done and 2 unknown, 4 to 6 may have come; 3 means that too much was promised, 7 that
    // some were left out.
    if (!text) faults.push(`nobody says what became of ${keys}`);
    else if (there < done || there > done + unknown) faults.push(`${there} have come of ${keys}: ${text}`);
  };
  const subscribeWithCare = async () => {
    const own = await wish(hand);
    tell(`wants ${JSON.stringify(own)}`);
    await fillIn(hand, own);
    await subscribe(own);
  };
  const subscribeInHurry = async () => {
    const own = await wish(quick);
    tell(`in a hurry for ${JSON.stringify(own)}`);
    const begin = async () => {
      await fillIn(quick, own);
      await quick.click(named('.new-issues footer button', '申购 Enter'));
    };
    // Giving up while filling in doesn't end the hurry: the keys are pressed all the same, on
    // whatever is open by then.
    await begin().catch(({ message }) => tell(`gave up: ${message}`));
    await pressOn(world, quick, 5);
  };
  const takeBack = async () => {
    // Only what still counts and waits for the approver is a candidate.
    const open = subscriptions().filter((one) => isWanted(one) && awaits(one, APPROVER));
    if (!open.length) return;
    const { instrsno } = pick(open);
    if (!list()) await window.openMenu('新股申购');
    tell(`takes back ${instrsno}`);
    const { said, text } = await actOn(world, window, { ...actions.cancel, tab: /^申购指令$/ }, [instrsno]);
    // Gone means missing or no longer wanted. The answer must agree with it both ways; a verdict
    // outside those tested below is not judged.
    const isGone = !subscriptions().some((one) => one.instrsno === instrsno && isWanted(one));
    tell(`${said} ${text}; ${isGone ? 'gone' : 'there'}`);
    if (said === 'done' && !isGone) faults.push(`${instrsno} was told as taken back, and is there: ${text}`);
    if (/refused|unsent|kept/.test(said) && isGone)
      faults.push(`${instrsno} was told as ${said}, and is gone: ${text}`);
  };

  const leave = () => window.reload(world.isSudden());

  const approve = () => {
    // Each waiting instruction has a chance of 15% per step to be decided, and is then ordered in
    // full or refused with equal chance.
    for (const instr of subscriptions().filter((one) => awaits(one, APPROVER) && chance(15)))
      if (chance(50)) exchange.order(instr, instr.instrqty, 0, APPROVER);
      else exchange.refuse(instr, '', APPROVER);
  };

  // what everybody is told once a day
  await pass(3000);
  for (let step = between(5, 12); step > 0; step--) {
    approve();
    if (chance(50)) world.harm(calls, ['instr'], { uid: USER, accounts: ACCOUNTS });
    const stays = await tidyUp(world, hand);
    if (stays) faults.push(`it can't be closed: ${stays}`);
    // Half of the deeds are careful subscriptions, the other three share the rest equally.
    const deeds = [subscribeWithCare, subscribeWithCare, subscribeWithCare, subscribeInHurry, takeBack, leave];
    await pick(deeds)();
    faults.push(...window.faults());
    await pass(pick([100, 3000, 15_000]));
  }
  faults.push(...(await closeWhenCalm(world, window, ACCOUNTS)));
  return faults;
});
