// Forms and their fields, for a test that types into them and for whoever looks at them.
import { createRoot } from 'react-dom/client';
import { OrderForm, orderForm } from './order';
import '../../../../base/ui/page/tokens.css';
import '../../../../base/ui/page/kit/kit.css';
import '../../../../base/ui/page/fields/fields.css';

document.documentElement.dataset['theme'] = new URLSearchParams(location.search).get('skin') ?? 'dark';
const sent: unknown[] = [];
const order = orderForm(({ values }) => sent.push(values));

createRoot(document.querySelector('#root')!).render(
  <main style={{ display: 'flex', gap: 16, padding: 16 }}>
    <section style={{ width: 320, padding: 12, background: 'var(--tm-panel)' }}>
      <OrderForm form={order} />
    </section>
  </main>,
);
Object.assign(window, { forms: { order, sent } });
