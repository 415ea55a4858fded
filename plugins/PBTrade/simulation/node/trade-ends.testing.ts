import { entrustProp, PB_LBM, sleep, type TradeRow, textOf, toldOf } from '@ob/trade';
import { exceptCome } from '../../confirm-popups/common/send-order';
import { QuoteAnswer } from '../../platforms/common/quote-answer';
import { beginAnswer } from '../../platforms/common/repeated-answers';
import { shenzhenQuote } from '../../platforms/common/shenzhen-quotes';
import { ReleaseTerms, releaseAll, releaseDoubt } from '../../workflow/common/trade-release';
import type { Person } from './agreed-desk.testing';
import type { World } from './world.testing';

const BOND = '148002';
const NUMBER = '12';

/** Trades on Shenzhen's platform that one side wants to take back, and what the other one says to that. */
export class TradeEnds {
  constructor(private readonly world: World) {}

  /** As the list's button does it. He presses again when nothing seems to come of it. */
  async take(person: Person, trade: TradeRow): Promise<void> {
    const { clock, between, chance } = this.world;
    const own = person.desk;
    const { szFixedIncome } = own.bond;
    for (let time = between(1, 3); time > 0 && person.desk === own; time--) {
      const rows = await szFixedIncome.validateTradeCancel([{ ...trade }]);
      const about = `taking back ${trade['kid']}`;
      const { text, cameSince } = releaseDoubt(own.cache, rows);
      const terms = new ReleaseTerms();
      terms.set({ tradeCancelNo: NUMBER, tradeCancelReason: '录入有误' });
      await sleep(clock, between(600, 10_000));
      if (person.desk !== own) return;
      if (text) return person.say(`${about}: ${text}`);
      const host = { clock, cache: own.cache, rules: szFixedIncome };
      const agreed = rows.map((row) => terms.applied(row));
      const [outcome] = await exceptCome(cameSince, (chosen) => releaseAll(host, chosen))(agreed, '');
      person.say(`${about}: ${outcome!.state} ${outcome!.reason}`);
      if (chance(50)) await sleep(clock, between(100, 5000));
    }
  }

  /** What another account has declared under this number, or wants to take back. */
  async answer(person: Person, projectid: number, kind: 'XSCJ' | 'JYJC', number = NUMBER): Promise<void> {
    const { clock, chance, pick } = this.world;
    const own = person.desk;
    const asset = own.cache.asset(projectid)!;
    const entrust_prop = kind === 'XSCJ' ? entrustProp.ZQXQXSSB : entrustProp.GSJYJC;
    const asked = { fundacct: asset.fundacct, stkcode: BOND, cbpconfer_id: number, entrust_prop };
    const told = toldOf(await own.line.api.callLBMAsync(PB_LBM.QUERY_SZFIXEDINCOME_QUOTE, asked, { isQuery: true }));
    if (person.desk !== own || !told.data.length) return;
    const row: TradeRow = { ...pick(told.data), projectid };
    const quote = shenzhenQuote(row, kind, chance(30));
    const about = `${quote.name} ${row['exec_id']} for ${projectid}`;
    person.say(`opens ${about}`);
    const ask = async (text: string) => {
      await sleep(clock, 1000);
      person.say(`leaves ${about}: ${text}`);
      return false;
    };
    for (let time = 0; time < 2 && person.desk === own; time++) {
      const begun = await beginAnswer({ sent: person.answered, ask, clock }, quote);
      if (!begun) return;
      const answer = new QuoteAnswer(quote, {
        ...{ rules: own.bond, serves: () => true, stktype: () => '3' },
        account: () => asset,
      });
      const outcome = await person.askIn(own, {
        ...{ input: () => answer.input, terms: answer, ready: async (sent) => ({ sent, row: sent }) },
        send: (input) => begun.send(answer, input),
      });
      if (outcome) begun.note(outcome);
      person.say(`${about}: ${outcome?.state} ${outcome?.reason}`);
    }
  }

  faults(): string[] {
    const { exchange } = this.world.firm.practice;
    const taken = new Map<unknown, number>();
    for (const instr of exchange.instrs.values()) {
      if (!['CE', 'CJ'].includes(instr.bsflag) || !(instr.orderqty > 0)) continue;
      const id = `${instr.projectid} ${textOf(instr['orig_business_id'])}`;
      taken.set(id, (taken.get(id) ?? 0) + 1);
    }
    return [...taken].flatMap(([id, count]) => (count > 1 ? [`${id} is being taken back ${count} times`] : []));
  }
}
