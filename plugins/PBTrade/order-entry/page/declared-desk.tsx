import { type FormControls, HGROUP, RadioGroup, View } from '@ob/ui';
import { observer } from 'mobx-react-lite';
import { type ReactNode, useEffect, useMemo, useState } from 'react';
import { type DeclaredBusiness, DeclaredOrder } from '../common/declared-order';
import { AccountsBeside } from './accounts/accounts-beside';
import { declaredHost } from './declared-host';
import { DeclaredOrderForm } from './declared-order-form';
import './order-panel.css';

export interface DeclaredDeskProps {
  /** For fields that only these forms have. */
  controlsOf?(order: DeclaredOrder): FormControls;
  /** Under which it keeps the widths of its panes. */
  name: string;
  /** One a sub-tab. */
  forms: readonly DeclaredBusiness[];
  isShown: boolean;
  /** Behind the sub-tabs: trading rules, settings. */
  tools?: ReactNode;
  /** Beside the form, such as the calculator. */
  beside?(order: DeclaredOrder): ReactNode;
  /** Gets what opens one of the forms while they are on show, for lists that fill it in. Answers how to end that. */
  whileShown?(open: (index: number) => DeclaredOrder): () => void;
  /** The rest of the width: what others offer. Without it the accounts stand there. */
  children?(order: DeclaredOrder): ReactNode;
}

/** What stands above the lists of a tab where two sides agree: its forms, and panes that work with the open one. */
export const DeclaredDesk = observer(function DeclaredDesk(props: DeclaredDeskProps) {
  const { name, forms, isShown, controlsOf, tools, beside, whileShown, children } = props;
  const [orders] = useState(() => forms.map((business) => new DeclaredOrder(business, declaredHost)));
  const [index, setIndex] = useState(0);
  const order = orders[index]!;
  useEffect(() => {
    const open = (at: number) => {
      setIndex(at);
      return orders[at]!;
    };
    return isShown ? whileShown?.(open) : undefined;
  }, [isShown, whileShown, orders]);
  const controls = useMemo(() => controlsOf?.(order), [order, controlsOf]);
  return (
    <HGROUP id={`${name}:declared`}>
      <View width={order.business.isLong ? 620 : 330}>
        <section className="order-panel" aria-label="申报">
          <header className={order.side.theme}>
            <RadioGroup
              joined
              label="申报方式"
              options={forms.map((form, value) => ({ value, label: form.name }))}
              value={index}
              onChange={setIndex}
            />
            {tools}
          </header>
          <DeclaredOrderForm key={index} {...{ order, isShown, controls }} />
        </section>
      </View>
      {beside && (
        <View className="beside-form" width={232}>
          {beside(order)}
        </View>
      )}
      <View className={beside ? undefined : 'beside-form'}>
        {children ? children(order) : <AccountsBeside name={name} />}
      </View>
    </HGROUP>
  );
});
