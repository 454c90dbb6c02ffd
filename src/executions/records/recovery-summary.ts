import { MAX_TEXT_BYTES, RECOVERY_MARKER } from '../../contracts/executions/execution-record.js';
import type { ToolEvidenceSchema } from '../../contracts/executions/tool-evidence.js';
import { cutText } from '../../kernel/text.js';

const MAX_LISTED = 5;

/** Tells the user what an unfinished creation of an agent has already done: nothing of it is taken back. */
export function creationRecoveryText(tools: readonly ToolEvidenceSchema[], partial = false): string {
  // One line for each agent or trial: the last effect tells its state, the first decided its place.
  const saved = new Map<string, string>();
  const checked = new Map<string, string>();
  const trials = new Map<string, string>();
  const reads = new Map<string, string>();
  for (const { effect } of tools) {
    switch (effect?.kind) {
      case 'agent-saved': {
        const name = effect.name === undefined ? '' : `${JSON.stringify(effect.name).replace(/[`<>]/g, '')} `;
        saved.set(
          effect.agentId,
          `- Saved Agent ${name}\`${effect.agentId}\`, revision ${effect.revision}. Inspect its current settings before making another change.`,
        );
        break;
      }
      case 'agent-checked':
        checked.set(
          effect.agentId,
          `- Agent \`${effect.agentId}\`: last configuration check ${effect.configurationPassed ? 'passed' : 'needs repair'}; prerequisites ${effect.ready ? 'ready' : 'blocked'}. Task correctness is not verified by this check.`,
        );
        break;
      case 'trial':
        trials.set(
          effect.executionId,
          `- Trial \`${effect.executionId}\` for Agent \`${effect.agentId}\`: last observed ${effect.status}. Read its current status and actual output before rerunning.`,
        );
        break;
      case 'output-read':
        reads.set(
          effect.executionId,
          `- An attributed output from trial \`${effect.executionId}\` for Agent \`${effect.agentId}\` was read. Content still needs acceptance checks.`,
        );
    }
  }

  const lists = [saved, checked, trials, reads].map((lines) => [...lines.values()]);
  const paragraphs = [
    `**${RECOVERY_MARKER}**`,
    'The creation conversation stopped before verification and feedback were completed. Recorded effects were not rolled back.',
    ...lists.flatMap((lines) => lines.slice(-MAX_LISTED)),
  ];
  if (saved.size + trials.size === 0) {
    paragraphs.push(
      '- No confirmed Agent save or trial is recorded here. This does not prove that no effect occurred; inspect saved Agents and execution records.',
    );
  }
  if (partial || lists.some(({ length }) => length > MAX_LISTED)) {
    paragraphs.push('- This summary is partial; inspect the retained execution evidence for more details.');
  }
  paragraphs.push(
    'Task results are not verified by this recovery summary. Ask to review the saved work; continue with the existing Agent and inspect completed trials before authorizing any new run.',
  );
  return paragraphs.join('\n\n');
}

/** The answer with the summary at its end. Where both don't fit, the answer gives way. */
export function withCreationRecovery(
  text: string,
  tools: readonly ToolEvidenceSchema[],
  partial = false,
): { text: string; truncated: boolean; summary: string } {
  const summary = creationRecoveryText(tools, partial);
  const kept = cutText(text, { bytes: MAX_TEXT_BYTES - Buffer.byteLength(summary) - 4 });
  return {
    text: kept === '' ? summary : `${kept}\n\n${summary}`,
    truncated: partial || kept.length < text.length,
    summary,
  };
}
