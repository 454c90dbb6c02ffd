import { useEffect, useState } from 'react';
import { ASSISTANT_ID } from '../../../contracts/agents/assistant.js';
import type { CaseId } from '../../../contracts/improvement/evaluation.js';
import type { providerStatus } from '../../../contracts/models/provider-status.js';
import { useBrandName } from '../../shared/brand.js';
import type { Bridge } from '../../shared/bridge.js';
import { Button } from '../../shared/kit/button.js';
import { Field } from '../../shared/kit/field.js';
import { FocusKeeper } from '../../shared/kit/focus-keeper.js';
import { intoView } from '../../shared/kit/into-view.js';
import { LongSelect } from '../../shared/kit/long-select.js';
import { Notice } from '../../shared/kit/notice.js';
import { Select } from '../../shared/kit/select.js';
import { phrase, t } from '../../shared/language/translate.js';
import { Card } from '../../shared/settings/card.js';
import { useStore } from '../../shared/store.js';
import { AgentTest } from './agent-test.js';
import { RunStatus } from './run-status.js';

const tasks: readonly { value: CaseId; label: string }[] = [
  { value: 'state-change', label: phrase('Change an application setting') },
  { value: 'agent-creation', label: phrase('Create a reusable Agent') },
  { value: 'file-summary', label: phrase('Count and publish fixture events') },
];

interface Props {
  api: Bridge;
  status: providerStatus | undefined;
}

/** Tries an agent on a known task before somebody relies on it. Its buttons act at once. */
export function AgentEvaluation({ api, status }: Props) {
  const [test] = useState(() => new AgentTest(api));
  const { agents, run, busy, error } = useStore(test, (state) => state);
  const runningId = run?.status === 'running' ? run.id : undefined;
  useEffect(() => (runningId ? test.watch(runningId) : undefined), [test, runningId]);
  return (
    <Card
      title={t('Agent capability test')}
      description={t(
        'Optional: try an Agent with a selected model profile on disposable sample tasks. Normal conversations never run this test automatically.',
      )}
    >
      <FocusKeeper className="grid gap-4 outline-0">
        {agents ? (
          <Form test={test} status={status} isClosed={busy !== undefined || runningId !== undefined} />
        ) : (
          <Button
            look="line"
            busy={busy !== undefined}
            onClick={() => test.open(status?.defaultTier)}
            className="justify-self-start"
          >
            {t('Review optional test')}
          </Button>
        )}
      </FocusKeeper>
      {error && <Notice tone="bad">{error}</Notice>}
    </Card>
  );
}

function Form({ test, status, isClosed }: { test: AgentTest; status: Props['status']; isClosed: boolean }) {
  const brand = useBrandName();
  const { agents = [], agentId, tier, caseId, plan, run, busy } = useStore(test, (state) => state);
  const isRunning = run?.status === 'running';
  return (
    <>
      <div className="grid gap-3 sm:grid-cols-3">
        <Field label={t('Agent')}>
          <LongSelect
            label={t('Evaluation Agent')}
            value={agentId}
            onChange={(id) => test.choose({ agentId: id })}
            disabled={isClosed}
            choices={agents.map(({ id, name }) => ({
              value: id,
              label: `${id === ASSISTANT_ID ? `Ask ${brand}` : name} (${id.slice(-8)})`,
            }))}
          />
        </Field>
        <Field label={t('Model profile')}>
          <Select
            label={t('Evaluation profile')}
            value={tier}
            onChange={(chosen) => test.choose({ tier: chosen })}
            disabled={isClosed}
            choices={(status?.tiers ?? []).map(({ tier, profile }) => ({
              value: tier,
              label: `${tier}: ${profile.model}`,
            }))}
          />
        </Field>
        <Field label={t('Sample task')}>
          <Select
            label={t('Evaluation task')}
            value={caseId}
            onChange={(chosen) => test.choose({ caseId: chosen })}
            disabled={isClosed}
            choices={tasks.map(({ value, label }) => ({ value, label: t(label) }))}
          />
        </Field>
      </div>
      <p className="text-pretty text-ink-2">
        {t(
          'Choose a task representative of this Agent. Real provider requests may incur charges. Your working data and model settings are preserved. Costs unavailable from the runtime are shown as unknown.',
        )}
      </p>
      <div ref={intoView} className="flex flex-wrap gap-2">
        <Button look="line" busy={isClosed} onClick={() => test.preview()}>
          {t('Preview test')}
        </Button>
        <Button look="line" busy={isClosed} onClick={() => test.showLatest()}>
          {t('Latest result')}
        </Button>
        <Button busy={isRunning} onClick={() => test.skip()}>
          {t('Skip')}
        </Button>
      </div>
      {plan && (
        <div ref={intoView} className="grid justify-items-start gap-2">
          <p className="text-pretty">
            {plan.valid
              ? t('{v0} trial. Starts only when you choose Run.', { v0: plan.trials })
              : plan.blockers.join(' ')}
          </p>
          <Button look="solid" busy={isClosed || !plan.valid} onClick={() => test.start()}>
            {run && !isRunning ? t('Run again with provider usage') : t('Run test with provider usage')}
          </Button>
        </div>
      )}
      {run && <RunStatus test={test} run={run} isBusy={busy !== undefined} />}
    </>
  );
}
