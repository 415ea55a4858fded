import { type ComponentProps, createContext, type RefObject, useContext, useRef } from 'react';

/** A dialog is one, too: its lists have the keys that lists behind it have. */
export const PanelContext = createContext<RefObject<HTMLElement | null> | undefined>(undefined);

/** The element of the panel that a component stands in. */
export function usePanel(): RefObject<HTMLElement | null> | undefined {
  return useContext(PanelContext);
}

/** A part of a page that may be hidden while it lives on. The keys that are bound in it count only while it is seen. */
export function Panel({ hidden, style, ...rest }: Omit<ComponentProps<'section'>, 'ref'>) {
  const element = useRef<HTMLElement>(null);
  return (
    <PanelContext value={element}>
      <section ref={element} hidden={hidden} style={hidden ? { ...style, display: 'none' } : style} {...rest} />
    </PanelContext>
  );
}
