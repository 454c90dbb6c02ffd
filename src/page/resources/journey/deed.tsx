import { type ReactNode, useState } from 'react';
import { Button } from '../../shared/kit/button.js';
import { t } from '../../shared/language/translate.js';
import type { Journey } from './journey.js';
import { useJourney } from './journey-context.js';

interface Props {
  look: 'solid' | 'line';
  /** The action would come to nothing now. */
  isClosed?: boolean;
  work: Parameters<Journey['act']>[0];
  children: ReactNode;
}

/** One of the user's actions. It says itself that it is under way: a service may take half a minute to answer. */
export function Deed({ look, isClosed, work, children }: Props) {
  const { journey, busy } = useJourney();
  const [isWorking, setWorking] = useState(false);
  const perform = async () => {
    setWorking(true);
    await journey.act(work);
    setWorking(false);
  };
  return (
    <Button look={look} size="md" busy={busy || isClosed} onClick={perform} className="justify-self-start">
      {isWorking ? t('Working…') : children}
    </Button>
  );
}
