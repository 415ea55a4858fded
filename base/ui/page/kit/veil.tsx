import type { CSSProperties, ReactNode } from 'react';
import { classes } from './classes';
import { DialogFrame } from './dialog-frame';
import { Icon } from './icons';
import { showLayer } from './layers';

export interface VeilProps {
  /** What is there is about to be replaced, and can't be used until then. */
  loading?: boolean;
  /** What is there may be old; it stays usable and looks old. Says since when or why. */
  stale?: ReactNode;
  /** What users have to know of what is there, which is true as far as it goes. */
  note?: ReactNode;
  /** Beside the sign of loading. */
  tip?: ReactNode;
  className?: string;
  children: ReactNode;
}

/** Around a list or panel whose content can't be taken for what is true now. */
export function Veil({ loading = false, stale, note = stale, tip = '加载中...', className, children }: VeilProps) {
  return (
    <div className={classes('tm-veil', Boolean(stale) && 'stale', className)} aria-busy={loading}>
      {note && (
        <div className="note" role="status">
          <Icon name="warning" size={14} />
          {note}
        </div>
      )}
      <div className="veiled" inert={loading}>
        {children}
      </div>
      {loading && <Loader tip={tip} />}
    </div>
  );
}

export interface LoaderProps {
  /** Over the whole window. */
  fullpage?: boolean;
  tip?: ReactNode;
  className?: string;
  style?: CSSProperties;
}

export function Loader({ fullpage, tip, className, style }: LoaderProps) {
  return (
    <div className={classes('tm-loader', fullpage && 'fullpage', className)} style={style} role="status">
      <span className="tm-spinner" />
      {tip}
    </div>
  );
}

export interface GlobalLoaderOptions {
  tip?: ReactNode;
  style?: CSSProperties;
  /** A click takes it away. */
  closeable?: boolean;
  /** Forgets who else waits. */
  reset?: boolean;
  /** Goes by itself after that many ms; less than a second counts for nothing. */
  timeout?: number;
}

let uses = 0;
let remove: (() => void) | undefined;
const timers = new Set<ReturnType<typeof setTimeout>>();

/** One sign over the whole window for as long as anybody waits: each `show` has its `hide`. Nothing can be used below. */
export const GlobalLoader = {
  show({ tip = '处理中...', style, closeable, reset, timeout = 0 }: GlobalLoaderOptions = {}): void {
    if (reset) GlobalLoader.hide(true);
    uses++;
    remove?.();
    remove = showLayer(
      <DialogFrame
        id="globalTriLoader"
        className={classes('tm-waiting', closeable && 'closeable')}
        onEnter={() => {}}
        onClick={closeable ? () => GlobalLoader.hide(true) : undefined}
      >
        <Loader tip={tip} style={style} />
      </DialogFrame>,
    );
    if (timeout >= 1000) timers.add(setTimeout(() => GlobalLoader.hide(), timeout));
  },
  hide(force = false): void {
    uses = force ? 0 : Math.max(0, uses - 1);
    if (uses) return;
    remove?.();
    remove = undefined;
    // they were for those who wait no longer
    for (const timer of timers) clearTimeout(timer);
    timers.clear();
  },
};
