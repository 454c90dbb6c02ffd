import { expect, test } from 'vitest';
import { AgentConfigurationSchema, isCodemodeEnabled } from './agent-configuration.js';

const configure = (fields: object) => AgentConfigurationSchema.parse({ name: 'A', ...fields });

test('only the name loses its surrounding blanks', () => {
  const blank = { purpose: ' p ', defaultTask: ' t\n', outputRules: ' o ', inputs: [' i '] };
  expect(configure({ name: ' A ', ...blank })).toMatchObject({ name: 'A', ...blank });
});

test.each<[string, object]>([
  ['a name of 100 units', { name: ` ${'😀'.repeat(50)} ` }],
  ['20 connectors', { enabledConnectors: Array.from({ length: 20 }, (_, i) => `c ${i}`) }],
  ['a skill named twice', { bundledSkills: ['use-torvek', 'use-torvek'] }],
  ['30 inputs', { inputs: Array(30).fill('a') }],
])('accepts %s', (_, fields) => {
  configure(fields);
});

test.each<[string, object, string]>([
  ['a name of 102 units', { name: '😀'.repeat(51) }, 'name'],
  ['a name of blanks', { name: '  ' }, 'name'],
  ['instructions, which are a file', { instructions: 'Be kind.' }, 'instructions'],
  ['a connector named twice', { enabledConnectors: ['a', 'a'] }, 'Connector IDs must be unique.'],
  ['21 connectors', { enabledConnectors: Array.from({ length: 21 }, (_, i) => `${i}`) }, 'enabledConnectors'],
  ['three skills', { bundledSkills: Array(3).fill('use-torvek') }, 'bundledSkills'],
  ['31 inputs', { inputs: Array(31).fill('a') }, 'inputs'],
  ['an empty input', { inputs: ['a', ''] }, 'inputs'],
])('refuses %s', (_, fields, reason) => {
  expect(() => configure(fields)).toThrow(reason);
});

test.each([
  ['/src', true],
  [' /src ', true],
  ['c:\\src', true],
  ['D:/src', true],
  ['src', false],
  ['~/src', false],
  ['c:src', false],
  ['\\\\server\\src', false],
])('coding in %s: %s, whatever the system', (projectDirectory, valid) => {
  const parse = () => configure({ coding: { projectDirectory } });
  if (valid) {
    const rest = { packages: [], skills: [], extensions: [] };
    expect(parse().coding).toEqual({ projectDirectory: projectDirectory.trim(), ...rest });
  } else expect(parse).toThrow('Select an absolute project directory.');
});

test('tool orchestration follows the explicit choice, then the coding workspace', () => {
  const { coding } = configure({ coding: { projectDirectory: '/src' } });
  expect(isCodemodeEnabled({ codemode: false, coding })).toBe(false);
  expect(isCodemodeEnabled({ codemode: true, coding: null })).toBe(true);
  expect(isCodemodeEnabled({ coding })).toBe(true);
  expect(isCodemodeEnabled({ coding: null })).toBe(false);
  expect(isCodemodeEnabled({})).toBe(false);
  expect(isCodemodeEnabled()).toBe(false);
});
