/*
 * Drives the lending service and its forms without a window, and compares what they told with what
 * the lender holds. The steps start loans and extensions without waiting for them, so several may
 * be under way while the desk is closed and opened again. `page` is the desk in use: whatever was
 * begun remembers its own one and stops, or is no longer heard, once another has taken its place.
 * After the recovery, demands and extensions are counted for each wish and loan.
 */
import { findNextTradeDay, isTradeDay, newMessageId, PB_LBM, type RowOutcome, sleep, textOf, toldOf } from '@ob/trade';
import type { PageLine } from '../../data/node/page-line.testing';
import { LendingApplyForm } from '../../lending/common/apply-form';
import type { LendingOutcome } from '../../lending/common/connector';
import { LendingExtendSettings } from '../../lending/common/contract-extend';
import { extendFault, fetchContractSummary } from '../../lending/common/contracts';
import { genDurationOptions } from '../../lending/common/durations';
import { LendingHub } from '../../lending/common/lending-hub';
import { type LendingDays, lendingValidators } from '../../lending/common/lending-rules';
import { LendingService } from '../../lending/common/lending-service';
import { SecurityMerge } from '../../lending/common/source-merge';
import { doubtsOf, faultsOfTold, openDesk, think, userStore } from './desk.testing';
import { simulate } from './world.testing';

// What is asked of the lender of securities, in the form and from his sources, and loans that shall end later. Each is asked for once,
// unless its user says that he means it again.

const PROJECT = 1010;
const calls = [
  ...[PB_LBM.SECURITIESLENDING_DEMANDPOST, PB_LBM.SECURITIESLENDING_DEMANDPOST, PB_LBM.SECURITIESLENDING_DEMANDGET],
  ...[PB_LBM.SECURITIESLENDING_CONTRACT_EXTEND, PB_LBM.SECURITIESLENDING_CONTRACT_EXTEND],
  PB_LBM.REFCASHCOMPACT_EXTEND_QUERY_GET,
];
const calendar = { min: 0, max: 0 };

/** So many of a share, by which number it is known. */
interface Wish {
  readonly name: string;
  readonly qty: number;
  /**
   * True for the sources, false for the form. It may change between attempts, so one wish can be
   * asked for both ways.
   */
  isMerged: boolean;
  /**
   * The states heard while the page that asked was still in use; it stays empty if nothing was
   * heard.
   */
  readonly told: LendingOutcome['state'][];
}

simulate('lending', async (world) => {
  const { firm, chance, pick, between, tell, pass, clock } = world;
  const { exchange, day } = firm.practice;
  const { lender, credit } = exchange;
  const store = userStore(world);
  const settings = new Map<string, unknown>();
  const days: LendingDays = {
    today: () => textOf(day.today),
    businessDay: () => textOf(day.today),
    isTradeDay: (one) => isTradeDay(calendar, one),
    nextTradeDay: (one) => findNextTradeDay(calendar, one),
  };
  const rules = lendingValidators(days);
  // Goes to `think` with each question. While `isAsked` is set, the steps start nothing new.
  const reader = { isAsked: false };
  // `store` and `settings` are made once, outside, so a new desk finds what the last one kept
  // there. The service is built anew each time.
  const come = async () => {
    const desk = await openDesk(world, store);
    const { cache } = desk;
    const line = desk.line as PageLine;
    const accounts = () => cache.getAsset().filter((account) => account.isCreditAsset());
    const service = new LendingService({
      ...{ clock, newId: newMessageId, writeLogBatch() {} },
      kept: doubtsOf(world, desk, 'Lending', settings),
      callConnector: (funcid, params, answered, limits) =>
        line.messages.callConnector(funcid, params, answered, limits),
      callObop: (request, answered, timeout, replies) => line.api.callObop({ ...request }, answered, timeout, replies),
      showMessage: (_title, text) => tell(`box: ${text}`),
      accountOf: (clientId) => accounts().find((account) => textOf(account['custid']) === clientId),
    });
    const ask = async (funcid: number, params: object = {}) =>
      toldOf(await line.api.callLBMAsync(funcid, params, { isQuery: true }));
    const contracts = () => fetchContractSummary({ ask, service, accounts });
    return { desk, service, hub: new LendingHub(service, accounts), contracts };
  };
  let page = await come();
  let pages = 0;
  const clientId = textOf(page.desk.cache.asset(PROJECT)!['custid' as never]);
  const stock = { stkcode: '600020', market: '1', name: '' };
  const offer = lender.offers.T0.find((one) => one.security.code === stock.stkcode && one.duration === '7')!;

  const wishes: Wish[] = [];
  // He declines each repeat, so whatever the harm on the way, a wish may be at the lender once at
  // most.
  const agrees =
    ({ name }: Wish) =>
    async (question: string) => {
      await think(world, reader, 15_000);
      tell(`${name}: ${question} no`);
      return false;
    };
  /** The form and the popup of the sources are each one; who waits for the first may open the other. */
  const busy = new Set<unknown>();
  // The key holds the way and the page, as in 'true 0' for the sources on the first page. An
  // attempt that hangs on a closed page therefore doesn't block the next page. It is made once, as
  // `isMerged` and `pages` may change before the attempt ends.
  const borrow = async (wish: Wish) => {
    const place = `${wish.isMerged} ${pages}`;
    if (busy.has(place)) return;
    busy.add(place);
    await submit(wish).finally(() => busy.delete(place));
  };
  const submit = async (wish: Wish) => {
    // Kept for comparison after each wait: what was begun on a page that has been closed must not
    // go on or be heard.
    const own = page;
    const { service, hub } = own;
    const hear = (state: LendingOutcome['state'], reason: string) => {
      if (page !== own) return;
      wish.told.push(state);
      tell(`${wish.name}: ${state} ${reason}`);
    };
    tell(`asks for ${wish.name}`);
    if (wish.isMerged) {
      // The source has far more than any wish asks for, so the quantity isn't what stops it.
      const row = { kid: '1', stockCode: stock.stkcode, duration: '7', rate: offer.rate, stockNum: 1_000_000 };
      const merge = new SecurityMerge({ service, hub, rules, days }, [row], 'T0', clientId);
      merge.type(merge.lines[0]!, { borrow_num: String(wish.qty) });
      merge.type(merge.lines[0]!, { borrow_rate: '9' });
      // Whether it may be repeated is settled before anything is submitted.
      if (!(await merge.mayRepeat(agrees(wish))) || page !== own) return;
      const summary = await merge.submitData();
      if (!summary) tell(`${wish.name}: ${merge.errorTips}`);
      // The list carries a state for its entries, and 'done' is heard from it as well as failures.
      for (const { state, failReason } of summary?.failReason ?? []) hear(state, failReason);
      return;
    }
    const form = new LendingApplyForm(
      {
        ...{ service, hub, rules, days, agrees: (_title, text) => agrees(wish)(text) },
        told: ({ state, reason }) => hear(state, reason),
      },
      { clientId, stock, demandNum: String(wish.qty), durations: genDurationOptions('7', '9') },
    );
    // the lender's rates take the place of what stands there
    await sleep(clock, between(1000, 3000));
    // With a question open elsewhere he can't go on typing here. Nothing has been sent, and the
    // wish may be taken up again.
    if (page !== own || reader.isAsked) return;
    form.type('7', { rate: '9' });
    // The outcome comes through `told` above; here only what kept the form from being submitted is
    // noted.
    if (!(await form.form.submit())) tell(`${wish.name}: ${form.form.errorMsg}`);
  };

  // `end` is the day before any extension. It is copied because `loan.end` is read again later as
  // the day reached.
  const loans = credit.loans
    .of(PROJECT, Number(day.today))
    .map((loan) => ({ loan, end: loan.end, sent: 0, told: [] as Pick<RowOutcome, 'state'>[] }));
  /** He lets it run for a week more, unless the list says that it does. */
  const extend = async (one: (typeof loans)[number]) => {
    const { loan, end } = one;
    const own = page;
    const { rows } = await own.contracts();
    const row = rows.find((one) => textOf(one['cashcompact_id']) === loan.compactId && one['projectid'] === PROJECT);
    // Goes on only while the list still shows the first end, so a loan that is seen to run longer
    // isn't extended again.
    if (!row || page !== own || textOf(row['valid_date']) !== String(end)) return;
    const fault = extendFault(row, days.today());
    if (fault) return tell(`${loan.compactId}: ${fault}`);
    const form = new LendingExtendSettings({ service: own.service, days }, [row]);
    form.extendDateOnChange(form.lines[0]!, '7');
    await sleep(clock, between(600, 15_000));
    if (page !== own) return;
    const leaves = async (question: string) => {
      await think(world, reader, 15_000);
      tell(`${loan.compactId}: ${question} no`);
      return false;
    };
    // An empty string means that nothing speaks against it. Since `leaves` declines, a doubtful
    // extension isn't sent a second time.
    if ((await form.whyNot(leaves, clock)) !== '' || page !== own) return;
    tell(`extends ${loan.compactId}`);
    // Counted before the answer is awaited, so it holds even if the page is closed meanwhile.
    one.sent++;
    const { failReason } = await form.submit();
    // The form was given one row, so the first entry is the one for this loan.
    if (page === own) one.told.push(failReason[0]!);
    tell(`${loan.compactId}: ${failReason[0]!.state} ${failReason[0]!.failReason}`);
  };

  for (let step = between(6, 14); step > 0; step--) {
    if (chance(50)) world.harm(calls);
    // The latest wish without a final answer; unknown outcomes and silence leave it open.
    const open = wishes.filter(({ told }) => !told.includes('done') && !told.includes('refused')).at(-1);
    if (reader.isAsked) {
      // he reads
    } else if (chance(35)) void extend(pick(loans));
    else if (chance(80)) {
      const number = wishes.length + 1;
      // The quantity follows the number, 300 for the third wish, and so tells the demands apart.
      // The wish joins the list only if it is chosen below.
      const made = { name: `wish ${number}`, qty: 100 * number, isMerged: chance(50), told: [] };
      const wish: Wish = (chance(60) && open) || made;
      if (wish === made) wishes.push(wish);
      // he tries it the other way
      if (chance(30)) wish.isMerged = !wish.isMerged;
      // Not awaited, so the next steps run while this one is still under way.
      void borrow(wish);
    } else {
      // An open question goes with its page. Were `isAsked` left set, the steps would do nothing
      // from then on.
      page.desk.close(world.isSudden());
      reader.isAsked = false;
      pages++;
      page = await come();
    }
    await pass(pick([100, 1000, 5000, 15_000, 40_000, 130_000]));
  }
  await world.recover(3 * 60_000);

  const faults: string[] = [];
  for (const { name, qty, told } of wishes) {
    // Client, share, quantity and channel together pick out the demands of one wish.
    const there = [...lender.demands.values()].filter(
      (one) =>
        one.clientId === clientId && one.security.code === stock.stkcode && one.qty === qty && one.channel === 'OBL',
    ).length;
    const done = told.filter((state) => state === 'done').length;
    if (there > 1) faults.push(`${name} was asked for ${there} times`);
    if (there < done) faults.push(`${name} was told as done ${done} times, and is there ${there} times`);
    // A fault only if each answer was a refusal. After 'unknown' and then 'refused', one demand
    // may well be there from the first attempt.
    if (there && told.length && told.every((state) => state === 'refused'))
      faults.push(`${name} is there, and was refused`);
  }
  for (const { loan, end, sent, told } of loans) {
    // Only extensions that succeeded count, and one for each loan is the most that he wanted.
    const times = [...lender.extensions.values()].filter((one) => one.loan === loan && one.status === 'SUCCESS').length;
    if (times > 1) faults.push(`${loan.compactId} runs ${times} weeks more, from ${end} until ${loan.end}`);
    faults.push(...faultsOfTold(loan.compactId, { sent, there: times }, told));
  }
  page.desk.close();
  return faults;
});
