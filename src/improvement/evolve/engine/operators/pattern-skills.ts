import { skillText } from './skill-text.js';

export const MULTI_REQ_SKILL = skillText(
  'multi-requirement-handler',
  'Handle tasks with multiple requirements systematically',
  `# Multi-Requirement Task Handler

## Detection

A task has several requirements when it contains " and ", " also ", " additionally " or a bulleted or numbered list.

## Protocol

### Step 1: Extract all requirements

Before any tool call, list them:

\`\`\`
1. [first requirement]
2. [second requirement]
\`\`\`

### Step 2: Plan the tool calls of each

\`\`\`
Requirement 1 -> [tool and query]
Requirement 2 -> [tool and query]
\`\`\`

### Step 3: Execute in order

Keep a running list of the requirements that are done (✓) and of those that remain.

### Step 4: Check before answering

There must be specific data for every requirement. Where it is missing, make more tool calls.

### Step 5: Answer every requirement

\`\`\`
1. [first requirement]: [exact value]
2. [second requirement]: [exact value]
\`\`\`

## Common Pitfall

Most of the effort goes into the first requirement. Spread it evenly: 1/N for each.
`,
  ['and', 'also', 'additionally'],
);

export const ENTITY_VERIFICATION_SKILL = skillText(
  'entity-verification',
  'Verify working with correct entity before proceeding',
  `# Entity Verification Protocol

## When a Task Names a Specific Entity

Look for quoted names, specific identifiers, exact dates, and unique references such as owner/name of a repository.

## Mandatory Checkpoint After the First Tool Call

1. Does the returned data contain the task's exact identifier?
2. If it does not, the wrong entity was fetched: stop.
3. Retry with a more specific query or another tool.
4. Never continue with the wrong entity, which scores 0.

## Examples

Wrong: search for "parser" and take the first hit.
Right: look up "acme/parser" by owner and name, then check both in the response.

## Critical Rule

After the first tool call, ask: "Does this data match the task's exact entity?" If not, pivot at once.
`,
  ['quoted names', 'specific IDs', 'dates'],
);
