import { Children, type ReactNode, type Ref, useImperativeHandle, useState } from 'react';
import { Empty } from './states';

export interface ToolButtonsHandle {
  setBtns(buttons: ReactNode): void;
}

/** A place for buttons that come later, from whoever the place is handed to. */
export function EmptyToolBtns({ btns, ref }: { btns?: ReactNode; ref?: Ref<ToolButtonsHandle> }) {
  const [shown, setBtns] = useState(btns);
  useImperativeHandle(ref, () => ({ setBtns }), []);
  return Children.count(shown) ? <div className="tm-tool-buttons">{shown}</div> : null;
}

export function EmptyBlock({ children = '暂无数据' }: { children?: ReactNode }) {
  return (
    <div className="ob-empty">
      <Empty title={children} />
    </div>
  );
}
