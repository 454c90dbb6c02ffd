import { USER_LOGIN_CREDENTIAL_ID } from '../../../contracts/skills/skills.js';
import { t } from '../../shared/language/translate.js';
import type { Data } from '../../shared/operations.js';
import type { ResourceCatalog } from '../../shared/resource-catalog.js';

export type LibrarySkill = ResourceCatalog['skills'][number];
export type Credential = Data<'skills.credentials.list'>['items'][number];

/** Of earlier versions the host tells only that there are some. */
export const latestOf = ({ versions }: Pick<LibrarySkill, 'versions'>) => versions.at(-1);

export const nameOf = (skill: Pick<LibrarySkill, 'id' | 'versions'>): string => latestOf(skill)?.name ?? skill.id;

export const methodOf = ({ method = 'folder' }: Pick<LibrarySkill, 'method'>) => method;

/** What the user calls the credential that a skill signs in with; nothing for one that is not known here. */
export function boundCredential(
  credentials: readonly Pick<Credential, 'id' | 'label'>[],
  { credentialId }: Pick<LibrarySkill, 'credentialId'>,
): string | undefined {
  if (credentialId === USER_LOGIN_CREDENTIAL_ID) return t('Let user log in when using');
  return credentials.find(({ id }) => id === credentialId)?.label;
}
