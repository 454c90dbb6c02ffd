import { defineTool } from '@ulmira/pi-runtime';
import { AgentOutputWriteSchema } from '../../contracts/outputs/agent-output-write.js';
import { writeOutputParameters } from './own-parameters.facts.js';
import type { OwnTool } from './own-tool.js';
import { readArguments } from './write-output-arguments.js';
import type { OutputPublisher } from './write-output-polish.js';
import { publishFile, receipt, WRITE_NOTE } from './write-output-receipt.js';

const description =
  'Legacy compatibility tool. Prefer render_ui for all new documents, files and interactive outputs. This tool still publishes UTF-8 text using the original contract. This does not create binary files or persistent Agent memory.  Save in the configured output folder inside the workspace. Paths default to your agents/<agentId> folder inside shared output; include the filename without that prefix. Set pathBase to shared to use an exact shared-root-relative path, including another Agent folder or a path returned by a previous write. Returned paths are always shared-root-relative. Do not prefix output/ or use absolute paths. Use override (the default) to create a file or replace its complete content; do not use append to create a missing file. Use append for additions, prepend for leading text, or edit for literal find/replace (expectedMatches defaults to 1). Editing modes require an existing file. Do not invent missing prior content. Prior versions are archived automatically. Keep content at most 32000 characters and the complete request below 32 KiB; use successive append calls for longer results, and confirm completion only after all chunks succeed.';

/** Publishes a text as a file. */
export const createWriteOutputTool = (publisher: OutputPublisher): OwnTool =>
  defineTool({
    name: 'write_output',
    label: 'Publish output',
    description,
    parameters: writeOutputParameters,
    executionMode: 'sequential',
    checksArguments: true,
    async execute(callId, args, signal) {
      const { force, ...request } = readArguments(AgentOutputWriteSchema, args);
      const { envelope, output, mayPolish } = await publishFile(publisher, callId, request, signal);
      return receipt(envelope, mayPolish ? { presentationNote: WRITE_NOTE } : {}, output);
    },
  });
