import { type ReactNode, useMemo, useRef } from 'react';
import { ScreenNavigationContext, useScreenNavigation } from '../../shared/screen-navigation.js';
import { useJourney } from './journey-context.js';

/** What stands in here and leads to an account or a conversation finds both in here. */
export function InnerNavigation({ children }: { children: ReactNode }) {
  const { journey } = useJourney();
  const outer = useScreenNavigation();
  const place = useRef<HTMLDivElement>(null);
  const inner = useMemo(() => {
    const show = (what: string) => place.current?.querySelector(what)?.scrollIntoView({ block: 'nearest' });
    return (
      outer && {
        ...outer,
        openAccount: () => show('[data-setup=account]'),
        openConversation: async () => show('[data-setup=assistant]'),
        startTrial: (_agentId: string, task: string, connectionIds?: readonly string[]) =>
          journey.send(task, connectionIds),
      }
    );
  }, [journey, outer]);
  return (
    <div ref={place}>
      <ScreenNavigationContext value={inner}>{children}</ScreenNavigationContext>
    </div>
  );
}
