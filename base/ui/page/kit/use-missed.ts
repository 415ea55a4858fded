import { useEffect, useState } from 'react';

/** What was typed into a list and is none of it: who has left it so reads that it doesn't count, and forms don't go out with it. */
export function useMissed(chosen: { label: string | number } | undefined) {
  const [missed, setMissed] = useState('');
  useEffect(() => {
    if (!missed) return;
    const timer = setTimeout(() => setMissed(''), 5000);
    return () => clearTimeout(timer);
  }, [missed]);
  const fault = missed && `未选中“${missed}”，${chosen ? `仍为“${chosen.label}”` : '请从列表中选择'}`;
  return { fault, setMissed };
}
