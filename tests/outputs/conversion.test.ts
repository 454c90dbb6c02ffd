/*
 * Has a scripted model return a page full of scripts, handlers and outside addresses, and checks
 * that the converted report keeps its text and none of these. A local server notes each request,
 * so a load that leaves no trace in the result still shows up. The same source goes through
 * `prepare`, `start` and `status` twice, as HTML and as PDF.
 */
import { randomUUID } from 'node:crypto';
import { mkdir, readFile } from 'node:fs/promises';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { expect, onTestFinished, test } from 'vitest';
import type { ReportFormat } from '../../src/contracts/outputs/conversion.js';
import { Workbench } from '../execution/workbench.js';

/** A server that nobody should ask, and what it was asked for. */
async function listen(): Promise<{ address: string; asked: string[] }> {
  const asked: string[] = [];
  const server = createServer(({ url = '' }, response) => {
    asked.push(url);
    response.end();
  });
  // Port 0 lets the system choose a free port, which is known only once the server listens.
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  onTestFinished(() => void server.close());
  return { address: `http://127.0.0.1:${(server.address() as AddressInfo).port}`, asked };
}

test('a report keeps nothing of its model that runs or loads, as a page and in print', async () => {
  const { address, asked } = await listen();
  // 40,000 characters, or 120,000 bytes in UTF-8, to show that a long report is not cut short.
  const long = '報告'.repeat(20_000);
  // Each address has its own path, so an entry in `asked` tells which element was loaded.
  const html = `<html><head><link rel="stylesheet" href="${address}/css"></head><body onload="fetch('${address}/load')">
    <h1 style="background:url(${address}/style)">季度報告</h1><script>document.body.append('Hacked')</script>
    <img src="${address}/image" onerror="alert(1)"><img src="data:text/html,<script>alert(1)</script>">
    <a href="javascript:alert(1)">More</a><iframe src="file:///etc/passwd"></iframe><p>${long}</p></body></html>`;
  const bench = await Workbench.open({ RURAVO_DESKTOP: 'headless' });
  const { application, provider } = bench;
  provider.otherwise(() => [{ text: JSON.stringify({ status: 'converted', message: '完成', html }) }]);
  const workspaceDirectory = join(application.directory, 'work');
  await mkdir(workspaceDirectory);
  await application.ask('settings.update', { workspaceDirectory });
  const source = { path: 'notes/q3.md' };
  await application.ask('output.write', { ...source, content: '# Q3' }, 'q3');

  const convert = async (format: ReportFormat) => {
    // `start` passes back the hash that `prepare` returned, so the two must run in this order with
    // the same path and format.
    const { sha256 = '' } = await application.ask('output.report', { action: 'prepare', ...source, format });
    const [id, destination] = [randomUUID(), join(application.directory, `q3.${format}`)];
    await application.ask('output.report', { action: 'start', id, ...source, format, sha256, destination });
    for (;;) {
      const result = await application.ask('output.report', { action: 'status', id });
      if (result.status !== 'running') {
        expect(result).toMatchObject({ status: 'succeeded', message: '完成', destination });
        // Latin-1 turns each byte into one character, so PDF bytes pass through a string unharmed.
        // The HTML is turned back into bytes and read as UTF-8 below.
        return readFile(destination, 'latin1');
      }
      await wait(20);
    }
  };
  const page = Buffer.from(await convert('html'), 'latin1').toString('utf8');
  expect(page).toContain('<h1>季度報告</h1>');
  expect(page).toContain(`<p>${long}</p>`);
  expect(page).not.toMatch(/script|127\.0\.0\.1|onload|onerror|text\/html|iframe/i);
  expect(await convert('pdf')).toMatch(/^%PDF-/);
  // Comes after both conversions, so it also covers what printing the page might load.
  expect(asked).toEqual([]);
  // The model that writes the report is offered no tools, so the source text cannot lead it to
  // call one.
  expect(provider.requests.at(-1)?.tools).toEqual([]);
});
