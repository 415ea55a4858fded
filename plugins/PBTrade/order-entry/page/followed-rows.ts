import type { TradeRow } from '@ob/trade';
import { GridData } from '@ob/ui';
import { reaction } from 'mobx';
import { useEffect, useState } from 'react';

/** Of keys that follow each other only the last one is reckoned with. */
const TYPING = 100;

/** Rows for a grid that follow whatever `read` reads of `form`. */
export function useFollowedRows<Form>(form: Form, read: (form: Form) => readonly TradeRow[]): GridData {
  const [data] = useState(() => new GridData());
  useEffect(
    () =>
      reaction(
        () => read(form),
        (rows) => data.replace([...rows]),
        { fireImmediately: true, delay: TYPING },
      ),
    [data, form, read],
  );
  return data;
}
