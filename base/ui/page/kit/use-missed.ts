import { useEffect, useState } from 'react';

/** What was typed into a list and is none of it: who has left it so reads that it doesn't count, and forms don't go out with it. */
export function useMissed(chosen: { label: string | number } | undefined) {
  const kept = chosen?.label;
  const [missed, setMissed] = useState({ text: '', kept });
  useEffect(() => {
    if (!missed.text) return;
    const timer = setTimeout(() => setMissed({ text: '', kept: undefined }), 5000);
    return () => clearTimeout(timer);
  }, [missed]);
  // once another one is chosen, that is meant
  const text = missed.kept === kept ? missed.text : '';
  const fault = text && `未选中“${text}”，${chosen ? `仍为“${kept}”` : '请从列表中选择'}`;
  return { fault, setMissed: (typed: string) => setMissed({ text: typed, kept }) };
}
