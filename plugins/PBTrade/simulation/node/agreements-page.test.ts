/*
 * Drives the agreements lists in a simulated window through random steps and returns the faults it
 * finds. A step opens a tab and a list, picks a row, begins a deed on it, fills in the form and
 * answers the questions that follow. The careful way compares what the page told with the
 * instructions that came to `exchange.instrs`; the hurried way relies on what the window itself
 * reports. Leftover dialogs are closed before a step starts, because the steps find their form
 * through `question()`.
 */
import { last_order_flag_const, PB_LBM } from '@ob/trade';
import { fundAccountOf } from '../../../../practice/common/base-info/accounts';
import type { InstrRow } from '../../../../practice/common/exchange/rows';
import { carelessHand, pressOn } from './careless.testing';
import { buttonIn, titleOf } from './dialogs.testing';
import { textOf } from './eye.testing';
import { fill, named } from './fields.testing';
import type { Hand } from './hand.testing';
import { isSeen, question, readable } from './layout.testing';
import { seen, tidyUp } from './order-form.testing';
import { closeWhenCalm, openWindow, simulatePages } from './window.testing';

// Agreed repos and bond loans that run are ended, renewed and pledged otherwise from their lists, and what partners want of them is taken or
// refused there: each once, as its user has filled it in, and he is told what became of it.

const [USER, APPROVER, ACCOUNT] = [100001, 100010, 1002];
const calls = [PB_LBM.INSTR_ORDER_MULTI, PB_LBM.INSTR_ORDER_MULTI, PB_LBM.INSTR_ORDER_MULTI, PB_LBM.RISK_PRECALC];
/**
 * Counted down by 100 a round in `act`, though a round lasts longer when the user reads, so the
 * real wait can exceed these 150 seconds.
 */
const PATIENCE = 150_000;
const LISTS = '[aria-label=未结算协议]';

const tabs = ['上海协议回购', '深圳协议回购', '债券借贷'] as const;
/**
 * A deed has either an `action`, begun with a button, or an `answer`, chosen as a label within the
 * form, and the code tells them apart by which is set. Five of the ten are answers.
 */
const deeds = [
  ...(['expiredPurchase', 'expiredContinue'] as const).map((action) => ({ action, list: '到期协议' })),
  ...(['earlyStop', 'pledgeChange'] as const).map((action) => ({ action, list: '未到期协议' })),
  { action: 'releasePledge', list: '过期协议' },
  ...['接受', '接受', '接受', '拒绝', '拒绝'].map((answer) => ({ answer, list: '非公开行情' })),
] as const;
type Deed = { readonly list: string; readonly action?: string; readonly answer?: string };

/** What is asked for beside what stands there already. */
const typed: Readonly<Record<string, string>> = {
  ...{ price: '2.5', buybackDays: '7', instrqty: '2000', targetFullAmount: '0', targetPayAmount: '0' },
  ...{ yieldAmount: '0', alloc_settl_curr_amt: '0', settl_curr_amt: '0', underly_short_balance: '0' },
};

simulatePages('agreements page', async (world) => {
  const { pick, between, chance, tell, pass, firm } = world;
  const { exchange } = firm.practice;
  if (chance(50)) {
    const [standard] = firm.practice.workflows.of(ACCOUNT);
    firm.practice.changeWorkflow({ ...standard!, flowtype: '1', nodes: [standard!.nodes[0]!, [APPROVER]] });
    tell('an approver is asked');
  }
  const window = await openWindow(world);
  const { hand, told } = window;
  const quick = carelessHand(world, hand);
  const faults: string[] = [];

  const rows = () => [...(seen(LISTS)?.querySelectorAll<HTMLElement>('.GridRow') ?? [])].filter(isSeen);
  const open = async (own: Hand, tab: string, { list }: Deed) => {
    await window.openMenu('固收指令');
    for (let left = 300; left > 0 && !named('.order-tabs *', tab); left--) await pass(500);
    await own.click(named('.order-tabs *', tab));
    await pass(1000);
    // what is to be known of repos is told once
    await tidyUp(world, hand);
    // `startsWith` and not `includes`: 未到期协议 contains 到期协议, so a looser match could open the wrong
    // one of these two lists.
    await own.click(
      [...document.querySelectorAll(`${LISTS} label`)].find((one) => isSeen(one) && readable(one).startsWith(list)),
    );
    await pass(between(300, 3000));
    const ask = named('button', '查询 Enter');
    if (!ask) return;
    const field = (name: string) => ask.closest('form')?.querySelector(`[data-field=${name}] input`);
    if (field('trader')) {
      await fill(own, field('stkcode'), pick(['175301', '175302']));
      await fill(own, field('trader'), 'W001');
    } else {
      await fill(own, field('projectid'), fundAccountOf({ projectid: ACCOUNT }));
      await pass(500);
      await own.press('Enter');
    }
    await own.click(ask);
    await pass(3000);
  };
  // With an action the first click marks the row and the button works on it; without one the same
  // cell is clicked a second time to open the form.
  const begin = async (own: Hand, { action }: Deed, row: HTMLElement) => {
    const cell = row.querySelector('[role=gridcell]');
    await own.click(cell);
    if (action) {
      await pass(500);
      await own.click(seen(`[data-action=${action}]`));
    } else await own.click(cell);
  };
  const fillIn = async (own: Hand, tab: string, { answer }: Deed) => {
    const asked = question()!;
    if (answer) await own.click(named('label', answer, asked));
    await pass(300);
    for (const field of [...asked.querySelectorAll<HTMLElement>('[data-field]')].filter(isSeen)) {
      const [name, input] = [field.dataset['field']!, field.querySelector('input')];
      if (!input || input.value || /radio|checkbox/.test(input.type)) continue;
      // A placeholder such as `应归还 500` yields 500, which goes before the fixed value in `typed`;
      // a field found in neither is left empty.
      const owed = /应归还 (\d+)/.exec(input.placeholder)?.[1];
      const text = name === 'stkcode' ? (tab.startsWith('上海') ? '175304' : '148304') : (owed ?? typed[name]);
      if (!text) continue;
      await fill(own, input, text);
      await pass(500);
      if (input.role === 'combobox') await own.press('Enter');
    }
  };

  /** He reads each question, fills in what is asked for, and hears what becomes of it. */
  const act = async (tab: string, deed: Deed, row: HTMLElement) => {
    // Both marks are taken before the first click. New instructions are those after the first
    // `before` ones, which relies on insertion order and on none being removed.
    const [before, heard] = [exchange.instrs.size, told.length];
    const came = () => [...exchange.instrs.values()].slice(before).filter((one) => one.directoperid === USER).length;
    const say = (said: string, text = '') => {
      tell(`${said} ${text}; ${came()} have come`);
      return { said, came: came(), text };
    };
    await begin(hand, deed, row);
    let [isFilled, isPressed] = [false, false];
    for (let left = PATIENCE; left > 0; left -= 100) {
      await pass(100);
      const asked = question();
      const isForm = Boolean(asked?.querySelector('.contract-operation'));
      if (!asked) {
        // The form may take a moment to come up, so an empty page means `kept` no sooner than 3
        // seconds in; once the form was submitted, it means `done`.
        if (left > PATIENCE - 3000 && !isPressed) continue;
        await pass(500);
        return say(isPressed ? 'done' : 'kept', told.slice(heard).join(' '));
      }
      const text = textOf(asked);
      if (isForm && !isFilled) {
        isFilled = true;
        await fillIn(hand, tab, deed);
        continue;
      }
      // The form still stands after it was submitted, so it is either being sent or shows why it
      // failed. The second look after 500 ms keeps a passing state from being read as the result.
      // `unknown` is tested before `refused`, so a text with both counts as unknown.
      if (isForm && isPressed) {
        if (/正在提交/.test(text)) continue;
        await pass(500);
        if (question() !== asked || /正在提交/.test(textOf(asked))) continue;
        const fault = readable(asked.querySelector('.tm-form-message'));
        await hand.press('Escape');
        return say(/未知|未收到应答/.test(text) ? 'unknown' : /未提交：/.test(text) ? 'refused' : 'kept', fault);
      }
      await pass(between(600, 3000));
      // Reading took up to 3 seconds, in which the dialog may have been replaced or a trial
      // calculation begun; what was read is then out of date and another round is needed.
      if (question() !== asked || /试算中/.test(textOf(asked))) continue;
      const button = buttonIn(asked, /^(确认|确定|继续|提交)/);
      // A warning that the same thing may have been submitted before makes him step back, so a
      // repeated try after a lost answer ends as `kept`.
      const isMeant = button && !button.matches(':disabled') && !/已提交过|已对该合约|可能重复/.test(text);
      tell(`${isMeant ? 'agrees to' : 'leaves'} ${titleOf(asked)}: ${text.slice(0, 300)}`);
      if (isMeant) await hand.click(button);
      else await hand.press('Escape');
      if (!isMeant) return say('kept', text.slice(0, 100));
      // Set by the form's button alone: agreeing to another question first doesn't turn an empty
      // page into `done`.
      isPressed ||= isForm;
    }
    return say('silent');
  };
  const actWithCare = async () => {
    const [tab, deed] = [pick(tabs), pick(deeds) as Deed];
    tell(`${tab}, ${deed.list}, ${deed.action ?? deed.answer}`);
    await open(hand, tab, deed);
    // who has lent waits for the other side
    const row = pick(
      rows()
        .filter((one) => !deed.action || /协议正回购|证券借入/.test(readable(one)))
        .slice(0, 8),
    );
    if (!row) return tell('there are none');
    const text = readable(row);
    tell(`clicks ${text}`);
    const begun = exchange.instrs.size;
    // what a partner has refused may be wanted again
    const isOpen = ({ lastorderflag }: InstrRow) => lastorderflag !== last_order_flag_const.wasteOrder;
    /** Others may arrive late. */
    const countSame = () => {
      // Size of the largest group alike in `bsflag` and `stkid`: three open newcomers, two of them
      // alike, give 2, and the 0 covers there being none. Counting starts at `begun`, so an
      // instruction of the first try that shows up during the third is still found.
      const all = [...exchange.instrs.values()].slice(begun).filter(isOpen);
      return Math.max(
        0,
        ...all.map((one) => all.filter((other) => one.bsflag === other.bsflag && one.stkid === other.stkid).length),
      );
    };
    // The same deed is tried again while its result is `unknown` or `done` and a row with the same
    // text still stands; a second instruction then shows as a total above 1.
    for (let times = between(1, 4); times > 0; times--) {
      const same = rows().find((one) => readable(one) === text);
      if (!same) return;
      if (chance(35)) firm.practice.faults.add({ kind: pick(['lose', 'late']), funcid: calls[0]!, ms: 60_000 });
      // `came` covers this try alone and `total` the whole run of tries: the first checks what was
      // told, the second looks for doubles.
      const { said, came, text: reason } = await act(tab, deed, same);
      const total = countSame();
      const name = `${deed.action ?? deed.answer} of ${text}`;
      if (total > 1) faults.push(`${name} is there ${total} times`);
      if (said === 'silent') faults.push(`nobody says what became of ${name}`);
      if (said === 'done' && !came) faults.push(`${name} was told as done, and isn't there: ${reason}`);
      if (/refused|kept/.test(said) && came) faults.push(`${name} was told as ${said}, and is there: ${reason}`);
      // its list may show it until the other side or an approver has dealt with it
      if (!/unknown|done/.test(said)) return;
      if (chance(30)) {
        await window.reload(world.isSudden());
        await open(hand, tab, deed);
      }
      await pass(pick([100, 5000, 60_000]));
    }
  };
  const actInHurry = async () => {
    const [tab, deed] = [pick(tabs), pick(deeds) as Deed];
    tell(`in a hurry: ${tab}, ${deed.list}, ${deed.action ?? deed.answer}`);
    const hurry = async () => {
      await open(quick, tab, deed);
      // With no rows this throws, and the catch below turns it into giving up; `pressOn` follows
      // in either case.
      await begin(quick, deed, rows()[0]!);
      await pass(between(100, 3000));
      if (question()?.querySelector('.contract-operation')) await fillIn(quick, tab, deed);
    };
    await hurry().catch(({ message }) => tell(`gave up: ${message}`));
    await pressOn(world, quick, 5);
    // nobody can leave it then
    for (let left = 30; left > 0 && /正在提交/.test(readable(question())); left--) await pass(500);
  };

  for (let step = between(4, 9); step > 0; step--) {
    if (chance(50)) world.harm(calls, ['instr', 'bbcontract'], { uid: USER, accounts: [ACCOUNT] });
    const stays = await tidyUp(world, hand);
    if (stays) faults.push(`it can't be closed: ${stays}`);
    await pick([actWithCare, actWithCare, actWithCare, actInHurry])();
    faults.push(...window.faults());
    await pass(pick([100, 1000, 15_000]));
  }
  faults.push(...(await closeWhenCalm(world, window, [ACCOUNT], 60_000)));
  return faults;
});
