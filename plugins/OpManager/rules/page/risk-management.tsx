/*
 * Loads the tables and the rules, then shows products, rules and the edited rule side by side.
 * Until both are ready it shows a loader, or the fault with a button that tries again. The three
 * columns share riskRuleStore: picking a product calls changeProduct there.
 */
import { Button, Empty, Loader, Select } from '@ob/ui';
import { observer } from 'mobx-react-lite';
import { useEffect, useState } from 'react';
import { isFor } from '../common/rule-edits';
import { RelationList } from './relation-list';
import { ruleTables, riskRuleStore as store } from './rule-host';
import { RuleList } from './rule-list';
import { RulePanel } from './rule-panel';
import './rules.css';

/** Products, the rules of one of them, and the rule that is being edited. */
export default observer(function RiskManagement() {
  const [fault, setFault] = useState('');
  // Starts as true when both were loaded earlier, so opening the screen again shows it at once.
  const [isLoaded, setLoaded] = useState(ruleTables.isReady && store.isReady);
  const [attempt, setAttempt] = useState(0);
  // biome-ignore lint/correctness/useExhaustiveDependencies: asked once more
  useEffect(() => {
    // The effect runs on opening and after each retry; with everything at hand it must not begin
    // again, which would move the user to the first product.
    if (isLoaded && store.isReady) return;
    setFault('');
    void Promise.all([ruleTables.load(), store.initRiskData()]).then(([missing]) => {
      // Begins with the first product, which is the one with the highest number as take sorts
      // them, or with '' if there is none.
      store.begin(ruleTables.products[0]?.value ?? '');
      setFault(missing);
      setLoaded(!missing);
    });
  }, [attempt]);
  if (isLoaded && store.isReady) {
    return (
      <div className="risk-management">
        <ProductList />
        <RuleList />
        <RulePanel />
      </div>
    );
  }
  // A fault of the tables is told before one of the store.
  const told = fault || store.fault;
  if (!told) return <Loader tip="加载中..." />;
  return (
    <Empty title="风控加载失败" hint={told}>
      <Button onClick={() => setAttempt(attempt + 1)}>重试</Button>
    </Empty>
  );
});

const ProductList = observer(function ProductList() {
  const { products, organs } = ruleTables;
  const [orgid, setOrgid] = useState('');
  const shown = products.filter((one) => !orgid || one.orgid === orgid);
  // Handed on as a function and run when the list is shown, so the rules are not searched for each
  // product on every drawing. One rule can turn up under several products.
  const rulesOf = (fundid: string) =>
    store.rows
      .filter(({ ctrl_fund_pro }) => isFor(ctrl_fund_pro, fundid))
      .map(({ risk_id, summary, status }) => ({ id: String(risk_id), name: summary, status }));
  return (
    <section className="tm-section risk-products">
      <header>
        <b>产品</b>
        <span>{shown.length}</span>
      </header>
      <div className="find">
        <Select
          aria-label="机构"
          options={[{ value: '', label: '全部机构' }, ...organs]}
          value={orgid}
          onChange={setOrgid}
        />
      </div>
      <ul role="listbox" aria-label="产品">
        {shown.map(({ value, name }) => (
          <li key={value} role="option" aria-selected={value === store.fundid}>
            <RelationList title="关联风控" type="risk" entries={() => rulesOf(value)}>
              <button type="button" className="bare" onClick={() => void store.changeProduct(value)}>
                <i>{value}</i>
                <span>{name}</span>
              </button>
            </RelationList>
          </li>
        ))}
      </ul>
    </section>
  );
});
