import { expect, test } from 'vitest';
import { skillMetadata } from '../../formats/skill-metadata.js';
import { redescribed, renamed } from './main-file.js';

test.each([
  ['a plain line', 'name: old\ndescription: Old.'],
  ['a value over several lines', 'name:\n  old\ndescription: >\n  Old,\n\n  name: and longer.\nlicense: MIT'],
  ['other fields that end alike', 'nickname: x\nmetadata:\n  name: y\nname: old\ndescription: Old.'],
])('a new name and description take the place of %s', (_case, fields) => {
  const text = `---\n${fields}\n---\nname: stays\n`;
  const changed = redescribed(renamed(text, ' My $& Tool! '), 'New: "it"\n works.');
  expect(skillMetadata('SKILL.md', changed)).toEqual({ name: 'my-tool', description: 'New: "it" works.' });
  const others = text
    .split('\n')
    .filter((line) => /^(nickname|metadata| {2}name: y|license|---|name: stays)/.test(line));
  expect(changed.split('\n')).toEqual(expect.arrayContaining(others));
  expect(changed.split('\n')).toHaveLength(others.length + 3);
});

test('a name that is all digits stays a name; one without any letter changes nothing', () => {
  const text = '---\r\nname: old\r\ndescription: Old.\r\n---\r\n';
  expect(skillMetadata('SKILL.md', renamed(text, '2024')).name).toBe('2024');
  expect(renamed(text, '2024')).toBe(text.replace('old', '"2024"'));
  expect(renamed(text, '!?')).toBe(text);
});
