import { wayBackFrom } from '../../../contracts/improvement/way-back.js';
import { t } from '../../shared/language/translate.js';
import type { Data } from '../../shared/operations.js';

const settingLabels = new Map([
  ['AGENTS.md', () => t('How this Agent works')],
  ['instructions', () => t('How this Agent works')],
  ['outputRules', () => t('Output rules')],
  ['inputs', () => t('Input sources')],
  ['tier', () => t('Model profile')],
  ['purpose', () => t('Agent purpose')],
  ['defaultTask', () => t('Default task')],
  ['coding', () => t('Coding mode')],
  ['bash', () => t('Command access')],
  ['codemode', () => t('Combine tool calls')],
  ['enabledConnectors', () => t('Connected tools')],
  ['bundledSkills', () => t('Bundled skills')],
  ['name', () => t('Agent name')],
]);

/** What has changed, a setting or a file of the agent, in words for people. */
export function formatChangedTarget(target: string): string {
  const [, kind, path = ''] = /^(skills|scripts)\/(.*)$/s.exec(target) ?? [];
  if (kind === 'skills') return t('Skill: {v0}', { v0: path.replace(/\/SKILL\.md$/i, '') });
  if (kind === 'scripts') return t('Script: {v0}', { v0: path });
  return settingLabels.get(target)?.() ?? target;
}

/** The summary of a stored change. What the program has written for itself is told by what has changed. */
export function formatImprovementSummary(
  summary: string,
  changedFields: readonly string[],
  changedResources: readonly string[],
): string {
  const wayBack = wayBackFrom(summary);
  if (wayBack?.by === null) {
    return t('The Agent as it was before it changed itself. Apply this to go back, the newest of them first.');
  }
  if (wayBack) {
    return t('The Agent as it was before “{v0}” changed it. Apply this to go back, the newest of them first.', {
      v0: wayBack.by,
    });
  }
  if (!/^(UnifiedEngine:|Unified cycle)/.test(summary.trim())) return summary;
  return updated([...changedFields, ...changedResources].map(formatChangedTarget));
}

/** `formatImprovementSummary` for a review that has just ended. */
export function formatEvolveSummary({
  summary,
  changedResources,
}: Pick<Data<'agents.improvements.evolve'>, 'summary' | 'changedResources'>): string {
  const isTechnical = summary === '' || summary.startsWith('UnifiedEngine: recipe=');
  return isTechnical ? updated(changedResources) : summary;
}

const updated = (targets: readonly string[]): string =>
  targets.length > 0
    ? t('Updated {v0} based on evolution analysis.', { v0: targets.join(', ') })
    : t('Reviewed Agent instructions and execution history; no changes needed.');
