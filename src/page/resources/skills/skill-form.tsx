/*
 * Shows the form that makes a new skill or, while the desk holds a skill in updating, a new
 * version of that one. The form keeps no values of its own: fields read the draft from the desk
 * and hand each change back to it, and submitting calls desk.create(). The same desk state decides
 * the title, which buttons are enabled and which skill a test would use. Starting an update
 * elsewhere raises a counter, to which the form answers by scrolling into view and focusing its
 * source field.
 */
import { KeyRound } from 'lucide-react';
import { useEffect, useRef } from 'react';
import type { Bridge } from '../../shared/bridge.js';
import { Button } from '../../shared/kit/button.js';
import { ChoiceCard, ChoiceCards } from '../../shared/kit/choice-cards.js';
import { FocusKeeper } from '../../shared/kit/focus-keeper.js';
import { Form } from '../../shared/kit/form.js';
import { Section } from '../../shared/kit/section.js';
import { t } from '../../shared/language/translate.js';
import { useStore } from '../../shared/store.js';
import { creationMethodIds, creationMethods } from './creation-methods.js';
import { CredentialChoice } from './credentials/credential-choice.js';
import { nameOf } from './library-skill.js';
import { isAtWork, type SkillDesk } from './skill-desk.js';
import { importRequest, isTooLong, usableDraft } from './skill-draft.js';
import { SkillFields } from './skill-fields.js';
import { Activity } from './workflow-card.js';

interface Props {
  api: Bridge;
  desk: SkillDesk;
  onManageCredentials: () => void;
}

/** Makes a skill of what the user points at, or a new version of one that is there. */
export function SkillForm({ api, desk, onManageCredentials }: Props) {
  const { updating, updates, created, credentials, busy, selected, ...state } = useStore(desk, (state) => state);
  // The draft is passed through usableDraft with the present credentials before anything reads it,
  // so the fields, the size check and the credential choice below work from one and the same
  // draft.
  const draft = usableDraft(state.draft, credentials);
  const form = useRef<HTMLFormElement>(null);
  // Depends on the counter and not on the skill, so a further update moves the focus again even if
  // it concerns the same skill. At 0 no update has been begun, and the page is left where it is.
  useEffect(() => {
    if (updates === 0) return;
    // The dialog from which it was begun gives the focus back first.
    const timer = setTimeout(() => {
      form.current?.scrollIntoView({ behavior: 'smooth', block: 'center' });
      // Focusing would by itself make the browser jump to the field and cut short the smooth
      // scroll begun just before, hence preventScroll.
      form.current?.querySelector<HTMLElement>('[name=source]')?.focus({ preventScroll: true });
    });
    // Drops a focus move that is still pending when the form goes away or the next update begins.
    return () => clearTimeout(timer);
  }, [updates]);

  // The skill being updated goes before the one last created. With neither, the test button is
  // disabled and the hint asks for a skill to be saved first.
  const saved = updating ?? created;
  // Yields false when the request fits, and a message under the key content when it does not.
  // Measured is the whole import request, not the text alone: 32,768 characters in the text field
  // plus a source are already too much.
  const check = () => ({
    content:
      isTooLong(importRequest(draft, updating)) &&
      t('The text exceeds the 32,768 bytes of a request. Save it as a file and enter the path of the file above.'),
  });

  // The submit button takes the running job as its busy value or, with no job, true while the
  // source is blank. The credential choice is there only for methods that have examples, and the
  // activity line only while no skill is selected.
  return (
    <Section
      title={updating ? `${t('Import skill update')} · ${nameOf(updating)}` : t('Add skill')}
      actions={
        <Button icon={KeyRound} busy={busy} onClick={onManageCredentials}>
          {`${t('Credential Management')} (${credentials.length})`}
        </Button>
      }
    >
      <Form ref={form} check={check} onSubmit={() => void desk.create()} className="grid gap-4">
        <fieldset disabled={isAtWork({ busy })} className="contents">
          <ChoiceCards
            label={t('Create skill method')}
            value={draft.method}
            onChange={(method) => desk.change({ method })}
          >
            {creationMethodIds.map((id) => (
              <ChoiceCard
                key={id}
                value={id}
                icon={creationMethods[id].icon}
                title={t(creationMethods[id].title)}
                hint={t(creationMethods[id].hint)}
              />
            ))}
          </ChoiceCards>
          <SkillFields api={api} draft={draft} onChange={(part) => desk.change(part)} />
          {creationMethods[draft.method].examples && (
            <CredentialChoice
              value={draft.credentialId}
              credentials={credentials}
              onChange={(credentialId) => desk.change({ credentialId })}
              onManage={onManageCredentials}
            />
          )}
        </fieldset>
        <FocusKeeper className="flex flex-wrap items-center gap-2 outline-0">
          <Button type="submit" look="solid" size="md" busy={busy ?? !draft.source.trim()}>
            {busy === 'creating' ? t('Creating…') : t('Create')}
          </Button>
          <Button look="line" size="md" busy={busy} disabled={!saved} onClick={() => saved && void desk.test(saved)}>
            {busy === 'testing' ? t('Testing…') : t('Testing')}
          </Button>
          {updating && (
            <Button look="line" size="md" onClick={() => desk.set({ updating: undefined })}>
              {t('Cancel')}
            </Button>
          )}
          <p className="min-w-48 flex-1 text-xs text-pretty wrap-anywhere text-ink-3">
            {saved
              ? t('Testing uses the saved skill: {name}', { name: nameOf(saved) })
              : t('Create and save a skill first, then select Testing.')}
          </p>
        </FocusKeeper>
        {!selected && <Activity desk={desk} />}
      </Form>
    </Section>
  );
}
