import { siteFreedoms } from '../../../shell/page/site-freedoms';

/** A plugin that is a web site. */
export function ExternalPage({ url }: { url: string }) {
  return (
    <div className="external">
      <iframe
        title={url}
        src={/^https?:\/\//.test(url) ? url : undefined}
        sandbox={siteFreedoms}
        allow="clipboard-write; fullscreen"
      />
    </div>
  );
}
