import { resolve } from 'node:path';
import type { AgentContext } from '../../contracts/agents/agent-context.js';
import { resourceNotices, selectedInputs } from '../prompt/context-sections.js';
import { rulesFor } from '../prompt/tool-rules.js';

const rules = [
  'You are a coding agent of this application and work in a project that the user has selected and trusts.',
  'Use your file, search and shell tools, the skills you are shown, and the tools of the project: its MCP servers and extensions.',
  'Where many calls or long results are in the way, combine your tools with codemode.',
  'Source code belongs in the project.',
  'Publish reports for the user with render_ui.',
  'The operations of the application go through ruruvevev.',
  'The data of managed accounts is not available to you.',
  'Extensions that need a terminal work in the terminal interface of Pi alone.',
];

/** What the runtime's own prompt does not know of a coding agent. */
export function codingPrompt(tools: ReadonlySet<string>, context: AgentContext, notices: readonly string[]): string {
  const { cwd, resourceDirectory, inputs, uploadedFiles = [] } = context;
  const warnings = [...(context.resourceWarnings ?? []), ...notices];
  const uploads = uploadedFiles.map((path) => resolve(cwd, path));
  const facts = [
    ...(resourceDirectory === undefined
      ? []
      : [`Versioned assigned skills/scripts are rooted at ${JSON.stringify(resourceDirectory)}.`]),
    ...(inputs.length > 0 ? selectedInputs(inputs) : []),
    ...(uploads.length > 0
      ? [
          `Uploaded user files in work/uploads: ${JSON.stringify(uploads)}.`,
          "Resolve these exact paths when reading uploaded files; do not assume how to use uploaded files, and only read or process them according to the user's instructions.",
        ]
      : []),
  ];
  return [rulesFor(tools, rules), warnings.length > 0 ? resourceNotices(warnings) : [], facts]
    .filter((sentences) => sentences.length > 0)
    .map((sentences) => sentences.join(' '))
    .join('\n');
}
