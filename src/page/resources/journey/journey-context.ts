import { createContext, use } from 'react';
import type { Journey } from './journey.js';
import type { JourneyFacts } from './journey-facts.js';
import type { JourneyProgress } from './journey-progress.js';

/** What every part of the screen knows of the setup that it belongs to. */
interface JourneyView extends JourneyProgress {
  journey: Journey;
  facts: JourneyFacts;
  /** An action is under way, or the assistant works, whatever for. What only leads away stays open. */
  busy: boolean;
  /** The assistant is at work, or about to be. */
  isAssisted: boolean;
  back: () => void;
}

export const JourneyContext = createContext<JourneyView | undefined>(undefined);

export function useJourney(): JourneyView {
  const view = use(JourneyContext);
  if (!view) throw new Error('This view belongs into the setup of a connection.');
  return view;
}
