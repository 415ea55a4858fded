import { type ReactNode, useEffect, useState } from 'react';
import { Floating } from '../kit/floating';

const shownFor = 4000;

/** Says beside a field why it did not take what it was given, until the next key or for a while. */
export function useRefusal(anchor: Element | null): {
  refuse(reason: string): void;
  forget(): void;
  refusal: ReactNode;
} {
  const [said, setSaid] = useState<{ reason: string }>();
  useEffect(() => {
    if (!said) return;
    const timer = setTimeout(() => setSaid(undefined), shownFor);
    return () => clearTimeout(timer);
  }, [said]);
  return {
    refuse: (reason) => setSaid({ reason }),
    forget: () => setSaid(undefined),
    refusal: said && (
      <Floating anchor={anchor} role="alert" className="tm-tip fault">
        {said.reason}
      </Floating>
    ),
  };
}
