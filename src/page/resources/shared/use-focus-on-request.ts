import { useEffect, useId } from 'react';
import { useScreenNavigation } from '../../shared/screen-navigation.js';

/** Gives the id for the region of an account, which takes the focus whenever another screen asks for that account. */
export function useFocusOnRequest(connectionId: string): string {
  const region = useId();
  const focus = useScreenNavigation()?.accountFocus;
  const asked = focus?.connectionId === connectionId ? focus.nonce : undefined;
  useEffect(() => {
    if (asked === undefined) return;
    // The tab has to be there first.
    const timer = setTimeout(() => {
      const element = document.getElementById(region);
      element?.scrollIntoView({ block: 'center' });
      element?.focus({ preventScroll: true });
    }, 100);
    return () => clearTimeout(timer);
  }, [region, asked]);
  return region;
}
