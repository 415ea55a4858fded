import { CacheStore, systemDict } from '@ob/renderer';
import { SYS_PARAMS, splitList, type TradeRow, textOf } from '@ob/trade';
import { MultipleCombobox, ProjectAccountSelect } from '@ob/ui';
import { useMemo } from 'react';

// Whose receipts, and which: the same above the list and in a task.

export const VOUCHER_TYPES = '920074';

/** The service sends for some kinds of products. */
function withReceipts(accounts: readonly TradeRow[]): readonly TradeRow[] {
  const types = splitList(CacheStore.sysParamValue(SYS_PARAMS.RECEIPT_FUND_TYPES));
  return accounts.filter(({ ext_fundtype }) => types.includes(textOf(ext_fundtype)));
}

interface FieldProps {
  label: string;
  /** Separated by commas. */
  value: string;
  onChange(value: string): void;
  autoFocus?: boolean;
}

export function ReceiptAccounts({ label, onChange, ...field }: FieldProps) {
  return <ProjectAccountSelect {...field} aria-label={label} filter={withReceipts} onSelect={onChange} clearable />;
}

export const voucherTypes = () =>
  (systemDict.dictMap[VOUCHER_TYPES] ?? []).map(({ subitem: value, subitemname }) => ({ value, label: subitemname }));

export function VoucherTypes({ label, value, onChange }: FieldProps) {
  const types = useMemo(voucherTypes, []);
  const chosen = new Set(splitList(value));
  return (
    <MultipleCombobox
      aria-label={label}
      placeholder="请选择凭证类型"
      options={types}
      all={{ value: '-1', label: '全部凭证类型' }}
      value={types.filter((type) => chosen.has(type.value))}
      onSelect={(selected) => onChange(selected.map((type) => type.value).join())}
      clearable
    />
  );
}

/** As the service wants them: nothing stands for every type. */
export const toldTypes = (value: string): string => (splitList(value).length === voucherTypes().length ? '' : value);
