/*
 * An application's fields are drawn here and bound to a LendingApplyForm that the caller owns.
 * ApplyFields gives FormView the layout and two custom controls, the account select and the list
 * of terms. Ticks and typed text go back to the form object through tick and type, and the
 * observers redraw when its observable state changes. Below the fields stands one line of advice
 * with a retry for rates. The account select also works without such a form, as the batch import
 * uses it.
 */
import {
  AssetSelect,
  Button,
  Checkbox,
  type FormControls,
  type FormLine,
  FormView,
  NumberField,
  ToolTip,
} from '@ob/ui';
import { observer } from 'mobx-react-lite';
import { type ComponentProps, type ReactNode, useMemo, useState } from 'react';
import type { ApplyValues, LendingApplyForm } from '../common/apply-form';
import { type DurationOption, OTHERS } from '../common/durations';
import { hub } from './lending-desk';

// The fields of an application, wherever it is filled in.

interface AccountProps {
  value: string;
  onChange(clientId: string): void;
  disabled?: boolean;
  invalid?: boolean;
}

/** A credit account, by its client. */
export const LendingAccountSelect = observer(function LendingAccountSelect(props: AccountProps) {
  // The value and the change handler are taken out because they are wired separately below; the
  // rest, such as disabled and invalid, passes straight through.
  const { value, onChange, ...field } = props;
  const options = hub.getAssetsList().map(({ custid, label }) => ({ value: custid, label }));
  return (
    <AssetSelect
      {...field}
      aria-label="产品账户"
      options={options}
      value={value}
      onSelect={(clientId) => {
        // A cleared selection becomes an empty string, so callers are handed a string in either
        // case. The hub is asked about the client before the owner of the field hears of the
        // change.
        hub.askAnew(String(clientId ?? ''));
        onChange(String(clientId ?? ''));
      }}
    />
  );
});

/**
 * The form has two columns: a span of 2 fills a line, while the others pair up, such as stock with
 * quantity.
 */
const rows: FormLine<ApplyValues>[] = [
  { fields: ['clientId'], span: 2 },
  { fields: ['stock'] },
  { fields: ['demandNum'] },
  { fields: ['durations'], span: 2 },
  { fields: ['beginDate'] },
  { fields: ['lastBeginDate'] },
  { fields: ['leastNum'] },
];

export const ApplyFields = observer(function ApplyFields(props: { apply: LendingApplyForm; children?: ReactNode }) {
  const { apply, children } = props;
  // Memoised so that the controls keep their identity between renders. If they were mounted as
  // components, a new function each time would make React rebuild the term inputs and lose the
  // focus. A replaced form gets new controls.
  const controls = useMemo(
    (): FormControls => ({
      lendingAccount: LendingAccountSelect,
      durations: () => <Durations apply={apply} />,
    }),
    [apply],
  );
  return (
    <>
      <FormView
        form={apply.form}
        name="lendingApply"
        className="lending-apply"
        columns={2}
        oneMessage
        {...{ rows, controls }}
      >
        {children}
      </FormView>
      <Notes apply={apply} />
    </>
  );
});

/** What is to be known, and stops nobody. */
const Notes = observer(function Notes({ apply }: { apply: LendingApplyForm }) {
  const { isBlock, errMsg } = apply.onValidate();
  // One message at a time: the account's first, then the rate fault, then a validation message,
  // but that only if it does not block. The retry shows only when the message on display is the
  // rate fault.
  const warning = apply.clientErrMsg || apply.rateFault || (isBlock ? '' : errMsg);
  return (
    <p className="lending-message" role="status">
      {warning}
      {warning && warning === apply.rateFault && (
        <Button size="s" kind="link" onClick={() => void apply.handleRateQuery()}>
          重试
        </Button>
      )}
    </p>
  );
});

const Durations = observer(function Durations({ apply }: { apply: LendingApplyForm }) {
  return (
    <div className="lending-terms">
      {apply.form.$('durations').value.map((option) => (
        <Term key={option.value} {...{ apply, option }} />
      ))}
    </div>
  );
});

/**
 * The free term swaps its label for a day input once ticked, and shows no rate until then. Fixed
 * terms show their rate from the start, but read-only and out of the tab order while unticked.
 */
function Term({ apply, option }: { apply: LendingApplyForm; option: DurationOption }) {
  const { value, label, duration, rate, checked } = option;
  const isTyped = value === OTHERS;
  // Names the rate field for assistive technology: a typed 14 gives 14天, an empty one 其他天.
  const name = isTyped ? `${duration || '其他'}天` : label;
  return (
    <div className="term">
      <Checkbox checked={checked} label={`借入期限 ${label}`} onChange={(isOn) => apply.tick(value, isOn)}>
        {!(isTyped && checked) && label}
      </Checkbox>
      {isTyped && checked && (
        <LendingNumberInput
          aria-label="其他借入期限"
          className="days"
          value={duration}
          decimals={0}
          maxLength={3}
          unit="天"
          autoFocus
          onChange={(days) => apply.type(value, { duration: days })}
          onLeave={() => void apply.handleOtherRateQuery()}
        />
      )}
      {(!isTyped || checked) && (
        <LendingNumberInput
          aria-label={`${name}费率`}
          className="rate"
          value={rate}
          decimals={3}
          unit="%"
          placeholder="0.000"
          readOnly={!checked}
          tabIndex={checked ? 0 : -1}
          isKept
          onChange={(text) => apply.type(value, { rate: text })}
        />
      )}
    </div>
  );
}

/**
 * Focus and blur are withheld from callers because the component needs both itself; onLeave is
 * offered in place of blur.
 */
type NumberInputProps = Omit<ComponentProps<typeof NumberField>, 'onFocus' | 'onBlur'> & {
  /** Left empty, it has what it had before. */
  isKept?: boolean;
  onLeave?(): void;
};

/** What is typed into such a narrow field stands above it in full. */
function LendingNumberInput({ isKept, onLeave, className, ...field }: NumberInputProps) {
  const { value, unit, readOnly, onChange } = field;
  // Does two jobs: undefined means the field is not focused, and any string is the value it had on
  // entry. An empty string therefore still counts as focused.
  const [before, setBefore] = useState<string>();
  return (
    <span className={className}>
      <ToolTip
        trigger="event"
        open={before !== undefined && !readOnly && value !== ''}
        title={`${value}${String(unit)}`}
      >
        <NumberField
          {...field}
          onFocus={({ target }) => {
            setBefore(value);
            // Selecting everything lets the first key replace the old value.
            target.select();
          }}
          onBlur={() => {
            // Entering at 8.5, clearing and leaving puts 8.5 back. A field that was empty on entry
            // stays empty, as does one without isKept, such as the day count.
            if (isKept && !value && before) onChange(before);
            setBefore(undefined);
            // Comes last, after a kept value has been put back. For the free term this is when the
            // rate for the typed days is queried.
            onLeave?.();
          }}
        />
      </ToolTip>
    </span>
  );
}
