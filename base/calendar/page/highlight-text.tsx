import { Fragment } from 'react';

export interface HighlightTextProps {
  data: string;
  /** Numbers in it are red, negative ones green. */
  highLight?: boolean;
  /** What was searched for is marked, with the day that it leads to. */
  keyword?: string;
  date?: string | undefined;
}

/** A text as it is, with what matters in it marked. */
export function HighlightText({ data, highLight = false, keyword = '', date }: HighlightTextProps) {
  const hits = keyword ? data.split(keyword) : [data];
  return hits.map((part, at) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: the parts of a text have no names
    <Fragment key={at}>
      {at > 0 && <mark data-date={date}>{keyword}</mark>}
      {highLight ? coloured(part) : part}
    </Fragment>
  ));
}

const NUMBER = /(-?\d+(?:\.\d+)?)/;

function coloured(text: string) {
  return text.split(NUMBER).map((part, at) =>
    at % 2 ? (
      // biome-ignore lint/suspicious/noArrayIndexKey: the parts of a text have no names
      <span key={at} className={part.startsWith('-') ? 'down' : 'up'}>
        {part}
      </span>
    ) : (
      part
    ),
  );
}
