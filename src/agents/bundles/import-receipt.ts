import { join } from 'node:path';
import { z } from 'zod';
import { AgentTransferResultSchema } from '../../contracts/agents/bundles.js';
import { DigestSchema } from '../../contracts/identifiers.js';
import { atomicFile } from '../../kernel/atomic-file.js';
import { textFile } from '../../kernel/text-file.js';

/** What an import key stands for. Without a result, the import is not finished. */
const ImportReceipt = z.strictObject({
  digest: DigestSchema,
  reviewDigest: DigestSchema,
  result: AgentTransferResultSchema.optional(),
});
export type ImportReceipt = z.output<typeof ImportReceipt>;

const pathIn = (folder: string) => join(folder, 'receipt.json');

export async function readReceipt(folder: string): Promise<ImportReceipt | undefined> {
  const text = await textFile(pathIn(folder));
  return text === null ? undefined : ImportReceipt.parse(JSON.parse(text));
}

export const writeReceipt = (folder: string, receipt: ImportReceipt): Promise<void> =>
  atomicFile(pathIn(folder), JSON.stringify(receipt));
