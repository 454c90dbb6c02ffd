import { useState } from 'react';
import type { AgentDirectoryRow } from '../../shared/agent-directory.js';
import type { Bridge } from '../../shared/bridge.js';
import { Confirm } from '../../shared/kit/confirm.js';
import { Field, TextArea, TextField } from '../../shared/kit/field.js';
import { Select } from '../../shared/kit/select.js';
import { t } from '../../shared/language/translate.js';
import { useStore } from '../../shared/store.js';
import { GroupDialog } from './group-dialog.js';
import type { Library, Organizing } from './library.js';
import { OrganizingForm } from './organizing-form.js';

interface Props {
  library: Library;
}

/** What the user is asked before a change that is more than one click. */
export function OrganizingDialog({ api, library }: Props & { api: Bridge }) {
  const dialog = useStore(library, (state) => state.dialog);
  if (!dialog) return null;
  switch (dialog.about) {
    case 'group':
      return <GroupDialog api={api} library={library} revision={dialog.revision} group={dialog.group} />;
    case 'agent':
      return <DescribeAgent library={library} agent={dialog.agent} />;
    case 'move':
      return <MoveAgents library={library} agents={dialog.agents} />;
    default:
      return <Question library={library} dialog={dialog} />;
  }
}

function DescribeAgent({ library, agent }: Props & { agent: AgentDirectoryRow }) {
  const [name, setName] = useState(agent.name);
  const [purpose, setPurpose] = useState(agent.description);
  return (
    <OrganizingForm
      library={library}
      title={t('Edit Agent')}
      description={t('Save directly without starting a conversation.')}
      isUnfinished={!name.trim()}
      onSave={() => library.describe(agent, name, purpose)}
    >
      <Field label={t('Name')}>
        <TextField required maxLength={100} value={name} onChange={({ target }) => setName(target.value)} />
      </Field>
      <Field label={t('Description')}>
        <TextArea rows={4} maxLength={1_000} value={purpose} onChange={({ target }) => setPurpose(target.value)} />
      </Field>
    </OrganizingForm>
  );
}

function MoveAgents({ library, agents }: Props & { agents: readonly AgentDirectoryRow[] }) {
  const groups = useStore(library, (state) => state.groups?.groups) ?? [];
  const [destination, setDestination] = useState(agents[0]?.groupId ?? '');
  return (
    <OrganizingForm
      library={library}
      title={t('Move Agents')}
      description={t(
        'Move {v0} Agent(s). Groups organize the list; access and execution settings stay with each Agent.',
        { v0: agents.length },
      )}
      onSave={() => library.move(agents, destination || null)}
    >
      <Field label={t('Group')}>
        <Select
          value={destination}
          choices={[
            { value: '', label: t('Ungrouped') },
            ...groups.map(({ id, name }) => ({ value: id, label: name })),
          ]}
          onChange={setDestination}
        />
      </Field>
    </OrganizingForm>
  );
}

type Questions = Extract<Organizing, { about: 'archive' | 'group-deletion' }>;

function Question({ library, dialog }: Props & { dialog: Questions }) {
  const { title, text, act, look } = wordsOf(dialog);
  const confirm = async () => {
    if (dialog.about === 'archive') await library.archive(dialog.agent);
    else await library.saveGroup(dialog.revision, { action: 'delete', groupId: dialog.group.id });
    const { error } = library.state;
    if (error) throw new Error(error);
  };
  return (
    <Confirm
      title={title}
      act={act}
      acting={t('Saving…')}
      look={look}
      onConfirm={confirm}
      onClose={() => library.leave()}
    >
      {text}
    </Confirm>
  );
}

function wordsOf(dialog: Questions) {
  if (dialog.about === 'group-deletion') {
    return {
      title: t('Delete {v0}?', { v0: dialog.group.name }),
      text: t('Agents return to Ungrouped. No Agents, schedules or files are deleted.'),
      act: t('Delete group'),
      look: 'danger',
    } as const;
  }
  const { name, archived } = dialog.agent;
  return {
    title: `${archived ? 'Restore' : 'Archive'} ${name}?`,
    text: t(
      'Keep conversations, execution history and output. Schedules remain paused after restoring. Active work must finish or be stopped first.',
    ),
    act: archived ? t('Restore Agent') : t('Archive Agent'),
    look: 'solid',
  } as const;
}
