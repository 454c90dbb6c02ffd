import type { SyslogInspectSchema, SyslogSelectSchema } from '../../../contracts/network/syslog-analysis.js';
import type { CatalogRuleSchema } from '../../../contracts/network/syslog-rules.js';
import { sha256 } from '../../../kernel/json.js';
import { threadWork } from '../../../kernel/threads/thread-work.js';
import { analyse, type LogInput } from '../analysis/analyse.js';
import { unjudged } from '../analysis/event.js';
import type { ValidationRequest } from '../catalogue/catalogue-actions.js';
import { validateRule } from '../catalogue/validate-rule.js';
import { expired } from '../refusals.js';
import { prepareSave, type SaveRequest } from '../saving/prepare-save.js';
import { inspectPage } from './inspect.js';
import { KeptRun } from './kept-run.js';
import { reviewPart } from './review-packets.js';
import { selectEvidence } from './select-evidence.js';

let kept: KeptRun | undefined;

function run(): KeptRun {
  if (!kept) throw expired(); // the thread had to begin anew
  return kept;
}

/** Holds one analysis, and answers what is asked about it. It can be far too large to be handed about. */
export const work = threadWork({
  analyse(input: LogInput, active: readonly CatalogRuleSchema[]) {
    kept = new KeptRun(analyse(input, active));
    return kept.summary;
  },
  /** JSON text of what the newest saved document of the run says. */
  takeJudgments(judgments: string) {
    run().judgments = JSON.parse(judgments);
  },
  inspect: (input: Omit<SyslogInspectSchema, 'runId' | 'cursor'>, offset: number) => inspectPage(run(), input, offset),
  review: (offset: number, limit: number) => reviewPart(run(), offset, limit),
  select: (input: SyslogSelectSchema) => selectEvidence(run(), input),
  prepareSave: (request: SaveRequest) => prepareSave(run(), request),
  validate(runId: string, { rule, active, version, proposalId }: ValidationRequest) {
    const { events } = run().analysis;
    const looked = [version, proposalId, runId, events.map(({ id, message }) => [id, message])];
    return { ...validateRule(rule, active, events.map(unjudged)), id: sha256(JSON.stringify(looked)) };
  },
});
