/*
 * Lets the user choose accounts and voucher types, and hands them on as a question when 查询 is
 * pressed; 新增 goes straight to onAdd. Both choices live here as state, and the page around can
 * read them, or ask again, through the ref.
 */
import { Button, FilterBar, FormRow } from '@ob/ui';
import { type Ref, useImperativeHandle, useState } from 'react';
import type { ReceiptQuestion } from '../common/receipt-tasks';
import { ReceiptAccounts, toldTypes, VoucherTypes } from './receipt-fields';

/** What stands in the panel, for the page around it. */
export interface VoucherQuery {
  readonly projectids: string;
  readonly voucherTypes: string;
  query(): void;
}

interface Props {
  onQuery(question: ReceiptQuestion): void;
  onAdd(): void;
  ref?: Ref<VoucherQuery>;
}

/** Whose tasks are listed, and for which receipts. */
export function VoucherQueryPanel({ onQuery, onAdd, ref }: Props) {
  const [projectids, setAccounts] = useState('');
  const [voucherTypes, setTypes] = useState('');
  // The question carries the types as toldTypes words them, while the ref gives voucherTypes just
  // as chosen.
  const query = () => onQuery({ projectids, voucher_type: toldTypes(voucherTypes) });
  // Made anew on each render, so that query() asks with the current choices.
  useImperativeHandle(ref, () => ({ projectids, voucherTypes, query }));
  return (
    <FilterBar>
      <FormRow label="产品账户:" group>
        <ReceiptAccounts label="产品账户" value={projectids} onChange={setAccounts} />
      </FormRow>
      <FormRow label="凭证类型:" group>
        <VoucherTypes label="凭证类型" value={voucherTypes} onChange={setTypes} />
      </FormRow>
      <Button kind="main" onClick={query}>
        查询
      </Button>
      <Button onClick={onAdd}>新增</Button>
    </FilterBar>
  );
}
