import { ChevronRight } from 'lucide-react';
import { nameAmong } from '../../shared/avatar/agent-texts.js';
import { useBrandName } from '../../shared/brand.js';
import { ask, type Bridge } from '../../shared/bridge.js';
import { Button } from '../../shared/kit/button.js';
import { Field, TextField } from '../../shared/kit/field.js';
import { Form } from '../../shared/kit/form.js';
import { List } from '../../shared/kit/list.js';
import { LongSelect } from '../../shared/kit/long-select.js';
import { Notice } from '../../shared/kit/notice.js';
import { t } from '../../shared/language/translate.js';
import { useAct } from '../../shared/use-act.js';
import { useReading } from '../../shared/use-reading.js';
import { useFact } from '../../shared/workspace.js';
import { readGuides, type SavedGuide } from './read-guides.js';

export interface GuideDraft {
  task: string;
  agentId: string;
  /** Set once the draft was sent. Sent again, it is then no second guide, should the answer have been lost. */
  id?: string;
}

interface Props {
  api: Bridge;
  connectionId: string;
  capabilities: readonly string[];
  draft: GuideDraft;
  onDraft: (draft: GuideDraft) => void;
  onOpen: (id: string) => void;
}

const idOf = ({ id }: SavedGuide) => id;

/** The saved guides of an account, and a new one. */
export function GuideChoice({ api, connectionId, capabilities, draft, onDraft, onOpen }: Props) {
  const { data: guides = [], error: unread } = useReading(connectionId, (signal) =>
    readGuides(api, connectionId, signal),
  );
  const { busy, error, act } = useAct<'starting'>();
  const { task, agentId } = draft;
  const start = () =>
    act(
      'starting',
      async () => {
        const { id = crypto.randomUUID() } = draft;
        onDraft({ ...draft, id });
        await ask(api, 'connections.setup.start', { id, connectionId, agentId, task, capabilities: [...capabilities] });
        onDraft({ task, agentId });
        onOpen(id);
      },
      t('Could not update the guide.'),
    );

  return (
    <>
      {guides.length > 0 && (
        <List label={t('All setup guides')} items={guides} keyOf={idOf} onChoose={({ id }) => busy || onOpen(id)}>
          {({ task: saved, state }) => (
            <span className="flex min-w-0 items-center gap-1">
              <span className="truncate font-medium">{saved}</span>
              <span className="shrink-0 text-ink-2"> · {state}</span>
              <ChevronRight aria-hidden className="ml-auto size-4 shrink-0 text-ink-3" strokeWidth={1.75} />
            </span>
          )}
        </List>
      )}
      <Form className="grid max-w-140 gap-4" onSubmit={start}>
        <Field label={t('What would you like this account to help with?')}>
          <TextField
            aria-label={t('Setup task')}
            maxLength={500}
            placeholder={t('For example, prepare tomorrow’s meetings')}
            value={task}
            onChange={({ target }) => onDraft({ task: target.value, agentId })}
          />
        </Field>
        <AgentChoice agentId={agentId} onChange={(chosen) => onDraft({ task, agentId: chosen })} />
        <Button
          type="submit"
          look="line"
          size="md"
          className="justify-self-start"
          busy={busy}
          disabled={!task.trim() || !agentId || capabilities.length === 0}
        >
          {t('Start setup guide')}
        </Button>
      </Form>
      {(error || unread) && <Notice tone="bad">{error || unread}</Notice>}
    </>
  );
}

function AgentChoice({ agentId, onChange }: { agentId: string; onChange: (agentId: string) => void }) {
  const brand = useBrandName();
  const agents = useFact((state) => state.agents);
  const choices = agents.map((agent) => ({
    value: agent.id,
    label: agent.kind === 'ask' ? `Ask ${brand}` : nameAmong(agents, agent),
  }));
  return (
    <Field
      label={t('Agent to try this task')}
      hint={t(
        'This chooses who runs the trial. App approval does not assign accounts: select this account in the trial Agent’s settings before running.',
      )}
    >
      <LongSelect
        label={t('Setup assistant')}
        value={agentId}
        onChange={onChange}
        choices={[{ value: '', label: t('Choose an Agent for the trial') }, ...choices]}
      />
    </Field>
  );
}
