/*
 * Parses variations of one valid login to pin down where blanks are stripped and which root URLs
 * are refused with the schema's own message.
 */
import { expect, test } from 'vitest';
import { VopraLoginSchema } from './vopra-login.js';

const login = { rootUrl: 'https://vopra.example', account: 'me', password: 'secret' };

test('blanks belong to the password and to nothing else', () => {
  const typed = { rootUrl: ` ${login.rootUrl} `, account: ' me ', password: ' secret ' };
  expect(VopraLoginSchema.parse(typed)).toEqual({ ...login, password: ' secret ' });
  // Blanks alone must not pass as an account, and the error has to name that field.
  expect(() => VopraLoginSchema.parse({ ...login, account: '  ' })).toThrow('account');
});

test.each(['vopra.example', 'ftp://vopra.example', 'https://', 'https://vopra.example/a b'])(
  'refuses %s',
  (rootUrl) => {
    expect(() => VopraLoginSchema.parse({ ...login, rootUrl })).toThrow('Use an http:// or https:// root service URL.');
  },
);
