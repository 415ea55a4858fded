/*
 * Draws the form of a described business or of the password service from its store, within a
 * `WatchedForm` that also gets the accounts, business and market. The fields and their steps come
 * from `form.fields`, so a new description changes the screen without a change here. Faults,
 * notices and decimals exist for a `UniversalTradeStore` alone. Submitting is left to the form of
 * the store.
 */
import { WatchedForm, WorkflowButton } from '@ob/renderer';
import type { BusinessType } from '@ob/trade';
import { Button, type ControlProps, FormView, PriceField, SubmitButton } from '@ob/ui';
import { observer } from 'mobx-react-lite';
import { useMemo, useRef } from 'react';
import { CodeField } from '../../order-entry/page/order-controls';
import { useSeenForm } from '../../order-entry/page/seen-form';
import type { PasswordServiceStore } from '../common/password-service';
import { UniversalTradeStore } from '../common/universal-trade-store';
import '../../order-entry/page/order-form.css';

interface UniversalTradeFormProps {
  type: BusinessType;
  store: UniversalTradeStore | PasswordServiceStore;
  isShown: boolean;
}

/** A security and a business, and below them what the firm wants to know for it. */
export const UniversalTradeForm = observer(function UniversalTradeForm(props: UniversalTradeFormProps) {
  const { type, store, isShown } = props;
  // While `buttons` is undefined, one disabled button 下单 stands in their place.
  const { form, bsflag, market, buttons } = store;
  // Undefined for the password service, which leaves out the fault, the notice and the decimals
  // below.
  const described = store instanceof UniversalTradeStore ? store : undefined;
  const root = useRef<HTMLDivElement>(null);
  useSeenForm(store, root, isShown);
  // The price control is a component made in here. Made anew at each render it would be another
  // type to React, which would mount the field again and lose its focus.
  const controls = useMemo(
    () => ({
      stock: CodeField,
      price: observer((field: ControlProps<string>) => <PriceField {...field} decimals={described?.decimals} />),
    }),
    [described],
  );
  // Given to the watcher and to the workflow button alike, so both speak of the same accounts,
  // business and market.
  const handled = {
    tradeType: type,
    getAssets: () => store.funds.map(({ asset: { projectid } }) => ({ projectid })),
    getBsflags: () => bsflag,
    getMarkets: () => market,
  };
  // Looked up at each call, since the class `beside-form` moves between the book and the accounts.
  // Undefined until the form is mounted.
  const beside = () => root.current?.closest('.own-panel')?.querySelector('.beside-form');
  return (
    <WatchedForm {...handled} room={beside} isShown={isShown} isSending={form.isSubmitting}>
      <div ref={root} className="order-form declared">
        {described?.fault && (
          <p className="price-cage" role="status">
            {described.fault}
            <Button size="s" kind="link" onClick={() => described.retry()}>
              重试
            </Button>
          </p>
        )}
        {described?.notice && (
          <p className="price-cage" role="status">
            {described.notice}
          </p>
        )}
        <FormView
          {...{ name: type, form, controls }}
          steps={form.fields.map(({ name }) => name)}
          side="transfer"
          oneMessage
        >
          {(buttons ?? ['下单']).map((text) => (
            <SubmitButton key={text} form={form} size="l" disabled={!buttons}>
              {form.isSubmitting ? '下单处理中…' : text} {!form.isSubmitting && <small>Enter</small>}
            </SubmitButton>
          ))}
        </FormView>
        <footer>
          <WorkflowButton {...handled} room={beside} />
        </footer>
      </div>
    </WatchedForm>
  );
});
