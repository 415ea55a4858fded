/*
 * Shows a simple table, a file picker and an embedded blank page. The table works on a small
 * mutable store instead of React state: its methods change the store in place and then fire
 * `onChange`, which is how a listener learns of it.
 */
import { useState } from 'react';
import { Emitter } from '../../../../../base/core/common/lifecycle';
import { DataType, fastTable as FastTable, FileSelect, WebFrame } from '../../../../../base/ui/page/ui-package';
import { Row } from '../row';

export const title = '简表、文件与网页';

const columns = [
  { title: 'stkcode', label: '代码' },
  { title: 'price', label: '价格', dataType: DataType.price, tooltipProps: { title: '最新价' } },
  { title: 'qty', label: '数量', dataType: DataType.number },
];
/**
 * `kid` identifies a row in the selection and in `checkedMap`; here it equals the stock code, so
 * codes must be unique.
 */
const data = ['600000', '600036', '601318'].map((stkcode, at) => ({
  kid: stkcode,
  stkcode,
  price: 10.5 + at,
  qty: 1200 * (at + 1),
}));

function createStore() {
  const changed = new Emitter<void>();
  const checkedMap = new Map<string, boolean>();
  const store = {
    ...{ data, limit: -1, selectedKid: '600036', checkedMap, onChange: changed.event },
    clickTr({ kid }: { kid: string }) {
      // Written through `store`, not `this`, so the method still works when passed on its own. The
      // change comes before the event, or listeners would read the old selection.
      store.selectedKid = kid;
      changed.fire();
    },
    check(kids: readonly string[], isChecked: boolean) {
      // Marks all the rows first and fires once afterwards, however many there are.
      for (const kid of kids) checkedMap.set(kid, isChecked);
      changed.fire();
    },
  };
  return store;
}

export default function PlainTables() {
  // Passes the function itself, so one store is made on mount and kept; a new one on each render
  // would lose selection and checks.
  const [store] = useState(createStore);
  return (
    <>
      <Row what="简表">
        <FastTable name="plain" config={{ columns }} store={store} uselectable lockShortcutKey="F8" />
      </Row>
      <Row what="选择文件">
        <FileSelect width={280} />
      </Row>
      <Row what="网页">
        <WebFrame target="about:blank" height="60px" />
      </Row>
    </>
  );
}
