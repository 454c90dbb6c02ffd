import { useState } from 'react';
import { Badge } from '../../shared/kit/badge.js';
import { Button } from '../../shared/kit/button.js';
import { Dialog, DialogFooter } from '../../shared/kit/dialog.js';
import { FocusKeeper } from '../../shared/kit/focus-keeper.js';
import { t } from '../../shared/language/translate.js';
import { useStore } from '../../shared/store.js';
import { AgentNames } from '../shared/agent-names.js';
import { ActionNotes } from './action-notes.js';
import { boundCredential, type LibrarySkill, latestOf, methodOf, nameOf } from './library-skill.js';
import { RemoveSkill } from './remove-skill.js';
import { SkillContentView } from './skill-content.js';
import type { SkillDesk } from './skill-desk.js';
import { CredentialChip, testStatuses } from './skill-status.js';
import { WorkflowCard } from './workflow-card.js';

interface Props {
  desk: SkillDesk;
  skill: LibrarySkill;
}

/** All about one skill, and what can be done with it. */
export function SkillDetails({ desk, skill }: Props) {
  const { credentials, workflow, content, busy } = useStore(desk, (state) => state);
  const { id, lastTest, versions, usedBy } = skill;
  const { version, description, source = '', files = 0 } = latestOf(skill) ?? {};
  const [isRemoving, setRemoving] = useState(false);
  const close = () => desk.select(undefined);
  return (
    <Dialog
      title={nameOf(skill)}
      name={t('Skill details')}
      description={
        <span className="flex flex-wrap items-center gap-2">
          <Badge>{methodOf(skill)}</Badge>
          <CredentialChip label={boundCredential(credentials, skill)} />
        </span>
      }
      width="settings"
      busy={busy}
      onClose={close}
      footer={
        <DialogFooter>
          <Button look="line" size="md" busy={busy} onClick={close}>
            {t('Close')}
          </Button>
        </DialogFooter>
      }
    >
      <FocusKeeper className="grid gap-4 outline-0">
        <p className="text-xs text-pretty wrap-anywhere text-ink-3">
          <bdi>{source}</bdi>
          {` · ${files} ${t('files')} · ${versions.length} ${t('versions')} · ${t('Used by')}: `}
          {usedBy.length > 0 ? <AgentNames names={usedBy} /> : t('No Agents')}
        </p>
        <p className="text-pretty wrap-anywhere whitespace-pre-line">{description}</p>
        {lastTest && (
          <p className="text-pretty wrap-anywhere text-ink-2">
            {`${t('Last test')} (${lastTest.profile} · ${t(testStatuses[lastTest.status].label)}): ${lastTest.summary}`}
          </p>
        )}
        <div className="flex flex-wrap gap-2">
          <Button look="line" size="md" busy={busy} onClick={() => void desk.read(id, version)}>
            {t('Inspect content')}
          </Button>
          <Button look="line" size="md" busy={busy} onClick={() => void desk.test(skill)}>
            {t('Test skill')}
          </Button>
          <Button look="line" size="md" busy={busy} onClick={() => desk.beginUpdate(skill)}>
            {t('Import update')}
          </Button>
          <Button look="risky" size="md" busy={busy} onClick={() => setRemoving(true)}>
            {t('Remove')}
          </Button>
        </div>
        {isRemoving && <RemoveSkill desk={desk} skill={skill} onClose={() => setRemoving(false)} />}
        {workflow ? <WorkflowCard desk={desk} isAlone /> : <ActionNotes desk={desk} />}
        {content?.id === id && <SkillContentView desk={desk} />}
      </FocusKeeper>
    </Dialog>
  );
}
