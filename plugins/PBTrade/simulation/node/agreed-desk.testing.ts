import { sleep, type TradeRow, textOf, toDisposable } from '@ob/trade';
import { DeclarationQuestion, type Declaring } from '../../confirm-popups/common/declaration-question';
import { doubtOfOrders } from '../../confirm-popups/common/send-order';
import type { RowOutcome } from '../../order-entry/common/contracts';
import { type DeclaredBusiness, type DeclaredHost, DeclaredOrder } from '../../order-entry/common/declared-order';
import { SentAnswers } from '../../rules/common/sent-answers';
import { type Desk, doubtsOf, openDesk, userStore } from './desk.testing';
import type { World } from './world.testing';

// Somebody who agrees on trades with others, page after page. He reads what he is asked, and says no to whatever may be there already.

export type Person = Awaited<ReturnType<typeof openPerson>>;

export async function openPerson(world: World, account: string) {
  const { clock, tell, between, chance } = world;
  const store = userStore(world);
  /** The settings that outlive a page. */
  const settings = new Map<string, unknown>();
  let desk: Desk = await openDesk(world, store, account);
  let answered = new SentAnswers();
  const say = (text: string) => tell(`${account}: ${text}`);

  /** A question is there until its user has decided on it, or his page is gone. */
  const askIn = async (
    own: Desk,
    declaring: Declaring,
    heard?: (outcome: RowOutcome) => void,
  ): Promise<RowOutcome | undefined> => {
    const isTried = chance(50);
    const { cache } = own;
    const doubtAbout = (rows: readonly TradeRow[]) => doubtOfOrders(cache.untold, rows);
    const question = new DeclarationQuestion(declaring, { ...{ clock, cache, doubtAbout, isTried }, trace() {} });
    const { confirmation } = question;
    confirmation.startTrial();
    for (let time = 0; time < 3; time++) {
      await sleep(clock, between(600, 15_000));
      if (desk !== own) return undefined;
      question.lookAgain();
      const doubt = question.doubt + question.orderDoubt;
      if (doubt) {
        say(`leaves it: ${doubt}`);
        break;
      }
      const sending = question.press();
      // an Enter that bounces
      if (chance(30)) void question.press();
      const outcome = await sending;
      // nobody reads that any more
      if (desk !== own) return { row: {}, state: 'unknown', reason: '页面已关闭' };
      if (outcome) heard?.(outcome);
      if (outcome && outcome.state !== 'refused' && outcome.state !== 'kept') return outcome;
      say(`reads ${outcome?.reason || confirmation.refusal}`);
      if (outcome && chance(60)) break;
    }
    question.leave();
    return undefined;
  };

  return {
    ...{ account, say, askIn },
    get desk() {
      return desk;
    },
    /** What this page of his has answered. */
    get answered() {
      return answered;
    },
    doubts: (business: string) => doubtsOf(world, desk, business, settings),
    /** A form that is filled in and sent. Gives what its user reads of it. */
    async declare(business: DeclaredBusiness, fill: (order: DeclaredOrder) => void) {
      const own = desk;
      let outcome: RowOutcome | undefined;
      const refusals: RowOutcome[] = [];
      const host: DeclaredHost = {
        ...{ clock, search: () => [], isTrader: () => true, vaildNextFlow: async () => true },
        cache: own.cache as never,
        rules: { bond: own.bond },
        watchQuote: () => toDisposable(() => {}),
        async ask({ input, send }) {
          const checks = { input: () => input, ready: async (sent: TradeRow) => ({ sent, row: sent }) };
          outcome = await askIn(own, { ...checks, send }, (one) => one.state === 'refused' && refusals.push(one));
          return outcome;
        },
      };
      const order = new DeclaredOrder(business, host);
      fill(order);
      await order.form.submit();
      const told = order.form.errorMsg;
      return { outcome, refusals, told: textOf(told) };
    },
    async comeBack() {
      desk.close(world.isSudden(account));
      desk = await openDesk(world, store, account);
      answered = new SentAnswers();
    },
    close: () => desk.close(),
  };
}
