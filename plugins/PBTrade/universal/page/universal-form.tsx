import { WatchedForm, WorkflowButton } from '@ob/renderer';
import { Button, type ControlProps, FormView, PriceField, SubmitButton } from '@ob/ui';
import { observer } from 'mobx-react-lite';
import { useMemo, useRef } from 'react';
import { CodeField } from '../../order-entry/page/order-controls';
import { useSeenForm } from '../../order-entry/page/seen-form';
import type { UniversalTradeStore } from '../common/universal-trade-store';
import { type UniversalType, universalDesks } from './universal-desks';
import '../../order-entry/page/order-form.css';

interface UniversalTradeFormProps {
  type: UniversalType;
  store: UniversalTradeStore;
  isShown: boolean;
}

/** A security and a business, and below them what the firm wants to know for it. */
export const UniversalTradeForm = observer(function UniversalTradeForm(props: UniversalTradeFormProps) {
  const { type, store, isShown } = props;
  const { form, config, bsflag, lost } = store;
  const { configs } = universalDesks();
  const root = useRef<HTMLDivElement>(null);
  useSeenForm(store, root, isShown);
  const controls = useMemo(
    () => ({
      stock: CodeField,
      price: observer((field: ControlProps<string>) => <PriceField {...field} decimals={store.decimals} />),
    }),
    [store],
  );
  const handled = {
    tradeType: type,
    getAssets: () => store.funds.map(({ asset: { projectid } }) => ({ projectid })),
    getBsflags: () => bsflag,
    getMarkets: () => store.chosen?.market ?? '',
  };
  const beside = () => root.current?.closest('.own-panel')?.querySelector('.beside-form');
  return (
    <WatchedForm {...handled} room={beside} isShown={isShown} isSending={form.isSubmitting}>
      <div ref={root} className="order-form declared">
        {configs.fault && (
          <p className="price-cage" role="status">
            {configs.fault}
            <Button size="s" kind="link" onClick={() => void configs.load()}>
              重试
            </Button>
          </p>
        )}
        {lost && (
          <p className="price-cage" role="status">
            {lost}
          </p>
        )}
        <FormView
          {...{ name: type, form, controls }}
          steps={form.fields.map(({ name }) => name)}
          side="transfer"
          oneMessage
        >
          {(config?.buttons ?? ['下单']).map((text) => (
            <SubmitButton key={text} form={form} size="l" disabled={!config}>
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
