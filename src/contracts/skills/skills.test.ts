import { expect, test } from 'vitest';
import {
  LibrarySkillSchema,
  SkillCredentialSchema,
  SkillTestReceiptSchema,
  USER_LOGIN_CREDENTIAL_ID,
} from './skills.js';

test('the view of a credential drops its secret', () => {
  const view = { id: USER_LOGIN_CREDENTIAL_ID, label: 'L', type: 'oauth', createdAt: 'then', updatedAt: 'then' };
  expect(SkillCredentialSchema.parse({ ...view, accessToken: 'secret' })).toEqual(view);
});

test('a skill may have no credential and no test; a test ran on the low profile', () => {
  const skill = { id: USER_LOGIN_CREDENTIAL_ID, enabled: true, versions: [], credentialId: null, lastTest: null };
  expect(LibrarySkillSchema.parse({ ...skill, folder: '/library/a' })).toEqual(skill);
  const receipt = { status: 'passed', profile: 'low', summary: 'Good.', testedAt: 'then' };
  SkillTestReceiptSchema.parse(receipt);
  expect(() => SkillTestReceiptSchema.parse({ ...receipt, profile: 'medium' })).toThrow('profile');
});
