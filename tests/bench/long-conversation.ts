import { randomUUID } from 'node:crypto';
import { appendFile, mkdir, readdir, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect } from 'vitest';
import type { Application } from '../kit/application.js';

export const agentId = 'dar-idovad';

/** The folder in which the application keeps what it knows of the assistant. */
export async function assistantFolder(application: Application): Promise<string> {
  const { agents } = await application.ask('agents.list');
  return join(agents.find(({ id }) => id === agentId)?.directory ?? '', '.ruravo');
}

/** The file of the assistant's only conversation. */
export async function conversationFile(folder: string): Promise<string> {
  const [name = ''] = (await readdir(join(folder, 'sessions'))).filter((entry) => entry.endsWith('.jsonl'));
  return join(folder, 'sessions', name);
}

export const linesOf = async (file: string): Promise<string[]> => (await readFile(file, 'utf8')).trim().split('\n');

/**
 * Makes the assistant's conversation longer by so many questions with their answers: repeats its last turn, with what the
 * application has put down of it, as if somebody had said the same again and again.
 */
export async function lengthen(folder: string, questions: number): Promise<void> {
  const file = await conversationFile(folder);
  const lines = await linesOf(file);
  const executionId = lines.map(executionOf).findLast((id) => id !== undefined) ?? '';
  const turn = lines.slice(lines.findIndex((line) => executionOf(line) === executionId));
  expect(turn.filter((line) => JSON.parse(line).type === 'message')).toHaveLength(2);
  const executions = join(folder, 'executions');
  const kept = await readdir(join(executions, executionId));
  const texts = await Promise.all(kept.map((name) => readFile(join(executions, executionId, name), 'utf8')));
  const begun = Date.parse(/"startedAt":"([^"]+)"/.exec(texts.join())?.[1] ?? '');

  let added = '';
  let parentId: string = JSON.parse(lines.at(-1) ?? '').id;
  for (let number = 0; number < questions; number++) {
    const copy = randomUUID();
    for (const line of turn) {
      const id = randomUUID();
      const entry = JSON.parse(line.replaceAll(executionId, copy));
      if (entry.data?.id) entry.data.id = randomUUID();
      added += `${JSON.stringify({ ...entry, id, parentId })}\n`;
      parentId = id;
    }
    await mkdir(join(executions, copy));
    const startedAt = `"startedAt":"${new Date(begun + number + 1).toISOString()}"`;
    for (const [index, name] of kept.entries()) {
      const text = texts[index]?.replaceAll(executionId, copy).replace(/"startedAt":"[^"]+"/, startedAt);
      await writeFile(join(executions, copy, name), text ?? '');
    }
  }
  await appendFile(file, added);
}

const executionOf = (line: string): string | undefined => JSON.parse(line).data?.executionId;
