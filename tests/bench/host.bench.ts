import { execFile } from 'node:child_process';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { test } from 'vitest';
import { startApplication } from '../kit/application.js';
import { runClient } from '../kit/client.js';
import { registerAgents } from '../kit/many-agents.js';
import { compare, millisecondsOf, note } from './compare.js';
import { processUse } from './process-use.js';

const runNode = (program: string) => promisify(execFile)(process.execPath, ['-e', program]);

test('the command line and the host behind it', async () => {
  const application = await startApplication();
  const { variables, directory } = application;
  await compare('ruruvevev app status', {
    measured: () => runClient(['app', 'status'], { variables }),
    baseline: () => runNode('0'),
    budget: '1.5 × node -e 0',
    rounds: 15,
  });

  for (let number = 0; number < 200; number++) {
    await application.ask('agents.create', { name: `Agent ${number}` }, `agent-${number}`);
  }
  const smallestHost = `
    const { connect, createServer } = require('net');
    const path = ${JSON.stringify(join(directory, 'smallest.sock'))};
    const server = createServer((caller) => caller.end('x')).listen(path, () => connect(path).resume().on('close', () => server.close()));`;
  await compare('start until the endpoint answers, 200 agents', {
    measured: async () => {
      await application.stop();
      return millisecondsOf(async () => {
        await application.start();
        await application.ask('app.status');
      });
    },
    baseline: () => runNode(smallestHost),
    budget: '1 s',
  });

  const [measured, baseline] = await Promise.all([processUse(application.pid), processUse()]);
  note('host at rest, 200 agents', { measured, baseline, budget: '150 MB, no measurable CPU' });

  await registerAgents(application, 800);
  await compare('one page of 1,000 agents', {
    measured: () => application.ask('agents.list', { offset: 500 }),
    baseline: () => application.ask('app.status'),
    budget: '100 ms',
    rounds: 25,
  });
});
