import { KEEPS_WINDOWS } from '../../../shell/page/own-windows';
import { siteFreedoms } from '../../../shell/page/site-freedoms';

export interface ExternalPageProps {
  url: string;
  /** What would open a window loads in the frame. */
  keepsWindows?: boolean;
}

/** A web site as a page. It never gets the terminal's bridge. */
export function ExternalPage({ url, keepsWindows }: ExternalPageProps) {
  return (
    <div className="external">
      <iframe
        title={url}
        name={keepsWindows ? KEEPS_WINDOWS : undefined}
        src={isWebAddress(url) ? url : undefined}
        sandbox={siteFreedoms}
        allow="clipboard-write; fullscreen"
      />
    </div>
  );
}

export function isWebAddress(url: string): boolean {
  return URL.canParse(url) && /^https?:$/.test(new URL(url).protocol);
}
