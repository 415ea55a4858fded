/*
 * Runs a dealer's page through 5 to 12 random steps against hedges that a manager on a second
 * connection places, and returns the faults it has found. Both projects first get a workflow that
 * ends at the dealer, so that the legs wait for him. Each step may place a hedge and harm some
 * calls, then tidies the page, and after that answers a hedge, presses in a hurry, takes a leg
 * back or reloads. A careful answer is judged at once against the firm's books. What hurry and
 * reloads leave behind is judged only at the end, after a time of recovery, when the story of each
 * hedge is put together from books, orders and messages.
 */
import { flowType_const, getStkid, PB_LBM } from '@ob/trade';
import { PublicCache } from '../../data/common/public-cache';
import { hedgeBooks, hedgeOrder } from '../../hedges/node/hedge-window.testing';
import { carelessHand, pressOn } from './careless.testing';
import { actions, hearOf, openTab } from './day-lists.testing';
import { buttonIn } from './dialogs.testing';
import { faultsOfHedge } from './hedge-faults.testing';
import { isSeen, readable } from './layout.testing';
import { seen, tidyUp } from './order-form.testing';
import { openWindow, simulatePages } from './window.testing';

// A dealer carries out the hedges of a manager: he answers each as a whole, and his terminal orders both legs, while some of it is taken
// back and his page begins anew. What he is told is so, and no leg stays alone without a word.

const [DEALER, SHARES, FUTURES] = [100009, 1001, 1004];
const calls = [PB_LBM.BATCH_INSTR_APPROVE, PB_LBM.BATCH_ORDER, PB_LBM.OB_STRATEGY_MODIFY];
/** He reads what each leg is. His terminal orders them by the hedge's terms. */
const unread = new RegExp(` of ${PB_LBM.BATCH_ORDER} `);

simulatePages('exec hedge page', async (world) => {
  const { pick, between, chance, tell, pass, firm } = world;
  const { workflows, changeWorkflow, exchange } = firm.practice;
  // The first workflow of each project keeps its first node and gets the dealer as its second and
  // last one. Without this the legs wouldn't come to his list, and the steps below would find
  // nothing to answer.
  for (const projectid of [SHARES, FUTURES]) {
    const [standard] = workflows.of(projectid);
    const flowtype = flowType_const.FLOWTYPE_DIRECTOR_TRADER;
    changeWorkflow({ ...standard!, flowtype, nodes: [standard!.nodes[0]!, [DEALER]] });
  }
  const books = hedgeBooks(world);
  const manager = await firm.open('100001', 'im');
  const window = await openWindow(world, String(DEALER));
  const { hand } = window;
  const quick = carelessHand(world, hand);
  const faults: string[] = [];
  const names = new Map<string, string>();
  /** Whose parts their manager has taken back himself. */
  const known: string[] = [];

  // The name is kept before anything is sent, so a hedge whose sending fails is judged at the end
  // too. The sending isn't awaited: one second passes, and what is booked by then goes to the log.
  // Names end in 号, so 期现1号 is never found within a longer number.
  const place = async () => {
    const name = `期现${names.size + 1}号`;
    const terms = { priority: pick(['0', '1', '2']), stkQty: pick([0.25, 0.5, 1]), ftQty: pick([1, 2, 3]) };
    const prices = [pick([92, 109]), pick([92, 109])] as const;
    const wanted = { isAwaited: true, name, prices };
    const { uuid, send } = hedgeOrder(manager, { publicCache: new PublicCache() }, terms, wanted, world);
    names.set(uuid, name);
    void send();
    await pass(1000);
    tell(
      `placed ${name} ${JSON.stringify({ ...terms, prices })}: ${books.booked(uuid).map(({ instrsno }) => instrsno)}`,
    );
  };
  // Takes back a single leg, so the other one may stay alone. The note in known later stands among
  // the texts that name this hedge, as if the page had told of it.
  const interfere = () => {
    const rows = [...exchange.instrs.values()].filter(({ instrstkstatus }) => instrstkstatus === '1');
    if (!rows.length) return;
    const row = pick(rows);
    const name = names.get(String(row.hedgeuuid));
    tell(`its manager takes back ${row.stkcode} of ${name}`);
    exchange.cancelInstr(row.instrsno, getStkid(row));
    known.push(`${name}剩余`);
  };
  const groups = () => [...(seen('.instr-manage .rows')?.querySelectorAll('.isGroup') ?? [])].filter(isSeen);
  /** Either leg stands for both. */
  const answer = async () => {
    if (!groups().length) return;
    await hand.click(pick(groups()).querySelector('.stkcode'));
    await pass(1000);
    const desk = seen('.exec-desk .exec-form');
    // The heading holds the instruction's number among other words, so all but digits go. Either
    // leg's number leads to the hedge, since the books are searched by any of its rows.
    const number = Number(readable(desk?.querySelector('h3')).replace(/\D/g, ''));
    const [id] = [...names.keys()].filter((one) => books.booked(one).some(({ instrsno }) => instrsno === number));
    const name = pick(['execute', 'execute', 'execute', 'refuseToExecute'] as const);
    const button = buttonIn(desk, name === 'execute' ? /整个/ : /^拒绝/);
    if (!id || !button) return tell(`the hedge isn't there: ${readable(desk)}`);
    // Taken before the click, and the same row objects are looked at again afterwards. This counts
    // on the firm changing its rows in place: copies would still say N, and a good answer would
    // look like a fault.
    const waiting = books.booked(id).filter(({ confirmstatus }) => confirmstatus === 'N');
    tell(`means to ${name} ${names.get(id)} by ${number}`);
    // Set on the clock before the click, so that it can fall while the answer is still on its way.
    if (chance(25)) world.clock.after(between(0, 5000), interfere);
    const { said, text } = await hearOf(world, window, actions[name], waiting.length, () => hand.click(button));
    const left = waiting.filter(({ confirmstatus }) => confirmstatus === 'N').length;
    tell(`${said} "${text}": ${left} of ${waiting.length} still wait`);
    if (said === 'silent') faults.push(`nobody says what became of ${name} ${names.get(id)}: ${text}`);
    if (said === 'done' && left)
      faults.push(`${left} of ${names.get(id)} still wait, and it was told as done: ${text}`);
    // A refusal is false only if nothing waits any more. With 2 waiting and 1 left it may stand,
    // with 0 left it is a fault. Without the check of the length, a hedge that had nothing waiting
    // would count as done.
    if (said === 'refused' && waiting.length && !left)
      faults.push(`${names.get(id)} was told as refused, and is done: ${text}`);
  };
  // Nothing is judged here, as a hurried hand doesn't know what it has agreed to. F10 is pressed
  // even if no group was there to tick.
  const answerInHurry = async () => {
    const group = pick(groups());
    if (group) await quick.click(group.querySelector('.check_box'));
    await quick.press('F10');
    await pressOn(world, quick, 2);
  };

  for (let step = between(5, 12); step > 0; step--) {
    if (names.size < 5 && chance(60)) await place();
    if (chance(35)) world.harm(calls, ['instr', 'order', 'match']);
    const stays = await tidyUp(world, hand);
    if (stays) faults.push(`it can't be closed: ${stays}`);
    if (!seen('.instr-manage')) await window.openMenu('指令管理');
    await openTab(hand, '待处理');
    await pass(500);
    // Of a hundred draws 60 answer with care, 20 hurry, 10 take a leg back and 10 reload. A step
    // that throws is only logged as given up, since a control may vanish under the hand.
    const what = between(0, 99);
    if (what < 60) await answer().catch(({ message }) => tell(`gave up: ${message}`));
    else if (what < 80) await answerInHurry().catch(({ message }) => tell(`gave up: ${message}`));
    else if (what < 90) interfere();
    else await window.reload(world.isSudden());
    faults.push(...window.faults().filter((fault) => !unread.test(fault)));
    await pass(pick([100, 3000, 15_000, 40_000]));
  }
  await world.recover(5 * 60_000);
  const { hedgeService } = await import('../../hedges/page/hedge-service');
  for (const [id, name] of names) {
    const rows = books.booked(id);
    // The status is 0 for a hedge that never got a row, so statusOf isn't asked about one that the
    // books don't know.
    const story = {
      ...{ name, rows, orders: books.ordersOf(id), status: rows.length && books.statusOf(id) },
      texts: [...window.told, ...known].filter((text) => text.includes(name)).join('\n'),
      isLookedAfter: hedgeService['running'].has(id),
      ...{ isRefused: false, isByHand: false, isTwice: false },
    };
    faults.push(...faultsOfHedge(story, tell));
  }
  manager.line.close();
  await window.close();
  return faults;
});
