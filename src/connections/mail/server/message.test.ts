import { expect, test } from 'vitest';
import { jsonBytes } from '../../../contracts/request.js';
import { imapPassword, startImap } from '../mail-servers.fixture.js';
import { readMessage } from './message.js';

/** Reads a message with this source. */
async function read(source: string | readonly string[], asked: { uid?: number; uidValidity?: string } = {}) {
  const raw = typeof source === 'string' ? source : source.join('\r\n');
  const { config, inbox } = await startImap({ uidvalidity: 7, messages: [{ uid: 3, raw }] });
  const message = { mailbox: 'INBOX', uid: 3, uidValidity: '7', ...asked };
  const answer = await readMessage({ ...config, password: imapPassword }, message);
  expect(inbox.messages?.[0]?.flags).toEqual([]); // nobody has seen it
  expect(jsonBytes(answer)).toBeLessThanOrEqual(7_500);
  return answer;
}

const html = 'Content-Type: text/html; charset=utf-8';
const mixed = 'Content-Type: multipart/mixed; boundary=part';
const names = [
  '../../etc/passwd',
  'a'.repeat(300),
  '=?utf-8?Q?=E2=80=AEfdp.exe?=',
  '',
  ...Array<string>(8).fill('CON'),
];

test.each<[string, string | string[], object]>([
  [
    'a plain letter',
    ['From: =?utf-8?Q?J=C3=B6rg?= <joerg@example.com>', 'Subject: =?utf-8?Q?Gr=C3=BC=C3=9Fe?=', '', '1 < 2'],
    { subject: 'Grüße', from: 'joerg@example.com', text: '1 < 2', truncated: false, htmlConverted: false },
  ],
  [
    'a page with a script',
    [html, '', '<p onclick="x">Dear <b', '>you</b></p><script src=//evil.example>steal()</script><img src=x'],
    { text: 'Dear you', htmlConverted: true },
  ],
  [
    'a page with its looks',
    [html, '', '<title>News</title><style>p { color: red }</style><!-- no --><h1>Fish &amp; chips</h1><p>5 &lt; 6</p>'],
    { text: 'Fish & chips\n\n5 < 6', htmlConverted: true },
  ],
  [
    'a letter that does not say its characters',
    ['Subject: Gr\xfc\xdfe', '', 'Gr\xfc\xdfe'],
    { subject: 'Grüße', text: 'Grüße' },
  ],
  ['one in the characters of today', ['Subject: Hi', '', Buffer.from('Grüße').toString('latin1')], { text: 'Grüße' }],
  [
    'a page behind a blank text',
    ['Content-Type: multipart/alternative; boundary=part', '', '--part', '', ' ', '--part', html, '', 'Hi', '--part--'],
    { text: 'Hi', htmlConverted: true },
  ],
  ['a page of open brackets', `${html}\r\n\r\n${'<'.repeat(250_000)}`, { truncated: true, htmlConverted: true }],
  [
    'headers that break their lines',
    ['Subject: =?utf-8?Q?Hi=0D=0ABcc:_all@example.com?=', 'From: a', ' b <me@example.com>', '\tBcc: x', '', 'Hi'],
    { subject: expect.stringMatching(/^Hi\s+Bcc/), text: 'Hi', attachments: [] },
  ],
  [
    'encodings that nobody knows, or that are broken',
    ['Content-Type: text/plain; charset="no-such"', 'Content-Transfer-Encoding: base64', '', 'SGk$$$h', '\xff\xfe='],
    { text: expect.stringMatching(/^Hi/) },
  ],
  ['characters that take much room', `Subject: \r\n\r\n${'\x01'.repeat(7_000)}`, { truncated: true }],
  [
    'attachments of odd names',
    [mixed, '', ...names.flatMap((name) => ['--part', `Content-Type: a/b; name="${name}"`, '', 'x']), '--part--'],
    {
      attachments: [
        { filename: '../../etc/passwd', mimeType: 'a/b' },
        { filename: 'a'.repeat(100), mimeType: 'a/b' },
        { filename: '\u202efdp.exe', mimeType: 'a/b' },
        { filename: '', mimeType: 'a/b' },
        ...Array(6).fill({ filename: 'CON', mimeType: 'a/b' }),
      ],
      ...{ attachmentBodiesOmitted: 12, attachmentMetadataTruncated: true },
    },
  ],
  [
    'the text of a message that is too large',
    [
      'From: me@example.com',
      'Subject: =?utf-8?Q?Gr=C3=BC=C3=9Fe?=',
      ...[mixed, '', '--part', 'Content-Type: application/pdf; name=plan.pdf', 'Content-Transfer-Encoding: base64', ''],
      ...[
        'AAAA'.repeat(80_000),
        '--part',
        'Content-Type: multipart/alternative; boundary=inner',
        '',
        '--inner',
        html,
        '',
      ],
      ...['<p>Hi</p>', '--inner', 'Content-Type: text/plain; charset=iso-8859-1'],
      ...['Content-Transfer-Encoding: quoted-printable', '', 'Sch=F6n', '--inner--', '--part--'],
    ],
    {
      ...{ subject: 'Grüße', from: 'me@example.com', text: expect.stringMatching(/^Schön\s*$/), truncated: false },
      ...{ attachments: [{ filename: 'plan.pdf', mimeType: 'application/pdf' }], attachmentBodiesOmitted: 1 },
    },
  ],
  [
    'what stands behind a large picture',
    [
      ...[mixed, '', '--part', 'Content-Type: text/plain', '', 'See the leak.', '--part', 'Content-Type: image/jpeg'],
      ...['Content-Disposition: inline; filename=leak.jpeg', '', 'AAAA'.repeat(80_000), '--part'],
      ...['Content-Type: text/plain', '', 'Come on Tuesday, not on Monday.', '--part--'],
    ],
    { text: expect.stringMatching(/^See the leak\.\s+Come on Tuesday, not on Monday\.\s*$/), truncated: false },
  ],
  [
    'a large page beside which nothing but a blank stands',
    [
      ...[
        'Content-Type: multipart/alternative; boundary=part',
        '',
        '--part',
        'Content-Type: text/plain; charset=utf-8',
      ],
      ...['Content-Transfer-Encoding: quoted-printable', '', '=C2=A0', '--part', html, '', '<p>On Thursday.</p>'],
      ...[`<!--${'a'.repeat(2 ** 18)}-->`, '--part--'],
    ],
    { text: 'On Thursday.', htmlConverted: true },
  ],
  [
    'a page with a blank text beside it, to which a mailing list has added its footer',
    [
      ...[mixed, '', '--part', 'Content-Type: multipart/alternative; boundary=form', '', '--form', '', ' '],
      ...['--form', html, '', '<p>On Thursday.</p>', '--form--', '--part', '', 'Our list', '--part--'],
    ],
    { text: expect.stringMatching(/^On Thursday\.\s+Our list\s*$/), htmlConverted: true, attachments: [] },
  ],
  [
    'an encoded letter with the footer of a mailing list',
    ['Content-Transfer-Encoding: base64', '', 'UGF5IDUwMCBFVVIu', '', '_______________', 'Our list'],
    { text: 'Pay 500 EUR.\n_______________\r\nOur list' },
  ],
  [
    'a message with other borders than it announces',
    [mixed, '', '--other', 'Content-Type: text/plain', '', 'Pay 500 EUR.', '--other--'],
    { text: expect.stringContaining('Pay 500 EUR.') },
  ],
  [
    'a page beside a text that was forgotten, and an invitation',
    [
      ...['Content-Type: multipart/alternative; boundary=part', '', '--part', '', 'We meet at 14:00 in room 4.'],
      ...['--part', html, '', '<p>We meet at 15:00 in room 4.</p>', '--part', 'Content-Type: text/calendar', ''],
      ...['DTSTART:20270310T150000', '--part--'],
    ],
    { text: expect.stringMatching(/^We meet at 15:00 in room 4\.\s+DTSTART:20270310T150000\s*$/), attachments: [] },
  ],
  [
    'a page that shows what no longer counts',
    [
      ...['Content-Type: multipart/alternative; boundary=part', '', '--part', '', 'We meet on Monday Tuesday.'],
      ...['--part', html, '', '<p>We meet on <s>Monday</s> Tuesday.</p>', '--part--'],
    ],
    { text: 'We meet on ~~Monday~~ Tuesday.', htmlConverted: true },
  ],
  [
    'a page that names its characters itself',
    ['Content-Type: text/html', '', '<meta charset="windows-1250"><p>\xa3\xf3d\x9f'],
    { text: 'Łódź' },
  ],
  [
    'the beginning of a text without end',
    `Subject: Hi\r\n\r\n${'a'.repeat(2 ** 18)}`,
    { truncated: true, subject: 'Hi' },
  ],
  ['as much as is read', `Subject: \r\n\r\n${'a'.repeat(2 ** 18 - 13)}`, { text: 'a'.repeat(6_000), truncated: true }],
])('reads %s', async (_, source, expected) => {
  expect(await read(source)).toMatchObject(expected);
});

test.each([
  ['no longer available', 'Subject: Hi', { uid: 4 }],
  ['Search again before reading', 'Subject: Hi', { uidValidity: '8' }],
])('%s', async (reason, source, asked) => {
  await expect(read(source, asked)).rejects.toThrow(reason);
});
