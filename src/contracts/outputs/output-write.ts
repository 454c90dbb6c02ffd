import { z } from 'zod';
import { text } from '../text.js';
import { OfficeDocumentSchema } from './office-document.js';
import { OutputPathSchema } from './output-result.js';

/** The longest text that one request writes. */
export const MAX_OUTPUT_WRITE_CHARS = 32_000;

/** How a text changes its file. */
export const editFields = {
  mode: z
    .enum(['override', 'append', 'prepend', 'edit'])
    .describe(
      'Use override to create a file or replace its full content. Append/prepend/edit require an existing file.',
    ),
  find: text(1, 16_000).optional().describe('Required for edit: exact literal text, not a regex.'),
  expectedMatches: z
    .int()
    .min(1)
    .max(1_000)
    .optional()
    .describe('Replace only when the literal match count equals this number; default 1.'),
};

export const writeFields = {
  ...editFields,
  mode: editFields.mode.default('override'),
  content: text(0, MAX_OUTPUT_WRITE_CHARS).describe(
    'Actual UTF-8 file content, not a description of what to save. Preserve user-provided content. Complete request must fit 32768 bytes; build larger reports with successive append calls.',
  ),
};

interface Edit {
  mode: z.output<typeof editFields.mode>;
  find?: string | undefined;
  expectedMatches?: number | undefined;
}

/** For `superRefine`: what belongs to an edit comes with an edit. */
export function refineOutputWrite({ mode, find, expectedMatches }: Edit, { addIssue }: z.core.$RefinementCtx): void {
  if (mode === 'edit' && find === undefined) {
    addIssue({ code: 'custom', path: ['find'], message: 'edit requires find' });
  }
  if (mode !== 'edit' && (find !== undefined || expectedMatches !== undefined)) {
    addIssue({ code: 'custom', path: ['mode'], message: 'find and expectedMatches are only valid for edit' });
  }
}

const agentId = z
  .string()
  .regex(/^[A-Za-z0-9-]{1,80}$/)
  .optional()
  .describe('Puts the folder of this agent in front of the path.');

export const OutputWriteSchema = z
  .strictObject({ path: OutputPathSchema, agentId, ...writeFields })
  .superRefine(refineOutputWrite);
export type OutputWriteSchema = z.output<typeof OutputWriteSchema>;

interface Generated {
  path: string;
  artifact: Pick<OfficeDocumentSchema, 'format'>;
}

/** Whether the path ends as files of this format do, in either letter case. */
export const hasArtifactEnding = ({ path, artifact }: Generated): boolean =>
  path.toLowerCase().endsWith(`.${artifact.format}`);

export function checkArtifactPath(request: Generated, { addIssue }: z.core.$RefinementCtx): void {
  if (hasArtifactEnding(request)) return;
  addIssue({ code: 'custom', path: ['path'], message: 'Path extension must match artifact.format.' });
}

/** An Office document, to be made from its description. */
export const GeneratedOutputSchema = z
  .strictObject({ path: OutputPathSchema, agentId, artifact: OfficeDocumentSchema })
  .superRefine(checkArtifactPath);
export type GeneratedOutputSchema = z.output<typeof GeneratedOutputSchema>;

export const OutputPublishSchema = z.union([OutputWriteSchema, GeneratedOutputSchema]);
export type OutputPublishSchema = z.output<typeof OutputPublishSchema>;
