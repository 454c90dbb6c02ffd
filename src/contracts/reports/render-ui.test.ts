import { expect, test } from 'vitest';
import { z } from 'zod';
import { outputWriteOf, RenderUiSchema } from './render-ui.js';
import { reportOf, text } from './report.fixture.js';

const report = reportOf({ a: text() });
const deck = { format: 'pptx', title: 'a', slides: [{ layout: 'title', title: 'a' }] };
const long = reportOf(
  Object.fromEntries(Array.from({ length: 9 }, (_, index) => [`t${index}`, text('a'.repeat(3_600))])),
);

test.each<[request: object, ...faults: string[]]>([
  [{ path: 'a.md', content: '' }],
  [{ path: 'a.UI.json', report, mode: 'append' }],
  [{ path: 'a.md', content: 'b', mode: 'edit', find: 'a', expectedMatches: 2 }],
  [{ save: false, content: 'a', title: 'Notes' }],
  [{ save: false, report }],
  [{ path: 'a.PPTX', pathBase: 'shared', artifact: deck }],

  [{ save: false, report, content: 'a' }, 'Supply exactly one of report, content or artifact.'],
  [{ save: false }, 'Supply exactly one of report, content or artifact.'],
  [{ path: 'a.pdf', artifact: deck }, 'Generated Office files require save:true and a matching file extension.'],
  [{ save: false, artifact: deck }, 'Generated Office files require save:true and a matching file extension.'],
  [
    { path: 'a.pptx', artifact: deck, mode: 'override' },
    'Generated Office files replace the complete file; omit editing and title fields.',
  ],
  [{ save: false, path: 'a.md', content: 'a' }, 'Unsaved previews do not accept paths or editing fields.'],
  [{ save: false, expectedMatches: 1, content: 'a' }, 'Unsaved previews do not accept paths or editing fields.'],
  [{ content: 'a' }, 'Saved output requires path.', 'path: Invalid input: expected string, received undefined'],
  [{ path: 'a.md', content: 'a', title: 'a' }, 'title is only used for unsaved text previews.'],
  [{ path: 'a.md', content: 'a', mode: 'edit' }, 'find: edit requires find'],
  [{ path: 'a.md', content: 'a', find: 'a' }, 'mode: find and expectedMatches are only valid for edit'],
  [{ path: 'a.json', report }, 'Interactive report path must end in .ui.json.'],
  [
    { path: 'a.ui.json', report, mode: 'edit', find: 'a' },
    'Literal find/edit on interactive reports requires content.',
  ],
  [{ save: false, report, title: 'a' }, 'Interactive previews use report.title.'],
  [{ save: false, report: long }, 'Interactive report exceeds 32000 characters.'],
])('%j', (request, ...faults) => {
  const { error } = RenderUiSchema.safeParse(request);
  expect(error?.issues.map(({ path, message }) => [...path, message].join(': ')) ?? []).toEqual(faults);
});

test('a saved report becomes a text that replaces its file', () => {
  const request = RenderUiSchema.parse({ path: 'a.ui.json', pathBase: 'shared', report });
  const write = outputWriteOf(request);
  expect(write).toEqual({ path: 'a.ui.json', pathBase: 'shared', mode: 'override', content: expect.any(String) });
  expect(JSON.parse(write.content ?? '')).toEqual(request.report);
});

test('the model reads how to fill the fields', () => {
  const { required, properties = {} } = z.toJSONSchema(RenderUiSchema, { io: 'input' });
  expect(required).toBeUndefined();
  expect(properties.save).toMatchObject({ type: 'boolean', default: true });
  const published = JSON.stringify(properties.report);
  expect(published).toContain('Exact DataTable ELEMENT KEY (also its props.id). The table must exist and be reachable');
  expect(published).toContain('"pageSize":{"default":10,"type":"integer","minimum":1,"maximum":25}');
  expect(published).toContain(
    '{"type":"string","maxLength":2000},{"type":"number"},{"type":"boolean"},{"type":"null"}',
  );
});
