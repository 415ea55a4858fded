/*
 * Turns topic names into rows and sends them as JSON to the lines that asked. Both occasions take
 * one path: `rowsOf` makes the rows, and `push` leaves out those whose state is already
 * remembered. A new subscriber is served with an empty memory and so gets everything, while the
 * timer works with the memory kept beside each topic's lines. That memory is shared by all lines
 * of a topic and goes when the last of them leaves.
 */
import { sub } from '../../base/core/common/decimal';
import { type Disposable, DisposableStore } from '../../base/core/common/lifecycle';
import { isFtMarket } from '../../base/core/common/trade/markets';
import type { TradeRow } from '../../base/core/common/trade/row';
import { ETFIopv } from '../../base/core/common/vocabulary/codes';
import { quoteRow } from '../common/base-info/account-data';
import { futuresIndices } from '../common/quotes/listing';
import type { Security } from '../common/securities';
import type { Line } from './calls';
import type { Firm } from './firm';

const EVERY = 500;

type PushedLine = Pick<Line, 'send'>;

/**
 * Quotes of futures by market, by how much contracts on an index lie above it, and what an organisation can gain with ETFs.
 * Whoever subscribes gets all of it at once, from then on what has changed.
 */
export class TopicPushes implements Disposable {
  private readonly topics = new Map<string, { lines: Set<PushedLine>; last: Map<string, string> }>();
  /**
   * Filled at the first request for a market and kept from then on, so securities listed later
   * don't show up.
   */
  private readonly contracts = new Map<string, readonly Security[]>();
  private readonly owned = new DisposableStore();

  constructor(
    private readonly firm: Pick<Firm, 'clock' | 'prices' | 'securities' | 'etfArbitrage'>,
    every = EVERY,
  ) {
    this.owned.add(
      firm.clock.every(every, () => {
        for (const [topic, { lines, last }] of this.topics) this.push(topic, lines, last);
      }),
    );
  }

  subscribe(line: PushedLine, topic: string): void {
    const known = this.topics.get(topic) ?? { lines: new Set(), last: new Map() };
    this.topics.set(topic, known);
    known.lines.add(line);
    line.send(JSON.stringify({ topic: 'qxpb.sub', data: { topic, errno: 0 } }));
    // The empty map makes every row new for this line. The topic's own memory stays untouched, or
    // a change since the last round would be withheld from the other lines.
    this.push(topic, [line], new Map());
  }

  unsubscribe(line: PushedLine, topic: string): void {
    const known = this.topics.get(topic);
    // `delete` is false for a line that never subscribed, so a stray call can't remove a topic.
    if (known?.lines.delete(line) && !known.lines.size) this.topics.delete(topic);
  }

  forget(line: PushedLine): void {
    for (const topic of this.topics.keys()) this.unsubscribe(line, topic);
  }

  dispose(): void {
    this.owned.dispose();
  }

  private push(topic: string, lines: Iterable<PushedLine>, last: Map<string, string>): void {
    for (const [kind, all] of this.rowsOf(topic)) {
      const rows = all.filter((row) => {
        const key = `${kind}:${row['market']}:${row['stkcode'] ?? row['ofcode']}`;
        // Only these fields decide whether a row goes out again. A basis row has none of the first
        // three: at a basis of 10.2 its state is "undefined:10.2", and it is held back until the
        // basis moves.
        const state = `${row['lastprice'] ?? row['sno'] ?? row['etf_iopv']}:${row['basis']}`;
        const isNew = last.get(key) !== state;
        last.set(key, state);
        return isNew;
      });
      if (!rows.length) continue;
      const message = JSON.stringify({ topic: 'qxpb.pub', data: { topic: kind, data: rows } });
      for (const line of lines) line.send(message);
    }
  }

  /** What a topic tells, each kind of records under a name of its own. */
  private rowsOf(topic: string): (readonly [string, readonly TradeRow[]])[] {
    const { etfArbitrage, securities } = this.firm;
    const [, orgid] = /^etf\.gid\.(\w+)$/.exec(topic) ?? [];
    // An orgid that isn't among the followers falls through to the pattern below, doesn't match it
    // and yields no rows.
    if (orgid && etfArbitrage.followers.has(orgid)) {
      const profits = etfArbitrage.profits.map((row): TradeRow => ({ orgid, ...row }));
      return [
        ['etf.arbitrage', profits],
        [ETFIopv, etfArbitrage.values],
      ];
    }
    const [, kind, market] = /^(quote\.realtime|quote\.basis)\.mkt\.(.)$/.exec(topic) ?? [];
    if (!kind || !market || !isFtMarket(market)) return [];
    const contracts = this.contracts.get(market) ?? securities.of((one) => one.market === market);
    this.contracts.set(market, contracts);
    return [
      [kind, contracts.flatMap((security) => (kind === 'quote.basis' ? this.basis(security) : this.quote(security)))],
    ];
  }

  private quote(security: Security): TradeRow[] {
    const { prices, clock } = this.firm;
    return [{ ...quoteRow(security, prices, clock.now()), presettprice: security.close }];
  }

  private basis(security: Security): TradeRow[] {
    const { prices, clock } = this.firm;
    const { market, code: stkcode } = security;
    // The lookup goes by the code without its trailing digits: "IF2406" is looked up as "IF".
    const index = futuresIndices[stkcode.replace(/\d+$/, '')];
    if (!index) return [{ market, stkcode, basis: 0, isvalidbasis: '0' }];
    const [price, spot] = [security, index].map((one) => prices.last(one, clock.now()));
    return [{ market, stkcode, basis: sub(price ?? 0, spot ?? 0), isvalidbasis: '1' }];
  }
}
