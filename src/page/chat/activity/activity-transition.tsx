import { type ReactNode, useEffect, useRef, useState } from 'react';

const LEAVING_MS = 260;

/** Lets the step before leave while the next one enters. The first one is simply there. */
export function ActivityTransition({ identity, children }: { identity: string; children: ReactNode }) {
  const shown = useRef({ identity, children });
  const [leaving, setLeaving] = useState<{ identity: string; children: ReactNode }>();
  const [hasEntered, setEntered] = useState(false);
  useEffect(() => {
    const before = shown.current;
    shown.current = { identity, children };
    if (before.identity === identity) return;
    setLeaving(before);
    setEntered(true);
  });
  useEffect(() => {
    if (!leaving) return;
    const timer = setTimeout(() => setLeaving(undefined), LEAVING_MS);
    return () => clearTimeout(timer);
  }, [leaving]);

  return (
    <div className="relative">
      {leaving && (
        <div
          key={`${leaving.identity} leaves`}
          inert
          className="pointer-events-none absolute inset-0 animate-step-leave motion-reduce:hidden"
        >
          {leaving.children}
        </div>
      )}
      <div key={identity} className={hasEntered ? 'animate-step-enter' : undefined}>
        {children}
      </div>
    </div>
  );
}
