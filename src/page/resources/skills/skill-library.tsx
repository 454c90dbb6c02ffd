/*
 * Puts the skills page together around one SkillDesk, which all its parts share as their store.
 * The desk is started while the page is active, and a timer moves the workflow display on while a
 * skill is being made or tested. The selected skill decides the arrangement: with one, its details
 * open and the workflow card or notes leave the page; without one, they stand above the list.
 */
import { useEffect, useState } from 'react';
import { FocusKeeper } from '../../shared/kit/focus-keeper.js';
import { useUiLocale } from '../../shared/language/locale.js';
import { t } from '../../shared/language/translate.js';
import type { PanelProps } from '../../shared/screen.js';
import { useStore } from '../../shared/store.js';
import { useActive } from '../../shared/use-active.js';
import { ActionNotes } from './action-notes.js';
import { BuiltInSkills } from './built-in-skills.js';
import { firstCredential } from './credentials/credential-kinds.js';
import { CredentialManagement } from './credentials/credential-management.js';
import { SkillContentView } from './skill-content.js';
import { SkillDesk } from './skill-desk.js';
import { SkillDetails } from './skill-details.js';
import { SkillForm } from './skill-form.js';
import { SkillList } from './skill-list.js';
import { STEP_MS } from './workflow.js';
import { WorkflowCard } from './workflow-card.js';

/** The skills that agents can be given: those of the application, and those that the user adds. */
export function SkillLibrary({ api }: PanelProps) {
  useUiLocale();
  // The function form makes the desk once for the life of the component; a new one at each render
  // would lose the draft and the selection.
  const [desk] = useState(() => new SkillDesk(api));
  const active = useActive();
  // What start returns goes to React as the cleanup, which runs when the page is no longer active
  // or is taken away.
  useEffect(() => (active ? desk.start() : undefined), [desk, active]);
  const isWorking = useStore(desk, ({ busy }) => busy === 'creating' || busy === 'testing');
  useEffect(() => {
    if (!isWorking) return;
    // The timer exists only while a skill is made or tested, and is cleared as soon as that ends.
    const timer = setInterval(() => desk.advance(), STEP_MS);
    return () => clearInterval(timer);
  }, [desk, isWorking]);

  // Held here and not in the dialog, because the dialog is unmounted on closing and would take a
  // half-filled credential with it.
  const [credential, setCredential] = useState(firstCredential);
  const [isManaging, setManaging] = useState(false);
  // Looked up by id in the present list, so the details always show the current entry and close by
  // themselves when the skill is no longer in it.
  const selected = useStore(desk, ({ skills, selected }) => skills?.find(({ id }) => id === selected));
  const workflow = useStore(desk, (state) => state.workflow);
  const content = useStore(desk, (state) => state.content);

  return (
    <section aria-label={t('Skill library')} className="grid grid-cols-1 gap-4">
      <BuiltInSkills />
      <SkillForm api={api} desk={desk} onManageCredentials={() => setManaging(true)} />
      <FocusKeeper className="grid grid-cols-1 gap-4 outline-0">
        {!selected && (workflow ? <WorkflowCard desk={desk} /> : <ActionNotes desk={desk} />)}
        <SkillList desk={desk} />
        {content && content.id !== selected?.id && <SkillContentView desk={desk} />}
      </FocusKeeper>
      {isManaging && (
        <CredentialManagement
          api={api}
          desk={desk}
          draft={credential}
          onChange={setCredential}
          onClose={() => setManaging(false)}
        />
      )}
      {selected && <SkillDetails desk={desk} skill={selected} />}
    </section>
  );
}
