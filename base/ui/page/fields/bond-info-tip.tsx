import { useEffect, useState } from 'react';
import { processLog } from '../../../core/common/process-log';
import { bondFacts } from '../../../core/common/trade/fixed-income';
import { CacheStore } from '../../../renderer/page/market';
import { ToolTip } from '../kit/tooltip';
import { type Security, StockField, type StockFieldProps } from './stock-field';

export interface BondInfoTipProps {
  market: string;
  stkcode: string;
  name?: string;
}

type Facts = ReturnType<typeof bondFacts>;

/** What is to be known of a bond before it is traded. It is asked for when the terminal hasn't got it yet. */
export function BondInfoTip({ market, stkcode, name }: BondInfoTipProps) {
  const [facts, setFacts] = useState<Facts | 'missing'>();
  useEffect(() => {
    let isLeft = false;
    setFacts(undefined);
    const tell = (found: Facts | 'missing') => {
      if (!isLeft) setFacts(found);
    };
    CacheStore.querySimpleBondInfoBatch([{ market, stkcode }]).then(
      ([bond]) => tell(bond ? bondFacts(bond) : 'missing'),
      (error) => {
        processLog.error('[BondInfoTip]', error);
        tell('missing');
      },
    );
    return () => {
      isLeft = true;
    };
  }, [market, stkcode]);
  return (
    <dl className="tm-facts">
      <dt>{stkcode}</dt>
      <dd>{name}</dd>
      {typeof facts === 'object' &&
        facts.map(([caption, text]) => [<dt key={caption}>{caption}</dt>, <dd key={`${caption}=`}>{text}</dd>])}
      {typeof facts !== 'object' && <dt className="none">{facts ? '未能取得债券信息' : '查询中…'}</dt>}
    </dl>
  );
}

/** A security's code, with what is to be known of a bond beside it: at once when it was chosen, later to who points at it. */
export function BondStockField<T extends Security>({ value, onChange, ...field }: StockFieldProps<T>) {
  const [isOpen, setOpen] = useState(false);
  const bond = value && CacheStore.stock(value.market, value.stkcode)?.isBond() && value;
  return (
    <ToolTip
      placement="bottom-left"
      open={isOpen}
      onOpenChange={setOpen}
      title={bond && <BondInfoTip market={bond.market} stkcode={bond.stkcode} name={bond.name} />}
    >
      <StockField
        {...field}
        value={value}
        onChange={(stock) => {
          setOpen(Boolean(stock));
          onChange(stock);
        }}
      />
    </ToolTip>
  );
}
