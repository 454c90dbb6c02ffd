import { fitsBorder } from '../../../contracts/request.js';
import { type SkillCreationMethodSchema, USER_LOGIN_CREDENTIAL_ID } from '../../../contracts/skills/skills.js';
import type { Input } from '../../shared/operations.js';
import { creationMethods } from './creation-methods.js';
import { type Credential, type LibrarySkill, latestOf, methodOf, nameOf } from './library-skill.js';

/** What the user has entered about a skill to be made. */
export interface SkillDraft {
  method: SkillCreationMethodSchema;
  name: string;
  purpose: string;
  source: string;
  /** Pasted in place of a file. */
  content: string;
  /** Empty for none. */
  credentialId: string;
}

export const firstDraft: SkillDraft = {
  method: 'folder',
  name: '',
  purpose: '',
  source: '',
  content: '',
  credentialId: USER_LOGIN_CREDENTIAL_ID,
};

/** The next skill is likely to be made in the same way. */
export const emptied = ({ method, credentialId }: SkillDraft): SkillDraft => ({ ...firstDraft, method, credentialId });

/** An update is made as the skill was, and signs in with the same credential. */
export const draftOfUpdate = (draft: SkillDraft, skill: LibrarySkill): SkillDraft => ({
  ...draft,
  method: methodOf(skill),
  name: nameOf(skill),
  source: latestOf(skill)?.source ?? '',
  credentialId: skill.credentialId ?? '',
});

/** The draft as it can be used now: with a credential that has been removed meanwhile, a skill signs in with none. */
export function usableDraft(draft: SkillDraft, credentials: readonly Pick<Credential, 'id'>[]): SkillDraft {
  const isThere = [{ id: USER_LOGIN_CREDENTIAL_ID }, ...credentials].some(({ id }) => id === draft.credentialId);
  return isThere ? draft : { ...draft, credentialId: '' };
}

type ImportRequest = Input<'skills.library.import'>;

/** Says what the form shows for the method, and nothing that was entered for another one. */
export function importRequest(draft: SkillDraft, updating?: LibrarySkill): ImportRequest {
  const { method, source, content, credentialId } = draft;
  const { examples: isDescribed, takesText } = creationMethods[method];
  const [name, purpose] = [draft.name.trim(), draft.purpose.trim()];
  return {
    source,
    method,
    ...(isDescribed && {
      ...(name && { name }),
      ...(purpose && { description: purpose }),
      credentialId: credentialId || null,
      synthesizeDescription: true,
    }),
    ...(takesText && content.trim() && { content }),
    ...(updating && { id: updating.id, expectedVersion: latestOf(updating)?.version }),
  };
}

export const isTooLong = (input: ImportRequest): boolean => !fitsBorder({ operation: 'skills.library.import', input });
