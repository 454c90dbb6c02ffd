import { ArrowLeft } from 'lucide-react';
import { use, useEffect, useLayoutEffect, useState } from 'react';
import type { Bridge } from '../../shared/bridge.js';
import { isBusy } from '../../shared/chat-store.js';
import { Button } from '../../shared/kit/button.js';
import { Notice } from '../../shared/kit/notice.js';
import { useUiLocale } from '../../shared/language/locale.js';
import { t } from '../../shared/language/translate.js';
import { ConnectionAssistantContext } from '../../shared/screen-navigation.js';
import { useStore } from '../../shared/store.js';
import { useActive } from '../../shared/use-active.js';
import { useAssistantChat } from './assistant-chat.js';
import { Journey } from './journey.js';
import { JourneyContext } from './journey-context.js';
import { progressOf } from './journey-progress.js';
import { SetupWorkspace } from './setup-workspace.js';

interface Props {
  api: Bridge;
  /** The request that is to be finished. */
  id: string;
  /** Leaves the request saved. */
  back: () => void;
  initialError?: string | undefined;
}

/** Leads from a wish to a connection that has been tried, with the assistant at hand. */
export const ConnectionJourney = (props: Props) => <OpenedJourney key={props.id} {...props} />;

function OpenedJourney({ api, id, back, initialError }: Props) {
  useUiLocale();
  const assistant = use(ConnectionAssistantContext);
  const [journey] = useState(() => new Journey(api, id));
  useLayoutEffect(() => {
    journey.assistant = assistant;
  }, [journey, assistant]);
  useEffect(() => {
    if (initialError) journey.set({ error: initialError });
  }, [journey, initialError]);
  const active = useActive();
  useEffect(() => (active ? journey.start() : undefined), [journey, active]);

  const facts = useStore(journey, (state) => state.facts);
  const isActing = useStore(journey, ({ busy }) => busy !== undefined);
  const isSending = useStore(journey, ({ sending }) => sending);
  const isAssisted = useAssistantChat(isBusy) || isSending;
  if (!facts) return <Opening journey={journey} back={back} />;
  const busy = isActing || isAssisted;
  return (
    <JourneyContext value={{ journey, facts, ...progressOf(facts), busy, isAssisted, back }}>
      <SetupWorkspace />
    </JourneyContext>
  );
}

function Opening({ journey, back }: { journey: Journey; back: () => void }) {
  const error = useStore(journey, (state) => state.error || state.unread);
  const busy = useStore(journey, (state) => state.busy);
  return (
    <div className="grid justify-items-start gap-4">
      <Button icon={ArrowLeft} onClick={back}>
        {t('All connections')}
      </Button>
      {error ? (
        <Notice
          tone="bad"
          actions={
            <Button busy={busy} onClick={() => journey.act(async () => {})}>
              {t('Retry')}
            </Button>
          }
        >
          {error}
        </Notice>
      ) : (
        <p role="status" className="animate-late text-ink-3">
          {t('Loading saved setup…')}
        </p>
      )}
    </div>
  );
}
