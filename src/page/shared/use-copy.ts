import { useEffect, useState } from 'react';

const FEEDBACK_MS = 2_500;

/** Copies texts, and tells for a moment what became of the last one. */
export function useCopy(): [feedback: 'copied' | 'failed' | undefined, copy: (text: string) => Promise<void>] {
  const [last, setLast] = useState<{ feedback: 'copied' | 'failed' }>();
  useEffect(() => {
    if (!last) return;
    const timer = setTimeout(() => setLast(undefined), FEEDBACK_MS);
    return () => clearTimeout(timer);
  }, [last]);
  const copy = async (text: string) => {
    const feedback = await navigator.clipboard.writeText(text).then(
      () => 'copied' as const,
      () => 'failed' as const,
    );
    setLast({ feedback });
  };
  return [last?.feedback, copy];
}
