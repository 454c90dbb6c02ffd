import { useState } from 'react';
import { useAssistantChat } from './assistant-chat.js';
import { useJourney } from './journey-context.js';
import type { SetupView } from './journey-facts.js';
import { stageOf } from './journey-progress.js';
import { readTrialRuns, type TrialRun } from './trial-runs.js';

/** The runs that the user chooses a result from. They are read when the user asks for them, and stay until then. */
export function useTrialRuns(view: SetupView) {
  const { journey } = useJourney();
  const [{ runs, reading }, setRead] = useState<{ runs?: readonly TrialRun[]; reading: number }>({ reading: 0 });
  const [isOld, setOld] = useState(false);
  const hasFailed = useAssistantChat(({ status }) => status === 'failed');
  const isTested = !hasFailed && (runs ? isOld : isOld || stageOf(view, 4) === 'complete');
  return {
    runs,
    /** Rises whenever the runs have been read: the choice begins anew. */
    reading,
    /** What brings the user on, unless that is to choose one of the runs. */
    next: isTested ? ('review' as const) : runs?.length && !hasFailed ? undefined : ('test' as const),
    /** There may be another run. */
    tested: () => setOld(true),
    review: () =>
      journey.act(async () => {
        setRead({ runs: await readTrialRuns(journey.api, view.setup), reading: reading + 1 });
        setOld(false);
      }),
  };
}
