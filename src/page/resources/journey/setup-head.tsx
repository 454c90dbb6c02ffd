import { ArrowLeft, CircleCheck, CirclePause, CircleX, type LucideIcon, Save } from 'lucide-react';
import { isBusy } from '../../shared/chat-store.js';
import { isAsked } from '../../shared/creation-messages.js';
import { Badge } from '../../shared/kit/badge.js';
import { Button } from '../../shared/kit/button.js';
import { Disclosure } from '../../shared/kit/disclosure.js';
import { intoView } from '../../shared/kit/into-view.js';
import { Notice } from '../../shared/kit/notice.js';
import { Step, Steps } from '../../shared/kit/steps.js';
import { phrase, t } from '../../shared/language/translate.js';
import { useStore } from '../../shared/store.js';
import { useAssistantChat } from './assistant-chat.js';
import { useJourney } from './journey-context.js';
import { finishedSteps } from './journey-progress.js';

const states = {
  complete: { icon: CircleCheck, tone: 'ok', label: phrase('Setup complete') },
  active: { icon: Save, tone: 'plain', label: phrase('Progress saved') },
  paused: { icon: CirclePause, tone: 'warn', label: phrase('paused') },
  cancelled: { icon: CircleX, tone: 'warn', label: phrase('cancelled') },
} as const satisfies Record<string, { icon: LucideIcon; tone: string; label: string }>;

export function Header() {
  const { facts, back } = useJourney();
  const { creation, phase } = facts.view;
  const { icon, tone, label } = states[phase === 'complete' ? phase : creation.state];
  return (
    <header ref={toTop} className="grid scroll-mt-4 justify-items-start gap-2">
      <Button icon={ArrowLeft} onClick={back} className="-ml-2">
        {t('All connections')}
      </Button>
      <div className="flex flex-wrap items-center gap-x-3 gap-y-1">
        <h2 className="text-xl font-semibold wrap-anywhere">{creation.needs.service ?? t('New connection')}</h2>
        <Badge icon={icon} tone={tone}>
          {t(label)}
        </Badge>
      </div>
    </header>
  );
}

/** The setup may have been opened far down a list. */
const toTop = (element: HTMLElement | null): void => element?.scrollIntoView();

const steps = [
  phrase('Describe needs'),
  phrase('Review integration'),
  phrase('Sign in & allow'),
  phrase('Test & finish'),
] as const;

export function Progress() {
  const { facts, missing, step } = useJourney();
  const { id } = facts.view.creation;
  const isRunning = useAssistantChat((chat) => isBusy(chat) && isAsked(chat.messages, id));
  const done = finishedSteps(facts, step, missing);
  return (
    <Steps label={t('Connection setup steps')}>
      {steps.map((title, index) => (
        <Step
          key={title}
          state={index === step ? (isRunning ? 'running' : 'current') : done[index] ? 'done' : 'next'}
          title={t(title)}
          {...(index === 1 && missing.length > 0 && { hint: t('Partial support') })}
        />
      ))}
    </Steps>
  );
}

/** What the last action came to. It may have been far below. */
export function Outcome() {
  const { journey, busy } = useJourney();
  const failure = useStore(journey, (state) => state.error);
  const error = useStore(journey, (state) => state.error || state.unread);
  const notice = useStore(journey, (state) => state.notice);
  if (!error) return notice && <Notice tone="ok">{t(notice)}</Notice>;
  return (
    <div key={error} ref={failure ? intoView : undefined} className="grid scroll-m-4 gap-2">
      <Notice
        tone="bad"
        actions={
          <Button busy={busy} onClick={() => journey.act(async () => {})}>
            {t('Refresh status')}
          </Button>
        }
      >
        {t('Could not complete the last action. Review the current status and retry; your input is retained.')}
      </Notice>
      <Disclosure title={t('Error details')} open>
        <p className="wrap-anywhere">{error}</p>
      </Disclosure>
    </div>
  );
}
