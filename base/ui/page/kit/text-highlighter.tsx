import {
  Children,
  type CSSProperties,
  cloneElement,
  Fragment,
  isValidElement,
  type ReactElement,
  type ReactNode,
} from 'react';

export interface TextHighlighterProps {
  children?: ReactNode;
  /** What is marked wherever it stands, and how. */
  replaceSrc?: string;
  replaceStyle?: CSSProperties;
  /** Shows the text as a hover title too, for where it may be cut off. */
  showRemarkTitle?: boolean;
}

/** A bold text in which something is marked. */
export function TextHighlighter({ children, replaceSrc, replaceStyle, showRemarkTitle }: TextHighlighterProps) {
  const mark = (node: ReactNode): ReactNode => {
    if (typeof node === 'string') {
      return node.split(replaceSrc!).map((part, at) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the parts of a text have no names
        <Fragment key={at}>
          {at > 0 && <span style={replaceStyle}>{replaceSrc}</span>}
          {part}
        </Fragment>
      ));
    }
    if (Array.isArray(node)) return Children.map(node, mark);
    if (!isValidElement(node)) return node;
    const element = node as ReactElement<{ children?: ReactNode }>;
    return element.props.children === undefined ? node : cloneElement(element, {}, mark(element.props.children));
  };
  return (
    <b title={showRemarkTitle ? textIn(children) : undefined}>
      {replaceSrc && replaceStyle ? mark(children) : children}
    </b>
  );
}

function textIn(node: ReactNode): string {
  if (typeof node === 'string' || typeof node === 'number') return String(node);
  if (Array.isArray(node)) return node.map(textIn).join('');
  return isValidElement<{ children?: ReactNode }>(node) ? textIn(node.props.children) : '';
}
