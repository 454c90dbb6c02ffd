import type { ScheduleConfig } from '../../../contracts/schedules/schedule.js';
import { agentName, nameAmong } from '../../shared/avatar/agent-texts.js';
import { Button } from '../../shared/kit/button.js';
import { DateTimeField } from '../../shared/kit/date-time-field.js';
import { Disclosure } from '../../shared/kit/disclosure.js';
import { Field, TextArea, TextField } from '../../shared/kit/field.js';
import { Form } from '../../shared/kit/form.js';
import { LongSelect } from '../../shared/kit/long-select.js';
import { NumberField } from '../../shared/kit/number-field.js';
import { Select } from '../../shared/kit/select.js';
import { sortRows } from '../../shared/kit/sort.js';
import { SuggestField } from '../../shared/kit/suggest-field.js';
import { t } from '../../shared/language/translate.js';
import { useNow } from '../../shared/use-now.js';
import { useFact } from '../../shared/workspace.js';
import { type ScheduleDraft, taskOf, timing } from './schedule-draft.js';
import { timeZones } from './schedule-texts.js';

interface Props {
  draft: ScheduleDraft;
  onChange: (draft: ScheduleDraft) => void;
  /** Chooses another agent. If absent, the agent is settled. */
  onAgent?: ((agentId: string) => void) | undefined;
  busy: boolean;
  onSave: () => void;
  onCancel: () => void;
}

/** The button that has opened it takes no focus any more. */
const begin = (form: HTMLFormElement | null) =>
  form?.querySelector<HTMLElement>(':is(button, input, select):not(:disabled)')?.focus();

/** Nothing reaches the host before the user saves. */
export function ScheduleEditor({ draft, onChange, onAgent, busy, onSave, onCancel }: Props) {
  const { config, wall, revision } = draft;
  const isNew = revision === undefined;
  const task = taskOf(draft);
  const change = (part: Partial<ScheduleConfig>) => onChange({ ...draft, config: { ...config, ...part } });
  const recurrences = [
    { value: 'once', label: t('Once') },
    { value: 'daily', label: t('Every day') },
    { value: 'weekly', label: t('Every week') },
    { value: 'interval', label: t('Custom interval') },
  ] as const;

  return (
    <Form ref={begin} aria-label={t('Schedule editor')} onSubmit={onSave}>
      <div className="grid gap-4 rounded-lg border border-line p-4">
        <h3 className="text-lg font-semibold">{isNew ? t('New schedule') : t('Edit schedule')}</h3>
        <fieldset disabled={busy} className="grid gap-4">
          {onAgent && <AgentChoice agentId={config.agentId} isFixed={!isNew} onChange={onAgent} />}
          <Field label={t('Schedule name')}>
            <TextField
              required
              maxLength={80}
              value={config.name}
              onChange={({ target }) => change({ name: target.value })}
            />
          </Field>
          <Field label={t('Task')} hint={`${t('Task:')} ${task.length}${t('/500 characters')}`}>
            <TextArea
              required
              rows={3}
              maxLength={500}
              placeholder={t('What should this Agent do on each run?')}
              value={task}
              onChange={({ target }) => change({ prompt: target.value })}
            />
          </Field>
          <div className="grid grid-cols-[repeat(auto-fit,minmax(200px,1fr))] items-start gap-4">
            <Field label={t('Repeat')}>
              <Select
                value={config.recurrence}
                choices={recurrences}
                onChange={(recurrence) => change({ recurrence })}
              />
            </Field>
            <Field label={t('First run')}>
              <DateTimeField required value={wall} onChange={(next) => onChange({ ...draft, wall: next })} />
            </Field>
            <Field label={t('Time zone')}>
              <SuggestField
                required
                value={config.timeZone}
                suggestions={timeZones}
                onChange={(timeZone) => change({ timeZone })}
              />
            </Field>
            {config.recurrence === 'interval' && (
              <Field label={t('Repeat every (minutes)')}>
                <NumberField
                  required
                  min={1}
                  max={525_600}
                  value={config.intervalMinutes}
                  onChange={(intervalMinutes) => change({ intervalMinutes })}
                />
              </Field>
            )}
          </div>
          <Timing draft={draft} />
          <p className="text-xs text-pretty text-ink-3">
            {t(
              'Daily and weekly tasks keep the selected local time. A nonexistent daylight-saving time is skipped; a repeated time runs once, at its earlier occurrence. Resume keeps the original cadence.',
            )}
          </p>
          <Disclosure title={t('Advanced')}>
            <Field
              label={t('Result folder')}
              hint={t('Relative to the workspace output root. Each schedule and run gets its own result folder.')}
            >
              <TextField
                required
                spellCheck={false}
                value={config.outputFolder}
                onChange={({ target }) => change({ outputFolder: target.value })}
              />
            </Field>
          </Disclosure>
        </fieldset>
        <div className="flex flex-wrap gap-2">
          <Button type="submit" look="solid" size="md" busy={busy}>
            {busy ? t('Saving…') : isNew ? t('Create schedule') : t('Save changes')}
          </Button>
          <Button look="line" size="md" busy={busy} onClick={onCancel}>
            {t('Cancel edit')}
          </Button>
        </div>
      </div>
    </Form>
  );
}

interface ChoiceProps {
  agentId: string;
  isFixed: boolean;
  onChange: (agentId: string) => void;
}

function AgentChoice({ agentId, isFixed, onChange }: ChoiceProps) {
  const agents = useFact((state) => state.agents);
  return (
    <Field label={t('Agent')}>
      <LongSelect
        label={t('Scheduled Agent')}
        value={agentId}
        disabled={isFixed}
        choices={sortRows(agents, agentName).map((agent) => ({ value: agent.id, label: nameAmong(agents, agent) }))}
        onChange={onChange}
      />
    </Field>
  );
}

/** Follows the clock too: what is due next changes by itself. */
function Timing({ draft }: { draft: ScheduleDraft }) {
  const now = useNow(true, null);
  return (
    <output aria-label={t('Schedule timing')} aria-live="off" className="font-medium text-pretty">
      {timing(draft, now)}
    </output>
  );
}
