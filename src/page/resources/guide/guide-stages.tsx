import { Circle, CircleCheck, CircleDot, CircleSlash } from 'lucide-react';
import { Button } from '../../shared/kit/button.js';
import { classes } from '../../shared/kit/classes.js';
import { Disclosure } from '../../shared/kit/disclosure.js';
import { t } from '../../shared/language/translate.js';
import { useScreenNavigation } from '../../shared/screen-navigation.js';
import { useStore } from '../../shared/store.js';
import type { Guide, GuideView } from './guide-state.js';
import type { OpenGuide } from './open-guide.js';

interface Props {
  open: OpenGuide;
  guide: Guide;
}

/** The seven stages. The one at which the guide stands is open. */
export const GuideStages = ({ open, guide }: Props) => (
  <ol className="grid gap-1.5">
    {guide.view.stages.map((stage) => {
      const isCurrent = stage.number === guide.view.currentStage;
      return (
        <li key={stage.number} aria-current={isCurrent ? 'step' : undefined}>
          <Disclosure open={isCurrent} title={<StageTitle stage={stage} isCurrent={isCurrent} />}>
            <div className="grid gap-2 pb-2 pl-6">
              <p className="text-pretty text-ink-2">{stage.detail}</p>
              <StageActions open={open} view={guide.view} stage={stage.number} />
            </div>
          </Disclosure>
        </li>
      );
    })}
  </ol>
);

const looks = {
  complete: { icon: CircleCheck, ink: 'text-ok-ink' },
  skipped: { icon: CircleSlash, ink: 'text-ink-3' },
  waiting: { icon: Circle, ink: 'text-ink-3' },
} as const;

function StageTitle({ stage, isCurrent }: { stage: GuideView['stages'][number]; isCurrent: boolean }) {
  const { number, label, state } = stage;
  const { icon: Icon, ink } =
    isCurrent && state === 'waiting' ? { icon: CircleDot, ink: 'text-accent-ink' } : looks[state];
  return (
    <span className="flex items-center gap-2">
      <Icon aria-hidden className={classes('size-4 shrink-0', ink)} strokeWidth={1.75} />
      <span className={classes(isCurrent && 'text-ink')}>
        {number}. {label} · {state}
      </span>
    </span>
  );
}

function StageActions({ open, view, stage }: { open: OpenGuide; view: GuideView; stage: number }) {
  const navigation = useScreenNavigation();
  const busy = useStore(open, (state) => state.busy);
  const { connectionId, agentId, state } = view.setup;
  const openAccount = () => navigation?.openAccount(connectionId);
  const openConversation = () =>
    open.act(async () => {
      await navigation?.openConversation(agentId);
    });
  return (
    <div className="-ml-2 flex flex-wrap gap-1">
      {(stage === 3 || stage === 4) && <Button onClick={openAccount}>{t('Open account controls')}</Button>}
      {stage === 5 && !view.blocker && (
        <Button busy={busy} onClick={openAccount}>
          {t('Review app access')}
        </Button>
      )}
      {stage === 6 && !view.blocker && (
        <Button busy={busy} onClick={openConversation}>
          {t('Open assistant conversation')}
        </Button>
      )}
      {state === 'active' && (
        <Button busy={busy} onClick={() => open.decide({ action: 'back', stage })}>
          {t('Review this step')}
        </Button>
      )}
    </div>
  );
}
