import { expect, onTestFinished, test, vi } from 'vitest';
import type { OutputReportInput, OutputReportResult } from '../../../contracts/outputs/conversion.js';
import { FakeHost, refusal } from '../../shared/bridge.fixture.js';
import { ReportJob } from './report-job.js';

async function open() {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const host = new FakeHost();
  const asked: OutputReportInput[] = [];
  let status: OutputReportResult['status'] = 'running';
  let chosen: string | null = '/home/me/own.html';
  host.answers['output.report'] = (input) => {
    asked.push(input as OutputReportInput);
    if (input.action !== 'prepare') return { id: input.id, status, destination: '/x', message: status };
    const destination = input.choose ? chosen : `/home/me/Downloads/a.${input.format}`;
    return { status: 'ready', destination, sha256: 'a'.repeat(64), message: '' };
  };
  const job = new ReportJob(host.api, 'a.md');
  onTestFinished(job.start());
  await vi.advanceTimersByTimeAsync(0);
  return {
    host,
    job,
    asked,
    end: (next: OutputReportResult['status']) => {
      status = next;
    },
    choose: (place: string | null) => {
      chosen = place;
    },
    looks: () => asked.filter(({ action }) => action === 'status').length,
  };
}

test('the place that the user has chosen lasts until the format changes', async () => {
  const { job, choose } = await open();
  const place = () => job.state.prepared?.destination;
  await job.choosePlace();
  choose(null);
  await job.choosePlace();
  expect(place()).toBe('/home/me/own.html');
  const preparing = job.prepare('pdf');
  expect(place()).toBeUndefined();
  await preparing;
  expect(place()).toBe('/home/me/Downloads/a.pdf');
});

test('a running conversion is followed to its end, through a passing fault, and each start is a new one', async () => {
  const { host, job, asked, end, looks } = await open();
  await job.convert('Short.');
  await vi.advanceTimersByTimeAsync(499);
  expect(looks()).toBe(0);
  const { 'output.report': answer } = host.answers;
  host.answers['output.report'] = () => refusal('INTERNAL_ERROR', 'output.report', 'A fault.');
  await vi.advanceTimersByTimeAsync(1);
  expect(job.state.error).toContain('A fault.');
  host.answers['output.report'] = answer;
  await vi.advanceTimersByTimeAsync(1_000);
  expect([looks(), job.state.error]).toEqual([1, '']);

  end('failed');
  await vi.advanceTimersByTimeAsync(10_000);
  expect([looks(), job.state.job?.status]).toEqual([2, 'failed']);
  await job.convert('Short.');
  const starts = asked.flatMap((input) => (input.action === 'start' ? input.id : []));
  expect(new Set(starts).size).toBe(2);
});
