/*
 * Shows a table of repo rates, with a row for each term and a column for each exchange, and lets a
 * click put a repo into the order form. The terms are worked out once the repo rules have loaded.
 * While the panel is shown, the quotes of their repos are watched, and the last prices go into an
 * observable map that the cells read. Watches, map and the pressed state of the buttons rely on
 * the same market:stkcode key.
 */
import { lastPrice, processLog, toFixed } from '@ob/trade';
import { observable, runInAction } from 'mobx';
import { observer } from 'mobx-react-lite';
import { useEffect, useState } from 'react';
import { tradeCacheStore } from '../../data/page/trade-data';
import type { ChosenSecurity } from '../../order-entry/common/order-business';
import type { OrderModel } from '../../order-entry/common/order-model';
import { orderRulesRegistry } from '../../rules/page/order-rules';
import { exchanges, type RepoTerm, repoTerms } from '../common/repo-terms';
import './repo-rates.css';

const { repo } = orderRulesRegistry.bond;
const keyOf = ({ market, stkcode }: ChosenSecurity) => `${market}:${stkcode}`;

/** What money costs for how many days, at both exchanges. A click takes the repo into the form. */
export const RepoRates = observer(function RepoRates({ order, isShown }: { order: OrderModel; isShown: boolean }) {
  const [terms, setTerms] = useState<readonly RepoTerm[]>([]);
  const [rates] = useState(() => observable.map<string, string>());
  useEffect(() => {
    // The load may end after the component is gone; this flag then keeps setTerms from being
    // called.
    let isLeft = false;
    // A listed key whose stock the cache doesn't hold drops out, since flatMap flattens the empty
    // array.
    const listed = () => [...repo.listed.keys()].flatMap((key) => tradeCacheStore.stock(...splitKey(key)) ?? []);
    repo.load().then(
      () => !isLeft && setTerms(repoTerms(listed())),
      (fault) => processLog.error('[RepoRates] the repos are not known', fault),
    );
    return () => {
      isLeft = true;
    };
  }, []);
  useEffect(() => {
    // A hidden panel holds no quotes: the cleanup has disposed of the earlier watches, and none
    // are opened here. Rates already in the map stay there meanwhile.
    if (!isShown) return;
    const watched = terms.flatMap(({ repos }) => [...repos.values()]);
    const watching = watched.map((one) =>
      order.host.watchQuote(
        one,
        (quote) => runInAction(() => rates.set(keyOf(one), toFixed(lastPrice(quote), 3))),
        // an old rate is none
        (fault) => fault && runInAction(() => rates.delete(keyOf(one))),
      ),
    );
    return () => {
      for (const one of watching) one.dispose();
    };
  }, [terms, isShown, order, rates]);
  return (
    <section className="repo-rates" aria-label="回购利率">
      <header>回购利率</header>
      <table>
        <thead>
          <tr>
            <th>期限</th>
            {exchanges.map(({ market, label }) => (
              <th key={market}>{label}</th>
            ))}
          </tr>
        </thead>
        <tbody>
          {terms.map(({ days, repos }) => (
            <tr key={days}>
              <th>{days} 天</th>
              {exchanges.map(({ market }) => {
                const one = repos.get(market);
                return (
                  <td key={market}>
                    {one && (
                      <button
                        type="button"
                        title={`${one.stkcode} ${one.name}`}
                        aria-pressed={order.stockKey === keyOf(one)}
                        onClick={() => {
                          order.form.$('stock').edit(one);
                          order.form.focus('num');
                        }}
                      >
                        {rates.get(keyOf(one)) ?? '--'}
                      </button>
                    )}
                  </td>
                );
              })}
            </tr>
          ))}
        </tbody>
      </table>
    </section>
  );
});

/**
 * Turns a key such as 1:204001 into the two arguments of stock. The cast fits keys with exactly
 * one colon.
 */
const splitKey = (key: string) => key.split(':') as [market: string, stkcode: string];
