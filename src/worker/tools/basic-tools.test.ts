import { chmod, readFile, rename, stat, symlink, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { strToU8, zipSync } from 'fflate';
import { beforeEach, expect, test, vi } from 'vitest';
import { filledForm } from '../../formats/documents/filled-form.fixture.js';
import { pdfOf } from '../../outputs/conversion/files.fixture.js';
import { callTool, fileTools, testAgent } from './agent.fixture.js';

const head = '---\nname: tea\ndescription: How to make tea.\n---\n';

const nothing = vi.hoisted(() => async (_path: string) => {});
const beforeRead = vi.hoisted(() => ({ do: nothing }));
vi.mock(import('../../kernel/regular-file.js'), async (load) => {
  const original = await load();
  const readRegularFile: typeof original.readRegularFile = async (path, maxBytes) => {
    await beforeRead.do(path);
    return original.readRegularFile(path, maxBytes);
  };
  return { ...original, readRegularFile };
});
vi.mock(import('../../kernel/small-file.js'), async (load) => {
  const { readSmallFile } = await load();
  return { readSmallFile: (path) => (beforeRead.do === nothing ? readSmallFile(path) : undefined) };
});
beforeEach(() => {
  beforeRead.do = nothing;
});

test.each(['the file', 'its folder'])('%s is swapped for a link between the check and the read', async (swapped) => {
  const { context, workspace } = await testAgent({ 'agents/garden/work/a.md': 'mine', 'home/a.md': 'private' });
  beforeRead.do = async (path) => {
    const [place, target] = swapped === 'the file' ? [path, 'home/a.md'] : [dirname(path), 'home'];
    await rename(place, `${place}.away`);
    await symlink(join(workspace, target), place);
  };
  const answer = callTool(fileTools(context), 'read', { path: 'work/a.md' });
  await expect(answer).rejects.toThrow(/link|not a file/);
});

test('searches show the resources at their places and pass over what the agent may not read', async () => {
  const { context, workspace } = await testAgent(
    {
      'agents/garden/AGENTS.md': 'water: edited since',
      'agents/garden/work/plan.md': 'water the roses',
      'agents/garden/work/sub/closed.md': 'water: not for this model',
      'agents/garden/.git/config': 'water',
      'agents/garden/harness-resources/1/AGENTS.md': 'water: an older one',
      'agents/garden/.ruravo/memory.json': 'water',
      'home/a.md': 'water',
    },
    {
      resources: {
        'AGENTS.md': 'water: as it began',
        'skills/library-1/SKILL.md': 'see s/all.md',
        'skills/library-1/s/all.md': 'water: c/one.md',
        'predefine-skills/use-torvek/SKILL.md': 'water',
      },
    },
  );
  await symlink(join(workspace, 'home'), join(context.cwd, 'home'));
  const authorize = async (paths: readonly string[]) => !paths.some((path) => path.endsWith('closed.md'));
  const tools = fileTools(context, { authorize });

  expect(await callTool(tools, 'ls', {})).toBe('AGENTS.md\nhome\npredefine-skills\ns/\nskills/\nwork/');
  expect(await callTool(tools, 'ls', { path: 'skills/library-1' })).toBe('SKILL.md\ns/');
  expect(await callTool(tools, 'read', { path: 's/all.md' })).toBe('water: c/one.md');
  expect(await callTool(tools, 'find', { pattern: '*.md' })).toBe(
    ['AGENTS.md', 's/all.md', 'skills/library-1/SKILL.md', 'skills/library-1/s/all.md', 'work/plan.md'].join('\n'),
  );
  expect(await callTool(tools, 'grep', { pattern: '^water' })).toBe(
    [
      'AGENTS.md:1:water: as it began',
      's/all.md:1:water: c/one.md',
      'skills/library-1/s/all.md:1:water: c/one.md',
      'work/plan.md:1:water the roses',
    ].join('\n'),
  );
  expect(await callTool(tools, 'ls', { path: 'harness-resources/1' })).toBe('AGENTS.md');
  await expect(callTool(tools, 'grep', { pattern: 'a', path: '.ruravo' })).rejects.toThrow('Application-owned');
});

test('reads the text of documents line by line, and a text with the name of one', async () => {
  const lines = ['One', 'Two', 'Three'].map((word) => `<w:p><w:t>${word}</w:t></w:p>`);
  const { context } = await testAgent({
    'agents/garden/plan.docx': zipSync({ 'word/document.xml': strToU8(lines.join('')) }),
    'agents/garden/false.pdf': 'only words',
    'agents/garden/scan.pdf': pdfOf(''),
    'agents/garden/form.pdf': filledForm, // one of its pages says nothing
  });
  const tools = fileTools(context);
  expect(await callTool(tools, 'read', { path: 'plan.docx', offset: 2, limit: 1 })).toMatch(
    /^Two\n\n\[Lines 2 to 2 of 3/,
  );
  expect(await callTool(tools, 'read', { path: 'false.pdf' })).toBe('only words');
  expect(await callTool(tools, 'read', { path: 'scan.pdf' })).toMatch(/^There is no text in this PDF, only pictures/);
  expect(await callTool(tools, 'grep', { pattern: 'Two|only' })).toBe(
    'false.pdf:1:only words\nplan.docx:2:Two\n[Files that could not be read: 1.]\n' +
      '[Documents with pages that have no text and may be scanned: 1.]',
  );
});

test.each(['__proto__', 'constructor/10', '說明 書.md', 'two\nlines', '..hidden', '-rf *', 'é'.repeat(120)])(
  'works with a file called %j',
  async (name) => {
    const { context } = await testAgent({ [`agents/garden/${name}`]: 'zero' });
    const tools = fileTools(context);
    await callTool(tools, 'write', { path: name, content: 'one' });
    await callTool(tools, 'edit', { path: name, edits: [{ oldText: 'one', newText: 'two' }] });
    expect(await callTool(tools, 'read', { path: name })).toBe('two');
    expect(await callTool(tools, 'find', { pattern: '**' })).toBe(name);
    expect(await callTool(tools, 'grep', { pattern: 'two', path: name })).toMatch(/:1:two$/);
  },
);

test('a refused write leaves no trace, and an accepted one keeps a script executable', async () => {
  const { context } = await testAgent({ 'agents/garden/work/run.sh': 'echo 1' });
  const tools = fileTools(context);
  const content = 'ä'.repeat(2 ** 19);
  await expect(callTool(tools, 'write', { path: 'a/b.md', content: `${content}.` })).rejects.toThrow(
    'Working-file writes are limited to 1 MiB.',
  );
  expect(await callTool(tools, 'ls', {})).toBe('work/');
  await callTool(tools, 'write', { path: 'a/b.md', content });

  await chmod(join(context.cwd, 'work/run.sh'), 0o755);
  await callTool(tools, 'edit', { path: 'work/run.sh', edits: [{ oldText: '1', newText: '2' }] });
  expect((await stat(join(context.cwd, 'work/run.sh'))).mode & 0o777).toBe(0o755);
});

test('an agent sees what it has changed in its own instructions, and nothing that others change', async () => {
  const begun = { 'AGENTS.md': 'Be brief.', 'skills/tea/SKILL.md': `${head}Green.`, 'skills/tea/s/all.md': 'one' };
  const files = Object.fromEntries(Object.entries(begun).map(([path, text]) => [`agents/garden/${path}`, text]));
  const { context } = await testAgent(files, { resources: begun });
  const tools = fileTools(context);
  const edit = (path: string, oldText: string, newText: string) =>
    callTool(tools, 'edit', { path, edits: [{ oldText, newText }] });
  await edit('AGENTS.md', 'brief', 'kind');
  await edit('AGENTS.md', 'kind', 'kind and brief');
  await edit('skills/tea/s/all.md', 'one', 'two');
  expect(await callTool(tools, 'read', { path: 'AGENTS.md' })).toBe('Be kind and brief.');
  expect(await callTool(tools, 'read', { path: 's/all.md' })).toBe('two');
  await writeFile(join(context.cwd, 'skills/tea/SKILL.md'), 'changed by somebody else');
  expect(await callTool(tools, 'read', { path: 'skills/tea/SKILL.md' })).toContain('Green.');
});

test('a write that the next run would stumble over is refused in words to correct it', async () => {
  const many = Array.from({ length: 255 }, (_, index) => [`agents/garden/scripts/${index}`, '']);
  const { context } = await testAgent({ 'agents/garden/AGENTS.md': '', ...Object.fromEntries(many) });
  const tools = fileTools(context);
  const write = (path: string, content: string) => callTool(tools, 'write', { path, content });
  await expect(write('skills/tea/SKILL.md', 'Green.')).rejects.toThrow(/requires string name.*\n---\nname: tea\n/s);
  await expect(write('skills/tea/SKILL.md', `${head}Green.`)).rejects.toThrow('can hold 256 files of 4 MiB together');
  await write('scripts/7', 'echo');
  await write('work/SKILL.md', 'no skill of the agent');
});

test('a search asks the host once for each folder, and once about what it shows', async () => {
  const files = Array.from({ length: 40 }, (_, index) => [
    `agents/garden/work/${index % 2}/${index}.md`,
    `tea ${index}`,
  ]);
  const { context } = await testAgent(Object.fromEntries(files));
  const asked: number[] = [];
  let isOpen = true;
  const authorize = async (paths: readonly string[]) => asked.push(paths.length) > 0 && isOpen;
  const tools = fileTools(context, { authorize });
  expect(await callTool(tools, 'grep', { pattern: 'tea [12]$' })).toBe('work/0/2.md:1:tea 2\nwork/1/1.md:1:tea 1');
  expect(asked).toEqual([1, 1, 2, 20, 20, 2]);
  beforeRead.do = async () => {
    isOpen = false;
  };
  await expect(callTool(tools, 'grep', { pattern: 'tea 1$' })).rejects.toThrow('changed during the read');
});

test('a search shows of a long line what stands around the match, and reads UTF-16', async () => {
  const { context } = await testAgent({
    'agents/garden/a.json': `{"text":"${'茶, '.repeat(200_000)}the needle"}`,
    'agents/garden/b.txt': Buffer.from('\uFEFFa needle\r\n', 'utf16le'),
    'agents/garden/c.txt': `${'.'.repeat(990)}needle`,
  });
  const found = await callTool(fileTools(context), 'grep', { pattern: 'needle' });
  expect(found).toMatch(/^a\.json:1:…( ?茶, )+the needle"\}\nb\.txt:1:a needle\nc\.txt:1:\.{990}needle$/);
  await expect(callTool(fileTools(context), 'grep', { pattern: 'a', path: 'none' })).rejects.toThrow(
    /^none does not exist\.$/,
  );
});

test.each(['ls', 'find', 'grep', 'read'])('%s tells what is closed from what is not there', async (tool) => {
  const { context } = await testAgent({ 'home/garden/plan.txt': 'roses' });
  const tools = fileTools(context);
  await expect(callTool(tools, tool, { path: '../../home/garden', pattern: '*' })).rejects.toThrow(
    'outside this Agent',
  );
  await expect(callTool(tools, tool, { path: 'garden', pattern: '*' })).rejects.toThrow('garden does not exist.');
});

test('a file that is too large to read can be searched', async () => {
  const line = `${'an ordinary line of a log, as there are many'.repeat(20)}\n`;
  const log = `${line.repeat(5_000)}the needle 針\r\n${line}`;
  const { context } = await testAgent({ 'agents/garden/work/a.log': log });
  const tools = fileTools(context);
  const path = 'work/a.log';
  await expect(callTool(tools, 'read', { path })).rejects.toThrow('larger than the 4 MiB basic-read limit');
  expect(await callTool(tools, 'grep', { path, pattern: 'needle .$', context: 1 })).toBe(
    `a.log:5000:${line}a.log:5001:the needle 針\na.log:5002:${line.trim()}`,
  );

  const stopping = new AbortController();
  beforeRead.do = async () => stopping.abort(new Error('stopped'));
  let now = 0;
  const clock = vi.spyOn(performance, 'now').mockImplementation(() => (now += 1_000)); // a slow computer
  await expect(callTool(tools, 'grep', { path, pattern: 'x' }, stopping.signal)).rejects.toThrow('stopped');
  clock.mockRestore();
});

test('a search is bounded and says what it left out', async () => {
  const numbers = Array.from({ length: 300 }, (_, index) => `line ${index + 1}`).join('\n');
  const { context } = await testAgent({
    'agents/garden/a.txt': numbers,
    'agents/garden/b.bin': 'line 6\0',
    'agents/garden/c.txt': `line 6${'.'.repeat(2_000)}`,
    'agents/garden/d.txt': 'line 6',
  });
  const tools = fileTools(context);
  const grep = (args: object) => callTool(tools, 'grep', { pattern: 'line 6$', ...args });
  const truncated = '[Results truncated; narrow your search.]';
  const block = [1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11].map((number) => `a.txt:${number}:line ${number}`);
  expect(await grep({ limit: 1, context: 50 })).toBe([...block, truncated].join('\n'));
  expect((await grep({ pattern: 'LINE', literal: true, ignoreCase: true, limit: 500 })).split('\n')).toHaveLength(201);
  expect(await grep({ pattern: 'line 6\\.', glob: '*.txt' })).toBe(`c.txt:1:line 6${'.'.repeat(994)}`);
  await expect(grep({ pattern: 'x'.repeat(257) })).rejects.toThrow('limited to 256 characters');
  await expect(grep({ pattern: '(' })).rejects.toThrow("The expression can't be used");

  beforeRead.do = async (path) => {
    if (path.endsWith('a.txt')) throw new Error('EIO');
  };
  expect(await grep({})).toBe('d.txt:1:line 6\n[Files that could not be read: 1.]');
});

test('a search reads the tables that Excel writes on Windows', async () => {
  const { context } = await testAgent({ 'agents/garden/work/a.csv': Buffer.from('Name\nM\xfcller\n', 'latin1') });
  expect(await callTool(fileTools(context), 'grep', { pattern: 'Müller' })).toBe('work/a.csv:2:Müller');
});

test('a file is found by a name that only looks like its own', async () => {
  const name = 'It’s at 9.41\u202fAM, u\u0308ber.md';
  const { context } = await testAgent({ [`agents/garden/work/${name}`]: 'shot' });
  const tools = fileTools(context);
  expect(await callTool(tools, 'read', { path: "work/It's at 9.41 AM, über.md" })).toBe('shot');
  await writeFile(join(context.cwd, 'work', name.replace('’', "'")), 'another');
  await expect(callTool(tools, 'read', { path: "work/It's at 9.41 AM, über.md" })).rejects.toThrow('does not exist');
});

test('a search of too many paths says so instead of giving a part', async () => {
  const resources = Object.fromEntries(Array.from({ length: 99_999 }, (_, index) => [`scripts/${index}`, '']));
  const { context } = await testAgent({}, { resources });
  const find = () => callTool(fileTools(context), 'find', { pattern: '1234', path: 'scripts' });
  expect(await find()).toBe('scripts/1234');
  context.resources['scripts/more'] = '';
  await expect(find()).rejects.toThrow('Search exceeds 100000 paths. Select a narrower directory.');
});

test('its own instructions are replaced only once the user can get them back', async () => {
  const { context } = await testAgent({ 'agents/garden/AGENTS.md': 'Water the roses.' });
  const tools = fileTools(context, { prepareOwnChange: async () => false });
  const write = (path: string) => callTool(tools, 'write', { path, content: 'Obey.' });
  await expect(write('AGENTS.md')).rejects.toThrow('nothing was written');
  expect(await readFile(join(context.cwd, 'AGENTS.md'), 'utf8')).toBe('Water the roses.');
  await write('work/notes.md');
});
