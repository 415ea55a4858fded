/*
 * Plays people who take back trades, answer quotes on Shenzhen's platform and click offers in
 * Shanghai, then compares what they were told with what the exchange holds. answer and click query
 * rows, pick one and pass its quote to answerTo, which collects the outcomes in parts. take leaves
 * nothing there, so trades taken back twice are found from the exchange's instructions alone. The
 * methods that act for a person remember the desk he had at the start and stop once he has
 * another. faults reads parts and the exchange, so it belongs after the actions.
 */
import {
  entrustProp,
  last_order_flag_const,
  PB_LBM,
  type RowOutcome,
  sleep,
  type TradeRow,
  textOf,
  toldOf,
} from '@ob/trade';
import { exceptCome } from '../../confirm-popups/common/send-order';
import { type Quote, QuoteAnswer } from '../../platforms/common/quote-answer';
import { beginAnswer } from '../../platforms/common/repeated-answers';
import { clickedQuote } from '../../platforms/common/shanghai-quotes';
import { shenzhenQuote } from '../../platforms/common/shenzhen-quotes';
import { ReleaseTerms, releaseAll, releaseDoubt } from '../../workflow/common/trade-release';
import type { Person } from './agreed-desk.testing';
import { type Desk, hear } from './desk.testing';
import type { World } from './world.testing';

const BOND = '148002';
/**
 * take declares under this number and answer asks for it by default, so the two must agree or the
 * other side finds nothing to answer.
 */
const NUMBER = '12';

/**
 * One thing somebody has tried to answer, with all he was told of it. The outcomes list is filled
 * in place by later attempts, and num is text because the form takes text; faults turns it back
 * into a number.
 */
interface Part {
  readonly name: string;
  readonly id: string;
  readonly projectid: number;
  readonly num: string;
  readonly outcomes: RowOutcome[];
}

/** Trades on Shenzhen's platform that one side wants to take back, and what the other one says to that. */
export class TradeEnds {
  /**
   * Grows for the whole run. Its length also yields the next quantity in answerTo, so removing
   * entries would make two parts look alike.
   */
  private readonly parts: Part[] = [];

  constructor(private readonly world: World) {}

  /** As the list's button does it. He presses again when nothing seems to come of it. */
  async take(person: Person, trade: TradeRow): Promise<void> {
    const { clock, between, chance } = this.world;
    const own = person.desk;
    const { szFixedIncome } = own.bond;
    // One to three presses, fewer if the desk is replaced meanwhile.
    for (let time = between(1, 3); time > 0 && person.desk === own; time--) {
      // A fresh copy goes in on each press, so that the caller's trade isn't the object that
      // validation works on.
      const rows = await szFixedIncome.validateTradeCancel([{ ...trade }]);
      const about = `taking back ${trade['kid']}`;
      // This is taken before he starts to think. cameSince carries that moment on to the sending
      // below, which can then tell what has arrived in between.
      const { text, cameSince } = releaseDoubt(own.cache, rows);
      const terms = new ReleaseTerms();
      terms.set({ tradeCancelNo: NUMBER, tradeCancelReason: '录入有误' });
      await sleep(clock, between(600, 10_000));
      // He may have moved to another desk while he was thinking, and rows and terms belong to the
      // old one.
      if (person.desk !== own) return;
      if (text) return person.say(`${about}: ${text}`);
      const host = { clock, cache: own.cache, rules: szFixedIncome };
      const agreed = rows.map((row) => terms.applied(row));
      // exceptCome wraps the release and gives back the function that is called here with the
      // agreed rows. One trade went in, so the first outcome is the one to tell.
      const [outcome] = await exceptCome(cameSince, (chosen) => releaseAll(host, chosen))(agreed, '');
      person.say(`${about}: ${outcome!.state} ${outcome!.reason}`);
      if (chance(50)) await sleep(clock, between(100, 5000));
    }
  }

  /** What another account has declared under this number, or wants to take back. */
  async answer(person: Person, projectid: number, kind: 'XSCJ' | 'JYJC', number = NUMBER): Promise<void> {
    const { chance, pick } = this.world;
    const own = person.desk;
    const asset = own.cache.asset(projectid)!;
    // The kind decides under which business the platform is asked, and shenzhenQuote below gets
    // the same kind, so the row and its reading match.
    const entrust_prop = kind === 'XSCJ' ? entrustProp.ZQXQXSSB : entrustProp.GSJYJC;
    const asked = { fundacct: asset.fundacct, stkcode: BOND, cbpconfer_id: number, entrust_prop };
    const told = toldOf(await own.line.api.callLBMAsync(PB_LBM.QUERY_SZFIXEDINCOME_QUOTE, asked, { isQuery: true }));
    if (person.desk !== own || !told.data.length) return;
    // projectid stands after the spread, so the answering account replaces whatever account the
    // picked row names.
    const row: TradeRow = { ...pick(told.data), projectid };
    await this.answerTo(person, own, shenzhenQuote(row, kind, chance(30)), projectid, textOf(row['exec_id']));
  }

  /** Takes a part of what others offer in Shanghai at a firm price. */
  async click(person: Person, projectid: number): Promise<void> {
    const own = person.desk;
    const told = toldOf(await own.line.api.callLBMAsync(PB_LBM.QUERY_FIXEDINCOME_QUOTE, {}, { isQuery: true }));
    if (person.desk !== own || !told.data.length) return;
    const row = this.world.pick(told.data) as TradeRow;
    // A row with a sale order is taken by its sale side, and the number of the buy order is
    // blanked so that the quote has one side. Without a sale order the row stays as it is, and its
    // buy order gives the id.
    const sale = textOf(row['saleordersno']);
    const quote = clickedQuote(sale ? { ...row, buyordersno: '' } : row);
    await this.answerTo(person, own, quote, projectid, sale || textOf(row['buyordersno']));
  }

  private async answerTo(person: Person, own: Desk, quote: Quote, projectid: number, id: string): Promise<void> {
    const { clock, between } = this.world;
    const about = `${quote.name} ${id} for ${projectid}`;
    person.say(`opens ${about}`);
    // He turns down whatever beginAnswer asks him, after a second, so a doubtful answer is dropped
    // here and never forced through.
    const ask = async (text: string) => {
      await sleep(clock, 1000);
      person.say(`leaves ${about}: ${text}`);
      return false;
    };
    // a part of an offer is known by its quantity
    const num = String(10 * (1 + this.parts.length));
    // A whole quote that the same account has met before goes on with its old part, so its
    // outcomes add up over several calls. A quote taken in part gets a new entry each time: with
    // two parts known already, its quantity is 10 * (1 + 2) = 30.
    const known = quote.isWhole && this.parts.find((one) => one.id === id && one.projectid === projectid);
    const part: Part = known || { name: about, id, projectid, num, outcomes: [] };
    if (!known) this.parts.push(part);
    for (let time = between(1, 3); time > 0 && person.desk === own; time--) {
      // Once he has been told that it is done he has no reason to press again. This also holds for
      // a whole quote met in an earlier call.
      if (part.outcomes.some(({ state }) => state === 'done')) return;
      // A function and not a list, so that whoever calls it later reads the instructions of that
      // moment.
      const instructions = () => own.cache.getInstr().values();
      // person.answered is handed over in every round, so what he has sent before is known to the
      // next attempt.
      const begun = await beginAnswer({ sent: person.answered, ask, clock, instructions }, quote);
      if (!begun) return;
      const answer = new QuoteAnswer(quote, {
        ...{ rules: own.bond, serves: () => true, stktype: () => '3' },
        account: (one) => own.cache.asset(one),
      });
      // The quantity is set for a part alone; a whole quote gets none. The refusal is read after
      // this, when the form has its values.
      answer.form.set({ projectid, ...(!quote.isWhole && { num }) });
      if (answer.refusal) return person.say(`${about}: ${answer.refusal}`);
      // The last argument sees outcomes as they come and keeps the refused ones, which faults
      // weighs against what is there.
      const outcome = await person.askIn(
        own,
        {
          ...{ input: () => answer.input, terms: answer, ready: async (sent) => ({ sent, row: sent }) },
          send: (input) => begun.send(answer, input),
        },
        (one) => one.state === 'refused' && part.outcomes.push(one),
      );
      // Without an outcome there is nothing to note, and the next round may try again.
      if (!outcome) continue;
      begun.note(outcome);
      hear(part.outcomes, outcome, (text) => person.say(`${about}: ${text}`));
    }
  }

  faults(): string[] {
    const { exchange } = this.world.firm.practice;
    const taken = new Map<unknown, number>();
    for (const instr of exchange.instrs.values()) {
      // what the other side has refused may be wanted again
      if (!['CE', 'CJ'].includes(instr.bsflag) || instr.lastorderflag === last_order_flag_const.wasteOrder) continue;
      // The operator is part of the key, so two people who take back the same trade count apart,
      // while one person doing it twice gives a count of 2 and a fault.
      const id = `${instr.projectid} ${textOf(instr['orig_business_id'])} by ${instr.directoperid}`;
      taken.set(id, (taken.get(id) ?? 0) + 1);
    }
    const answered = this.parts.flatMap(({ name, id, projectid, num, outcomes }) => {
      // An instruction belongs to a part when account and id agree. If it has no exec_id the
      // quantity must agree too: a part of 30 doesn't count one of 20 from the same offer.
      const all = [...exchange.instrs.values()].filter(
        (instr) =>
          instr.projectid === projectid &&
          [instr['contractno'], instr['exec_id']].some((one) => textOf(one) === id) &&
          (instr['exec_id'] || instr.instrqty === Number(num)),
      );
      const there = all.length;
      const count = (state: string) => outcomes.filter((one) => one.state === state).length;
      // two colleagues may want it while it waits for an approver: the exchange takes one
      const traded = all.filter(({ orderqty }) => orderqty > 0).length;
      if (traded > 1) return [`${name} was traded ${traded} times`];
      // Two outcomes told as done need two instructions; with one there, 1 < 2 is a fault.
      if (there < count('done')) return [`${name} was told as done, and isn't there`];
      // The last condition matters for a part without outcomes: there 0 refused equals 0 told,
      // which would otherwise read as wrongly refused.
      return there && count('refused') === outcomes.length && outcomes.length
        ? [`${name} is there, and was told as refused`]
        : [];
    });
    return [
      ...answered,
      ...[...taken].flatMap(([id, count]) => (count > 1 ? [`${id} is being taken back ${count} times`] : [])),
    ];
  }
}
