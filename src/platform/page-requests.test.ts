import { expect, test } from 'vitest';
import { PageFiles } from './page-files.js';
import { PageRequests } from './page-requests.js';
import type { BrowserSession } from './protocol.js';

test('the rule adds its headers to images from outside, and lets nothing but images through', () => {
  const outside = ({ host }: URL) => (host === 'tiles.example' ? { 'User-Agent': 'ulmira/1' } : undefined);
  const requests = new PageRequests('https://lab.invalid', new PageFiles('/dev/null/nowhere'), outside);
  const answer = (resourceType: string, url: string) => {
    const told: unknown[] = [];
    const session = { post: (...command: unknown[]) => told.push(...command) } as unknown as BrowserSession;
    const request = { url, method: 'GET', headers: { 'User-Agent': 'Browser', Accept: 'image/*' } };
    requests.answer(session, 'main', { requestId: '1', frameId: 'main', resourceType, request });
    return told;
  };
  const headers = [
    { name: 'accept', value: 'image/*' },
    { name: 'user-agent', value: 'ulmira/1' },
  ];
  expect(answer('Image', 'https://tiles.example/1.png')).toEqual([
    'Fetch.continueRequest',
    { requestId: '1', headers },
  ]);
  const refused = ['Fetch.failRequest', { requestId: '1', errorReason: 'Aborted' }];
  expect(answer('Image', 'https://other.example/1.png')).toEqual(refused);
  for (const type of ['Document', 'Fetch', 'Script']) expect(answer(type, 'https://tiles.example/')).toEqual(refused);
});
