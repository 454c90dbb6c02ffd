import { readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { z } from 'zod';

/** What the runs of an evaluation have used, as the model runtime itself counts it. */
export interface EvaluationUsage {
  readonly tokens: number | null;
  readonly cost: { readonly amount: number; readonly currency: 'USD'; readonly source: 'pi-estimate' } | null;
}

const usage = z.object({ totalTokens: z.number().positive(), cost: z.unknown().optional() });
const CountedEntrySchema = z.union([
  z.object({ type: z.literal('usage'), usage }).transform((entry) => entry.usage),
  z
    .object({ type: z.literal('message'), message: z.object({ role: z.literal('assistant'), usage }) })
    .transform((entry) => entry.message.usage),
]);
const CostSchema = z.object({ total: z.number().positive() });

/** What the runs have used whose conversations lie in these folders. */
export async function evaluationUsage(folders: readonly string[]): Promise<EvaluationUsage> {
  const names = await Promise.all(
    folders.map(async (folder) => (await readdir(folder)).map((name) => join(folder, name))),
  );
  const files = names.flat().filter((file) => file.endsWith('.jsonl'));
  const texts = await Promise.all(files.map((file) => readFile(file, 'utf8')));
  const lines = texts.flatMap((text) => text.split('\n')).filter((line) => line.trim() !== '');
  return summarizeEvaluationUsage(lines.map((line) => JSON.parse(line)));
}

/** The cost is known only when that of every answer is. */
export function summarizeEvaluationUsage(entries: readonly unknown[]): EvaluationUsage {
  const counted = entries.flatMap((entry) => CountedEntrySchema.safeParse(entry).data ?? []);
  const costs = counted.flatMap(({ cost }) => CostSchema.safeParse(cost).data?.total ?? []);
  const sum = (numbers: readonly number[]) => numbers.reduce((total, number) => total + number, 0);
  return {
    tokens: counted.length > 0 ? sum(counted.map(({ totalTokens }) => totalTokens)) : null,
    cost:
      counted.length > 0 && costs.length === counted.length
        ? { amount: sum(costs), currency: 'USD', source: 'pi-estimate' }
        : null,
  };
}
